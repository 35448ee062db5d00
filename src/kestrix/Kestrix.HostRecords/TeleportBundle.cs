using MessagePack;

namespace Kestrix.GameHost;

/// <summary>All that a player's figure takes along to another server.</summary>
[MessagePackObject]
public sealed class TeleportBundle {
    [Key(0)] public byte[]? Properties;
    [Key(1)] public byte[]? ChannelData;
    [Key(2)] public uint LastPropertyId;
    [Key(3)] public byte TeleportStatusFlag;

    /// <summary>The client's session at its gate; none when nobody plays the figure.</summary>
    [Key(4)] public byte[]? SessionId;
    [Key(5)] public string? GateId;
    [Key(6)] public string? Ip;
    [Key(7)] public int Port;
    [Key(8)] public byte[]? TimerData;

    /// <summary>What the game itself adds.</summary>
    [Key(9)] public byte[]? InternalExtData;
}
