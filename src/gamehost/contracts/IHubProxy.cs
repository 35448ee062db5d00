/*
 * Carries entity calls and channel heartbeats to other clusters; ServerEntity.CallServer goes this
 * way when the mailbox's cluster id isn't its own server's.
 */
using Kestrix.Common;
using Kestrix.Protocol;

namespace Kestrix.GameHost;

/// <summary>A way to other clusters.</summary>
public interface IHubProxy {
    string HubId { get; }
    /// <summary>
    /// Once this is false, ServerEntity.GetHubProxy drops the hub it kept and takes a random one.
    /// </summary>
    bool Connected { get; }
    void SendForwardEntityMessage(ForwardEntityMessage message, Mailbox mailbox);
    void ChannelHeartBeat(ChannelHeartBeatMessage message);
}
