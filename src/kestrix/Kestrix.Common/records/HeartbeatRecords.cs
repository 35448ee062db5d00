using Kestrix.Common.Micro.Internal;
using MessagePack;

namespace Kestrix.Common;

/// <summary>One channel that is still in use.</summary>
[MessagePackObject]
public sealed class HeartbeatData {
    [Key(0)] public string? Version;
    [Key(1)] public Mailbox? Mailbox;
}

/// <summary>The live channels to other servers, by peer and channel.</summary>
[MessagePackObject]
public sealed class ServerChannelHeartbeatRequest {
    [Key(0)] public Dictionary<Mailbox, Dictionary<string, HeartbeatData>>? HeartbeatMap;
}

/// <summary>The live channels to avatars, by avatar and channel.</summary>
[MessagePackObject]
public sealed class AvatarChannelHeartbeatRequest {
    [Key(0)] public Dictionary<string, Dictionary<string, HeartbeatData>>? HeartbeatMap;
}

[MessagePackObject]
public sealed class HeartbeatRequest {
    [Key(0)] public string? Auth;
    [Key(1)] public string? AvatarId;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class HeartbeatResponse : MicroResponse;
