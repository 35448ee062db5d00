using Client.Base;
using MemoryPack;

namespace Client.UI;

/// <summary>One property of an element, with its value for each state.</summary>
[MemoryPackable]
sealed partial class SwitchData {
    /// <summary>The name of the property.</summary>
    [PackedText] public string? type;
    /// <summary>An <see cref="ArrayWrapper{T}"/> as Base64.</summary>
    [PackedText] public string? jsonData;
    /// <summary>Where the values stand among the references of the element, if they are assets; -1 for none.</summary>
    public int[]? referenceIndices;
}
