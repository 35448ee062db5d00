/*
 * Holds the settings of one state as plain MemoryPack data, with no behaviour of its own.
 */
using Engine;
using Engine.UI;
using MemoryPack;

namespace Client.UI;

/// <summary>All settings of a row or column.</summary>
[Stored, MemoryPackable]
public sealed partial class FlexibleLayoutGroupData {
    public FlexibleLayoutGroup.Direction Direction;
    /// <summary>
    /// Stored data can hold null for each, so check before use.
    /// </summary>
    public ChildControlData? UseChildScale, ControlChildSize, ChildForceExpand;
    public int PaddingLeft, PaddingRight, PaddingTop, PaddingBottom;
    public float Spacing;
    public bool ReverseArrangement;
    public Align ChildAlignment;
}
