/*
 * Builds marker shapes as children of this object: pillars with a ball, boxes, cylinders and flat
 * fans. Boxes and cylinders are addressed by index, in the order in which they were added, and an
 * Add is a new node followed by a Refresh. OnUpdate moves those that are too old far away but
 * keeps them in their lists, so an index stays valid until the matching Clear and a later Refresh
 * brings the shape back. Pillars and fans have no time limit and stay until they are cleared.
 */
using System.Globalization;
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Tools;

/// <summary>
/// Boxes, cylinders, pillars and fans that stand in the world, half seen through. Boxes and cylinders vanish after two seconds unless they are refreshed.
/// </summary>
public sealed class GMDebugShape : SingletonBehaviour<GMDebugShape> {
    const float kAutoDestroyTime = 2;
    /// <summary>
    /// Where expired shapes are parked, far outside the view, instead of being destroyed.
    /// </summary>
    static readonly Vector3 away = new(9999);

    /// <summary>
    /// createTime is the game time of the last refresh, not only of the making.
    /// </summary>
    sealed class TimedSceneNode { public required SceneObject sceneNode; public double createTime; }

    public float sphereRadius = 0.2f, cubeLength = 0.1f;
    public int segments = 20;
    readonly List<Vector3> lines = [];
    readonly List<SceneObject> lineObjects = [], lineSphereObjects = [], fanObjects = [];
    readonly List<TimedSceneNode> boxObjects = [], cylinderObjects = [];

    // ---- pillars ----

    /// <summary>A pillar from the height 0 up to a point, with a ball on it.</summary>
    public void AddLine(float x, float y, float z) {
        lines.Add(new(x, y, z));
        string name = NameOf(x, y, z);
        // The cube is centred on its position, so half the height puts its foot at 0: for y = 6
        // the centre is at 3 and the cube reaches from 0 to 6.
        lineObjects.Add(Make("Cube", name, new(x, y / 2, z), new(cubeLength, y, cubeLength)));
        lineSphereObjects.Add(Make("Sphere", name, new(x, y, z), new(sphereRadius)));
    }

    public void ClearLine() {
        lines.Clear();
        Clear(lineObjects);
        Clear(lineSphereObjects);
    }

    // ---- boxes ----

    public void AddBox(float x, float y, float z, float face, float sizeX, float sizeY, float sizeZ) {
        // The new node has no name, place or time until the refresh of the last index gives them.
        boxObjects.Add(new() { sceneNode = MakeClear("Cube") });
        RefreshBox(boxObjects.Count - 1, x, y, z, face, sizeX, sizeY, sizeZ);
    }

    public void RefreshBox(int index, float x, float y, float z, float face, float sizeX, float sizeY, float sizeZ) =>
        Refresh(boxObjects, index, NameOf(x, y, z), new(x, y, z), face, new(sizeX, sizeY, sizeZ));

    public void ClearBox() => Clear(boxObjects);

    // ---- cylinders ----

    public void AddCylinder(float x, float y, float z, float radius, float height) {
        cylinderObjects.Add(new() { sceneNode = MakeClear("Cylinder") });
        RefreshCylinder(cylinderObjects.Count - 1, x, y, z, radius, height);
    }

    /// <summary>
    /// The radius is doubled because the mesh is 1 wide, and the height is divided by the mesh's
    /// own: with a mesh 2 high, radius 0.5 and height 3 give the scale (1, 1.5, 1).
    /// </summary>
    public void RefreshCylinder(int index, float x, float y, float z, float radius, float height) =>
        Refresh(cylinderObjects, index, $"cylinder_{index}", new(x, y, z), 0, new(2 * radius, height / CylinderHeight, 2 * radius));

    public void ClearCylinder() => Clear(cylinderObjects);

    /// <summary>Of the mesh, which is 1 wide.</summary>
    static float CylinderHeight => Asset.BuiltIn<Mesh>("Cylinder")!.Bounds.Size.Y;

    // ---- fans ----

    /// <summary>Angles in degrees.</summary>
    public void AddFan(float x, float y, float z, float radius, float startAngle, float sweepAngle) {
        // Point 0 stays at the origin as the centre, and the arc needs one point more than it has
        // segments: 20 segments make 22 points and 60 indices.
        var positions = new Vector3[segments + 2];
        int[] indices = new int[segments * 3];
        for (int k = 1; k < positions.Length; k++) {
            // The arc starts at +X and goes towards +Z. A sweep of 90 in 20 segments steps by 4.5
            // degrees, from 0 at k = 1 to 90 at k = 21.
            var (sin, cos) = MathF.SinCos(sweepAngle / segments * (k - 1) * MathF.PI / 180);
            positions[k] = new(radius * cos, 0, radius * sin);
        }
        // The first index of each triangle is left at 0, the centre: the first triangle is 0, 1, 2
        // and the last of 20 is 0, 20, 21.
        for (int j = 0; j < segments; j++) (indices[3 * j + 1], indices[3 * j + 2]) = (j + 1, j + 2);
        var mesh = new Mesh { Name = "Fan", Positions = positions, Normals = [.. Enumerable.Repeat(Vector3.UnitY, positions.Length)], Indices = indices };
        var fan = new SceneObject($"fan_{fanObjects.Count}", Transform);
        var renderer = fan.Add<MeshRenderer>();
        (renderer.Mesh, renderer.Material) = (mesh, ClearLook());
        fan.Transform.Position = new(x, y, z);
        // The mesh knows only the sweep; the start angle comes in here, as a turn of the whole
        // node. A start of 30 and a sweep of 90 turn it by 75.
        fan.Transform.EulerAngles = new(0, startAngle + sweepAngle / 2, 0);
        fanObjects.Add(fan);
    }

