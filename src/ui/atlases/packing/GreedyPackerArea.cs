using Engine.Maths;

namespace Client.UI;

/// <summary>A part of a sheet that is one cell, or is divided: columns into rows, rows into columns.</summary>
public abstract class GreedyPackerArea {
    public RectInt rect;

    /// <summary>It is one cell.</summary>
    public bool used;

    /// <summary>How deep it lies in the sheet. The whole sheet and its direct parts are always divided, so that their rest is of use when it grows.</summary>
    protected int depth;

    /// <summary>The parts follow its new size.</summary>
    public virtual void UpdateColsOrRows() { }

    /// <summary>The area that has just this size, and is now used; none when it doesn't fit.</summary>
    public abstract GreedyPackerArea? Insert(int w, int h);

    /// <summary>Back to its pool, with all parts.</summary>
    public abstract void Release(bool all);

    public virtual void Clear() => used = false;

    public void Resize(RectInt rect) => this.rect = rect;

    public bool Contains(RectInt other) => other.X >= rect.X && other.Y >= rect.Y && other.XMax <= rect.XMax && other.YMax <= rect.YMax;

    // It fits exactly: nothing is left to divide.
    protected bool TakeWhole(int w, int h) => used = depth > 1 && w == rect.Width && h == rect.Height;
}
