using Engine;
using Engine.Maths;
using MemoryPack;

namespace Client.UI;

/// <summary>How see-through a panel is, and the colours of what lies on it then.</summary>
[Stored, MemoryPackable]
public sealed partial class UDUITranspanrentColorGroup {
    public bool Enable;
    public float Alpha, Exposure;
    public bool OpenCustomCopyBgColor;
    public Colour BackgroundColor;
    public Colour[]? ImageColorGroup, RawImageColorGroup;
}