    public void ClearFan() => Clear(fanObjects);

    // ---- all of them ----

    protected override void OnUpdate() {
        Park(boxObjects);
        Park(cylinderObjects);
    }

    static void Park(List<TimedSceneNode> nodes) {
        foreach (var node in nodes) {
            // A shape refreshed at 5 is parked from 7 on. Destroyed nodes are passed over but keep
            // their place in the list, or the indices behind them would shift.
            if (Time.Game - node.createTime < kAutoDestroyTime || !node.sceneNode.Alive()) continue;
            // Compared first, so a shape that is already parked isn't moved again in each frame.
            if (node.sceneNode.Transform.Position != away) node.sceneNode.Transform.Position = away;
        }
    }

    static void Refresh(List<TimedSceneNode> nodes, int index, string name, Vector3 position, float face, Vector3 scale) {
        // As an unsigned number a negative index is huge, so one comparison covers both ends. A
        // wrong index or a destroyed node is ignored without a word.
        if ((uint)index >= (uint)nodes.Count || !nodes[index].sceneNode.Alive()) return;
        var node = nodes[index].sceneNode;
        node.Name = name;
        node.Transform.Position = position;
        node.Transform.EulerAngles = new(0, face, 0);
        node.Transform.LocalScale = scale;
        // Starts the two seconds anew, for a parked shape as well.
        nodes[index].createTime = Time.Game;
    }

    SceneObject Make(string mesh, string name, Vector3 position, Vector3 scale) {
        var thing = new SceneObject(name, Transform);
        var renderer = thing.Add<MeshRenderer>();
        (renderer.Mesh, renderer.Material) = (Asset.BuiltIn<Mesh>(mesh), Asset.BuiltIn<Material>("Standard"));
        thing.Transform.Position = position;
        thing.Transform.LocalScale = scale;
        return thing;
    }

    /// <summary>
    /// Shaded builds a new mesh, so the built-in one keeps its colours. Its tone goes by the
    /// normal: a top gets 0.9 of the way to white, a bottom 0.1, the +X side 0.75, the -X side
    /// 0.25, and the two Z sides 0.5.
    /// </summary>
    SceneObject MakeClear(string mesh) {
        var thing = Make(mesh, "", default, Vector3.One);
        var renderer = thing.Get<MeshRenderer>()!;
        (renderer.Mesh, renderer.Material, renderer.Shadows) = (Shaded(renderer.Mesh!), ClearLook(), ShadowMode.Off);
        return thing;
    }

    /// <summary>Its look knows no light: each side has a tone of its own, so that one sees the shape.</summary>
    static Mesh Shaded(Mesh shape) => new() {
        Name = shape.Name, Positions = shape.Positions, Normals = shape.Normals, Indices = shape.Indices,
        Colours = [.. shape.Normals.Select(static n => Colour.Lerp(new(0.45f, 0.42f, 0.5f), Colour.White, 0.5f + 0.4f * n.Y + 0.25f * n.X))],
    };

    /// <summary>Half seen through.</summary>
    static Material ClearLook() {
        var look = new Material(Shader.Find("Unlit/Glass")) { Name = "Half clear" };
        look.SetColour("_Color", Colour.Parse("#FFB45A90"));
        return look;
    }

    /// <summary>
    /// The invariant culture keeps the decimal point on each machine: 1, 2.5 and 3 give "(1.000,
    /// 2.500, 3.000)".
    /// </summary>
    static string NameOf(float x, float y, float z) => string.Create(CultureInfo.InvariantCulture, $"({x:F3}, {y:F3}, {z:F3})");

    /// <summary>
    /// A node may have been destroyed elsewhere, so each is checked. The list is emptied all the
    /// same, and indices begin at 0 again.
    /// </summary>
    static void Clear(List<SceneObject> things) {
        foreach (var thing in things) if (thing.Alive()) thing.Destroy();
        things.Clear();
    }

    static void Clear(List<TimedSceneNode> nodes) {
        foreach (var node in nodes) if (node.sceneNode.Alive()) node.sceneNode.Destroy();
        nodes.Clear();
    }
}
