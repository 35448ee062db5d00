using Engine;
using MemoryPack;

namespace Client.UI;

/// <summary>For the width and the height of the children of a layout: yes or no.</summary>
[Stored, MemoryPackable]
public sealed partial class ChildControlData {
    public bool ChildControlWidth, ChildControlHeight;
}
