/*
 * Collects a flat list of Things, each a mesh's triangles with a pose and its outline on the map,
 * along with the GroundPoints of the level. The constructor does all the collecting: AddLevel
 * takes the level's scenes and growth, AddScene the scenes named by the map itself, and both end
 * in Add. ShapeOf reads each mesh file once and shares the Shape among the things that use it. The
 * order of Things counts, as the painter hashes them in that order and lets the later of two equal
 * heights win.
 */
using System.Numerics;
using System.Security.Cryptography;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>
/// All that a map of a level shows: its ground, and the triangles of what stands there. What has no shadow, such as water and smoke, isn't drawn.
/// </summary>
sealed class MapWorld {
    /// <summary>Corners three by three, with a colour each.</summary>
    public sealed record Shape(Vector3[] Corners, Vector3[] Colours, Bounds Box, byte[] Key);

    public readonly record struct Thing(Shape Shape, Matrix4x4 Pose, Vector2 Low, Vector2 High);

    readonly Source file;
    readonly Dictionary<string, Shape> shapes = [];

    public List<Thing> Things { get; } = [];
    public GroundPoints? Points { get; }

    public MapWorld(Source file) {
        this.file = file;
        if (file.Node.Get("level") is { } level) Points = AddLevel(ContentNode.Read(level.Text, Opened(level)));
        foreach (var scene in file.Node.Get("scenes")?.List ?? []) AddScene(scene, Matrix4x4.Identity);
    }

    GroundPoints? AddLevel(ContentNode level) {
        if (GroundPoints.Of(file, level) is not { } points) return null;
        var ground = points.Ground;
        foreach (var (name, scene) in level.Get("scenes")?.Members ?? []) {
            if (ground.Place(name) is not { } place) continue;          // the level itself says so
            var floor = points.At(place.Centre);
            // Turned about its own origin first, then moved. It stands on the higher of the two:
            // ground at -4 and a place at height 0 give 0.
            AddScene(scene,
                Matrix4x4.CreateRotationY(place.Turn * MathF.PI / 180) * Matrix4x4.CreateTranslation(floor with { Y = Math.Max(floor.Y, place.Height) }));
        }
        var grid = new SectorGrid(mesh => ShapeOf(mesh).Box);
        var growth = new Growth(ground, points, grid);
        int number = 0;                                 // the same rule puts everything in the same places as in the level
        foreach (var rule in level.Get("growth")?.List ?? []) {
            // Grass is left out but still counted: of trees, grass and rocks, the rocks keep
            // number 2.
            if (rule.Get("grass")?.Bool != true) growth.Add(rule, number);
            number++;
        }
        foreach (var piece in grid.Cells.SelectMany(static c => c.Pieces)) {
            var pose = Matrix4x4.CreateScale(piece.Scale) * Matrix4x4.CreateFromQuaternion(piece.Rotation) * Matrix4x4.CreateTranslation(piece.Position);
            Add(piece.Mesh, pose);
        }
        return points;
    }

    void AddScene(ContentNode name, Matrix4x4 at) {
        foreach (var (one, pose) in Placed.Shown(Ground.Standing(file, name), at))
            foreach (var part in one.Get("components")?.List ?? [])
                if (part.Get("type")?.Text == nameof(MeshRenderer) && part.Get("shadows")?.Text != nameof(ShadowMode.Off)
                    && part.Get("mesh") is { } mesh && mesh.Text.EndsWith(".mesh.json", StringComparison.Ordinal))
                    Add(mesh, pose);
    }

    void Add(ContentNode mesh, Matrix4x4 pose) {
        var shape = ShapeOf(mesh);
        var box = shape.Box;
        Vector2 low = new(float.MaxValue), high = new(float.MinValue);
        // All eight corners are needed once the pose turns the box: one of 4 by 2 metres, turned
        // by 45°, reaches 2.12 metres from its middle along both axes, but its Min and Max corners
        // alone would give only 0.71 along one. Too small an outline would make the painter miss
        // the thing in some squares.
        for (int i = 0; i < 8; i++) {
            var corner = Vector3.Transform(new(
                (i & 1) == 0 ? box.Min.X : box.Max.X, (i & 2) == 0 ? box.Min.Y : box.Max.Y, (i & 4) == 0 ? box.Min.Z : box.Max.Z), pose);
            (low, high) = (Vector2.Min(low, new(corner.X, corner.Z)), Vector2.Max(high, new(corner.X, corner.Z)));
        }
        Things.Add(new(shape, pose, low, high));
    }

    Shape ShapeOf(ContentNode name) {
        if (shapes.TryGetValue(name.Text, out var known)) return known;
        byte[] text = Opened(name);
        var mesh = MeshImporter.Read(ContentNode.Read(name.Text, text));
        var (places, colours) = (mesh.Positions, mesh.Colours);
        // Indices are resolved to one corner each, so 0, 1, 2, 2, 1, 3 become six corners, two
        // triangles. Parts made of lines have none and are skipped; a corner without a colour
        // turns white.
        int[] corners = [.. Enumerable.Range(0, mesh.PartCount).Where(p => !mesh.IsLines(p)).SelectMany(p => mesh.IndicesOf(p).ToArray())];
        var shape = new Shape(
            [.. corners.Select(i => places[i])], [.. corners.Select(i => colours.Length > i ? Of(colours[i]) : Vector3.One)],
            mesh.Bounds, SHA256.HashData(text));
        // Only now, as the Shape has its own arrays of corners and colours.
        mesh.DestroyNow();
        return shapes[name.Text] = shape;

        static Vector3 Of(Colour c) => new(c.R, c.G, c.B);
    }

    byte[] Opened(ContentNode name) => file.Open(name.Text) ?? throw name.Fault($"there is no file \"{name.Text}\"");
}
