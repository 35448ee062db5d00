/*
 * Draws a walk space for debugging: coloured squares for cells, green balls for waypoints, yellow
 * lines for links, and ways that vanish after a time. ShowGridsAndWayPoints fills a SceneGrid anew
 * at each call but builds balls and lines once, after which they are only switched on and off.
 * DrawAutoDestoryPath gives each way an AutoTimerBehaviour that calls AutoDestoryPath when its
 * time is up. Balls and lines share one material per colour, kept in looks until Destory.
 */
using System.Numerics;
using Client.Base;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using SceneEditor.Scene;
using TqSceneSpace;

namespace Client.Navigation;

/// <summary>Shows a walk space in the world: its cells in colours, its waypoints and what joins them, and ways for a while.</summary>
public sealed partial class TqSpaceDebug(SceneSpaceDynamic scene) {
    /// <summary>
    /// Squares float 0.5 above the ground, and balls and links 0.6, so that links are not hidden in
    /// the squares.
    /// </summary>
    const float Opacity = 0.3f, OverGround = 0.5f, Over = 0.6f;

    readonly SceneSpaceDynamic m_kScene = scene;
    /// <summary>
    /// Ways still on show; AutoDestoryPath takes out those whose time is up, and Destory removes
    /// the rest.
    /// </summary>
    readonly List<SceneObject> m_listAutoDestoryPathGos = [];
    readonly Dictionary<Colour, Material> looks = [];
    SceneObject? m_kDebugSceneGridGo, m_kDebugSceneWayPointsGo, m_kDebugSceneConnectionsGo;

    /// <summary>Calls somebody once, after a time.</summary>
    public sealed partial class AutoTimerBehaviour : Component {
        public Action<SceneObject>? callback;
        public float duration = 10, elapsedTime;
        public bool invoked;

        /// <summary>
        /// Adds up frame time and fires in the first frame that reaches the duration. The flag is
        /// set before the call, so a callback that leaves the object alive isn't called again.
        /// </summary>
        protected override void OnUpdate() {
            elapsedTime += Time.Delta;
            if (invoked || elapsedTime < duration) return;
            invoked = true;
            callback.Tell(SceneObject);
        }
    }

    /// <summary>
    /// Blue is walkable, whatever the block level. Otherwise level 0 is cyan, 1 yellow and any
    /// other red.
    /// </summary>
    public static Colour GetGridColor(bool walkable, int blockLevel) =>
        walkable ? new(0, 0, 1, Opacity) : blockLevel switch {
            0 => new(0, 1, 1, Opacity),
            1 => new(1, 0.92156863f, 0.015686275f, Opacity),
            _ => new(1, 0, 0, Opacity)
        };

    public void ShowGridsAndWayPoints() {
        var grid = GridOf(ref m_kDebugSceneGridGo, "TqSpaceGrids", TqSpace.Corner);
        // Cells count from zero, as the object itself stands at the map's corner. This also drops
        // what an earlier call had set.
        grid.SetParams(Vector3.Zero, m_kScene.Width, m_kScene.Height, 1);
        for (int i = 0; i < m_kScene.Width; i++)
            for (int j = 0; j < m_kScene.Height; j++) {
                m_kScene.DebugGetGridInfo(i, j, out float height, out int blockLevel);
                // The height for none, -501, lies under the base of -500, so this tells whether
                // one can stand there. Blocked cells then take their base height, and those with
                // no ground above -500 stay empty.
                bool walkable = height >= TqSpace.HeightBase;
                if (!walkable) height = m_kScene.GetBaseHeight(i, j);
                if (height > TqSpace.HeightBase) grid.SetGridInfo(i, j, height, GetGridColor(walkable, blockLevel));
            }
        grid.ComputeMesh(false);
        // Waypoints added to the scene after the first showing don't appear until Destory has
        // cleared the old balls.
        if (m_kDebugSceneWayPointsGo.Alive()) {
            m_kDebugSceneWayPointsGo.Active = true;
            return;
        }
        m_kDebugSceneWayPointsGo = new("TqSpaceWayPoints");
        foreach (var pos in m_kScene.DebugGetWayPoints()) CreateWayPointSphere(pos);
        CreateWayPointConnections();
    }

    // Only to be looked at: nobody walks on it.
    internal static SceneGrid GridOf(ref SceneObject? shown, string name, (int X, int Z) corner) {
        if (!shown.Alive()) shown = new(name) { Layer = UT_Layer.ID_IGNORE_RAYCAST };
        shown.Transform.Position = new(corner.X, OverGround, corner.Z);
        // Takes the grid already on the object, so showing again doesn't add a second one.
        return shown.Get<SceneGrid>() ?? shown.Add<SceneGrid>();
    }

