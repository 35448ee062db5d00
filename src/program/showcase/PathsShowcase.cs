/*
 * Builds a small town and sends one figure through it, along paths found on the walk grid or
 * stretch by stretch over waypoints. Begin, a second click, Choose and TurnGate set the fields for
 * start, goal, smoothing and gate, and SetOff turns them into a way. Follow lays the way out as
 * places close together, and OnUpdate moves the figure along them. When they are used up, GoOn
 * asks for the next stretch of a route; when there is none, a rest runs out and the next planned
 * walk begins. Clicks lengthen that rest, so the programme returns by itself.
 */
using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;
using TqSceneSpace;

namespace Client.Showcase;

/// <summary>
/// Somebody walks through a harbour town: up the stairs, over the bridge, under it, and round the gate when it is closed.
/// Then come the ways to smooth a path, and a long route over the net of waypoints. Two clicks ask for a way of one's own.
/// </summary>
public sealed partial class PathsShowcase : Component {
    /// <summary>
    /// Speed is in metres and the rests in seconds. The gate's top is 2.6 above the ground, so at
    /// -3.6 it lies one metre below.
    /// </summary>
    const float Speed = 10, Rest = 0.6f, RestByHand = 15, OpenGate = -3.6f;
    const float PersonSize = 1.5f;                      // so that one sees her from so high above
    const int StretchPoints = 3;

    readonly PathsTown town = new();
    /// <summary>
    /// Filled by PathsLine.Follow; being empty means that nobody is walking.
    /// </summary>
    readonly List<Vector3> way = [];
    readonly List<Walk> walks = [];
    Transform eye = null!, walker = null!, gate = null!;
    MeshRenderer line = null!, net = null!, pin = null!;
    PathsPanel panel = null!;
    /// <summary>
    /// Set while a way over the waypoints may have further stretches. GoOn lives by it, and Follow
    /// shows the net by it.
    /// </summary>
    SceneSpaceDynamicPathByWayPoints? route;
    SpacePosition from, to;
    PathsSmoothing smoothing;
    string title = "", moves = "";
    /// <summary>
    /// walked counts places of the way, not metres: 3.25 is a quarter of the way from place 3 to
    /// place 4.
    /// </summary>
    float oldShadowDistance, swing, walked, rest;
    int next;
    /// <summary>
    /// hasOnlyStart is true between the first and the second click, while the goal still belongs to
    /// an earlier way.
    /// </summary>
    bool gateClosed, isByHand, hasOnlyStart;

    /// <summary>
    /// Begin takes it apart by position, so the order here and there must agree.
    /// </summary>
    readonly record struct Walk(string Title, SpacePosition From, SpacePosition To,
        PathsSmoothing Smoothing = PathsSmoothing.Farthest, bool GateClosed = false);

    /// <summary>What stands in the town: houses wider than deep, the others, and trees.</summary>
    [Stored] public Mesh? House { get; set; }
    [Stored] public Mesh? Cottage { get; set; }
    [Stored] public Mesh? Tree { get; set; }
    /// <summary>Those of its meshes.</summary>
    [Stored] public List<Material?> Paints { get; private set; } = [];
    /// <summary>Who walks.</summary>
    [Stored] public ObjectTemplate? Person { get; set; }

