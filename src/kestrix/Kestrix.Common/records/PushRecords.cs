using MessagePack;

namespace Kestrix.Common.Micro.Internal;

/// <summary>Params is the MessagePack array of the arguments.</summary>
[MessagePackObject]
public sealed class UnreliablePushRequest {
    [Key(0)] public bool IsToClient;
    [Key(1)] public string? OrgType;
    [Key(2)] public string?[]? OrgIds;
    [Key(3)] public string? Service;
    [Key(4)] public string? Method;
    [Key(5)] public byte[]? Params;
}

[MessagePackObject]
public sealed class UnreliablePushResponse {
    [Key(0)] public bool Status;
    [Key(1)] public string? Message;
}

/// <summary>A push that the push service stores before it delivers.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class CommitAndPushReq {
    public string? Owner { get; set; }
    public string? MsgId { get; set; }
    public long TTL { get; set; }
    public string? Service { get; set; }
    public string? Method { get; set; }
    public byte[]? Params { get; set; }
}
