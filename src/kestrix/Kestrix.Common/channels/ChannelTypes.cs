using Kestrix.Protocol;

namespace Kestrix.Common.Network;

public enum ChannelMode {
    DEFAULT,
    RELIABLE,
    UNRELIABLE,
}

public enum ChannelClosedReason {
    NONE,
    PEER_CLOSED,
    ACTIVE_CLOSED,
    RESET,
    HEAT_BEAT_TIMEOUT,
    OUT_OF_ORDER,
    IDLE,
    REPLACE_CLOSED,
}

/// <summary>Takes the messages of channels to the other side.</summary>
public interface IChannelMessageSender {
    void SendChannelMessage(ChannelMessage message);
}

/// <summary>Tells other servers which channels are still in use, many at once.</summary>
public interface IHeartbeatSender {
    void SendAvatarHeartbeat(AvatarChannelHeartbeatRequest request);
    void SendServerEntityHeartbeat(ServerChannelHeartbeatRequest request);
}
