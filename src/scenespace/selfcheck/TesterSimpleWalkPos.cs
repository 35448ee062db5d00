/*
 * Checks the walk position, a cell with a height value packed into Data. It goes through packing,
 * conversion to and from heights and space positions, equality, the distance estimate and the
 * eight directions. Height values count from 10000 at height 0, with 20 to the metre, and the
 * expected heights follow from that.
 */
namespace TqSceneSpace;

internal sealed class TesterSimpleWalkPos : TesterBase {
    public override void DoTest() {
        Group("fields");
        SimpleWalkPos pos = new(100, 200, 5000);
        SimpleWalkPos decoded = SimpleWalkPos.Decode(pos.Data);
        AreEqual((100, 200), new IntVector2(decoded.X, decoded.Y), "decoded cell");
        AreEqual(5000, decoded.HeightValue, "decoded height value");
        AreEqual((100, 200), new IntVector2(pos.Grid.X, pos.Grid.Y), "Grid");
        // The initializer runs after the constructor, so 4000 replaces 3000: (4000 − 10000) / 20 =
        // −300. Center adds half a cell to both axes.
        pos = new SimpleWalkPos(50, 75, 3000) { HeightValue = 4000 };
        AreEqual((50.5f, 75.5f, -300), pos.Center, "Center after a change of height");
        // 0 − 1 wraps round to 65535, the highest 16-bit value, rather than turning negative. The
        // next check makes sure that the wrap does not spill into the row.
        AreEqual(65535, (new SimpleWalkPos(0, 7, 9) + (-1, 0)).X, "a step left of the first column");
        AreEqual(7, (new SimpleWalkPos(0, 7, 9) + (-1, 0)).Y, "the row after that step");

        AreEqual("(15,23,1000)", (new SimpleWalkPos(10, 20, 1000) + (5, 3)).ToString(), "sum with an offset");

        Group("height conversion");
        // These heights give values from 0 to 30000, inside the range, so none is cut off and each
        // can be restored.
        foreach (float height in (ReadOnlySpan<float>)[-500, -250, 0, 100, 500, 1000]) {
            float restored = new SimpleWalkPos(0, 0, SpaceCommon.HeightToNormalizeValue(height)).Center.Z;
            AreEqual(height, restored, $"restored height {height}", 0.1f);
        }

        Group("position conversion");
        // Gives the corner of the cell, without the half cell that Center adds.
        AreEqual((10, 20, -250), new SimpleWalkPos(10, 20, 5000).ToSpacePosition(), "ToSpacePosition");
        SpacePosition corner = SimpleWalkPos.ConvertFromSpacePosition((15.7f, 25.3f, 100)).ToSpacePosition();
        AreEqual((15, 25), corner.GridPos, "cell of a converted position");
        AreEqual(100, corner.Z, "height of a converted position", 1);
        SpacePosition outside = new(-0.5f, 0);
        // The same X of −0.5 is cut off to column 0 here but rounded down to −1 by GridPos, so the
        // two ways to a cell disagree left of the grid.
        AreEqual(0, SimpleWalkPos.ConvertFromSpacePosition(outside).X, "column of a position left of the grid, cut off");
        AreEqual(-1, outside.GridPos.X, "and rounded down");

        Group("comparison");
        IsTrue(new SimpleWalkPos(10, 20, 3000) == new SimpleWalkPos(10, 20, 3000), "equal walk positions");
        AreEqual(new SimpleWalkPos(10, 20, 3000).GetHashCode(), new SimpleWalkPos(10, 20, 3000).GetHashCode(), "hash of equal walk positions");
        // One step of the height value is enough to make positions unequal, while GridEqual
        // ignores the height.
        IsTrue(new SimpleWalkPos(10, 20, 3000) != new SimpleWalkPos(10, 20, 3001), "another layer of the cell");
        IsTrue(new SimpleWalkPos(10, 20, 3000).GridEqual(new SimpleWalkPos(10, 20, 3001)), "the same cell");
        IsFalse(new SimpleWalkPos(10, 20, 3000).GridEqual(new SimpleWalkPos(11, 20, 3000)), "the next cell");

        Group("distance estimate");
        SimpleWalkPos from = new(0, 0, 1000);
        // Three diagonal steps of about 1.414 and one straight step: 4.242 + 1 = 5.242.
        AreEqual(5.242f, from.TentativeDistance(new SimpleWalkPos(3, 4, 1000)), "on one level");
        // The climb of 1000 height values, or 50 m, adds 5. The way back costs the same, so going
        // down is not cheaper.
        AreEqual(10.242f, from.TentativeDistance(new SimpleWalkPos(3, 4, 2000)), "with a climb");
        AreEqual(10.242f, new SimpleWalkPos(3, 4, 2000).TentativeDistance(from), "back again");
        AreEqual(0, from.TentativeDistance(from), "to itself");

        Group("directions");
        // Starts far from column and row 0, so that no step wraps round.
        SimpleWalkPos center = new(50, 50, 1000);
        foreach (IntVector2 direction in SimpleWalkPos.EightDirections) {
            SimpleWalkPos moved = center + direction;
            // Taking 50 from both axes of the new cell must give back the direction.
            AreEqual(direction, new IntVector2(moved.X, moved.Y) - 50, $"step {direction}");
        }
    }
}
