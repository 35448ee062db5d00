/*
 * Adds the parts of a DNS answer to the common fields of AliData: counts, server, status and the
 * two record lists.
 */
using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>What a name server says of a name.</summary>
public sealed class AliDnsData : AliData {
    [JsonPropertyName("ADDITIONAL")] public int Additional { get; set; }
    /// <summary>How many records it has.</summary>
    [JsonPropertyName("ANSWER")] public int Answer { get; set; }
    [JsonPropertyName("AUTHORITY")] public int Authority { get; set; }
    [JsonPropertyName("QUERY")] public int Query { get; set; }
    [JsonPropertyName("QUERY-TIME")] public double QueryTime { get; set; }
    [JsonPropertyName("SERVER")] public string? Server { get; set; }
    [JsonPropertyName("domain")] public string? Domain { get; set; }
    [JsonPropertyName("flags")] public string? Flags { get; set; }
    [JsonPropertyName("id")] public string? Id { get; set; }
    [JsonPropertyName("status")] public string? Status { get; set; }
    /// <summary>
    /// Empty when the key is missing, but null when the JSON says null, so check before looping.
    /// </summary>
    [JsonPropertyName("ANSWER-SECTION")] public List<DnsAnswerRecord>? AnswerSection { get; set; } = [];
    [JsonPropertyName("QUESTION-SECTION")] public List<DnsQuestionRecord>? QuestionSection { get; set; } = [];

    /// <summary>
    /// Looks at the error code alone: with code 0 and no records in Answer it is still true.
    /// </summary>
    public bool IsNetDetectionSuccess() => ErrorCode == 0;
}
