namespace Engine.Graphics;

/// <summary>What a draw does with the mask of the picture.</summary>
public enum MaskStep {
    /// <summary>It has nothing to do with it.</summary>
    None,
    /// <summary>Shows where the mask has this level.</summary>
    Inside,
    /// <summary>Shows there, and raises the mask by 1.</summary>
    Raise,
    /// <summary>Shows there, and lowers the mask by 1.</summary>
    Lower,
}

/// <summary>Cuts a draw, with any shader.</summary>
public struct DrawMask {
    /// <summary>Only what lies in this area of the mesh's own space.</summary>
    public Rect? Clip;
    /// <summary>What it does with the mask.</summary>
    public MaskStep Step;
    /// <summary>The level that the mask must have.</summary>
    public int Level;
    /// <summary>Changes the mask alone, and no pixel.</summary>
    public bool Hidden;
}
