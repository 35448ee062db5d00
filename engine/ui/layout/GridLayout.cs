namespace Engine.UI;

/// <summary>What a grid has a fixed number of.</summary>
public enum GridLimit {
    /// <summary>As many columns as fit.</summary>
    None,
    /// <summary>So many columns.</summary>
    Columns,
    /// <summary>So many rows.</summary>
    Rows
}

/// <summary>Cells of one size, row by row from the upper left.</summary>
public partial class GridLayout : LayoutGroup {
    Vector2 cellSize = new(100), spacing;
    GridLimit limit;
    int limitCount = 2;
    bool centreLastRow;

    /// <summary>The size of every child.</summary>
    [Stored] public Vector2 CellSize { get => cellSize; set => Set(ref cellSize, value); }
    /// <summary>Between neighbours.</summary>
    [Stored] public Vector2 Spacing { get => spacing; set => Set(ref spacing, value); }
    /// <summary>What there is a fixed number of.</summary>
    [Stored] public GridLimit Limit { get => limit; set => Set(ref limit, value); }
    /// <summary>That number.</summary>
    [Stored] public int LimitCount { get => limitCount; set => Set(ref limitCount, Math.Max(1, value)); }
    /// <summary>A last row that is not full stands in the middle.</summary>
    [Stored] public bool CentreLastRow { get => centreLastRow; set => Set(ref centreLastRow, value); }

    /// <inheritdoc/>
    public override void Measure(int axis) {
        base.Measure(axis);
        int count = Children.Count;
        if (axis == 1) {
            float height = Needed(1, RowsOf(Columns)) + Padding.Both(1);
            SetSizes(1, height, height, 0);
            return;
        }
        int least = limit == GridLimit.None ? Math.Min(1, count) : Columns, wanted = limit == GridLimit.None ? (int)MathF.Ceiling(MathF.Sqrt(count)) : Columns;
        SetSizes(0, Needed(0, least) + Padding.Both(0), Needed(0, wanted) + Padding.Both(0), 0);
    }

    /// <inheritdoc/>
    public override void Arrange(int axis) {
        int columns = Columns, shown = Math.Min(columns, Children.Count), rows = RowsOf(columns);
        float start = StartOf(axis, Needed(axis, axis == 0 ? shown : rows)), step = cellSize[axis] + spacing[axis];
        int inLast = Children.Count - (rows - 1) * columns;
        for (int i = 0; i < Children.Count; i++) {
            float at = start + (axis == 0 ? i % columns : i / columns) * step;
            if (axis == 0 && centreLastRow && i / columns == rows - 1) at += (shown - inLast) * step / 2;
            Place(Children[i], axis, at, cellSize[axis]);
        }
    }

    int Columns => Math.Max(1, limit switch {
        GridLimit.Columns => limitCount,
        GridLimit.Rows => (Children.Count + limitCount - 1) / limitCount,
        _ => cellSize.X + spacing.X <= 0 ? int.MaxValue
            : (int)Math.Min(1e6f, (((UIRect)Transform).Size.X - Padding.Both(0) + spacing.X + 0.001f) / (cellSize.X + spacing.X)),
    });

    int RowsOf(int columns) => (int)(((long)Children.Count + columns - 1) / columns);

    float Needed(int axis, int cells) => cells <= 0 ? 0 : cells * (cellSize[axis] + spacing[axis]) - spacing[axis];
}
