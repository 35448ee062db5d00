/*
 * Collects the triangles of colliders in world space in one flat list, Corners, with three entries
 * a triangle. Add goes through the placed objects, AddCollider chooses a shape for each component,
 * and the shape methods append its transformed corners. Meshes come through TrianglesOf, which
 * keeps what it has loaded. ToBytes and the constructor that takes bytes pass the list on as raw
 * memory, so that adding can continue from there.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>What one can stand on and walks into: the triangles of all colliders, where they lie in the world.</summary>
sealed class Solids(Source file) {
    const float Thinnest = 0.3f;                        // a fence is found from above, too
    const float Behind = 0.2f, Steep = 0.5f;            // metres that what has a steep face is solid behind it, so that a rail is found, too
    const int Sides = 8;

    // As figures see it.
    static readonly string[] layers = ["Default", "Ground", "SceneObject"];
    /// <summary>
    /// Bit 0 of the number chooses X, bit 1 Y and bit 2 Z: corner 6 is (-0.5, 0.5, 0.5).
    /// </summary>
    static readonly Vector3[] corners = [.. Enumerable.Range(0, 8).Select(static i => new Vector3(i & 1, i >> 1 & 1, i >> 2) - new Vector3(0.5f))];
    /// <summary>
    /// Two triangles a face: top, bottom, +X, -X, +Z, -Z. Their order makes the cross product of b
    /// - a and c - a point outwards: 2, 6, 7 gives (0, 0, 1) x (1, 0, 1) = (0, 1, 0), which is up.
    /// </summary>
    static readonly int[] box = [2, 6, 7, 2, 7, 3, 0, 1, 5, 0, 5, 4, 1, 3, 7, 1, 7, 5, 0, 6, 2, 0, 4, 6, 4, 5, 7, 4, 7, 6, 0, 3, 1, 0, 2, 3];

    readonly Dictionary<string, Vector3[]> meshes = [];

    /// <summary>Three corners each; seen from above, those that look up turn like a clock.</summary>
    public List<Vector3> Corners { get; } = [];

    /// <summary>Goes on where others were written down.</summary>
    public Solids(Source file, byte[] corners) : this(file) => Corners.AddRange(MemoryMarshal.Cast<byte, Vector3>(corners));

    public byte[] ToBytes() => MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(Corners)).ToArray();

    /// <summary>All of a scene but its "Stage", or one object where its file puts it.</summary>
    public void AddScene(ContentNode name) => Add(Ground.Standing(file, name), Matrix4x4.Identity);

    /// <summary>
    /// An object that names no layer counts as "Default".
    /// </summary>
    public void Add(List<ContentNode> objects, Matrix4x4 above) {
        foreach (var (one, pose) in Placed.Shown(objects, above))
            if (layers.Contains(one.Get("layer")?.Text ?? layers[0])) foreach (var part in one.Get("components")?.List ?? []) AddCollider(part, pose);
    }

    void AddCollider(ContentNode part, Matrix4x4 pose) {
        if (part.Get("isTrigger")?.Bool == true || part.Get("enabled")?.Bool == false) return;
        var centre = part.Get("centre")?.Vector3 ?? default;
        float radius = part.Get("radius")?.Number ?? 0.5f;
        switch (part.Get("type")?.Text) {
            case "MeshCollider" when part.Get("mesh") is { } mesh: Add(TrianglesOf(mesh), pose); break;
            case "BoxCollider": AddBox(centre, part.Get("size")?.Vector3 ?? Vector3.One, pose); break;
            case "SphereCollider": AddPillar(centre, radius, radius * 2, pose); break;
            case "CapsuleCollider": AddPillar(centre, radius, part.Get("height")?.Number ?? 2, pose); break;
        }
    }

    void Add(ReadOnlySpan<Vector3> triangles, Matrix4x4 pose) {
        for (int i = 0; i + 2 < triangles.Length; i += 3) {
            var (a, b, c) = (Vector3.Transform(triangles[i], pose), Vector3.Transform(triangles[i + 1], pose), Vector3.Transform(triangles[i + 2], pose));
            Add(a, b, c);
            var normal = Vector3.Normalize(Vector3.Cross(b - a, c - a));
            // Below 0.5 a face is steeper than 60 degrees. A triangle without area has NaN for its
            // normal, and the negated test skips that, too, where >= would not.
            if (!(Math.Abs(normal.Y) < Steep)) continue;
            // Level, so that heights stay: the normal (0.96, 0.28, 0) gives (-0.2, 0, 0). Only
            // steep faces get here, so the level part is never zero.
            var back = -Behind * Vector3.Normalize(normal with { Y = 0 });
            Add(a, b, c);
            // With b and c exchanged the back looks the other way.
            Add(a + back, c + back, b + back);
            AddSide(a, b, back);
            AddSide(b, c, back);
            AddSide(c, a, back);
        }
    }

    void AddSide(Vector3 from, Vector3 to, Vector3 back) {
        Add(to, from, from + back);
        Add(to, from + back, to + back);
    }

    void Add(Vector3 a, Vector3 b, Vector3 c) {
        Corners.Add(a);
        Corners.Add(b);
        Corners.Add(c);
    }

    void AddBox(Vector3 centre, Vector3 size, Matrix4x4 pose) {
        // Widened before the pose, whose scale still applies: 0.1 across becomes 0.3. The height
        // stays as it is.
        size = new(Math.Max(size.X, Thinnest), size.Y, Math.Max(size.Z, Thinnest));
        foreach (int i in box) Corners.Add(Vector3.Transform(centre + corners[i] * size, pose));
    }

    /// <summary>
    /// Gives two discs of eight triangles each, half the height above and below the centre: for a
    /// sphere of radius 0.5 at +0.5 and -0.5.
    /// </summary>
    void AddPillar(Vector3 centre, float radius, float height, Matrix4x4 pose) {
        Vector3 up = new(0, height / 2, 0);
        for (int i = 0; i < Sides; i++) {
            var (a, b) = (Rim(i), Rim(i + 1));
            foreach (var corner in (ReadOnlySpan<Vector3>)[centre + up, centre + up + b, centre + up + a, centre - up, centre - up + a, centre - up + b])
                Corners.Add(Vector3.Transform(corner, pose));
        }

        Vector3 Rim(int i) {
            float wide = Math.Max(radius, Thinnest / 2);
            return new(MathF.Cos(i * MathF.Tau / Sides) * wide, 0, MathF.Sin(i * MathF.Tau / Sides) * wide);
        }
    }

    // ---- meshes ----

    /// <summary>Three corners each, in the mesh's own space.</summary>
    public Vector3[] TrianglesOf(ContentNode name) {
        // The key includes what follows '#', so each mesh of a ground has its own entry. Callers
        // get the kept array itself and must not change it.
        if (meshes.TryGetValue(name.Text, out var known)) return known;
        var mesh = Load(name);
        var places = mesh.Positions;
        Vector3[] all = [.. Enumerable.Range(0, mesh.PartCount).Where(p => !mesh.IsLines(p))
            .SelectMany(p => mesh.IndicesOf(p).ToArray()).Select(i => places[i])];
        // Built-in meshes have no dot in their names and are left alone; one loaded from a file is
        // destroyed once its triangles are copied.
        if (name.Text.Contains('.')) mesh.DestroyNow();
        meshes.Add(name.Text, all);
        return all;
    }

    Mesh Load(ContentNode name) {
        // What follows '#' chooses a mesh within a ground file; for other files it is not looked
        // at.
        string[] parts = name.Text.Split('#');
        if (!parts[0].Contains('.')) return Asset.BuiltIn<Mesh>(parts[0]) ?? throw name.Fault($"there is no mesh \"{parts[0]}\"");
        var node = ContentNode.Read(parts[0], Opened(parts[0], name));
        if (!parts[0].EndsWith(".ground.json", StringComparison.Ordinal)) return MeshImporter.Read(node);
        var data = AssetData.Read(name.Text, typeof(Mesh), GroundMesh.Make(new Ground(node),
            node.Get("meshes")?.Get(parts[^1]) ?? throw name.Fault($"the ground has no mesh \"{parts[^1]}\"")));
        var made = (Mesh)data.Create();
        data.Fill(made, LoadTime.Endless);
        return made;
    }

    byte[] Opened(string path, ContentNode by) => file.Open(path) ?? throw by.Fault($"there is no file \"{path}\"");
}
