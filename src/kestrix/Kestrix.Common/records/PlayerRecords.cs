using Kestrix.Common.Micro.Internal;
using MessagePack;

namespace Kestrix.Common;

[MessagePackObject]
public sealed class RegisterPlayerRequest {
    [Key(0)] public string? Username;
    [Key(1)] public string? AccountAuth;
    [Key(2)] public byte[]? PlayerInfo;
    [Key(3)] public string? AvatarAuth;
    [Key(4)] public string? AvatarId;
    [Key(5)] public string? GameServerName;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class RegisterPlayerResponse : MicroResponse;

[MessagePackObject]
public sealed class UnregisterPlayerRequest {
    [Key(0)] public string? AvatarId;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class UnregisterPlayerResponse : MicroResponse;

[MessagePackObject]
public sealed class UpdateGateRequest {
    [Key(0)] public string? EntityId;
    [Key(1)] public bool IsAvatar;
    [Key(2)] public string? Auth;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class UpdateGateResponse : MicroResponse;

/// <summary>A service call that a player makes through the avatar service.</summary>
[MessagePackObject]
public sealed class CallByPlayerRequest {
    [Key(0)] public string? ServiceName;
    [Key(1)] public string? MethodName;
    [Key(2)] public byte[]? RequestData;
    [Key(3)] public string? CallbackMethodName;
    [Key(4)] public string? CallerId;
    [Key(5)] public byte[]? RouteOptions;
    [Key(6)] public string? AvatarId;
    [Key(7)] public ulong ContextId;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class CallByPlayerResponse : MicroResponse {
    public string? EntityId;
    public string? CallbackMethodName;
    public byte[]? ResponseData;
}

[MessagePackObject]
public sealed class EntityMessageRequest {
    [Key(0)] public int ClusterId;
    [Key(1)] public string? AvatarId;
    [Key(2)] public string? Method;
    [Key(3)] public ArraySegment<byte> Parameters;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class EntityMessageResponse : MicroResponse;

[MessagePackObject]
public sealed class PushToAvatarRequest {
    [Key(0)] public string? OrgType { get; set; }
    [Key(1)] public string?[]? EpIds { get; set; }
    [Key(2)] public string? Service { get; set; }
    [Key(3)] public string? Method { get; set; }
    [Key(4)] public byte[]? Params { get; set; }
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class PushToAvatarResponse : MicroResponse;
