namespace Client.UI;

/// <summary>How pictures get into an atlas on the graphics card.</summary>
public enum GpuDrawType {
    /// <summary>Copied as they are.</summary>
    CopyTextures,
    /// <summary>Drawn, in whatever format and size they have.</summary>
    Blit
}
