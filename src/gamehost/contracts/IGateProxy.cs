using Kestrix.Common;
using Kestrix.Protocol;

namespace Kestrix.GameHost;

/// <summary>One gate of the cluster.</summary>
public interface IGateProxy {
    string GateId { get; }
    string PublicIp { get; }
    int Port { get; }
    bool Connected { get; }
    IGateHandler Handler { get; }
    void OnDisconencted();

    /// <summary>Brings a call to the entity with that mailbox.</summary>
    void ForwardEntityMessage(ForwardEntityMessage message, Mailbox mailbox);
    void ChannelHeartBeat(ChannelHeartBeatMessage message);
    void UpdateClientRoute(ByteString sessionId, string gameServerName);
}
