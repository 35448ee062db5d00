using Kestrix.Common.Micro.Internal;
using MessagePack;

namespace Kestrix.Common;

/// <summary>Where a player is logged in.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class LoginInfo {
    public byte[]? BinaryMailbox;
    public string? Auth;
    public OnlineInfo? OnlineInfo;
    public bool isActiveCross;
}

/// <summary>The cluster that a player was created in, and the one that the player is in now.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class OnlineInfo {
    public int BornClusterId { get; set; }
    public int ClusterId { get; set; }
}

/// <summary>What the login service hands out after a good verification; a game gate checks it.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class MixedLoginToken {
    public string? Username;
    public long Expired;
    public string? Sign;
}

/// <summary>A gate for the connection of a soul.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class SoulGateInfo {
    public string? PublicIp;
    public int PublicPort;
}

/// <summary>What a client needs to take over its entity again after a lost connection.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class ReconnectInfo {
    public byte[]? Auth;
    public byte[]? Mailbox;
}

/// <summary>Token and Info are records of their own: <see cref="MixedLoginToken"/> and <see cref="LoginInfo"/>.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class LoginRequest {
    public byte[]? Token;
    public byte[]? Info;
    public bool IsSwitchAccount;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class LoginResponse : MicroResponse {
    public string? Type;
    public string? Username;
    public byte[]? Info;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class LogoutRequest {
    public string? Username;
    public string? OperatorAuth;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class LogoutResponse : MicroResponse;

[MessagePackObject(keyAsPropertyName: true)]
public sealed class RegisterAvatarRequest {
    public string? Username;
    public byte[]? OperatorAuth;
    public byte[]? NewOperatorAuth;
    public byte[]? Info;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class RegisterAvatarResponse : MicroResponse;

[MessagePackObject(keyAsPropertyName: true)]
public sealed class UserLoginFinishRequest {
    public string? Username;
    public string? GameId;
    public long ClusterId;
    public long OnlineNum;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class UserLoginFinishResponse : MicroResponse;
