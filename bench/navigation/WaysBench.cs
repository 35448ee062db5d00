/*
 * Builds a square map with walls, loads it into TqSpace as cells and as way points, and times
 * searches for ways and questions from Lua on it. The order in Run matters: Load fills the static
 * TqSpace, then the shared path array is handed over, and Ways, Walkers and Questions work on what
 * is there. Ways checks that the ways it finds join the two ends, so a broken search ends with an
 * exception and not with a good time.
 */
using System.Numerics;
using Builder;
using Client.Navigation;
using Client.Scripts;
using Engine;
using TqSceneSpace;

namespace Bench;

/// <summary>What scripts pay for questions about ways, beside the walk space itself.</summary>
public static class WaysBench {
    /// <summary>
    /// Size is the side of the map in metres, Loops the questions in one call of a script, Crowd
    /// the number of walkers.
    /// </summary>
    const int Size = 240, Loops = 1000, Crowd = 100;

    [Bench("navigation", "a way of more than 200 m among walls: its first part, and the whole of it over way points and over all cells, with their lengths; a crowd that asks for ways; places asked from a script")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        try {
            Load();
            ScriptTypes.Add(Client.Navigation.Exports.Types);
            using var env = new LuaEnv();
            LuaArrAccessAPI.RegisterPinFunc(env.State);
            var path = LuaArrAccessAPI.CreateLuaShareAccess();
            env.Global.Set("path", path);
            env.DoString("numbers = {} for i = 1, 2000 do numbers[i] = 0 end lua_safe_pin_bind(numbers, path)");
            // The searches with a shared array leave their result in this one, where Ways reads
            // it.
            TqSpace.SetSharedPathDataAccess(path);
            Ways(report, path);
            Walkers(report);
            Questions(report, env);
        } finally {
            // TqSpace is static and would keep this map for whatever runs next in the process.
            TqSpace.ClearData();
            App.Stop();
        }
    }

    // Walls across the whole place, each with a gap, by turns at either end.
    static void Load() {
        var solids = new List<Vector3>();
        Box(new(0, -1, 0), new(Size, 0, Size));
        // Six walls, 3 high and 1 thick, at z = 20, 60, 100, 140, 180 and 220. For 20, 100 and 180
        // the rest of z / 80 is 20, so they reach from 0 to 210 with the gap at the high end; the
        // others reach from 30 to 240 with the gap at the low end. A way through has to swing from
        // side to side.
        for (int z = 20; z < Size; z += 40) Box(new(z % 80 == 20 ? 0 : 30, 0, z), new(z % 80 == 20 ? Size - 30 : Size, 3, z + 1));
        var map = new WalkMap(new(AppContext.BaseDirectory, "Bench.dll"), default, new(Size), -1, solids, null);
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        string grid = Path.Combine(folder, "grid"), points = Path.Combine(folder, "points");
        // The map goes through files since both readers below take it from there.
        File.WriteAllBytes(grid, map.ToFile());
        File.WriteAllBytes(points, new WalkNet(map, null).ToFile());
        var data = DynamicMapData.ParseFromFilePath(grid, true)!;
        var net = new WayPointMapRuntimeData();
        net.ReadFromFile(new(Vexmoor.FileStreamNI.OpenFile(points, 0), 0, 0), "");
        // LoadedMaps has to be filled before the two loads below read from it. It is emptied right
        // after them, so that it doesn't hold on to data that is disposed.
        LoadedMaps.GridName = "a_dynamicmapdata.bytes";
        LoadedMaps.Grid = new(Size, Size, data);
        LoadedMaps.WayPointName = "a_waypointruntimedata.bytes";
        LoadedMaps.WayPoints = net;
        TqSpace.LoadSpace("adata.bytes");
        TqSpace.TryLoadWayPoints("adata.bytes");
        (LoadedMaps.GridName, LoadedMaps.Grid, LoadedMaps.WayPointName, LoadedMaps.WayPoints) = (null, null, null, null);
        data.Dispose();

        // Adds the top and the bottom of a box, two triangles each, and no sides. The corners of
        // the top run so that (b - a) x (c - a) points up; the bottom has them the other way round
        // and faces down. The two heights must differ, or both would count as the top.
        void Box(Vector3 low, Vector3 high) {
            foreach (float y in (ReadOnlySpan<float>)[high.Y, low.Y]) {
                Vector3 a = new(low.X, y, low.Z), b = new(low.X, y, high.Z), c = new(high.X, y, high.Z), d = new(high.X, y, low.Z);
                solids.AddRange(y == high.Y ? [a, b, c, a, c, d] : [a, c, b, a, d, c]);
            }
        }
    }

