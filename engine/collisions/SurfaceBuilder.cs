/*
 * Builds the tree of boxes that a Surface is searched through. Build drops unusable triangles and
 * boxes the rest, then Cut splits them recursively, asking Divide where. Both work on spans of the
 * one shared order array and rearrange it in place, so the triangles of each node stay next to
 * each other. Build writes the faces in that final order, which lets a leaf name its triangles by
 * a first index and a count.
 */
namespace Engine.Collisions;

/// <summary>Sorts triangles into boxes. Each box is cut where rays will have the least to look at.</summary>
ref struct SurfaceBuilder {
    /// <summary>
    /// Surface.Walk sizes its stack of waiting nodes by this, so a deeper tree could run past the
    /// end of that array.
    /// </summary>
    public const int MostDepth = 64;
    /// <summary>
    /// Halving from depth 36 leaves 28 levels, enough to bring 4 * 2^28 triangles, about a billion,
    /// down to leaves of 4.
    /// </summary>
    const int Bins = 16, MostInLeaf = 4, CarefulDepth = 36;               // from there on in halves, so that no mesh gets deeper than allowed

    struct Box {
        public Vector3 Low, High;
        /// <summary>
        /// Inside out, so that the first Add replaces both corners. Area clamps its negative size
        /// to zero.
        /// </summary>
        public static Box None => new() { Low = new(float.MaxValue), High = new(float.MinValue) };
        public void Add(in Box other) => (Low, High) = (Vector3.Min(Low, other.Low), Vector3.Max(High, other.High));
        public readonly float Area { get { var s = Vector3.Max(High - Low, default); return s.X * s.Y + s.Y * s.Z + s.Z * s.X; } }
        public readonly Vector3 Middle => Low + High;    // doubled; only compared
    }

    readonly Box[] boxes;
    readonly int[] order;
    readonly List<Surface.Node> nodes;

    public static (Surface.Node[] Nodes, Surface.Face[] Faces, int[] Sources) Build(Vector3[] positions, int[] indices) {
        int count = 0;
        var sources = new int[indices.Length / 3];
        var boxes = new Box[sources.Length];
        // One or two indices left over at the end are passed over.
        for (int i = 0; i + 2 < indices.Length; i += 3) {
            if (!IsWhole(positions, indices, i, out var a, out var b, out var c)) continue;
            boxes[count] = new() { Low = Vector3.Min(a, Vector3.Min(b, c)), High = Vector3.Max(a, Vector3.Max(b, c)) };
            sources[count++] = i / 3;
        }
        if (count == 0) return ([], [], []);

        var builder = new SurfaceBuilder(boxes, count);
        // The root needs its slot before Cut writes to it, and searches begin at node 0.
        builder.nodes.Add(default);
        builder.Cut(0, 0, count, 0);

        var faces = new Surface.Face[count];
        var from = new int[count];
        for (int i = 0; i < count; i++) {
            // order leads to a kept triangle, and sources from there to its number in the mesh.
            int at = (from[i] = sources[builder.order[i]]) * 3;
            var a = positions[indices[at]];
            faces[i] = new() { A = a, AB = positions[indices[at + 1]] - a, AC = positions[indices[at + 2]] - a };
        }
        return ([.. builder.nodes], faces, from);
    }

    SurfaceBuilder(Box[] boxes, int count) {
        (this.boxes, order, nodes) = (boxes, new int[count], new(count));
        for (int i = 0; i < count; i++) order[i] = i;
    }

    // With corners that exist, and an area.
    static bool IsWhole(Vector3[] positions, int[] indices, int at, out Vector3 a, out Vector3 b, out Vector3 c) {
        (a, b, c) = (default, default, default);
        int most = positions.Length;
        // As uint a negative index becomes huge, so one comparison catches both ends.
        if ((uint)indices[at] >= most || (uint)indices[at + 1] >= most || (uint)indices[at + 2] >= most) return false;
        (a, b, c) = (positions[indices[at]], positions[indices[at + 1]], positions[indices[at + 2]]);
        float area = Vector3.Cross(b - a, c - a).LengthSquared();
        // This is the square of twice the area. NaN fails the first test and infinity the second.
        return area > 1e-20f && float.IsFinite(area);
    }

    readonly void Cut(int at, int first, int count, int depth) {
        var all = Box.None;
        var middles = Box.None;
        var own = order.AsSpan(first, count);
        foreach (int i in own) {
            all.Add(boxes[i]);
            var middle = boxes[i].Middle;
            (middles.Low, middles.High) = (Vector3.Min(middles.Low, middle), Vector3.Max(middles.High, middle));
        }
        int left = count <= MostInLeaf ? 0 : Divide(own, middles, depth);
        // A leaf has a Count above zero; zero marks a node with children, which is how searches
        // tell them apart.
        if (left == 0) { nodes[at] = new() { Low = all.Low, High = all.High, First = first, Count = count }; return; }
        // Both children get their slots before either is cut, since deeper cuts append nodes. Only
        // First is stored, and the second child is found at First + 1.
        int children = nodes.Count;
        nodes[at] = new() { Low = all.Low, High = all.High, First = children };
        nodes.Add(default);
        nodes.Add(default);
        Cut(children, first, left, depth + 1);
        Cut(children + 1, first + left, count - left, depth + 1);
    }

    // Puts those of one side first, and says how many they are.
    readonly int Divide(Span<int> own, in Box middles, int depth) {
        var size = middles.High - middles.Low;
        int axis = size.X >= size.Y && size.X >= size.Z ? 0 : size.Y >= size.Z ? 1 : 2;
        float low = middles.Low[axis], scale = Bins / size[axis];
        // When all middles coincide the size is 0 and the scale infinite, so the list is halved as
        // it stands.
        if (depth >= CarefulDepth || !float.IsFinite(scale)) return own.Length / 2;

        Span<Box> bins = stackalloc Box[Bins];
        Span<int> counts = stackalloc int[Bins];
        Span<float> costs = stackalloc float[Bins];
        bins.Fill(Box.None);
        counts.Clear();
        foreach (int i in own) {
            // With low 0 and size 8 the scale is 2: a middle at 3 falls in bin 6, and one at 8
            // would give 16, hence the limit to 15.
            int bin = Math.Min(Bins - 1, (int)((boxes[i].Middle[axis] - low) * scale));
            bins[bin].Add(boxes[i]);
            counts[bin]++;
        }
        var side = Box.None;
        for (int i = Bins - 1, n = 0; i > 0; i--) {
            side.Add(bins[i]);
            // The cost of a side is its area times its triangles. This sweep stores that of bins i
            // to 15, and the next adds that of bins 0 to i - 1.
            costs[i] = side.Area * (n += counts[i]);
        }
        side = Box.None;
        int best = 1;
        for (int i = 1, n = 0; i < Bins; i++) {
            side.Add(bins[i - 1]);
            costs[i] += side.Area * (n += counts[i - 1]);
            if (costs[i] < costs[best]) best = i;
        }
        int left = 0;
        for (int i = 0; i < own.Length; i++) {
            // The bin must be reckoned just as above, or triangles would land on another side than
            // the one they were costed for.
            if (Math.Min(Bins - 1, (int)((boxes[own[i]].Middle[axis] - low) * scale)) >= best) continue;
            (own[left], own[i]) = (own[i], own[left]);
            left++;
        }
        // Neither child may be empty, so a cut that separates nothing becomes a halving.
        return left == 0 || left == own.Length ? own.Length / 2 : left;
    }
}
