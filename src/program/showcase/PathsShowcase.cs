using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using TqSceneSpace;

namespace Client.Showcase;

/// <summary>
/// Somebody walks through a harbour town: up the stairs, over the bridge, under it, and round the gate when it is closed.
/// Then come the ways to smooth a path, and a long route over the net of waypoints.
/// </summary>
public sealed class PathsShowcase : Component {
    const float Speed = 10, Rest = 0.6f, OpenGate = -3.6f;
    const int StretchPoints = 3;

    readonly PathsTown town = new();
    readonly List<Vector3> way = [];
    readonly List<Walk> walks = [];
    Transform eye = null!, walker = null!, gate = null!;
    MeshRenderer line = null!, net = null!;
    SceneSpaceDynamicPathByWayPoints? route;
    float oldShadowDistance, walked, rest;
    int next;
    bool gateClosed;

    enum Smoothing { None, Farthest, FewestPoints, Shortest, ShortestNearby, WayPoints }

    readonly record struct Walk(string Title, SpacePosition From, SpacePosition To, Smoothing Smoothing = Smoothing.Farthest, bool GateClosed = false);

    protected override void OnCreated() {
        oldShadowDistance = RenderPipeline.Current.ShadowDistance;
        RenderPipeline.Current.ShadowDistance = 160;
        BuildScene();

        SpacePosition pier = town.At(25, 3), mill = town.At(8, 40), tower = town.At(54, 36), garden = town.At(79, 38), laneTop = town.At(42, 57), market = town.At(36, 18);
        walks.AddRange([
            new("From the pier to the mill, up the stairs", pier, mill),
            new("Over the bridge", mill, tower),
            new("Through the gate", tower, garden),
            new("Back, but the gate is closed", garden, tower, GateClosed: true),
            new("Under the bridge", laneTop, market),
            new("From cell to cell", market, mill, Smoothing.None),
            new("Each time to the farthest point in sight", mill, market, Smoothing.Farthest),
            new("With the fewest points", market, mill, Smoothing.FewestPoints),
            new("The shortest way", mill, market, Smoothing.Shortest),
            new("The shortest way, looked for nearby", market, mill, Smoothing.ShortestNearby),
            new("Along the waypoints, stretch by stretch", mill, garden, Smoothing.WayPoints),
            new("And home", garden, pier, Smoothing.WayPoints),
        ]);
    }

    protected override void OnUpdate() {
        float angle = (float)Time.Game * 0.05f;
        eye.Position = new(34 + 14 * MathF.Sin(angle), 42, -24);
        eye.LookAt(new(42, 0, 28));
        gate.LocalPosition = new(0, Calc.Approach(gate.LocalPosition.Y, gateClosed ? 0 : OpenGate, 6 * Time.Delta), 0);

        if (walked < way.Count - 1) {
            walked = Math.Min(walked + Speed / PathsLine.Step * Time.Delta, way.Count - 1);
            int at = Math.Min((int)walked, way.Count - 2);
            walker.Position = Vector3.Lerp(way[at], way[at + 1], walked - at);
        } else if (!GoOn() && (rest -= Time.Delta) <= 0) {
            Begin(walks[next++ % walks.Count]);
        }
    }

    protected override void OnDestroyed() => RenderPipeline.Current.ShadowDistance = oldShadowDistance;

    // ---- The walks

    void Begin(Walk walk) {
        rest = Rest;
        gateClosed = walk.GateClosed;
        town.Space.SetDynamicGroupEnable(PathsTown.Gate, gateClosed);
        if (walk.Smoothing == Smoothing.WayPoints) {
            route = town.Space.CreatePathByWayPoints(walk.From, walk.To);
            route.StartFindPath(StretchPoints, null, true);
            Log.Info($"{walk.Title}: {route.WayPoints.Count} route points");
            Follow(route.PartDetailPath);
            return;
        }
        if (!town.Space.AStarFindPath(null, walk.From, walk.To, out var path, false, 1000, 20000, true)) {
            Log.Error($"{walk.Title}: there is no way");
            return;
        }
        int cells = path!.Count;
        path = walk.Smoothing switch {
            Smoothing.Farthest => town.Space.SmoothPath(null, path),
            Smoothing.FewestPoints => town.Space.SmoothPathOptimal(null, path),
            Smoothing.Shortest => town.Space.SmoothPathShortest(null, path),
            Smoothing.ShortestNearby => town.Space.SmoothPathShortestOptimized(null, path, 0, 0),
            _ => path
        };
        Log.Info($"{walk.Title}: {path.Count} points of {cells}");
        Follow(path);
    }

    /// <summary>Takes up the next stretch of a route over the waypoints; false when there is none.</summary>
    bool GoOn() {
        if (route == null) return false;
        route.ContinueFindPath(StretchPoints, null, true);
        if (route.PartDetailPath.Count > 0) Follow(route.PartDetailPath);
        else route = null;
        return route != null;
    }

    void Follow(List<SpacePosition> path) {
        PathsLine.Follow(town.Space, path, way);
        walked = 0;
        line.Mesh.Destroy();
        line.Mesh = PathsLine.Draw(way, path);
        net.Enabled = route != null;
    }

    // ---- The place

    void BuildScene() {
        var horizon = Colour.Parse("#FFD2A1");
        var camera = new SceneObject("Eye", Transform) { Tag = "MainCamera" }.Add<Camera>();
        camera.FieldOfView = 42;
        camera.Clear = CameraClear.Colour;
        camera.Background = horizon;
        eye = camera.Transform;
        var sun = new SceneObject("Sun", Transform).Add<Light>();
        sun.Shadows = true;
        sun.Colour = Colour.Parse("#FFD9A8");
        sun.Intensity = 1.3f;
        sun.Transform.EulerAngles = new(32, 60, 0);
        var air = new SceneObject("Air", Transform).Add<SceneEnvironment>();
        air.Ambient = AmbientKind.Flat;
        air.SkyColour = Colour.Parse("#7E9BD1");
        air.Fog = true;
        air.FogColour = horizon;
        air.FogStart = 80;
        air.FogEnd = 330;

        var lit = new Material(Shader.Find("Standard"));
        Show("Ground", PathsScenery.Ground(town.Space), lit);
        Show("Buildings", PathsScenery.Buildings(town), lit);
        Show("Sea", PathsScenery.Sea(), lit);
        gate = Show("Gate", PathsScenery.Gate(town), lit).Transform;
        walker = Show("Walker", PathsScenery.Figure(), lit).Transform;
        var plain = new Material(Shader.Find("Unlit/Colour"));
        line = Show("Way", new Mesh(), plain);
        net = Show("Waypoints", PathsLine.DrawNet(town.Space), plain);
        line.Shadows = net.Shadows = ShadowMode.Off;
    }

    MeshRenderer Show(string name, Mesh mesh, Material material) {
        var thing = new SceneObject(name, Transform).Add<MeshRenderer>();
        thing.Mesh = mesh;
        thing.Material = material;
        return thing;
    }
}
