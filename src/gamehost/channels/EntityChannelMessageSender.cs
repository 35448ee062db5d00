using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Protocol;

namespace Kestrix.GameHost;

/// <summary>Takes a channel's messages to an entity with a mailbox.</summary>
public sealed class EntityChannelMessageSender(ServerEntity entity, Mailbox peerMailbox) : IChannelMessageSender {
    public void SendChannelMessage(ChannelMessage message) =>
        entity.CallServer(peerMailbox, nameof(ServerEntity.OnEntityRecvChannelMessage), entity.Id, message.ToByteArray());
}