    protected override void OnStart() {
        // The pipeline outlives this scene, so its value is kept and given back in OnDestroyed.
        oldShadowDistance = RenderPipeline.Current.ShadowDistance;
        RenderPipeline.Current.ShadowDistance = 160;
        BuildScene();
        panel = new(Transform, Choose, TurnGate);
        // Comes after scene and panel, which the handler uses, and has to be undone in
        // OnDestroyed.
        Gestures.Touched += OnTouched;

        SpacePosition pier = town.At(25, 3), lookout = town.At(35, 27), mill = town.At(8, 40), tower = town.At(54, 36);
        SpacePosition garden = town.At(79, 38), laneTop = town.At(42, 57), market = town.At(36, 18);
        // Each walk starts where the one before ended, except the one under the bridge, and the
        // last ends where the first begins. Five in a row join market and mill, so that their
        // smoothing can be compared.
        walks.AddRange([
            new("From the pier up the stairs, and along the cliff", pier, lookout),
            new("Over the bridge", lookout, tower),
            new("Through the gate", tower, garden),
            new("Back, but the gate is closed", garden, tower, GateClosed: true),
            new("Under the bridge", laneTop, market),
            new("From cell to cell", market, mill, PathsSmoothing.None),
            new("Each time to the farthest point in sight", mill, market, PathsSmoothing.Farthest),
            new("With the fewest points", market, mill, PathsSmoothing.FewestPoints),
            new("The shortest way", mill, market, PathsSmoothing.Shortest),
            new("The shortest way, looked for nearby", market, mill, PathsSmoothing.ShortestNearby),
            new("Along the waypoints, stretch by stretch", mill, garden, PathsSmoothing.WayPoints),
            new("And home", garden, pier, PathsSmoothing.WayPoints),
        ]);
    }

    protected override void OnUpdate() {
        // Who points at something wants it to stay where it is.
        if (!isByHand) swing += 0.05f * Time.Delta;
        // The eye sways between x = 20 and x = 48; at 0.05 a second one full sway takes about 126
        // seconds.
        eye.Position = new(34 + 14 * MathF.Sin(swing), 42, -24);
        eye.LookAt(new(42, 0, 28));
        // This moves what one sees, in about 0.6 seconds. Whether the gate blocks a path is
        // settled in SetOff.
        gate.LocalPosition = new(0, Calc.Approach(gate.LocalPosition.Y, gateClosed ? 0 : OpenGate, 6 * Time.Delta), 0);
        if (Input.MouseMovement != default) ShowPin();

        // An empty way gives -1 here, so clearing the list in Stand is enough to stop the figure.
        if (walked < way.Count - 1) {
            // 10 metres a second at 0.5 metres a place make 20 places a second.
            walked = Math.Min(walked + Speed / PathsLine.Step * Time.Delta, way.Count - 1);
            // Held one short of the last place so that at + 1 exists: with 5 places and walked =
            // 4, at is 3 and the blend is 1, exactly the end.
            int at = Math.Min((int)walked, way.Count - 2);
            walker.Position = Vector3.Lerp(way[at], way[at + 1], walked - at);
            var ahead = way[at + 1] - way[at];
            // A step straight up or down has no direction on the ground, so she keeps facing as
            // before. Along +Z is 0 degrees, along +X 90.
            if (ahead.X != 0 || ahead.Z != 0) walker.EulerAngles = new(0, float.RadiansToDegrees(MathF.Atan2(ahead.X, ahead.Z)), 0);
            Move("Run");
        } else if (!GoOn()) {
            Move("Idle");
            // rest starts at 0, so the first walk begins in the first frame. After the twelfth the
            // list starts over.
            if ((rest -= Time.Delta) <= 0) Begin(walks[next++ % walks.Count]);
        }
    }

    protected override void OnDestroyed() {
        Gestures.Touched -= OnTouched;
        RenderPipeline.Current.ShadowDistance = oldShadowDistance;
    }

    void Move(string state) {
        // OnUpdate calls this every frame; without the check the animation would be started and
        // faded in anew each time.
        if (moves == state) return;
        moves = state;
        walker.SceneObject.Get<Animator>()!.Play(state, fade: 0.2f);
    }

    // ---- By itself

    void Begin(Walk walk) {
        (isByHand, hasOnlyStart, rest) = (false, false, Rest);
        (title, from, to, smoothing, gateClosed) = walk;
        if (SetOff() is { } found) Log.Info($"{title}: {found}");
        else Log.Error($"{title}: there is no way");
    }

    // ---- By hand

