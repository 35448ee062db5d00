using Engine;
using MemoryPack;

namespace Client.UI;

/// <summary>Which sizes of a <see cref="UILayoutElement"/> count.</summary>
[Flags]
public enum LayoutOptions { None = 0, PreferredWidth = 1, PreferredHeight = 2, MinWidth = 4, MinHeight = 8, FlexibleWidth = 16, FlexibleHeight = 32 }

/// <summary>How large an element wants to be.</summary>
[Stored, MemoryPackable]
public sealed partial class UILayoutElement {
    [Stored("options")] public LayoutOptions UILayoutOptions;
    public bool IgnoreLayout;
    public float PreferredWidth, PreferredHeight, MinWidth, MinHeight, FlexibleWidth, FlexibleHeight;
}
