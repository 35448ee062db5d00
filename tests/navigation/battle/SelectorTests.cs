/*
 * Compares the cells, single-cell checks and directions of the selector helper with fixed answers.
 * Areas are joined into one string, so the order of the cells counts as much as the cells
 * themselves. No map is set up, as the answers follow from the arguments.
 */
using RariDivorAvivad.Battle;
using static RariDivorAvivad.Battle.SelectorHelper;

namespace Navigation.Tests;

/// <summary>Which cells a skill reaches.</summary>
public sealed class SelectorTests {
    /// <summary>
    /// A quad takes its size from the height: 9 by 2 gives four cells, not eighteen. A width of 0
    /// or an unknown type gives an empty list instead of an error.
    /// </summary>
    [Theory]
    [InlineData(SelectorType.Quad, AnchorType.Top, 9, 2, Direction.Top, false, "-1,1 -1,0 0,1 0,0")]
    [InlineData(SelectorType.Rect, AnchorType.Top, 3, 2, Direction.Top, false, "1,0 1,-1 0,0 0,-1 -1,0 -1,-1")]
    [InlineData(SelectorType.Rect, AnchorType.Bottom, 1, 3, Direction.Top, false, "0,2 0,1 0,0")]
    [InlineData(SelectorType.Rect, AnchorType.Top, 1, 4, Direction.TopRight, true, "0,0 -1,-1 -2,-2 -3,-3 -1,0 -1,-2 -4,-3 -2,-3")]
    [InlineData(SelectorType.Rect, AnchorType.Top, 2, 2, Direction.TopRight, false, "1,-1 0,-1 0,-2 0,0 -1,-1")]
    [InlineData(SelectorType.Rect, AnchorType.Top, 0, -1, Direction.Top, true, "")]
    [InlineData((SelectorType)9, AnchorType.Top, 3, 3, Direction.Top, true, "")]
    public void Areas_have_their_cells(SelectorType type, AnchorType anchor, int width, int height, Direction direction, bool fill, string cells) =>
        Assert.Equal(cells, string.Join(' ', FindRangeCellsLua(0, 0, type, anchor, width, height, direction, fill).Select(static c => $"{c.x},{c.y}")));

    [Fact]
    public void Circles_lose_their_corners() {
        static int Cells(int size) => FindRangeCells(default, SelectorType.Circle, default, size, 0, default, false).Count;
        // 25 is the full 5 by 5, while 45 is 7 by 7 less four. The height of 0 does not empty a
        // circle.
        Assert.Equal((25, 45), (Cells(5), Cells(7)));
    }

    [Fact]
    public void Single_cells_and_directions() {
        Assert.True(CheckCellValidLua(1, -1, 0, 0, SelectorType.Quad, AnchorType.Top, 1, 1, Direction.Top, false));
        Assert.False(CheckCellValidLua(2, 0, 0, 0, SelectorType.Quad, AnchorType.Top, 1, 1, Direction.Top, false));
        Assert.True(CheckCellValidLua(-3, -3, 0, 0, SelectorType.Rect, AnchorType.Top, 4, 1, Direction.TopRight, false));
        // An offset of (5, 2) still goes to the axis and (2, 2) to the diagonal; a point asked
        // about itself answers Bottom.
        Assert.Equal([Direction.Right, Direction.TopRight, Direction.Bottom, Direction.Bottom],
            [FindDirectionByPoint(0, 0, 5, 2), FindDirectionByPoint(0, 0, 2, 2), FindDirectionByPoint(0, 0, -1, -3), FindDirectionByPoint(3, 3, 3, 3)]);
    }
}
