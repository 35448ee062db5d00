using Kestrix.Common.Micro.Internal;
using MessagePack;

namespace Kestrix.Common;

[MessagePackObject(keyAsPropertyName: true)]
public sealed class FindLoginInfoRequest {
    public string? Username;
    public string? AvatarId;
    public string? OperatorAuth;
    public bool NeedRecover;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class FindLoginInfoResponse : MicroResponse {
    public LoginInfo? LoginInfo;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class UpdateLoginInfoRequest {
    public string? AvatarId;
    public string? AvatarAuth;
    public LoginInfo? LoginInfo;
    public string? GameServerName;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class UpdateLoginInfoResponse : MicroResponse;

[MessagePackObject(keyAsPropertyName: true)]
public sealed class DeleteLoginInfoRequest {
    public string? AvatarId;
    public string? AvatarAuth;
    public string? Username;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class DeleteLoginInfoResponse : MicroResponse;

[MessagePackObject(keyAsPropertyName: true)]
public sealed class AccountAbsenceRequest {
    public string? Username;
    public string? OperatorAuth;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class AccountAbsenceResponse : MicroResponse;

[MessagePackObject(keyAsPropertyName: true)]
public sealed class AvatarAbsenceRequest {
    public string? Username;
    public byte[]? OperatorAuth;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class AvatarAbsenceResponse : MicroResponse;

[MessagePackObject(keyAsPropertyName: true)]
public sealed class NotifyMigrateRequest {
    public string? AvatarId;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class NotifyMigrateResponse : MicroResponse;
