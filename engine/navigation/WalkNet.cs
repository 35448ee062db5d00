using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.Navigation;

/// <summary>The triangles of one surface as they lie in the world, each with its neighbours.</summary>
sealed class WalkNet {
    readonly Mesh mesh;
    readonly int meshVersion;
    readonly uint poseVersion;

    readonly Vector3[] corners;
    readonly int[] indices;                             // three a triangle
    readonly int[] neighbours;                          // across the edge from a corner to the next; -1: none
    readonly int[] areas;
    readonly Surface surface;

    // Of the search that is on: what is known of a triangle counts only with its stamp.
    struct Reached { public int Search, From; public float Walked; public Vector3 At; public bool IsDone; }
    readonly Reached[] reached;
    readonly PriorityQueue<int, float> open = new();
    readonly List<int> way = [];
    int search;

    public WalkNet(Mesh mesh, Transform transform) {
        (this.mesh, meshVersion, poseVersion) = (mesh, mesh.DataVersion, transform.PoseVersion);
        var all = new List<int>();
        var bits = new List<int>();
        corners = mesh.IsReadable ? mesh.Positions : [];
        for (int part = 0; part < mesh.PartCount; part++) {
            if (mesh.IsLines(part)) continue;
            var own = mesh.IndicesOf(part);
            for (int i = 0; i + 2 < own.Length; i += 3) {
                if (Math.Max((uint)own[i], Math.Max((uint)own[i + 1], (uint)own[i + 2])) >= corners.Length) continue;
                all.AddRange(own.Slice(i, 3));
                bits.Add(1 << part);
            }
        }
        (indices, areas) = ([.. all], [.. bits]);
        var toWorld = transform.LocalToWorld;
        for (int i = 0; i < corners.Length; i++) corners[i] = toWorld.Point(corners[i]);
        neighbours = Connect(corners, indices);
        surface = new(corners, indices);
        reached = new Reached[areas.Length];
        if (surface.IsEmpty) Log.Warning($"Mesh \"{mesh.Name}\" has no area: nobody can walk on it", mesh);
    }

    public bool IsOf(Mesh mesh, Transform transform) => this.mesh == mesh && meshVersion == mesh.DataVersion && poseVersion == transform.PoseVersion;

    public int AreaOf(int triangle) => areas[triangle];

    public bool Nearest(Vector3 point, ref float distance, int areas, out Vector3 place, out int triangle) =>
        surface.Nearest(point, ref distance, this.areas, areas, out place, out triangle);

    /// <summary>Adds the corners of the way to a place; false when it ends before, at the reachable place nearest to it.</summary>
    public bool FindPath(Vector3 from, int first, Vector3 to, int last, int areas, List<Vector3> path) {
        search++;
        open.Clear();
        reached[first] = new() { Search = search, From = -1, At = from };
        open.Enqueue(first, 0);
        int end = first;
        var (endPlace, endDistance) = (from, float.PositiveInfinity);
        while (open.TryDequeue(out int at, out _)) {
            if (reached[at].IsDone) continue;
            reached[at].IsDone = true;
            if (at == last) { (end, endPlace) = (at, to); break; }
            var place = TriangleAt(at).Nearest(to);
            float away = Vector3.DistanceSquared(place, to);
            if (away < endDistance) (end, endPlace, endDistance) = (at, place, away);
            for (int edge = at * 3; edge < at * 3 + 3; edge++)
                if (neighbours[edge] is >= 0 and var next && (this.areas[next] & areas) != 0) Reach(next, at, edge, to);
        }
        way.Clear();
        for (int at = end; at >= 0; at = reached[at].From) way.Add(at);
        way.Reverse();
        Straighten(from, endPlace, path);
        return end == last;
    }

