using Engine;
using MemoryPack;

namespace Client.UI;

/// <summary>Whether the children of a layout share what room is left.</summary>
[Stored, MemoryPackable]
public sealed partial class ChildForceExpandData {
    public bool ChildForceExpandWidth, ChildForceExpandHeight;
}
