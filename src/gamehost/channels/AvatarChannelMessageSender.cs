using Kestrix.Common.Network;
using Kestrix.Protocol;

namespace Kestrix.GameHost;

/// <summary>Takes a channel's messages to a player's figure, wherever it is.</summary>
public sealed class AvatarChannelMessageSender(ServerEntity entity, string peerAvatarId) : IChannelMessageSender {
    public void SendChannelMessage(ChannelMessage message) =>
        entity.CallAvatar(peerAvatarId, nameof(ServerEntity.OnEntityRecvChannelMessage), entity.Id, message.ToByteArray());
}
