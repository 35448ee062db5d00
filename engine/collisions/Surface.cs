using System.Runtime.CompilerServices;
using Engine.Graphics;

namespace Engine.Collisions;

/// <summary>The triangles of a mesh in boxes within boxes, so that a query looks at few of them. Made once for each state of a mesh, on any thread.</summary>
sealed class Surface {
    /// <summary>A box. Without triangles of its own, two smaller boxes lie in it: the first one and the next.</summary>
    internal struct Node { public Vector3 Low; public int First; public Vector3 High; public int Count; }
    internal struct Face { public Vector3 A, AB, AC; }

    static readonly ConditionalWeakTable<Mesh, Surface> made = [];
    static readonly List<int> found = [];
    [ThreadStatic] static int[]? open;                  // of the walk that goes on there

    readonly Node[] nodes;
    readonly Face[] faces;
    readonly int[] sources;
    readonly int version;

    public Bounds Bounds { get; }
    public bool IsEmpty => faces.Length == 0;

    /// <summary>That of a mesh as it is now; none when it has no area.</summary>
    public static Surface? Of(Mesh? mesh) {
        if (!mesh.Alive()) return null;
        if (!made.TryGetValue(mesh, out var surface) || surface.version != mesh.DataVersion) {
            if (!Mesh.Read(mesh.Id, out var positions, out var indices, out int version)) {
                Log.Warning($"The data of mesh \"{mesh.Name}\" were left to the GPU: nothing can collide with it", mesh);
                return null;
            }
            surface = new(positions, indices, version);
            if (surface.IsEmpty) Log.Warning($"Mesh \"{mesh.Name}\" has no area: nothing can collide with it", mesh);
            made.AddOrUpdate(mesh, surface);
        }
        return surface.IsEmpty ? null : surface;
    }

    public Surface(Vector3[] positions, int[] indices, int version = 0) {
        this.version = version;
        (nodes, faces, sources) = SurfaceBuilder.Build(positions, indices);
        if (faces.Length > 0) Bounds = Bounds.Between(nodes[0].Low, nodes[0].High);
    }

    /// <summary>The corners of a triangle, in the space of the mesh.</summary>
    public (Vector3 A, Vector3 B, Vector3 C) CornersOf(int index) {
        ref var face = ref faces[index];
        return (face.A, face.A + face.AB, face.A + face.AC);
    }

    /// <summary>The first triangle whose front a ray meets. Distances are in lengths of its direction.</summary>
    public bool Meets(Vector3 from, Vector3 way, ref float distance, out Vector3 front) {
        int met = -1;
        var walk = Along(new(from, way));
        while (walk.Next(distance, out int first, out int count))
            for (int i = first; i < first + count; i++) {
                ref var face = ref faces[i];
                var p = Vector3.Cross(way, face.AC);
                float area = Vector3.Dot(face.AB, p);
                if (!(area > 0)) continue;              // seen from behind, or along its plane
                var to = from - face.A;
                // A little outside still counts, else rays would slip through between neighbours.
                float slack = area * 1e-5f, u = Vector3.Dot(to, p);
                if (u < -slack || u > area + slack) continue;
                var q = Vector3.Cross(to, face.AB);
                float v = Vector3.Dot(way, q);
                if (v < -slack || u + v > area + slack) continue;
                float at = Vector3.Dot(face.AC, q) / area;
                if (at >= 0 && at < distance) (distance, met) = (at, i);
            }
        front = met < 0 ? default : Vector3.Cross(faces[met].AB, faces[met].AC);
        return met >= 0;
    }

    /// <summary>All triangles whose boxes touch a box in the space of the mesh; the list is good until the next call.</summary>
    public static List<int> In(Surface? surface, Bounds box) {
        found.Clear();
        surface?.Gather(0, box.Min, box.Max);
        return found;
    }

