using System.Numerics;

namespace Engine.Maths;

/// <summary>A rectangle: its lower left corner and its size.</summary>
public record struct Rect(float X, float Y, float Width, float Height) {
    /// <summary>A rectangle of a corner and a size.</summary>
    public Rect(Vector2 position, Vector2 size) : this(position.X, position.Y, size.X, size.Y) { }
    /// <summary>The rectangle between four edges.</summary>
    public static Rect Between(float xMin, float yMin, float xMax, float yMax) => new(xMin, yMin, xMax - xMin, yMax - yMin);

    /// <summary>The left edge; moving it keeps the right one.</summary>
    public float XMin { readonly get => X; set => (X, Width) = (value, XMax - value); }
    /// <summary>The lower edge; moving it keeps the upper one.</summary>
    public float YMin { readonly get => Y; set => (Y, Height) = (value, YMax - value); }
    /// <summary>The right edge; moving it keeps the left one.</summary>
    public float XMax { readonly get => X + Width; set => Width = value - X; }
    /// <summary>The upper edge; moving it keeps the lower one.</summary>
    public float YMax { readonly get => Y + Height; set => Height = value - Y; }

    /// <summary>The lower left corner; moving it keeps the size.</summary>
    public Vector2 Position { readonly get => new(X, Y); set => (X, Y) = (value.X, value.Y); }
    /// <summary>Width and height; the lower left corner stays.</summary>
    public Vector2 Size { readonly get => new(Width, Height); set => (Width, Height) = (value.X, value.Y); }
    /// <summary>The middle; moving it keeps the size.</summary>
    public Vector2 Centre { readonly get => new(X + Width / 2, Y + Height / 2); set => (X, Y) = (value.X - Width / 2, value.Y - Height / 2); }

    /// <summary>Whether the point lies inside; the left and lower edge count, the right and upper don't.</summary>
    public readonly bool Contains(Vector2 point) => point.X >= X && point.X < XMax && point.Y >= Y && point.Y < YMax;
    /// <summary>Whether both cover some common area.</summary>
    public readonly bool Overlaps(Rect other) => other.XMax > X && other.X < XMax && other.YMax > Y && other.Y < YMax;

    /// <summary>Corner and size.</summary>
    public override readonly string ToString() => $"(x:{X}, y:{Y}, width:{Width}, height:{Height})";
}
