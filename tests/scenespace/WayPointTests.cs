/*
 * Covers the net of way points laid over a scene and the routes worked out along it.
 * AddWayPointLink builds the net one direction at a time, and searches by link cost look only at
 * these links, while the nearest way point and the detailed stretches also depend on the ground. A
 * route is made once, begun with StartFindPath and carried on with ContinueFindPath, each call
 * leaving its result in the route's error code, path and indexes. Obstacles are added as a dynamic
 * group, which must be enabled before it blocks.
 */
using static TqSceneSpace.Tests.GridPicture;

namespace TqSceneSpace.Tests;

public class WayPointTests {
    private const int GROUND = 10000;

    [Fact]
    public void Nearest_way_point_is_one_that_can_be_walked_to() {
        SceneSpaceDynamic space = Field(40, 20);
        SimpleWalkPos a = new(0, 5, GROUND);
        SimpleWalkPos b = new(11, 5, GROUND);
        // With no way point near, the default value comes back. Its height value is 0, so it
        // cannot be mistaken for a node on this ground.
        Assert.Equal(default, space.FindNearestWayPoint(a, 10));
        Link(space, a, b, 5);
        Assert.Equal(a, space.FindNearestWayPoint(a, 0));
        // One square over, but nearer.
        Assert.Equal(b, space.FindNearestWayPoint(new(9, 5, GROUND), 10));
        // The reach counts squares of 10 cells. With 0 only the square of (9, 5) is looked at,
        // which holds a but not b at x = 11, and -1 looks at none.
        Assert.Equal(a, space.FindNearestWayPoint(new(9, 5, GROUND), 0));
        Assert.Equal(default, space.FindNearestWayPoint(new(9, 5, GROUND), -1));
        // The largest reach must neither overflow nor run on without end.
        Assert.Equal(b, space.FindNearestWayPoint(new(39, 5, GROUND), int.MaxValue));

        // Walled off, and then built over.
        space.AddDynamic(1, null, Enumerable.Range(0, 20).Select(y => At(10, y)).ToList(), null, 1, null);
        space.SetDynamicGroupEnable(1, true);
        Assert.Equal(a, space.FindNearestWayPoint(new(9, 5, GROUND), 10));
        // The group is already enabled, so the new cell blocks at once.
        space.AddDynamic(1, null, [At(0, 5)], null, 1, null);
        Assert.Equal(default, space.FindNearestWayPoint(new(9, 5, GROUND), 10));
    }

    [Fact]
    public void Cheapest_chain_follows_the_links_one_way() {
        // The way points may lie outside this single cell, since only links count here.
        SceneSpaceDynamic space = Field(1, 1);
        SimpleWalkPos[] p = Enumerable.Range(0, 5).Select(i => new SimpleWalkPos(i, 0, GROUND)).ToArray();
        Link(space, p[0], p[1], 5);
        Link(space, p[1], p[2], 5);
        Link(space, p[0], p[2], 20);
        space.AddWayPointLink(p[2], p[3], 1);
        // Through p[1] the cost is 5 + 5 = 10, against 20 for the direct link.
        Assert.Equal([p[0], p[1], p[2]], space.GetShortestWayPointPath(p[0], p[2]));
        // Adding a link again replaces its cost, for this direction only: going out the direct
        // link now costs 3, while coming back it is still 20 and loses to 10.
        space.AddWayPointLink(p[0], p[2], 3);
        Assert.Equal([p[0], p[2]], space.GetShortestWayPointPath(p[0], p[2]));
        Assert.Equal([p[2], p[1], p[0]], space.GetShortestWayPointPath(p[2], p[0]));
        Assert.Equal([p[0]], space.GetShortestWayPointPath(p[0], p[0]));
        // Nothing leads on from the last one, or to it at all.
        Assert.Empty(space.GetShortestWayPointPath(p[0], p[3]));
        Assert.Empty(space.GetShortestWayPointPath(p[0], p[4]));
    }

    [Fact]
    public void Way_points_of_a_monster_come_nearest_first() {
        SceneSpaceDynamic space = Field(40, 1);
        SimpleWalkPos[] p = Enumerable.Range(0, 4).Select(i => new SimpleWalkPos(i * 10, 0, GROUND)).ToArray();
        for (int i = 1; i < p.Length; i++) Link(space, p[i - 1], p[i], 10);
        // Added in the wrong order on purpose: p[1] is 10 away from p[0] and p[3] is 30, and the
        // result must be sorted by that. The last argument chooses between all of them and the
        // nearest alone.
        space.AddMonsterToWayPoint(7, p[3]);
        space.AddMonsterToWayPoint(7, p[1]);
        Assert.Equal([p[1], p[3]], space.FindNearestMonsterWayPoints(p[0], 7, true));
        Assert.Equal([p[1]], space.FindNearestMonsterWayPoints(p[0], 7, false));
        Assert.Empty(space.FindNearestMonsterWayPoints(p[0], 8, true));
        space.ClearMonsterWayPoints();
        Assert.Empty(space.FindNearestMonsterWayPoints(p[0], 7, true));
    }

