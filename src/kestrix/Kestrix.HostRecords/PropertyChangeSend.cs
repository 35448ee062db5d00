using MessagePack;

namespace Kestrix.GameHost;

/// <summary>A property's change as a journal keeps it. Neither flag nor the client's form of the value goes along.</summary>
[MessagePackObject]
public sealed class PropertyChangeSend {
    [Key(0)] public byte ObjectType;
    [Key(1)] public byte OpType;
    [Key(2)] public uint PropertyId;
    [IgnoreMember] public uint Flag;
    [Key(3)] public byte[]? WritePayload;
    [IgnoreMember] public byte[]? ReadPayload;
}
