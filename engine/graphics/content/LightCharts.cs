namespace Engine.Graphics;

/// <summary>
/// A mesh laid out flat for stored light: its triangles lie in charts by where they face, beside each other and never over each other, with a
/// pixel to spare round each. Also tells what each pixel is to be measured for. For the content builder.
/// </summary>
internal sealed class LightCharts {
    const float Facing = 0.69f, Thin = 0.75f;           // how far a chart may bend, just enough for a bevel; pixels below which a side needs only one
    const int MostSide = 2048;

    /// <summary>What a pixel shows, in the space of the mesh; without a normal it shows nothing.</summary>
    public readonly record struct Spot(Vector3 Place, Vector3 Normal);

    readonly record struct Corner(Vector3 Place, Vector3 Normal, Vector2 At);

    sealed class Chart {
        public readonly List<int> Faces = [];
        public readonly List<Corner> Corners = [];      // three for each face
        public Vector3 Across, Up;
        public Vector2 Low, Size;
        public int X, Y;

        /// <summary>Pixels, with those to spare.</summary>
        public int Width => Pixels(Size.X);
        public int Height => Pixels(Size.Y);
        static int Pixels(float size) => size < Thin ? 1 : (int)MathF.Ceiling(size) + 2;

        /// <summary>Where a place of the chart lies in the picture. What is thinner than a pixel lies in its middle.</summary>
        public Vector2 InPicture(Vector2 at) => new(X + (Size.X < Thin ? 0.5f : at.X - Low.X + 1), Y + (Size.Y < Thin ? 0.5f : at.Y - Low.Y + 1));

        public Vector2 OfPixel(int x, int y) => new(
            Size.X < Thin ? Low.X + Size.X / 2 : Low.X + x - 0.5f,
            Size.Y < Thin ? Low.Y + Size.Y / 2 : Low.Y + y - 0.5f);
    }

    readonly float scale;                               // pixels a metre
    readonly Vector3[] places, normals;
    readonly int[] corners;                             // of all parts, three for each face
    readonly List<Chart> charts = [];

    public int Width { get; private set; }
    public int Height { get; private set; }

    /// <summary>Metres along its side.</summary>
    public float Pixel => 1 / scale;

    /// <summary>Row by row from the lowest.</summary>
    public Spot[] Spots { get; }

    /// <summary>Gives the mesh its second texture coordinates. Vertices between two charts are doubled.</summary>
    public LightCharts(Mesh mesh, float pixelsPerMetre) {
        (scale, places, normals) = (pixelsPerMetre, mesh.Positions, mesh.Normals);
        corners = [.. Enumerable.Range(0, mesh.PartCount).Where(p => !mesh.IsLines(p)).SelectMany(p => mesh.IndicesOf(p).ToArray())];
        CheckSize();
        Cut();
        Pack();
        Spots = new Spot[Width * Height];
        Parallel.ForEach(charts, Measure);
        Write(mesh);
    }

    // Before the work, which grows with the pixels.
    void CheckSize() {
        if (corners.Length == 0) throw new InvalidDataException("it has no triangles, so there is nothing to light");
        if (corners.Max() >= places.Length) throw new InvalidDataException($"a triangle has vertex {corners.Max()}, and there are {places.Length}");
        double pixels = 0;
        float longest = 0;
        for (int f = 0; f < corners.Length / 3; f++) {
            Vector3 a = Place(f, 1) - Place(f, 0), b = Place(f, 2) - Place(f, 0);
            pixels += Vector3.Cross(a, b).Length() / 2 * scale * scale;
            longest = Math.Max(longest, Math.Max(a.Length(), b.Length()) * scale);
        }
        double side = Math.Max(longest / 1.5, Math.Sqrt(pixels));
        if (!double.IsFinite(side)) throw new InvalidDataException("it is too large to be lit: its sizes are no real ones");
        if (side > MostSide) throw TooLarge((int)side, (int)side);
    }

    static InvalidDataException TooLarge(int width, int height) =>
        new($"its stored light takes {width} x {height} pixels, {MostSide} are allowed: give it fewer for each metre");

    // ---- which faces lie together ----

