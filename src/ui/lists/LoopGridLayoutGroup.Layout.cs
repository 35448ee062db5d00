/*
 * Lays out all children as an ordinary grid while the grid is plain; later Fill places the cells,
 * and only the present size is reported here. Axis 0 has to be measured first: FilterSize may
 * change the cell size there, and the rows of a flexible grid follow from its width. Measure and
 * Arrange both take columns and rows from Count.
 */
using Engine.UI;

namespace Client.UI;

// Until it starts or has items, it is a plain grid of all children: what a template shows before somebody fills it.
public partial class LoopGridLayoutGroup {
    bool IsPlain => !isGame && itemCount == 0;

    /// <inheritdoc/>
    public override void Measure(int axis) {
        base.Measure(axis);
        if (!IsPlain) { SetSizes(axis, Own.Size[axis], Own.Size[axis], 0); return; }
        if (axis == 0) FilterSize(Children.Count);
        var (columns, rows) = Count();
        // A flexible grid asks for a near square, 4 columns for 10 children, but can do with one.
        int wanted = axis == 1 ? rows : m_Constraint == Constraint.Flexible ? (int)MathF.Ceiling(MathF.Sqrt(Children.Count)) : columns;
        int least = axis == 0 && m_Constraint == Constraint.Flexible ? 1 : wanted;
        SetSizes(axis, Needed(axis, least), Needed(axis, wanted), 0);
    }

    /// <inheritdoc/>
    public override void Arrange(int axis) {
        if (!IsPlain) return;
        var (columns, rows) = Count();
        bool isByRow = m_StartAxis == Axis.Horizontal;
        int lines = axis == 0 ? Math.Min(columns, Children.Count) : Math.Min(rows, Children.Count);
        float start = StartOf(axis, Needed(axis, lines) - Both(axis)), step = m_CellSize[axis] + m_Spacing[axis];
        for (int i = 0; i < Children.Count; i++) {
            // Row by row with 3 columns, child 5 gets column 5 % 3 = 2 and row 5 / 3 = 1.
            int at = isByRow == (axis == 0) ? i % (isByRow ? columns : rows) : i / (isByRow ? columns : rows);
            Place(Children[i], axis, start + step * (IsMirrored(axis) ? lines - 1 - at : at), m_CellSize[axis]);
        }
    }

    /// <summary>For scripts: one step of the layout.</summary>
    public void SetLayoutHorizontal() => Arrange(0);
    /// <summary>For scripts: one step of the layout.</summary>
    public void SetLayoutVertical() => Arrange(1);

    (int Columns, int Rows) Count() {
        // The property gives at least 1, so the division can't fail; it rounds up, 7 children by 3
        // make 3.
        int count = Children.Count, fixedCount = constraintCount, others = Math.Max(1, (count + fixedCount - 1) / fixedCount);
        if (m_Constraint == Constraint.FixedColumnCount) return (fixedCount, others);
        if (m_Constraint == Constraint.FixedRowCount) return (others, fixedCount);
        float each = m_CellSize.X + m_Spacing.X;
        // No spacing follows the last column, so one is added: 320 wide, cells of 100 and spacing
        // 10 give 330 / 110 = 3.
        int columns = each > 0 ? (int)Math.Clamp((Own.Size.X - Both(0) + m_Spacing.X + 0.001f) / each, 1, 1e6f) : 1;
        return (columns, Math.Max(1, (count + columns - 1) / columns));
    }
}