    [Fact]
    public void Search_radius_follows_the_spread_of_the_way_points() {
        SceneSpaceDynamic space = Field(1, 1);
        using RecordingLogger logger = new();
        Assert.Equal(10, space.EstimateRecommendedSearchRadius());
        Assert.Equal(["Warn [Waypoint Distribution Analysis] The waypoint network is not initialized"], logger.Lines);
        // Puts one way point into each of 3 by 3 squares, which gives the average of 1.00 and the
        // deviation of 0.00. The first one links to itself and still counts.
        for (int i = 0; i < 9; i++) space.AddWayPointLink(new(i % 3 * 10, i / 3 * 10, GROUND), new(0, 0, GROUND), 1);
        Assert.Equal(3, space.EstimateRecommendedSearchRadius());
        Assert.Contains("Info [Waypoint distribution analysis] Grid range: X[0, 2] (3), Y[0, 2] (3)", logger.Lines);
        Assert.Contains("Info [Waypoint distribution analysis] Number of waypoints per grid - average: 1.00, standard deviation: 0.00", logger.Lines);
        Assert.Equal(9, space.DebugGetWayPoints().Count);
        Assert.Equal([At(0, 0)], space.DebugGetWayPointConnections()[At(20, 10)]);

        space = Field(1, 1);
        // Two way points 18 squares apart leave 17 empty squares between them, so the advised
        // radius goes up to 20.
        Link(space, new(0, 0, GROUND), new(180, 0, GROUND), 1);
        Assert.Equal(20, space.EstimateRecommendedSearchRadius());
    }

    [Fact]
    public void Route_is_worked_out_stretch_by_stretch() {
        SceneSpaceDynamic space = Field(100, 20);
        for (int x = 10; x < 90; x += 10) Link(space, new(x, 10, GROUND), new(x + 10, 10, GROUND), 10);
        // The third way point is fenced in; the route passes it over.
        space.AddDynamic(1, null, [At(29, 10), At(31, 10), At(30, 9), At(30, 11)], null, 1, null);
        space.SetDynamicGroupEnable(1, true);

        SceneSpaceDynamicPathByWayPoints route = space.CreatePathByWayPoints(At(9, 3), At(92, 3));
        route.StartFindPath(5, null, true);
        // Nine way points with the start and the end make 11. A start with 5 covers the points 0
        // to 4, and the fenced one at x = 30 is number 3.
        Assert.Equal((PathFindErrorCode.None, 11, 0, 4), (route.ErrorCode, route.WayPoints.Count, route.PartDetailStartPointIdx, route.PartDetailEndPointIdx));
        SpacePosition last = At(9, 3);
        int stretches = 0;
        while (route.PartDetailPath.Count > 0) {
            Assert.Equal(last.GridPos, route.PartDetailPath[0].GridPos);
            StaticGridTests.AssertWalkable(space, route.PartDetailPath);
            last = route.PartDetailPath[^1];
            stretches++;
            // Goes on from where the last stretch ended, 3 points further each time: 4, 7, 10. At
            // the end of the route the path comes back empty, which ends the loop.
            route.ContinueFindPath(3, null, true);
        }
        Assert.Equal((3, At(92, 3), 10), (stretches, last, route.PartDetailEndPointIdx));

        // One point is the start alone, and a count of 0 in the next call means all the rest of
        // the way.
        route.StartFindPath(1, null, false);
        Assert.Equal([At(9, 3)], route.PartDetailPath);
        route.ContinueFindPath(0, null, false);
        Assert.Equal(At(92, 3), route.PartDetailPath[^1]);
    }

