/*
 * Holds the grid settings of one state as plain data.
 */
using Engine;
using Engine.UI;
using MemoryPack;

namespace Client.UI;

/// <summary>How a grid arranges its cells.</summary>
[Stored, MemoryPackable]
public sealed partial class UIGridLayoutGroup {
    public GridLimit Constraint;
    /// <summary>
    /// Data that ends before this member leaves it at 2, not 0.
    /// </summary>
    [SuppressDefaultInitialization] public int ConstraintCount = 2;
    public Align ChildAlignment;
    public bool CenterAlign;
}