    void Cut() {
        int count = corners.Length / 3;
        var fronts = new Vector3[count];
        var edges = new Dictionary<(Vector3, Vector3), List<int>>();
        for (int f = 0; f < count; f++) {
            fronts[f] = Vector3.Cross(Place(f, 1) - Place(f, 0), Place(f, 2) - Place(f, 0));
            for (int k = 0; k < 3; k++) {
                var edge = EdgeOf(f, k);
                if (!edges.TryGetValue(edge, out var beside)) edges.Add(edge, beside = []);
                beside.Add(f);
            }
        }
        var isTaken = new bool[count];
        var taken = new HashSet<(int, int)>();          // quarters of pixels
        var next = new Queue<int>();
        foreach (int seed in Enumerable.Range(0, count).OrderByDescending(f => fronts[f].LengthSquared())) {
            if (isTaken[seed]) continue;
            var front = fronts[seed].Normalized();
            var chart = new Chart { Across = SideOf(seed) };
            chart.Up = Vector3.Cross(front, chart.Across);
            taken.Clear();
            next.Enqueue(seed);
            while (next.TryDequeue(out int f)) {
                if (isTaken[f] || f != seed && Vector3.Dot(fronts[f].Normalized(), front) < Facing || !Claim(chart, f, taken)) continue;
                isTaken[f] = true;
                chart.Faces.Add(f);
                for (int k = 0; k < 3; k++) chart.Corners.Add(new(Place(f, k), normals[corners[f * 3 + k]], Flat(chart, Place(f, k))));
                for (int k = 0; k < 3; k++) foreach (int other in edges[EdgeOf(f, k)]) if (!isTaken[other]) next.Enqueue(other);
            }
            chart.Low = chart.Corners.Aggregate(new Vector2(float.MaxValue), static (low, c) => Vector2.Min(low, c.At));
            chart.Size = chart.Corners.Aggregate(new Vector2(float.MinValue), static (high, c) => Vector2.Max(high, c.At)) - chart.Low;
            charts.Add(chart);
        }
    }

    Vector3 Place(int face, int corner) => places[corners[face * 3 + corner]];
    Vector2 Flat(Chart chart, Vector3 place) => new Vector2(Vector3.Dot(place, chart.Across), Vector3.Dot(place, chart.Up)) * scale;

    (Vector3, Vector3) EdgeOf(int face, int side) {
        var (a, b) = (Place(face, side), Place(face, (side + 1) % 3));
        return a.X != b.X ? a.X < b.X ? (a, b) : (b, a) : a.Y != b.Y ? a.Y < b.Y ? (a, b) : (b, a) : a.Z < b.Z ? (a, b) : (b, a);
    }

    // The one along which the face lies in the shortest box: of half a rectangle not its diagonal.
    Vector3 SideOf(int face) {
        Vector3[] sides = [Place(face, 1) - Place(face, 0), Place(face, 2) - Place(face, 1), Place(face, 0) - Place(face, 2)];
        float area = Vector3.Cross(sides[0], sides[1]).Length();
        return sides.MinBy(s => s == default ? float.MaxValue : (sides.Max(o => MathF.Abs(Vector3.Dot(o, s))) + area) / s.Length()).Normalized();
    }

    // False when another face of the chart lies there.
    bool Claim(Chart chart, int face, HashSet<(int, int)> taken) {
        var (a, b, c) = (Flat(chart, Place(face, 0)) * 2, Flat(chart, Place(face, 1)) * 2, Flat(chart, Place(face, 2)) * 2);
        var (low, high) = (Vector2.Min(a, Vector2.Min(b, c)), Vector2.Max(a, Vector2.Max(b, c)));
        var own = new List<(int, int)>();
        for (int y = (int)MathF.Floor(low.Y); y <= high.Y; y++)
            for (int x = (int)MathF.Floor(low.X); x <= high.X; x++) {
                var p = new Vector2(x + 0.5f, y + 0.5f);
                if (!IsIn(p, a, b, c)) continue;
                if (taken.Contains((x, y))) return false;
                own.Add((x, y));
            }
        taken.UnionWith(own);
        return true;
    }

    // A hair smaller than it is, so that neighbours never share a place.
    static bool IsIn(Vector2 p, Vector2 a, Vector2 b, Vector2 c) {
        float x = Side(a, b, p), y = Side(b, c, p), z = Side(c, a, p);
        return x > 1e-3f && y > 1e-3f && z > 1e-3f || x < -1e-3f && y < -1e-3f && z < -1e-3f;
    }

    static float Side(Vector2 a, Vector2 b, Vector2 p) => (b.X - a.X) * (p.Y - a.Y) - (b.Y - a.Y) * (p.X - a.X);