    static void Ways(BenchReport report, LuaArrAccess path) {
        // Opposite corners, 5.5 m in from the edges, so all six walls lie between them. The
        // straight line alone is 229 * 1.41, about 324 m.
        Vector3 from = new(5.5f, 0, 5.5f), to = new(Size - 5.5f, 0, Size - 5.5f);
        var (space, start, end) = (TqSpace.Space!, from.ToSpacePos(), to.ToSpacePos());
        report.Time("its first part in detail, as figures ask for it", () => TqSpace.GenericFindPathWithShareArr(from, to, 0.1f));
        // The first slot tells whether the search found something; 1 or less counts as no way.
        if (path.GetInt(1) <= 1) throw new InvalidOperationException("no way");
        List<SpacePosition>? way = null;
        var byPoints = Whole("the whole way, found over way points", () => {
            var route = space.CreatePathByWayPoints(start, end);
            route.StartFindPath(0, null, true);
            way = route.PartDetailPath;
        });
        var byCells = Whole("the whole way, found over all cells",
            () => space.AStarFindPath(null, start, end, out way, false, int.MaxValue, int.MaxValue, false));
        // If the cells took 20 ms for 400 m and the way points 4 ms for 440 m, this would say 5.0
        // times as fast and 1.10 times as long.
        report.Line($"over way points {byCells.Time / byPoints.Time:0.0} times as fast, for a way {byPoints.Length / byCells.Length:0.00} times as long");

        (double Time, float Length) Whole(string what, Action find) {
            // The search must set the way anew, since the list of the one before would pass the
            // same check. Each end may be up to 1 m off.
            var figure = report.Time(find);
            if (way is not { Count: > 1 } || way[0].Distance2D(start) > 1 || way[^1].Distance2D(end) > 1)
                throw new InvalidOperationException($"{what}: it doesn't lead from one end to the other");
            // Pairs each point with the next, so n points give n - 1 distances. Heights don't
            // count.
            float length = way.Zip(way.Skip(1), static (a, b) => a.Distance2D(b)).Sum();
            report.Line($"{what}: {figure}, {length:0} m");
            return (figure, length);
        }
    }

    // Each to another place of its own, anywhere behind the walls.
    static void Walkers(BenchReport report) {
        var random = new Random(7);
        // One place more than there are walkers: walker i goes from place i to place i + 1, so 101
        // places make 100 ways. The fixed seed gives the same places in each run.
        Vector3[] places = [.. Enumerable.Range(0, Crowd + 1).Select(_ => Free())];
        double seconds = report.Time(() => { for (int i = 0; i < Crowd; i++) TqSpace.GenericFindPathWithShareArr(places[i], places[i + 1], 0.1f); });
        // The time is that of the whole crowd asking once. At one round a second, 0.05 s of work
        // is 5.0 % of a core.
        report.Line($"{Crowd} walkers, each of which asks for a new way every second: {seconds * 100:0.0} % of a core");

        Vector3 Free() {
            while (true) {
                // The half puts the place in the middle of a square metre, from 0.5 to 239.5.
                // Places that can't be walked on, such as those in walls, are drawn again.
                var place = new Vector3(random.Next(Size) + 0.5f, 0, random.Next(Size) + 0.5f);
                if (TqSpace.IsWalkable(place.X, place.Z)) return place;
            }
        }
    }

    static void Questions(BenchReport report, LuaEnv env) {
        // Walks over x from 0 to 199 at z = 9, which lies before the first wall.
        Ask("the height of a place", "sum = sum + TqSpace.GetHighestWalkHeight(i % 200, 9)");
        Ask("whether one can stand somewhere", "if TqSpace.IsWalkable(i % 200, 9) then sum = sum + 1 end");

        void Ask(string what, string code) {
            string text = $"local TqSpace = TqSpace return function() local sum = 0 for i = 1, {Loops} do {code} end return sum + 0.0 end";
            var loop = (LuaFunction)env.DoString(text)[0]!;
            double seconds = report.Time(() => loop.Ask<double>());
            // 1000 questions in 0.0001 s would be 10.0 million a second.
            report.Line($"{what}, asked from a script: {Loops / seconds / 1e6:0.0} million a second");
            report.Allocated(what, () => loop.Ask<double>());
        }
    }
}
