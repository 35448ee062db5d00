/*
 * Holds margins in whole units and picks them by axis, 0 horizontal and 1 vertical, so layouts
 * need no case for each direction.
 */
namespace Engine.UI;

/// <summary>Free space along the four sides.</summary>
[Stored]
public sealed partial class Padding {
    /// <summary>In units.</summary>
    public int Left, Right, Top, Bottom;

    /// <summary>No space.</summary>
    public Padding() { }

    internal Padding(int left, int right, int top, int bottom) => (Left, Right, Top, Bottom) = (left, right, top, bottom);
    /// <summary>
    /// Changing the copy's sides leaves this one as it is.
    /// </summary>
    internal Padding Copy() => new(Left, Right, Top, Bottom);
    internal int After(int axis) => axis == 0 ? Right : Bottom;
    internal int Before(int axis) => axis == 0 ? Left : Top;
    internal int Both(int axis) => axis == 0 ? Left + Right : Top + Bottom;
}
