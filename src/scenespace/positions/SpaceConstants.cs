/*
 * Shared one-cell steps in which right raises X and top raises Y, ready to be added to a cell.
 */
using System.Collections.Immutable;
using System.Numerics;

namespace TqSceneSpace;

/// <summary>Neighbour offsets of a cell, and the range that holds every height.</summary>
public static class SpaceConstants {
    public static readonly Vector2 ALL_HEIHGT_RANGE = new(-5000, 5000);

    public static readonly IntVector2 Left = (-1, 0);
    public static readonly IntVector2 Right = (1, 0);
    public static readonly IntVector2 Bottom = (0, -1);
    public static readonly IntVector2 Top = (0, 1);
    public static readonly IntVector2 LeftBottom = (-1, -1);
    public static readonly IntVector2 LeftTop = (-1, 1);
    public static readonly IntVector2 RightBottom = (1, -1);
    public static readonly IntVector2 RightTop = (1, 1);

    /// <summary>
    /// Has to stay below the single offsets: static fields are initialised in textual order, and a
    /// table above them would hold (0, 0) throughout.
    /// </summary>
    public static readonly ImmutableArray<IntVector2> FourDirs = [Left, Right, Bottom, Top];

    /// <summary>
    /// The order differs from SimpleWalkPos.EightDirections, so an index into one table does not
    /// fit the other.
    /// </summary>
    public static readonly ImmutableArray<IntVector2> EightDirs =
        [Left, Right, Bottom, Top, LeftBottom, LeftTop, RightBottom, RightTop];
}