    [Fact]
    public void Stretch_without_a_way_tries_the_points_beyond_it() {
        SceneSpaceDynamic space = Field(60, 20);
        for (int x = 10; x < 50; x += 10) Link(space, new(x, 10, GROUND), new(x + 10, 10, GROUND), 10);
        // Start and end lie on way points and are not listed twice, so the points are x = 10 to 50
        // with numbers 0 to 4.
        SceneSpaceDynamicPathByWayPoints route = space.CreatePathByWayPoints(At(10, 10), At(50, 10));
        // The stretch should end at point 1, which is now closed in, so the search moves on to
        // point 2.
        Fence(space, 20);
        route.StartFindPath(2, null, true);
        Assert.Equal((PathFindErrorCode.None, 0, 2), (route.ErrorCode, route.PartDetailStartPointIdx, route.PartDetailEndPointIdx));
        Assert.NotEmpty(route.PartDetailPath);

        // Now no point after the start can be reached, not even the end.
        foreach (int x in new[] { 30, 40, 50 }) Fence(space, x);
        route.StartFindPath(2, null, true);
        Assert.Equal(PathFindErrorCode.SegmentPathFindFailed, route.ErrorCode);
        Assert.Empty(route.PartDetailPath);

        route.StartFindPath(-4, null, true);
        Assert.Equal(PathFindErrorCode.InvalidWayPointIndexRange, route.ErrorCode);
        // After a failed start there is no stretch to go on from, so the error stays.
        route.ContinueFindPath(2, null, true);
        Assert.Equal(PathFindErrorCode.InvalidWayPointIndexRange, route.ErrorCode);
    }

    [Fact]
    public void Without_a_net_one_search_has_to_do() {
        // Column 5 cuts the last column off from the rest, while the wall in the middle row can be
        // walked round.
        SceneSpaceDynamic space = Build(".....#.", ".###.#.", ".....#.");
        SceneSpaceDynamicPathByWayPoints route = space.CreatePathByWayPoints(At(0, 1), At(4, 1));
        route.StartFindPath(5, null, true);
        // Without any way points the route is just start and end, joined by one ordinary search.
        Assert.Equal((PathFindErrorCode.None, 2, 1), (route.ErrorCode, route.WayPoints.Count, route.PartDetailEndPointIdx));
        Assert.Equal(At(4, 1), route.PartDetailPath[^1]);
        route.ContinueFindPath(5, null, true);
        Assert.Empty(route.PartDetailPath);

        route = space.CreatePathByWayPoints(At(0, 1), At(6, 1));
        route.StartFindPath(5, null, true);
        Assert.Equal(PathFindErrorCode.StartWayPointNotFound, route.ErrorCode);
        space.AddWayPointLink(new(0, 0, GROUND), new(6, 0, GROUND), 1);
        // The same route now finds a way point near its start, so the net is read at each start
        // and not when the route is made. The point at (6, 0) has no link of its own yet and does
        // not count for the end.
        route.StartFindPath(5, null, true);
        Assert.Equal(PathFindErrorCode.EndWayPointNotFound, route.ErrorCode);
        space.AddWayPointLink(new(6, 0, GROUND), new(6, 2, GROUND), 1);
        // Both ends now have a way point, but the only link between the two sides leads the other
        // way.
        route = space.CreatePathByWayPoints(At(6, 1), At(0, 1));
        route.StartFindPath(5, null, true);
        Assert.Equal(PathFindErrorCode.WayPointNetUnreachableAndDirectPathFailed, route.ErrorCode);
    }

    [Fact]
    public void Way_past_all_way_points_leads_to_the_end() {
        SceneSpaceDynamic space = Field(60, 20);
        for (int x = 10; x < 50; x += 10) {
            Link(space, new(x, 10, GROUND), new(x + 10, 10, GROUND), 10);
            if (x > 10) Fence(space, x);
        }
        SceneSpaceDynamicPathByWayPoints route = space.CreatePathByWayPoints(At(10, 3), At(50, 10));
        route.StartFindPath(5, null, true);
        // The five points 0 to 4 end with three fenced ones, so the search reaches past them to
        // number 5, the end.
        Assert.Equal((PathFindErrorCode.None, 5, At(50, 10)), (route.ErrorCode, route.PartDetailEndPointIdx, route.PartDetailPath[^1]));
        StaticGridTests.AssertWalkable(space, route.PartDetailPath);
    }

    /// <summary>
    /// Blocks the four cells beside a way point and leaves its own cell free. Diagonal steps need
    /// both side cells open, so they cannot get in either.
    /// </summary>
    private static void Fence(SceneSpaceDynamic space, int x) {
        space.AddDynamic(1, null, [At(x - 1, 10), At(x + 1, 10), At(x, 9), At(x, 11)], null, 1, null);
        space.SetDynamicGroupEnable(1, true);
    }

    private static void Link(SceneSpaceDynamic space, SimpleWalkPos a, SimpleWalkPos b, int cost) {
        space.AddWayPointLink(a, b, cost);
        space.AddWayPointLink(b, a, cost);
    }

    private static SceneSpaceDynamic Field(int width, int height) => Build(Enumerable.Repeat(new string('.', width), height).ToArray());
}
