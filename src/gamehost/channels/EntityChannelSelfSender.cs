using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.Protocol;

namespace Kestrix.GameHost;

/// <summary>Brings messages of an entity to itself, but never while it is still sending them.</summary>
public sealed class EntityChannelSelfSender(ServerEntity entity) : IChannelMessageSender {
    public void SendChannelMessage(ChannelMessage message) {
        byte[] data = message.ToByteArray();
        IOManager.Instance.ExecuteAsync(() => entity.OnEntityRecvChannelMessage(entity.Id, data));
    }
}