    /// <summary>The first click says where the way begins, the second one where it ends.</summary>
    void OnTouched(Gesture finger) {
        if (finger.OverUI) return;
        (isByHand, rest) = (true, RestByHand);
        // A miss leaves hasOnlyStart alone, so after a bad second click one can simply try again.
        if (PlaceAt(finger.Position) is not { } place) {
            panel.Say("Nobody can stand there");
        } else if (hasOnlyStart) {
            (title, to, hasOnlyStart) = ("A way of your own", place, false);
            SetOffByHand();
        } else {
            (from, hasOnlyStart) = (place, true);
            // Breaks off the present walk and puts her at the new start while the goal is still
            // open.
            Stand();
            panel.Say("Now click where to go");
        }
    }

    void Choose(PathsSmoothing chosen) {
        (title, smoothing) = ("Between the same points", chosen);
        SetOffByHand();
    }

    void TurnGate() {
        gateClosed = !gateClosed;
        SetOffByHand();
    }

    void SetOffByHand() {
        (isByHand, rest) = (true, RestByHand);
        // With the goal still open, a change is merely shown on the panel; the second click then
        // sets off with it.
        if (hasOnlyStart) panel.Show(smoothing, gateClosed);
        else SetOff();
    }

    void ShowPin() {
        var place = PlaceAt(Input.MousePosition);
        pin.Enabled = place != null;
        if (place != null) pin.Transform.Position = place.Value.ToEnginePosition();
    }

    /// <summary>Where one can stand at a point of the screen.</summary>
    SpacePosition? PlaceAt(Vector2 point) {
        // The ray meets what ShowSolid has given a collider: ground, walls, houses and trees.
        if (!Physics.RayCast(Camera.Main!.ScreenRay(point), out var hit)) return null;
        var place = SpacePosition.FromEnginePosition(hit.Point);
        // The height comes from the walk grid rather than from the surface that was hit.
        return town.Space.IsWalkable(null, place, out float height) ? new(place.Pos2D, height) : null;
    }

    // ---- The way

    /// <summary>Takes the way, if there is one, and answers how many points it has.</summary>
    string? SetOff() {
        // Has to come before the search, which would otherwise see the gate as it stood for the
        // last way.
        town.Space.SetDynamicGroupEnable(PathsTown.Gate, gateClosed);
        panel.Show(smoothing, gateClosed);
        // Also before the search: it drops the old route, and if no way is found she waits at the
        // start.
        Stand();
        string? found = smoothing == PathsSmoothing.WayPoints ? FindRoute() : FindPath();
        panel.Say(title, found ?? "no way");
        return found;
    }

    string? FindRoute() {
        var planned = town.Space.CreatePathByWayPoints(from, to);
        planned.StartFindPath(StretchPoints, null, true);
        // The route is kept just when it has a first stretch, so that GoOn does not go on with one
        // that failed.
        if (planned.PartDetailPath.Count == 0) return null;
        // Set before Follow, which shows the net of waypoints when there is a route.
        route = planned;
        Follow(route.PartDetailPath);
        return $"{route.WayPoints.Count} route points";
    }

    string? FindPath() {
        var space = town.Space;
        if (!space.AStarFindPath(null, from, to, out var path, false, 1000, 20000, true)) return null;
        // Counted before smoothing replaces the path, so the answer can read, say, "5 points of
        // 80".
        int cells = path!.Count;
        path = smoothing switch {
            PathsSmoothing.Farthest => space.SmoothPath(null, path),
            PathsSmoothing.FewestPoints => space.SmoothPathOptimal(null, path),
            PathsSmoothing.Shortest => space.SmoothPathShortest(null, path),
            PathsSmoothing.ShortestNearby => space.SmoothPathShortestOptimized(null, path, 0, 0),
            _ => path
        };
        Follow(path);
        return $"{path.Count} points of {cells}";
    }

    /// <summary>Waits where the way begins.</summary>
    void Stand() {
        route = null;
        way.Clear();
        walker.Position = from.ToEnginePosition();
        line.Enabled = net.Enabled = false;
    }

