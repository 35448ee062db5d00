namespace Kestrix.Common;

/// <summary>Flags in front of a packet.</summary>
public static class PacketHeader {
    public const byte NONE = 0;
    public const byte HAS_TRANSFORM = 1;
}
