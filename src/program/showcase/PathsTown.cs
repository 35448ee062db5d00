/*
 * Lays out a grid of cells from formulas of x and y and from tables of houses and waypoints. The
 * constructor does the building, and its order matters: trees come first because they block cells,
 * the filled grid then becomes Space, and the gate and the waypoint links are added to Space last.
 * Ground gives a cell its height, while IsWall, IsParapet, Trees and Houses decide whether it is
 * blocked. The sea lies at small y, and the land climbs as y grows.
 */
using TqSceneSpace;

namespace Client.Showcase;

/// <summary>
/// A harbour town as a walk grid. The upper town lies on a cliff; stairs lead up at both ends, a sunken lane runs through it
/// under a bridge, and a wall with one gate parts its east from the rest.
/// </summary>
sealed class PathsTown {
    public const int Width = 84, Height = 60;
    public const uint Gate = 1;
    public const int GateX = 60, GateWidth = 2, GateFrom = 39, GateTo = 43;

    /// <summary>
    /// The To values are exclusive: the lane takes x 40 to 44, the bridge y 34 to 36. The lane's
    /// floor starts to rise at LaneEnd and meets the upper town Stairs cells later, at y 56.
    /// </summary>
    const int LaneFrom = 40, LaneTo = 45, LaneEnd = 46, BridgeFrom = 34, BridgeTo = 37, Stairs = 10;
    const float Pier = 0.9f, Bridge = 5.5f;

    static readonly (int X, int Y)[] wayPoints = [
        (25, 13), (15, 13), (15, 27), (25, 39), (37, 35), (47, 35), (57, 41), (64, 41), (73, 28), (73, 14), (55, 20), (42, 22), (42, 44), (42, 58), (79, 40)
    ];
    /// <summary>
    /// The numbers are indices into wayPoints, so a point put into the middle of that list shifts
    /// them. Pair (4, 5) crosses the bridge, (11, 12) runs below it in the lane, and (6, 7) goes
    /// through the gate.
    /// </summary>
    static readonly (int From, int To)[] links = [
        (0, 1), (1, 2), (2, 3), (3, 4), (4, 5), (5, 6), (6, 7), (7, 8), (7, 14), (8, 9), (9, 10), (10, 11), (0, 11), (11, 12), (12, 13), (13, 3)
    ];

    public PathsTown() {
        var random = new Random(7);
        for (int i = 0; i < 120; i++) {
            IntVector2 place = (random.Next(Width), random.Next(Height));
            // A rejected try is not repeated, so 120 is the upper limit, and a cell can come up
            // twice. In the lower town Ground exceeds Pier only more than 6 cells behind the
            // shore, as 0.6 + 0.05 * 6 = 0.9.
            if (IsPlot(place)) Trees.Add(place);
        }

        var grid = new SceneSpaceStatic(Width, Height, "showcase/paths");
        for (int x = 0; x < Width; x++)
            for (int y = 0; y < Height; y++) {
                if (Ground(x, y) is not { } height) continue;
                // A blocked cell still gets its height; only water is left out of the grid.
                grid.AddHeight(x, y, height, !IsWall(x, y) && !IsParapet(x, y) && !Trees.Contains((x, y)) && !Houses.Any(house => house.Covers(x, y)));
                // A second layer over the same cells: the lane's floor stays at 1.4 below, the
                // bridge lies at 5.5.
                if (x is >= LaneFrom and < LaneTo && y is >= BridgeFrom and < BridgeTo) grid.AddHeight(x, y, Bridge, true);
            }
        Space = new(grid);

        var gate = new List<SpacePosition>();
        // The same bounds as the opening in IsWall, 2 by 4 cells; the two must stay equal.
        for (int x = GateX; x < GateX + GateWidth; x++)
            for (int y = GateFrom; y < GateTo; y++) gate.Add(new(x, y));
        Space.AddDynamic(Gate, null, gate, null, 1, null);

        foreach (var (from, to) in links) {
            SimpleWalkPos a = WayPoint(from), b = WayPoint(to);
            // The cost is whole, so the factor keeps three decimals: a distance of 7.25 costs
            // 7250.
            int cost = (int)(a.Center.Distance(b.Center) * 1000);
            Space.AddWayPointLink(a, b, cost);
            Space.AddWayPointLink(b, a, cost);
        }
    }

