using Kestrix.Core;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>The time-out of a service call that a figure waits for.</summary>
public sealed class MicroRequestAvatarCallContext : BaseTimerContext {
    public ulong RequestId { get; set; }

    /// <summary>The figure's method that gets the answer.</summary>
    public string CallbackName { get; set; } = "";

    public override byte[] Serialize() {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        writer.WriteUInt64(RequestId);
        writer.Write(CallbackName);
        return GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray();
    }

    public override void Deserialize(byte[]? data) {
        if (data == null) return;
        var reader = new MessagePackReader(data);
        (RequestId, CallbackName) = (reader.ReadUInt64(), reader.ReadString() ?? "");
    }
}
