namespace Engine.UI;

/// <summary>Free space along the four sides.</summary>
[Stored]
public sealed partial class Padding {
    /// <summary>In units.</summary>
    public int Left, Right, Top, Bottom;

    internal int Before(int axis) => axis == 0 ? Left : Top;
    internal int Both(int axis) => axis == 0 ? Left + Right : Top + Bottom;
}
