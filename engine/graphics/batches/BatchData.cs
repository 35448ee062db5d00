namespace Engine.Graphics;

/// <summary>Where the array of an instance value begins, in bytes from the offset of its batch. The name is a number from <see cref="Shader.IdOf"/>.</summary>
public readonly record struct BatchValue(int Name, int Address);

/// <summary>A view that asks what it sees.</summary>
public struct BatchView {
    /// <summary>Left, right, bottom, top, near, far; inside is dot(xyz, p) + w > 0. They live as long as frame memory.</summary>
    public NativeArray<Vector4> Planes;
    /// <summary>The layers that it sees.</summary>
    public LayerMask Layers;
    /// <summary>It looks for what casts shadows.</summary>
    public bool IsShadow;
    /// <summary>What hills and occluders hide from it.</summary>
    public Horizon Horizon;
}

/// <summary>What a view sees. The memory stays for the rest of the frame, or until the renderer goes.</summary>
public unsafe struct BatchOutput {
    /// <summary>Draws with common settings.</summary>
    public BatchRange* Ranges;
    /// <summary>The draws, range by range.</summary>
    public BatchDraw* Draws;
    /// <summary>Numbers of instances within their batch.</summary>
    public int* Visible;
    /// <summary>The length of each list.</summary>
    public int RangeCount, DrawCount, VisibleCount;
}

/// <summary>Draws that follow each other and have the same settings.</summary>
public struct BatchRange {
    /// <summary>A part of the draws.</summary>
    public int FirstDraw, DrawCount;
    /// <summary>The layer of all of them.</summary>
    public int Layer;
    /// <summary>The second mask.</summary>
    public uint RenderLayers;
    /// <summary>Whether they cast shadows.</summary>
    public ShadowMode Shadows;
    /// <summary>Whether shadows fall on them.</summary>
    public bool TakesShadows;
}

/// <summary>A part of a mesh, drawn for some instances of a batch.</summary>
public struct BatchDraw {
    /// <summary>Ids from the <see cref="BatchRenderer"/>.</summary>
    public uint Batch, Mesh, Material;
    /// <summary>The part of the mesh, and a piece of the visible instances.</summary>
    public int Part, FirstVisible, VisibleCount;
    /// <summary>The instances are mirrored.</summary>
    public bool Mirrored;
}
