/*
 * Records that MessagePack writes as maps, under their members' names or, in StrandMsgPackObject,
 * under short keys of their own.
 */
using Kestrix.Common.Micro.Internal;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>
/// The member names are the keys in the bytes, so a renamed member no longer finds its value in
/// older data.
/// </summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class LoginToken {
    public string? Username;
    public long Expired;
}

/// <summary>A key with a value of any kind.</summary>
[MessagePackObject]
public sealed class StrandMsgPackObject {
    [Key("k")] public string? K;
    [Key("v")] public object? V;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class VerifyWechatRequest {
    public string? Code { get; set; }
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class VerifyWechatResponse : MicroResponse {
    public string? OpenId { get; set; }
    public string? SessionKey { get; set; }
    public byte[]? RoleInfo;
    public byte[]? Token;
}
