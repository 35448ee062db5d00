namespace Engine.Native;

/// <summary>How long native memory lives.</summary>
public enum Lifetime {
    /// <summary>Until it is freed.</summary>
    Permanent,
    /// <summary>Freed by itself at the end of the next frame.</summary>
    Frame
}
