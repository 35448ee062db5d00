using Kestrix.Common.Micro.Internal;
using MessagePack;

namespace Kestrix.Common;

[MessagePackEnum]
public enum KickOffResult {
    KSuccess,
    KEntityInMigrating,
    KEntityNotFound,
    kEntityAuthNotMatched,
    kEntityAlreadyInKickOff,
}

[MessagePackObject]
public sealed class KickOffEntityRequset {
    [Key(0)] public string? EntityId;
    [Key(1)] public string? Auth;
    [Key(2)] public bool IsAvatar;
    [Key(3)] public string? UserName;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class KickOffEntityResponse : MicroResponse {
    public KickOffResult Result;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class InnerKickOffEntityResponse : MicroResponse {
    public KickOffEntityRequset? Request;
    public KickOffResult Result;
}
