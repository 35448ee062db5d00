namespace Engine.Maths;

/// <summary>A rectangle in whole numbers: a corner and a size, which may be negative.</summary>
public record struct RectInt(int X, int Y, int Width, int Height) {
    /// <summary>A rectangle of a corner and a size.</summary>
    public RectInt(Vector2Int position, Vector2Int size) : this(position.X, position.Y, size.X, size.Y) { }

    /// <summary>The left edge; moving it keeps the right one.</summary>
    public int XMin { readonly get => Math.Min(X, X + Width); set { int max = XMax; (X, Width) = (value, max - value); } }
    /// <summary>The lower edge; moving it keeps the upper one.</summary>
    public int YMin { readonly get => Math.Min(Y, Y + Height); set { int max = YMax; (Y, Height) = (value, max - value); } }
    /// <summary>The right edge; moving it keeps the left one.</summary>
    public int XMax { readonly get => Math.Max(X, X + Width); set { int min = XMin; (X, Width) = (min, value - min); } }
    /// <summary>The upper edge; moving it keeps the lower one.</summary>
    public int YMax { readonly get => Math.Max(Y, Y + Height); set { int min = YMin; (Y, Height) = (min, value - min); } }

    /// <summary>The corner; moving it keeps the size.</summary>
    public Vector2Int Position { readonly get => new(X, Y); set => (X, Y) = (value.X, value.Y); }
    /// <summary>Width and height; the corner stays.</summary>
    public Vector2Int Size { readonly get => new(Width, Height); set => (Width, Height) = (value.X, value.Y); }

    /// <summary>Whether the cell lies inside; the left and lower edge count, the right and upper don't.</summary>
    public readonly bool Contains(Vector2Int cell) => cell.X >= XMin && cell.X < XMax && cell.Y >= YMin && cell.Y < YMax;
    /// <summary>Whether both cover some common cell.</summary>
    public readonly bool Overlaps(RectInt other) => other.XMax > XMin && other.XMin < XMax && other.YMax > YMin && other.YMin < YMax;

    /// <summary>Corner and size.</summary>
    public override readonly string ToString() => $"(x:{X}, y:{Y}, width:{Width}, height:{Height})";
}
