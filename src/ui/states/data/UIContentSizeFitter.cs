using Engine;
using Engine.UI;
using MemoryPack;

namespace Client.UI;

/// <summary>How an element takes the size of its content. Limits of 0 don't count.</summary>
[Stored, MemoryPackable]
public sealed partial class UIContentSizeFitter {
    public FitMode HorizontalFit, VerticalFit;
    public float PreferredMinWidth, PreferredMaxWidth, PreferredMinHeight, PreferredMaxHeight;
}
