using MessagePack;

namespace Kestrix.Common.Micro;

/// <summary>How a service call is made. Only the caller id travels.</summary>
[MessagePackObject]
public sealed class RequestOptions {
    /// <summary>How long to wait for the reply; zero means the default.</summary>
    [IgnoreMember] public TimeSpan Timeout { get; set; }

    [Key(0)] public string? CallerId { get; set; } = "";
}

/// <summary>Which instance of a service a call goes to.</summary>
[MessagePackObject]
public sealed class RouteOptions {
    /// <summary>Calls with the same hint reach the same instance; usually the id of the player concerned.</summary>
    [Key("hint")] public string? Hint;
    [Key("hints")] public string?[]? Hints;
    [Key("serviceId")] public string? ServiceId;
    [Key("labels")] public Dictionary<string, string?>? Labels;
}
