/*
 * Checks the shared helpers: height values, number and range tests, thinning of path points, walks
 * along a segment and the search around a point. The path, t and found are used again by later
 * checks of their groups, so the order of the lines there matters. Predicates passed as lambdas
 * stand for the map, so that no scene is needed.
 */
using System.Numerics;

namespace TqSceneSpace;

internal sealed class TesterSpaceCommon : TesterBase {
    public override void DoTest() {
        Group("height values");
        AreEqual(10000, SpaceCommon.HeightToNormalizeValue(0), "height 0");
        AreEqual(0, SpaceCommon.NormalizeValueToHeight(10000), "height value 10000");
        // −1000 would give 10000 − 20000 = −10000 and is held at 0. Likewise 5000 would give
        // 110000 and is held at 32767, the highest 15-bit value.
        AreEqual(0, SpaceCommon.HeightToNormalizeValue(-1000), "a height below the lowest");
        AreEqual(32767, SpaceCommon.HeightToNormalizeValue(5000), "a height above the highest");
        AreEqual(32767, SpaceCommon.HeightToNormalizeValue(SceneSpaceStatic.MAX_HEIGHT), "the highest height");
        // A range or an offset is only scaled by 20, without the 10000 that stands for height 0;
        // an offset keeps its sign.
        AreEqual(2000, SpaceCommon.HeightRangeToNormalizeValue(100), "a range of 100 m");
        AreEqual(-20, SpaceCommon.HeightOffsetToNormalizeValue(-1), "an offset of −1 m");

        Group("numbers");
        // Thousandths, cut off rather than rounded: 3141.59 gives 3141.
        AreEqual(3141, SpaceCommon.FixedValue(3.14159f), "FixedValue");
        AreEqual(5, SpaceCommon.Clamp(5, 0, 10), "Clamp inside");
        AreEqual(6, SpaceCommon.Clamp(5, 6, 10), "Clamp below");
        AreEqual(4, SpaceCommon.Clamp(5, 0, 4), "Clamp above");
        // Bounds in the wrong order still hold 5 between 0 and 10.
        AreEqual(5, SpaceCommon.Clamp(5, 10, 0), "Clamp with swapped bounds");
        IsTrue(SpaceCommon.FloatEquals(3.0001f, 3), "floats a hair apart");
        IsFalse(SpaceCommon.FloatEquals(3.01f, 3), "floats farther apart");
        IsTrue(SpaceCommon.FloatEquals(new Vector3(1.0001f, 2.0001f, 3.0001f), new Vector3(1, 2, 3)), "vectors a hair apart");
        IsTrue(SpaceCommon.AngleEquals(45.05f, 45, 0.1f), "angles within the difference");
        IsFalse(SpaceCommon.AngleEquals(45.5f, 45, 0.1f), "angles beyond the difference");
        IsTrue(SpaceCommon.IsInRange(new Vector2(5, 5), Vector2.Zero, new Vector2(10, 10)), "inside a box");
        IsFalse(SpaceCommon.IsInRange(new Vector2(15, 5), Vector2.Zero, new Vector2(10, 10)), "outside a box");

        Group("path points");
        List<SpacePosition> path = [];
        // The third point continues the line of the first two, so only the two ends remain.
        foreach (SpacePosition point in (ReadOnlySpan<SpacePosition>)[(0, 0, 0), (1, 1, 0), (2, 2, 0)]) SpaceCommon.AddSmoothPosition(path, point);
        AreEqual(2, path.Count, "points on one line");
        // From (2, 2) to (3, 1) the direction changes, so the corner stays and the path grows.
        SpaceCommon.AddSmoothPosition(path, (3, 1, 0));
        AreEqual(3, path.Count, "points after a turn");
        path.Clear();
        // The points are the centres of the cells (0, 0), (1, 1) and (2, 2), a diagonal line of
        // cells.
        foreach (float at in (ReadOnlySpan<float>)[0.5f, 1.5f, 2.5f]) SpaceCommon.AddGridSmoothPosition(path, (at, at, 0));
        AreEqual(2, path.Count, "points in one line of cells");

        Group("segments");
        IsTrue(SpaceCommon.WalkOnSegment(Vector2.Zero, new Vector2(5, 0), _ => true, out float t, 0.05f), "a free walk arrives");
        AreEqual(1, t, "fraction of a free walk");
        IsFalse(SpaceCommon.WalkOnSegment(Vector2.Zero, new Vector2(5, 0), point => point.X < 3, out t, 0.05f), "a blocked walk stops");
        // The way is barred from X = 3, a fraction of 3 / 5 = 0.6. The walk must end just before
        // it, at X = 2.999; the narrow tolerance would reject 0.6 itself.
        AreEqual(0.5998f, t, "fraction of a blocked walk", 0.00005f);
        IsTrue(SpaceCommon.FindOnSegment(Vector2.Zero, new Vector2(5, 0), (point, _, _) => point.X > 2, out t), "a stretch is found");
        // The condition starts to hold just past X = 2, and 2 / 5 = 0.4.
        AreEqual(0.4f, t, "fraction of the found stretch");

        Group("rings");
        Vector2 center = new(5, 5);
        Vector2 far = new(10, 10);
        IsTrue(
            SpaceCommon.SearchAround(center, 0, 5, 1, p => p.X >= 7 && p.Y >= 7, out Vector2 found, Vector2.Zero, far, 10000), "a point is found");
        // The accepted point nearest to (5, 5), two away on both axes.
        AreEqual(new Vector2(7, 7), found, "the found point");
        IsFalse(SpaceCommon.SearchAround(center, 0, 2, 1, _ => false, out found, Vector2.Zero, far, 10000), "no point is accepted");
        // A failed search still sets the point, so a caller must go by the returned bool.
        AreEqual(center, found, "the centre stands for no point");
    }
}