    /// <summary>The place nearest to a point, within a distance, on the triangles whose bits are among those wanted.</summary>
    public bool Nearest(Vector3 point, ref float distance, int[] bits, int wanted, out Vector3 place, out int source) {
        (place, source) = (default, -1);
        if (nodes.Length > 0) Nearest(0, point, ref distance, bits, wanted, ref place, ref source);
        return source >= 0;
    }

    void Nearest(int at, Vector3 point, ref float distance, int[] bits, int wanted, ref Vector3 place, ref int source) {
        ref var node = ref nodes[at];
        if (node.Count == 0) {
            int near = Away(node.First, point) <= Away(node.First + 1, point) ? 0 : 1;
            if (Away(node.First + near, point) <= distance) Nearest(node.First + near, point, ref distance, bits, wanted, ref place, ref source);
            if (Away(node.First + 1 - near, point) <= distance) Nearest(node.First + 1 - near, point, ref distance, bits, wanted, ref place, ref source);
            return;
        }
        for (int i = node.First; i < node.First + node.Count; i++) {
            if ((bits[sources[i]] & wanted) == 0) continue;
            var (a, b, c) = CornersOf(i);
            var here = new Triangle(a, b, c).Nearest(point);
            float away = Vector3.Distance(here, point);
            if (away <= distance && (source < 0 || away < distance)) (distance, place, source) = (away, here, sources[i]);
        }
    }

    float Away(int node, Vector3 point) => Vector3.Distance(point, Vector3.Clamp(point, nodes[node].Low, nodes[node].High));

    /// <summary>Goes through the boxes along a way. One walk at a time on each thread.</summary>
    public Walk Along(Lane lane) => new(nodes, lane);

    void Gather(int at, Vector3 low, Vector3 high) {
        ref var node = ref nodes[at];
        if (Apart(node.Low, node.High, low, high)) return;
        if (node.Count == 0) {
            Gather(node.First, low, high);
            Gather(node.First + 1, low, high);
            return;
        }
        for (int i = node.First; i < node.First + node.Count; i++) {
            var (a, b, c) = CornersOf(i);
            if (!Apart(Vector3.Min(a, Vector3.Min(b, c)), Vector3.Max(a, Vector3.Max(b, c)), low, high)) found.Add(i);
        }
    }

    static bool Apart(Vector3 low, Vector3 high, Vector3 otherLow, Vector3 otherHigh) =>
        low.X > otherHigh.X || low.Y > otherHigh.Y || low.Z > otherHigh.Z || high.X < otherLow.X || high.Y < otherLow.Y || high.Z < otherLow.Z;

    /// <summary>Gives the triangles box by box, the nearer boxes first.</summary>
    public ref struct Walk {
        readonly ReadOnlySpan<Node> nodes;
        readonly Lane lane;
        readonly int[] open = Surface.open ??= new int[SurfaceBuilder.MostDepth + 2];
        int waiting;

        public Walk(ReadOnlySpan<Node> nodes, Lane lane) {
            this.nodes = nodes;
            this.lane = lane;
            open[waiting++] = 0;
        }

        /// <summary>The next triangles that may lie nearer than the distance.</summary>
        public bool Next(float distance, out int first, out int count) {
            while (waiting > 0) {
                ref readonly var node = ref nodes[open[--waiting]];
                if (lane.To(node.Low, node.High, distance) == float.PositiveInfinity) continue;
                if (node.Count > 0) { (first, count) = (node.First, node.Count); return true; }
                ref readonly var a = ref nodes[node.First];
                ref readonly var b = ref nodes[node.First + 1];
                float toA = lane.To(a.Low, a.High, distance), toB = lane.To(b.Low, b.High, distance);
                int near = toA <= toB ? 0 : 1;
                if (Math.Max(toA, toB) < float.PositiveInfinity) open[waiting++] = node.First + 1 - near;
                if (Math.Min(toA, toB) < float.PositiveInfinity) open[waiting++] = node.First + near;
            }
            (first, count) = (0, 0);
            return false;
        }
    }
}
