using MessagePack;

namespace Kestrix.GameHost;

/// <summary>A whole entity as bytes, to make another one like it.</summary>
[MessagePackObject]
public sealed class EntityDumpStruct {
    [Key(0)] public byte[]? Properties;
    [Key(1)] public uint LastPropertyId;
    [Key(2)] public byte TeleportFlag;
}
