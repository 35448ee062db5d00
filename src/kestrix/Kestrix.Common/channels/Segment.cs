using MessagePack;

namespace Kestrix.Common.Network;

/// <summary>One numbered payload of a reliable queue. Most of its fields are always 0; they belong to the format.</summary>
[MessagePackObject]
public sealed class Segment {
    /// <summary>When it arrived, in ticks of the monotonic clock.</summary>
    [IgnoreMember] public long RecvTime;
    [Key(0)] public uint Ts;
    [Key(1)] public ushort Sn;
    [Key(2)] public ushort Una;
    [Key(3)] public uint ResendTs;
    [Key(4)] public uint Rto;
    [Key(5)] public uint Fastack;
    [Key(6)] public uint Xmit;
    [Key(7)] public byte[]? Context;
    [Key(8)] public byte[]? Message;
}