    // ---- where the charts lie ----

    // In rows, the highest first.
    void Pack() {
        int side = Math.Max((int)MathF.Ceiling(MathF.Sqrt(charts.Sum(static c => c.Width * c.Height) * 1.05f)), charts.Max(static c => c.Width));
        int x = 0, y = 0, row = 0;
        foreach (var chart in charts.OrderByDescending(static c => c.Height).ThenByDescending(static c => c.Width)) {
            if (x + chart.Width > side) (x, y, row) = (0, y + row, 0);
            (chart.X, chart.Y) = (x, y);
            x += chart.Width;
            row = Math.Max(row, chart.Height);
        }
        (Width, Height) = (side, y + row);
        if (Math.Max(Width, Height) > MostSide) throw TooLarge(Width, Height);
    }

    // ---- what the pixels show ----

    void Measure(Chart chart) {
        for (int y = 0; y < chart.Height; y++)
            for (int x = 0; x < chart.Width; x++) Spots[(chart.Y + y) * Width + chart.X + x] = Nearest(chart, chart.OfPixel(x, y));
    }

    static Spot Nearest(Chart chart, Vector2 at) {
        float best = float.MaxValue;
        var found = default(Spot);
        for (int i = 0; i < chart.Corners.Count; i += 3) {
            var (a, b, c) = (chart.Corners[i], chart.Corners[i + 1], chart.Corners[i + 2]);
            var p = IsIn(at, a.At, b.At, c.At) ? at : Nearest(at, On(a.At, b.At, at), Nearest(at, On(b.At, c.At, at), On(c.At, a.At, at)));
            float away = Vector2.DistanceSquared(p, at), area = Side(a.At, b.At, c.At);
            if (away >= best) continue;
            best = away;
            float u = area == 0 ? 1 / 3f : Side(b.At, c.At, p) / area, v = area == 0 ? 1 / 3f : Side(c.At, a.At, p) / area, w = 1 - u - v;
            found = new(a.Place * u + b.Place * v + c.Place * w, (a.Normal * u + b.Normal * v + c.Normal * w).Normalized());
            if (away == 0) break;
        }
        return found;
    }

    static Vector2 Nearest(Vector2 to, Vector2 a, Vector2 b) => Vector2.DistanceSquared(a, to) <= Vector2.DistanceSquared(b, to) ? a : b;
    static Vector2 On(Vector2 from, Vector2 to, Vector2 point) {
        var way = to - from;
        float share = Vector2.Dot(point - from, way) / MathF.Max(way.LengthSquared(), 1e-20f);
        return from + way * Math.Clamp(share, 0, 1);
    }

    // ---- back into the mesh ----

    void Write(Mesh mesh) {
        var chartOf = new Chart[corners.Length / 3];
        foreach (var chart in charts) foreach (int f in chart.Faces) chartOf[f] = chart;
        var numbers = new Dictionary<(int Vertex, Chart Chart), int>();
        var sources = new List<int>();
        var at = new List<Vector2>();
        int face = 0;
        for (int part = 0; part < mesh.PartCount; part++) {
            if (mesh.IsLines(part)) continue;
            var indices = mesh.IndicesOf(part).ToArray();
            for (int i = 0; i < indices.Length; i++) {
                var chart = chartOf[face + i / 3];
                if (!numbers.TryGetValue((indices[i], chart), out int number)) {
                    numbers.Add((indices[i], chart), number = sources.Count);
                    sources.Add(indices[i]);
                    at.Add(chart.InPicture(Flat(chart, places[indices[i]])) / new Vector2(Width, Height));
                }
                indices[i] = number;
            }
            face += indices.Length / 3;
            mesh.SetIndices(indices, part);
        }
        for (var kind = VertexData.Position; (int)kind < Mesh.Kinds; kind++) {
            if (!mesh.HasData(kind)) continue;
            if (mesh.WidthOf(kind) < 0) { var colours = mesh.Get<Colour32>(kind); mesh.Set<Colour32>(kind, [.. sources.Select(s => colours[s])]); continue; }
            var all = mesh.Get<Vector4>(kind);
            mesh.SetNarrow(kind, [.. sources.Select(s => all[s])], mesh.WidthOf(kind));
        }
        mesh.Set<Vector2>(VertexData.Uv1, [.. at]);
    }
}
