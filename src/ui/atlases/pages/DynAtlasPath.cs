namespace Client.UI;

/// <summary>The way of a picture into an atlas.</summary>
public enum DynAtlasPath {
    /// <summary>A copy on the graphics card.</summary>
    DirectCopy,
    /// <summary>Drawn into a texture in between, and copied from there.</summary>
    RtThenCopy,
    /// <summary>Drawn into a texture in between, and read back from there.</summary>
    RtReadback,
    /// <summary>Pixel by pixel, without the graphics card.</summary>
    CpuGetPixels,
    /// <summary>There is none.</summary>
    Skip
}