    public void HideGridsAndWayPoints() {
        m_kDebugSceneGridGo.DestroyNow();               // that of a large map takes more than a gigabyte
        if (m_kDebugSceneWayPointsGo.Alive()) m_kDebugSceneWayPointsGo.Active = false;
    }

    public void CreateWayPointSphere(SpacePosition pos) =>
        CreateBall($"WayPoint_{pos.X}_{pos.Y}_{pos.Z}", Raised(pos), m_kDebugSceneWayPointsGo!.Transform, LookOf(new(0, 1, 0, 0.8f)));

    internal static SceneObject CreateBall(string name, Vector3 position, Transform parent, Material look) {
        var ball = Asset.BuiltIn<ObjectTemplate>("Sphere")!.Instantiate(parent);
        (ball.Name, ball.Transform.Position, ball.Get<MeshRenderer>()!.Material) = (name, position, look);
        // Without its collider the ball can't be hit by rays or bumped into.
        ball.Get<Collider>().DestroyNow();
        return ball;
    }

    public void CreateWayPointConnections() {
        if (m_kDebugSceneConnectionsGo.Alive()) return;
        // Hangs under the waypoints' object, so hiding that one hides the lines too. It must exist
        // before this is called.
        m_kDebugSceneConnectionsGo = new("TqSpaceConnections", m_kDebugSceneWayPointsGo!.Transform);
        foreach (var (from, all) in m_kScene.DebugGetWayPointConnections()) foreach (var to in all) CreateConnectionLine(from, to);
    }

    public void CreateConnectionLine(SpacePosition from, SpacePosition to) =>
        Line(new($"Connection_{from.X}_{from.Y}_{from.Z}_to_{to.X}_{to.Y}_{to.Z}", m_kDebugSceneConnectionsGo!.Transform),
            [Raised(from), Raised(to)], 0.05f, new(1, 1, 0, 0.5f));

    /// <summary>Shows a way for some seconds.</summary>
    public void DrawAutoDestoryPath(List<SpacePosition>? path, Colour color, float duration, Vector3 offset) {
        // A line needs two points; a missing or shorter way shows nothing.
        if (path is not { Count: >= 2 }) return;
        var line = new SceneObject($"__auto_destory_path_{m_listAutoDestoryPathGos.Count}__");
        m_listAutoDestoryPathGos.Add(line);
        var timer = line.Add<AutoTimerBehaviour>();
        (timer.callback, timer.duration) = (AutoDestoryPath, duration);
        // Places are turned from walk space, height in z, to the world, height in y. The caller's
        // offset alone lifts the line.
        Line(line, [.. path.Select(p => p.ToClientPos() + offset)], 0.1f, color);
    }

    public void AutoDestoryPath(SceneObject pathGo) {
        // Taken off the list first, so that Destory doesn't meet an object that is already gone.
        m_listAutoDestoryPathGos.Remove(pathGo);
        pathGo.Destroy();
    }

    public void Destory() {
        m_kDebugSceneGridGo.DestroyNow();
        m_kDebugSceneWayPointsGo.DestroyNow();
        foreach (var path in m_listAutoDestoryPathGos) path.DestroyNow();
        // The materials are shared by balls and lines, so they go only after these.
        foreach (var look in looks.Values) look.DestroyNow();
        m_listAutoDestoryPathGos.Clear();
        looks.Clear();
        m_kDebugSceneGridGo = m_kDebugSceneWayPointsGo = m_kDebugSceneConnectionsGo = null;
    }

    static Vector3 Raised(SpacePosition pos) => pos.ToClientPos() + new Vector3(0, Over, 0);

    void Line(SceneObject on, Vector3[] points, float width, Colour colour) {
        var line = on.Add<LineRenderer>();
        (line.StartWidth, line.EndWidth, line.Material, line.Shadows) = (width, width, LookOf(colour), ShadowMode.Off);
        line.SetPoints(points);
    }

    Material LookOf(Colour colour) {
        if (looks.TryGetValue(colour, out var look)) return look;
        return looks[colour] = CreateLook(colour);
    }

    /// <summary>
    /// Makes a new material at each call, which the caller has to destroy; LookOf leaves that to
    /// Destory.
    /// </summary>
    internal static Material CreateLook(Colour colour) {
        var look = new Material(Asset.BuiltIn<Shader>("Unlit/Glass"));
        look.SetColour("_Color", colour);
        return look;
    }
}
