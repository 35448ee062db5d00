/*
 * Finds where a ray first meets the front of a mesh's triangles. Of gathers the usable triangles,
 * and the constructor has Split sort them in place and halve them until few are left in a box; the
 * tree is reused until the mesh's version changes. Meets walks down from node 0, asking Enter how
 * far off each box is. Rays must be in the coordinates of the mesh's positions.
 */
using System.Runtime.CompilerServices;
using Engine.Graphics;

namespace Engine.Collisions;

/// <summary>The triangles of a mesh in boxes within boxes, so that a ray looks at few of them. Made once for a mesh.</summary>
sealed class MeshTree {
    const int LeafSize = 4;

    /// <summary>
    /// First counts into nodes or into triangles, depending on Count. An empty leaf would read as
    /// an inner node, so Of must turn away a mesh without usable triangles.
    /// </summary>
    struct Node { public Vector3 Low, High; public int First, Count; }      // count 0: the children are First and First + 1
    struct Triangle { public Vector3 A, AB, AC; }

    static readonly ConditionalWeakTable<Mesh, MeshTree> all = [];

    readonly List<Node> nodes = [];
    readonly Triangle[] triangles;
    readonly int version;

    public Bounds Bounds { get; }

    public static MeshTree? Of(Mesh? mesh) {
        if (!mesh.Alive()) return null;
        if (all.TryGetValue(mesh, out var known) && known.version == mesh.BoundsVersion) return known;
        var positions = mesh.Positions;
        var found = new List<Triangle>();
        for (int part = 0; part < mesh.PartCount; part++) {
            if (mesh.IsLines(part)) continue;
            var indices = mesh.IndicesOf(part);
            for (int i = 0; i + 2 < indices.Length; i += 3) {
                // As uint a negative index becomes huge, so one test covers both ends of the
                // range.
                if (Math.Max((uint)indices[i], Math.Max((uint)indices[i + 1], (uint)indices[i + 2])) >= positions.Length) continue;
                var (a, b, c) = (positions[indices[i]], positions[indices[i + 1]], positions[indices[i + 2]]);
                // Corners in a line give a cross product of 0: they have no front, and are left
                // out.
                if (Vector3.Cross(b - a, c - a).LengthSquared() > 1e-20f) found.Add(new() { A = a, AB = b - a, AC = c - a });
            }
        }
        if (found.Count == 0) { Log.Warning($"\"{mesh.Name}\" has no surface to collide with", mesh); return null; }
        var tree = new MeshTree([.. found], mesh.BoundsVersion);
        all.AddOrUpdate(mesh, tree);
        return tree;
    }

    MeshTree(Triangle[] triangles, int version) {
        (this.triangles, this.version) = (triangles, version);
        nodes.Add(default);
        Split(0, 0, triangles.Length);
        Bounds = new((nodes[0].Low + nodes[0].High) / 2, (nodes[0].High - nodes[0].Low) / 2);
    }

    /// <summary>The first triangle that faces the ray. Distances are in lengths of its direction.</summary>
    public bool Meets(Vector3 from, Vector3 way, ref float distance, out Vector3 normal) {
        normal = default;
        bool met = false;
        var inverse = Vector3.One / way;
        // Opening a node adds one entry net, and halving by count keeps the depth near 30 even for
        // the largest array, so 64 is enough.
        Span<int> open = stackalloc int[64];
        int count = 1;
        open[0] = 0;
        var all = System.Runtime.InteropServices.CollectionsMarshal.AsSpan(nodes);
        while (count > 0) {
            ref var node = ref all[open[--count]];
            // Reckoned again after the push, since a hit may have shortened distance meanwhile. A
            // missed box gives infinity and drops out here too.
            if (Enter(node, from, way, inverse) >= distance) continue;
            if (node.Count == 0) {
                // The nearer one is looked at first.
                bool swap = Enter(all[node.First], from, way, inverse) < Enter(all[node.First + 1], from, way, inverse);
                open[count++] = swap ? node.First + 1 : node.First;
                open[count++] = swap ? node.First : node.First + 1;
                continue;
            }
            for (int i = node.First; i < node.First + node.Count; i++) {
                ref var t = ref triangles[i];
                var p = Vector3.Cross(way, t.AC);
                // Positive only when way runs against the normal. u and v stay multiplied by it,
                // which puts off the division. With A at zero, AB (1, 0, 0) and AC (0, 1, 0), a
                // ray from (0.25, 0.25, 2) along (0, 0, -1) has area 1, u and v 0.25, and at 2.
                float area = Vector3.Dot(t.AB, p);
                if (area <= 1e-12f) continue;           // seen from behind, or along its plane
                var to = from - t.A;
                float u = Vector3.Dot(to, p);
                if (u < 0 || u > area) continue;
                var q = Vector3.Cross(to, t.AB);
                float v = Vector3.Dot(way, q);
                if (v < 0 || u + v > area) continue;
                float at = Vector3.Dot(t.AC, q) / area;
                if (at < 0 || at >= distance) continue;
                (distance, normal, met) = (at, Vector3.Cross(t.AB, t.AC), true);
            }
        }
        return met;
    }

    static float Enter(in Node node, Vector3 from, Vector3 way, Vector3 inverse) {
        Vector3 a = (node.Low - from) * inverse, b = (node.High - from) * inverse;
        float near = 0, far = float.PositiveInfinity;
        for (int i = 0; i < 3; i++) {
            // The inverse is infinite here and could make NaN out of 0, so only the start decides.
            if (way[i] == 0) { if (from[i] < node.Low[i] || from[i] > node.High[i]) return float.PositiveInfinity; continue; }
            near = Math.Max(near, Math.Min(a[i], b[i]));
            far = Math.Min(far, Math.Max(a[i], b[i]));
        }
        // From 0 along +X, a box from 2 to 4 gives 2; along -X far is -2, a miss. A start inside
        // gives 0.
        return near <= far ? near : float.PositiveInfinity;
    }

    void Split(int at, int first, int count) {
        var (low, high, middleLow, middleHigh) = (new Vector3(float.MaxValue), new Vector3(float.MinValue), new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (int i = first; i < first + count; i++) {
            ref var t = ref triangles[i];
            Vector3 b = t.A + t.AB, c = t.A + t.AC, middle = Middle(t);
            low = Vector3.Min(low, Vector3.Min(t.A, Vector3.Min(b, c)));
            high = Vector3.Max(high, Vector3.Max(t.A, Vector3.Max(b, c)));
            (middleLow, middleHigh) = (Vector3.Min(middleLow, middle), Vector3.Max(middleHigh, middle));
        }
        if (count <= LeafSize) { nodes[at] = new() { Low = low, High = high, First = first, Count = count }; return; }
        var size = middleHigh - middleLow;
        int axis = size.X >= size.Y && size.X >= size.Z ? 0 : size.Y >= size.Z ? 1 : 2;
        triangles.AsSpan(first, count).Sort((a, b) => Middle(a)[axis].CompareTo(Middle(b)[axis]));
        // Both children get their places before either is split, so they stay neighbours and First
        // finds both. 9 triangles become 4 and 5, and the 5 become 2 and 3.
        int children = nodes.Count;
        nodes[at] = new() { Low = low, High = high, First = children };
        nodes.Add(default);
        nodes.Add(default);
        Split(children, first, count / 2);
        Split(children + 1, first + count / 2, count - count / 2);
    }

    static Vector3 Middle(in Triangle t) => t.A + (t.AB + t.AC) / 3;
}
