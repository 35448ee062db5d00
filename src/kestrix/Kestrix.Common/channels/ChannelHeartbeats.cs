/*
 * Packs the heartbeats of many channels into one message and unpacks them again. The whole map
 * travels serialized in the parameters, and the mailbox of each peer is also listed beside it;
 * reading back uses the parameters alone.
 */
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;
using MessagePack;

namespace Kestrix.Common;

/// <summary>How the signs of life of many channels travel from server to server.</summary>
public static partial class Utils {
    public static ChannelHeartBeatMessage CreateChannelHeartBeatMessage(ServerChannelHeartbeatRequest heartbeatRequest) {
        ChannelHeartBeatMessage message = ChannelHeartBeatMessage.New();
        message.Parameters = ByteString.CopyFrom(MessagePackSerializer.Serialize(heartbeatRequest));
        // A request without a map lists no mailboxes, but its parameters are still written.
        foreach (Mailbox peer in heartbeatRequest.HeartbeatMap?.Keys ?? Enumerable.Empty<Mailbox>()) {
            var mailbox = new EntityMailbox {
                EntityId = ByteString.CopyFrom(IdManager.StrToBin(peer.Id ?? "")), ServerName = peer.ServerName ?? "", ClusterId = peer.ClusterId
            };
            message.EntityMailboxes.Add(ByteString.CopyFrom(mailbox.ToByteArray()));
        }
        return message;
    }

    /// <summary>None for a message that cannot be read.</summary>
    public static ServerChannelHeartbeatRequest? ParseChannelHeartBeatMessage(ChannelHeartBeatMessage message) {
        try {
            // A serialized nil also gives null, without a log entry, so callers have to expect
            // null in both cases.
            return MessagePackSerializer.Deserialize<ServerChannelHeartbeatRequest?>(message.Parameters.Memory);
        } catch (Exception e) {
            Log.Exception(e, "Failed to parse ChannelHeartBeatMessage: ");
            return null;
        }
    }
}