    void Reach(int next, int at, int edge, Vector3 to) {
        ref var known = ref reached[next];
        if (known.Search == search && known.IsDone) return;
        var (a, b) = EdgeOf(edge);
        var through = Towards(reached[at].At, to, a, b);
        float walked = reached[at].Walked + Vector3.Distance(reached[at].At, through);
        if (known.Search == search && known.Walked <= walked) return;
        known = new() { Search = search, From = at, Walked = walked, At = through };
        open.Enqueue(next, walked + Vector3.Distance(through, to));
    }

    // Where one who heads for the target comes through an edge.
    static Vector3 Towards(Vector3 from, Vector3 to, Vector3 a, Vector3 b) {
        float sideA = Side(from, to, a), sideB = Side(from, to, b);
        return sideA * sideB < 0 ? Vector3.Lerp(a, b, sideA / (sideA - sideB)) : MathF.Abs(sideA) <= MathF.Abs(sideB) ? a : b;
    }

    // Draws a string through the edges between the triangles, and pulls it tight. Seen from above.
    void Straighten(Vector3 from, Vector3 to, List<Vector3> path) {
        path.Add(from);
        Vector3 apex = from, left = from, right = from;
        int leftAt = 0, rightAt = 0;
        for (int i = 1; i <= way.Count; i++) {
            var (a, b) = i == way.Count ? (to, to) : PortalBetween(way[i - 1], way[i]);
            if (Side(apex, right, b) <= 0) {
                if (apex == right || Side(apex, left, b) >= 0) (right, rightAt) = (b, i);
                else { i = Turn(left, leftAt); continue; }
            }
            if (Side(apex, left, a) >= 0) {
                if (apex == left || Side(apex, right, a) <= 0) (left, leftAt) = (a, i);
                else i = Turn(right, rightAt);
            }
        }
        if (path[^1] != to || path.Count == 1) path.Add(to);

        int Turn(Vector3 corner, int at) {
            if (path[^1] != corner) path.Add(corner);
            (apex, left, right, leftAt, rightAt) = (corner, corner, corner, at, at);
            return at;
        }
    }

    // The shared edge, its left end first as seen by one who goes through.
    (Vector3 Left, Vector3 Right) PortalBetween(int at, int next) {
        int edge = at * 3;
        while (neighbours[edge] != next) edge++;
        var (a, b) = EdgeOf(edge);
        var third = corners[indices[at * 3 + (edge - at * 3 + 2) % 3]];
        return Side(third, a, b) <= 0 ? (b, a) : (a, b);
    }

    (Vector3 A, Vector3 B) EdgeOf(int edge) => (corners[indices[edge]], corners[indices[edge % 3 == 2 ? edge - 2 : edge + 1]]);

    Triangle TriangleAt(int index) => new(corners[indices[index * 3]], corners[indices[index * 3 + 1]], corners[indices[index * 3 + 2]]);

    // Above 0 when the point lies to the right of the line, as one walks along it.
    static float Side(Vector3 from, Vector3 to, Vector3 point) => (to.Z - from.Z) * (point.X - from.X) - (to.X - from.X) * (point.Z - from.Z);

    // Corners at one place are one corner, whatever else the mesh keeps apart there.
    static int[] Connect(Vector3[] corners, int[] indices) {
        var places = new Dictionary<Vector3, int>();
        var one = new int[corners.Length];
        for (int i = 0; i < corners.Length; i++) { places.TryAdd(corners[i], i); one[i] = places[corners[i]]; }
        var neighbours = new int[indices.Length];
        Array.Fill(neighbours, -1);
        var waiting = new Dictionary<(int, int), int>();
        for (int edge = 0; edge < indices.Length; edge++) {
            int a = one[indices[edge]], b = one[indices[edge % 3 == 2 ? edge - 2 : edge + 1]];
            var key = (Math.Min(a, b), Math.Max(a, b));
            if (!waiting.Remove(key, out int other)) { waiting.Add(key, edge); continue; }
            (neighbours[edge], neighbours[other]) = (other / 3, edge / 3);
        }
        return neighbours;
    }
}