    /// <summary>Takes up the next stretch of a route over the waypoints; false when there is none.</summary>
    bool GoOn() {
        if (route == null) return false;
        // OnUpdate comes here once the last stretch has been walked to its end.
        route.ContinueFindPath(StretchPoints, null, true);
        if (route.PartDetailPath.Count > 0) {
            Follow(route.PartDetailPath);
            return true;
        }
        // No further stretch means either that she has arrived or that the search failed; the
        // error code tells the two apart. In both cases the route is dropped and the rest begins
        // to run.
        if (route.ErrorCode != PathFindErrorCode.None) panel.Say(title, "no way on");
        route = null;
        return false;
    }

    void Follow(List<SpacePosition> path) {
        PathsLine.Follow(town.Space, path, way);
        walked = 0;
        // Every way and every stretch draws a mesh of its own, so the last one is freed first or
        // they would pile up.
        line.Mesh.Destroy();
        line.Mesh = PathsLine.Draw(way, path);
        line.Enabled = true;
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
        // The same colour as the background, so that the far sea fades into the sky without an
        // edge.
        air.FogColour = horizon;
        air.FogStart = 80;
        air.FogEnd = 330;

        var lit = new Material(Shader.Find("Standard"));
        ShowSolid("Ground", PathsScenery.Ground(town.Space), lit);
        ShowSolid("Walls", PathsScenery.Walls(town), lit);
        Build();
        // Sea and gate get no collider, so a click passes through them to whatever lies behind.
        Show("Sea", PathsScenery.Sea(), lit);
        gate = Show("Gate", PathsScenery.Gate(town), lit).Transform;
        walker = Person!.Instantiate(Transform).Transform;
        walker.LocalScale = new(PersonSize);
        var plain = new Material(Shader.Find("Unlit/Colour"));
        line = Show("Way", new Mesh(), plain);
        // Drawn once, since the net does not depend on the way; Stand and Follow just switch it
        // off and on.
        net = Show("Waypoints", PathsLine.DrawNet(town.Space), plain);
        // Not solid either, or the ray that places the pin would hit the pin itself.
        pin = Show("Pin", PathsScenery.Pin(), lit);
        pin.Enabled = false;
        line.Shadows = net.Shadows = pin.Shadows = ShadowMode.Off;
    }

    void Build() {
        foreach (var house in town.Houses) {
            bool isWide = house.Width > house.Depth;
            // The vector is the ground size that the scale is reckoned from: a wide house 8 across
            // is stretched by 8 / 6.4 = 1.25.
            var (mesh, size) = isWide ? (House!, new Vector2(6.4f, 4.9f)) : (Cottage!, new Vector2(4.8f, 6));
            Put(mesh, house.X + house.Width / 2f, house.Y + house.Depth / 2f, new(house.Width / size.X, isWide ? 0.7f : 0.85f, house.Depth / size.Y));
        }
        // The size comes from the place, so it is the same at every start: 0.5 to 0.74 in five
        // grades. A tree at (3, 4) gives 33 % 5 = 3 and thus 0.68.
        foreach (var tree in town.Trees) Put(Tree!, tree.X + 0.5f, tree.Y + 0.5f, new(0.5f + (tree.X * 7 + tree.Y * 3) % 5 * 0.06f));

        void Put(Mesh mesh, float x, float y, Vector3 size) {
            var thing = ShowSolid(mesh.Name, mesh, Paints[0]!);
            // ShowSolid sets a single material; these meshes have several parts and need the whole
            // list, in its order.
            thing.Materials = [.. Paints];
            (thing.Transform.Position, thing.Transform.LocalScale) = (new(x, town.Space.GetBaseHeight((int)x, (int)y), y), size);
        }
    }

    /// <summary>What a click can meet.</summary>
    MeshRenderer ShowSolid(string name, Mesh mesh, Material material) {
        var thing = Show(name, mesh, material);
        thing.SceneObject.Add<MeshCollider>().Mesh = mesh;
        return thing;
    }

    MeshRenderer Show(string name, Mesh mesh, Material material) {
        var thing = new SceneObject(name, Transform).Add<MeshRenderer>();
        thing.Mesh = mesh;
        thing.Material = material;
        return thing;
    }
}
