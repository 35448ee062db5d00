using Client.Base;
using MemoryPack;

namespace Client.UI;

/// <summary>The states of an element as templates keep them. The order of the fields is the format, here as in all records of states.</summary>
[MemoryPackable]
sealed partial class GraphicSwitchContainer {
    public int version = 1;
    public List<SwitchData?>? switches = [];

    static partial void StaticConstructor() => PackedTextAttribute.Register();
}
