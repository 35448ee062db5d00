/*
 * Pins down the small helpers under the path search: walking and searching along a segment, the
 * ring search around a point, the choice of a layer, the test for reaching a target, and the
 * priority queue. Most checks hand in a callback that counts or records its calls, so they show
 * how often and where a helper asks as well as what it returns.
 */
using System.Numerics;

namespace TqSceneSpace.Tests;

public class WalksTests {
    [Fact]
    public void Walk_through_a_corner_asks_on_both_sides_of_it() {
        List<Vector2> asked = [];
        bool Check(Vector2 point) {
            asked.Add(point);
            return true;
        }
        Assert.True(SpaceCommon.WalkOnSegment(Vector2.Zero, new Vector2(3, 3), Check, out float t, 0.05f));
        Assert.Equal(1, t);
        // Three cells and the end point make 4, as on the straight walk below. The corners at (1,
        // 1) and (2, 2) add two questions each.
        Assert.Equal(3 + 1 + 4, asked.Count);
        // At the first corner the cell above, (0, 1), is asked about before the one to the right,
        // (1, 0).
        Assert.Equal((0, 1), (Math.Floor(asked[1].X), Math.Floor(asked[1].Y)));
        Assert.Equal((1, 0), (Math.Floor(asked[2].X), Math.Floor(asked[2].Y)));

        asked.Clear();
        Assert.True(SpaceCommon.WalkOnSegment(Vector2.Zero, new Vector2(3, 0), Check, out _, 0.05f));
        Assert.Equal(3 + 1, asked.Count);
    }

    [Theory]
    [InlineData(1, 1, 1, 1, true, 1)] // no length
    [InlineData(0, 0, 20000, 0, false, 0.5)] // ends after 10,000 cells
    [InlineData(0, 0, float.NaN, 0, false, 1)]
    [InlineData(0, 0, float.PositiveInfinity, 5, false, 0)]
    public void Every_walk_ends(float startX, float startY, float endX, float endY, bool arrives, double t) {
        // The callback allows everything, so only the walk's own limits can stop it. 10,000 of
        // 20,000 cells give 0.5. The NaN case fails with 1, so callers must go by the result and
        // not by the share walked.
        Assert.Equal(arrives, SpaceCommon.WalkOnSegment(
            new Vector2(startX, startY), new Vector2(endX, endY), _ => true, out float walked, SpaceCommon.DEFAULT_CROSS_POINT_WIDTH));
        Assert.Equal(t, walked, 0.001);
    }

    [Fact]
    public void Find_tells_a_match_at_the_end_from_none() {
        Vector2 end = new(5, 0);
        // The exact comparison with 5 holds only if the end point itself is handed to the
        // callback, not one just short of it.
        Assert.True(SpaceCommon.FindOnSegment(Vector2.Zero, end, (point, _, _) => point.X == 5, out float t));
        Assert.Equal(1, t);
        Assert.False(SpaceCommon.FindOnSegment(Vector2.Zero, end, (_, _, _) => false, out t));
        Assert.Equal(0, t);
    }

    [Theory]
    [InlineData(0, 20, 1, 10000, 11 * 11)] // every point of the box
    [InlineData(0, 20, 1, 5, 5)]
    [InlineData(-1, 20, 1, 10000, 0)]
    [InlineData(3, 2, 1, 10000, 0)]
    [InlineData(0, 20, 0, 10000, 0)]
    [InlineData(0, 20, float.NaN, 10000, 0)]
    [InlineData(0, float.PositiveInfinity, 1, 10000, 11 * 11)]
    public void Ring_search_asks_within_its_limits(float min, float max, float step, int maxCheckCount, int expected) {
        int checks = 0;
        // The box from (0, 0) to (10, 10) has 11 * 11 points at step 1, and its corners lie well
        // within 20 of the centre. An endless radius must stop at the same 121. A negative
        // minimum, a minimum above the maximum, or a step of 0 or NaN asks nothing.
        Assert.False(SpaceCommon.SearchAround(new Vector2(5, 5), min, max, step, _ => {
            checks++;
            return false;
        }, out Vector2 found, Vector2.Zero, new Vector2(10, 10), maxCheckCount));
        Assert.Equal(expected, checks);
        // When nothing is found the centre comes back, so the point means a match only together
        // with a true result.
        Assert.Equal(new Vector2(5, 5), found);
    }

    [Theory]
    [InlineData(new[] { 130, 100 }, 130, true)]
    [InlineData(new[] { 200, 50, 150 }, 50, false)]
    [InlineData(new int[0], -1, false)]
    public void Nearest_layer_is_the_first_within_a_step_or_else_the_closest(int[] heights, int selected, bool stops) {
        GridWalkLayerSelectorNearest selector = GridWalkLayerSelectorNearest.Get(100);
        // Any stops at the first Found, so 130, which is 30 away, wins before the exact 100 is
        // seen. In the second case 50 and 150 are both 50 away, too far for a step, and the
        // earlier one is kept.
        Assert.Equal(stops, heights.Any(height => selector.CheckHeight(height) == EGridWalkLayerCheckResult.Found));
        Assert.Equal(selected, selector.OutHeightValue);
    }

    [Theory]
    [InlineData(5f, 0f, 0, true)]
    [InlineData(4.9f, 0f, 0, false)]
    [InlineData(0f, 0f, 20, true)]
    [InlineData(0f, 0.5f, 20, false)]
    public void Target_counts_as_reached_within_the_limits(float distance, float heightDiff, int climb, bool reached) =>
        Assert.Equal(reached, CheckWithTargetDistance.Get(distance, heightDiff).CheckPosWithTarget(new(0, 0, 1000), new(3, 4, 1000 + climb)));

    /// <summary>
    /// Each element has a lower priority value than all before it, so each goes in at the front and
    /// the last one, 99999, comes out first. The count after that shows that neither refused
    /// element was added.
    /// </summary>
    [Fact]
    public void Queue_grows_to_its_limit_and_stays_whole_beyond_it() {
        PriorityQueue<int, int> queue = new(0);
        for (int i = 0; i < 100000; i++) queue.Enqueue(i, -i);
        Assert.StartsWith(
            "PriorityQueue capacity exceeded practical limit: requested=100001, _nodes.Length=100000, _size=100000, minCapacity=100001",
            Assert.Throws<InvalidOperationException>(() => queue.Enqueue(1, 1)).Message);
        Assert.False(queue.TryEnqueue(1, 1));
        Assert.Equal((99999, 100000 - 1), (queue.Dequeue(), queue.Count));
        queue.Clear();
        Assert.Equal("Queue is empty", Assert.Throws<InvalidOperationException>(() => queue.Dequeue()).Message);
        Assert.Throws<ArgumentOutOfRangeException>("capacity", () => queue.EnsureCapacity(-1));
        Assert.Throws<ArgumentOutOfRangeException>("initialCapacity", () => new PriorityQueue<int, int>(-1));
    }
}