    public SceneSpaceDynamic Space { get; }
    public List<IntVector2> Trees { get; } = [];

    public House[] Houses { get; } = [
        new(4, 15, 5, 4), new(29, 15, 4, 5), new(48, 14, 6, 4), new(58, 15, 4, 5), new(64, 14, 4, 4),
        new(5, 31, 5, 5), new(19, 31, 6, 4), new(29, 29, 4, 4), new(27, 43, 5, 5), new(11, 46, 6, 4), new(19, 51, 5, 4), new(33, 52, 4, 4),
        new(49, 30, 5, 4), new(50, 46, 5, 5), new(66, 33, 5, 4), new(74, 45, 5, 5), new(66, 50, 4, 5)
    ];

    public readonly record struct House(int X, int Y, int Width, int Depth) {
        public bool Covers(int x, int y, int margin = 0) => x >= X - margin && x < X + Width + margin && y >= Y - margin && y < Y + Depth + margin;
    }

    public static bool IsWall(int x, int y) => x is >= GateX and < GateX + GateWidth && y >= Cliff(x) && y is < GateFrom or >= GateTo;

    /// <summary>Low walls beside the stairs and the lane, so that nobody steps off them.</summary>
    public static bool IsParapet(int x, int y) =>
        x is 13 or 16 or 71 or 74 && y >= Cliff(x) - Stairs + 2 && y < Cliff(x)
        || x is LaneFrom - 1 or LaneTo && y >= Cliff(x) && y is < BridgeFrom or (>= BridgeTo and < LaneEnd + Stairs);

    /// <summary>The middle of a cell, on its highest layer.</summary>
    public SpacePosition At(int x, int y) {
        // Needs Space, so the constructor may ask for waypoints only after setting it.
        Space.GetHighestWalkHeight(null, (x, y), out float height);
        return new(x + 0.5f, y + 0.5f, height);
    }

    SimpleWalkPos WayPoint(int number) => SimpleWalkPos.ConvertFromSpacePosition(At(wayPoints[number].X, wayPoints[number].Y));

    static int Cliff(int x) => 25 + (int)MathF.Round(1.5f * MathF.Sin(x * 0.17f));
    static float Coast(int x) => 9 + 2 * MathF.Sin(x * 0.11f) + 1.3f * MathF.Sin(x * 0.31f);

    /// <summary>Metres above the sea; none on the water.</summary>
    static float? Ground(int x, int y) {
        // Must come before the test for water, or the pier's cells beyond the shore would be lost.
        if (x is >= 24 and < 27 && y < 12) return Pier;
        if (y < Coast(x)) return null;
        float lower = Math.Min(0.6f + 0.05f * (y - Coast(x)), 1.4f), upper = 5.2f + 0.02f * (y - Cliff(x));
        // At x 13 the cliff is at 26, so the stairs begin at y 16 with the lower height, are
        // halfway at 21 (about 3.1) and reach the upper height at 26.
        if (x is >= 13 and < 17 or >= 71 and < 75) return float.Lerp(lower, upper, Math.Clamp((y - Cliff(x) + Stairs) / (float)Stairs, 0, 1));
        if (x is >= LaneFrom and < LaneTo) return float.Lerp(lower, upper, Math.Clamp((y - LaneEnd) / (float)Stairs, 0, 1));
        return y < Cliff(x) ? lower : upper;
    }

    /// <summary>Whether a tree may grow there: off the roads and waypoints, and away from the houses.</summary>
    bool IsPlot(IntVector2 place) =>
        Ground(place.X, place.Y) is > Pier && !wayPoints.Contains((place.X, place.Y)) && !Houses.Any(house => house.Covers(place.X, place.Y, 1))
        && place.X is not (> 10 and < 19 or > 22 and < 29 or > 36 and < 49 or > 56 and < 66 or > 69 and < 77);
}
