using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.Logging;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>Takes open channels along to another server.</summary>
public partial class ServerEntity {
    /// <summary>
    /// From now on the entity sends nothing over its channels: of each it writes address, queue, last request and version.
    /// None without channels.
    /// </summary>
    public byte[]? BackupChannels() {
        _bChannelBackuped = true;
        if (_internalChannels == null) return null;
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        foreach (ChannelSS channel in _internalChannels.Values) {
            // The one to itself has no version, and opens anew by itself.
            if (channel.State != ChannelSS.ChannelState.CONNECTED || channel.ChannelAddr.Id == Id) continue;
            RpcArgument.Write(ref writer, channel.ChannelAddr);
            RpcArgument.Write(ref writer, channel.ReliableQueue);
            writer.Write(channel.RequestId);
            writer.Write(channel.Version);
        }
        return GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray();
    }

    /// <summary>The channels go on where they were. One that can't is logged and left out.</summary>
    public void RestoreChannels(byte[]? blobQueueData) {
        if (blobQueueData == null) return;
        var reader = new MessagePackReader(blobQueueData);
        while (!reader.End) {
            ChannelAddr address = RpcArgument.Read<ChannelAddr>(ref reader);
            ReliableQueue queue = RpcArgument.Read<ReliableQueue>(ref reader);
            (ulong requestId, string? version) = (reader.ReadUInt64(), reader.ReadString());
            if (address?.Id == null || CreateChannel(version, address, queue) is not { } channel) {
                Log.Error($"{this} can't take up its channel to {address?.Str()}, version: {version}");
                continue;
            }
            (channel.State, channel.RequestId) = (ChannelSS.ChannelState.CONNECTED, requestId);
            Keep(channel, false);
        }
    }
}
