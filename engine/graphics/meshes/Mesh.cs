using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Triangles or lines in one or more parts. What has changed goes to the GPU once, when the mesh is next drawn.</summary>
public sealed partial class Mesh : Asset, IGetsReady {
    internal const int Kinds = 8;

    // One kind of vertex data. A width of -1 means four bytes.
    struct Stream { public byte[] Data; public int Count, Width; public readonly int Stride => Width < 0 ? 4 : Width * 4; }
    struct Part { public int[] Indices; public int Count, Drawn; public bool IsLines; }

    readonly Lock guard = new();                        // other threads may read positions and indices
    readonly Stream[] streams = new Stream[Kinds];
    Part[] parts = [new() { Indices = [] }];
    Bounds bounds;
    bool boundsSet, boundsOld, isGuarded;
    int version;

    /// <summary>An empty one.</summary>
    public Mesh() {
        for (int i = 0; i < Kinds; i++) streams[i].Data = [];
        Known.Add(this);
    }

    /// <summary>Where the vertices lie. There are as many vertices as positions.</summary>
    public Vector3[] Positions { get => Get<Vector3>(VertexData.Position); set => Set<Vector3>(VertexData.Position, value); }
    /// <summary>Which way the surface looks at each vertex.</summary>
    public Vector3[] Normals { get => Get<Vector3>(VertexData.Normal); set => Set<Vector3>(VertexData.Normal, value); }
    /// <summary>The place of each vertex in the texture.</summary>
    public Vector2[] Uv { get => Get<Vector2>(VertexData.Uv0); set => Set<Vector2>(VertexData.Uv0, value); }
    /// <summary>The colour of each vertex.</summary>
    public Colour[] Colours { get => Get<Colour>(VertexData.Colour); set => Set<Colour>(VertexData.Colour, value); }
    /// <summary>The triangles of part 0: three vertices each.</summary>
    public int[] Indices { get => IndicesOf(0).ToArray(); set => SetIndices(value); }

    /// <summary>Sets one kind of data: one to four floats for each vertex, or <see cref="Colour32"/>. An empty span takes it away.</summary>
    public void Set<T>(VertexData data, ReadOnlySpan<T> values) where T : unmanaged {
        MainThread.Check();
        CheckData();
        int size = Unsafe.SizeOf<T>();
        int width = typeof(T) == typeof(Colour32) ? -1 : size / 4;
        if (size % 4 != 0 || width is 0 or > 4) throw new ArgumentException($"{typeof(T).Name} is no vertex data: one to four floats, or Colour32");
        SetBytes(data, MemoryMarshal.AsBytes(values), width);
    }

    internal void SetBytes(VertexData data, ReadOnlySpan<byte> bytes, int width) {
        lock (guard) {
            ref var s = ref streams[(int)data];
            if (s.Data.Length < bytes.Length) s.Data = new byte[Math.Max(bytes.Length, Math.Min(s.Data.Length * 2, 1 << 28))];
            bytes.CopyTo(s.Data);
            (s.Count, s.Width) = (width == 0 ? 0 : bytes.Length / (width < 0 ? 4 : width * 4), width);
            version++;
            Disturb();
        }
        changedStreams |= 1 << (int)data;
        if (data == VertexData.Position) boundsOld = true;
    }

    /// <summary>Replaces the data of some vertices, all of which are there, by others of the same kind: only what differs goes to the GPU.</summary>
    internal void Replace<T>(VertexData data, int first, ReadOnlySpan<T> values) where T : unmanaged {
        CheckData();
        ref var s = ref streams[(int)data];
        if (Unsafe.SizeOf<T>() != s.Stride || first < 0 || first + values.Length > s.Count)
            throw new ArgumentException($"Mesh \"{Name}\" has no such {data} for {values.Length} vertices from {first} on");
        var to = s.Data.AsSpan(first * s.Stride, values.Length * s.Stride);
        var from = MemoryMarshal.AsBytes(values);
        if (from.SequenceEqual(to)) return;
        lock (guard) {
            from.CopyTo(to);
            version++;
            Disturb();
        }
        if (data == VertexData.Position) boundsOld = true;
        if ((changedStreams & 1 << (int)data) == 0) changedVertices.Add(((int)data, first, values.Length));
    }

    /// <summary>Replaces some indices of a part, all of which are there: only they go to the GPU.</summary>
    internal void ReplaceIndices(int part, int first, ReadOnlySpan<int> indices) {
        CheckData();
        var to = parts[part].Indices.AsSpan(0, parts[part].Count).Slice(first, indices.Length);
        if (indices.SequenceEqual(to)) return;
        lock (guard) {
            indices.CopyTo(to);
            version++;
            Disturb();
        }
        if (!indicesChanged) changedIndices.Add((part, first, indices.Length));
    }

    /// <summary>Sets the triangles of a part, or its lines: three or two vertices each.</summary>
    public void SetIndices(ReadOnlySpan<int> indices, int part = 0, bool lines = false) {
        MainThread.Check();
        CheckData();
        if (part < 0) throw new ArgumentOutOfRangeException(nameof(part));
        if (part >= parts.Length) PartCount = part + 1;
        lock (guard) {
            ref var p = ref parts[part];
            if (p.Indices.Length < indices.Length) p.Indices = new int[Math.Max(indices.Length, Math.Min(p.Indices.Length * 2, 1 << 28))];
            indices.CopyTo(p.Indices);
            (p.Count, p.Drawn, p.IsLines) = (indices.Length, indices.Length, lines);
            version++;
            Disturb();
        }
        indicesChanged = true;
    }

    /// <summary>How many indices of a part are drawn.</summary>
    public int IndexCount(int part) => (uint)part < (uint)parts.Length ? parts[part].Drawn : 0;

    /// <summary>Draws only the first indices of a part; uploads nothing.</summary>
    public void DrawOnly(int part, int indexCount) => parts[part].Drawn = Math.Clamp(indexCount, 0, parts[part].Count);

    /// <summary>As many as there are positions.</summary>
    public int VertexCount => streams[0].Count;

    /// <summary>Each part is drawn with a material of its own.</summary>
    public int PartCount {
        get => parts.Length;
        set {
            if (value < 0) throw new ArgumentOutOfRangeException(nameof(value));
            if (value == parts.Length) return;
            int old = parts.Length;
            lock (guard) {
                Array.Resize(ref parts, value);
                for (int i = old; i < value; i++) parts[i].Indices = [];
            }
            Disturb();
            indicesChanged = true;
        }
    }

    /// <summary>Which bones move which vertices.</summary>
    public Skin? Skin { get; set { field = value; skinChanged = true; } }

    /// <summary>The box around the mesh. Fits the positions until it is set.</summary>
    public Bounds Bounds {
        get {
            if (boundsOld && !boundsSet) { bounds = Fit(); boundsOld = false; }
            return bounds;
        }
        set { (bounds, boundsSet) = (value, true); BoundsVersion++; }
    }

    /// <summary>Fits the bounds to the positions, and lets them follow again.</summary>
    public void FitBounds() { (boundsSet, boundsOld) = (false, true); BoundsVersion++; }

    /// <summary>Tells the box of its present positions, so that nobody has to work it out.</summary>
    internal void KnowBounds(Bounds fitting) => (bounds, boundsOld) = (fitting, false);

    /// <summary>Takes everything out.</summary>
    public void Clear() {
        MainThread.Check();
        (hasData, frame) = (true, -1);
        lock (guard) {
            for (int i = 0; i < Kinds; i++) streams[i].Count = 0;
            for (int i = 0; i < parts.Length; i++) (parts[i].Count, parts[i].Drawn) = (0, 0);
            version++;
            Disturb();
        }
        PartCount = 1;
        Skin = null;
        (changedStreams, indicesChanged) = (~0, true);
        FitBounds();
    }

    /// <summary>Takes over vertices, parts and their triangles from another mesh, without its skin.</summary>
    internal void CopyFrom(Mesh other) {
        other.CheckData();
        Clear();
        for (int i = 0; i < Kinds; i++) if (other.streams[i].Count > 0) SetBytes((VertexData)i, other.BytesOf((VertexData)i), other.streams[i].Width);
        for (int i = 0; i < other.parts.Length; i++) SetIndices(other.IndicesOf(i), i, other.parts[i].IsLines);
    }

    private protected override void TakeOver(Asset fresh) {
        var other = (Mesh)fresh;
        CopyFrom(other);
        Skin = other.Skin;
        if (other.boundsSet) Bounds = other.Bounds;
    }

    /// <summary>Leaves the data to the GPU alone: they can't be read or changed any more, only cleared.</summary>
    public void DropData() {
        _ = Bounds;
        StandAlone();
        if (GlContext.Current == null || !Prepare()) return;
        lock (guard) {
            hasData = false;
            for (int i = 0; i < Kinds; i++) streams[i].Data = [];
            for (int i = 0; i < parts.Length; i++) parts[i].Indices = [];
        }
    }

    /// <summary>A copy of the positions and indices, from any thread, and a number that changes with them; false when the mesh is gone.</summary>
    internal static bool Read(int id, out Vector3[] positions, out int[] indices, out int version) {
        (positions, indices, version) = ([], [], 0);
        if (Known.Find(id) is not { IsGone: false, hasData: true } mesh) return false;
        lock (mesh.guard) {
            positions = mesh.Get<Vector3>(VertexData.Position);
            int count = 0;
            foreach (var p in mesh.parts) if (!p.IsLines) count += p.Count;
            indices = new int[count];
            count = 0;
            foreach (var p in mesh.parts) if (!p.IsLines) { p.Indices.AsSpan(0, p.Count).CopyTo(indices.AsSpan(count)); count += p.Count; }
            version = mesh.version;
        }
        return true;
    }

    /// <summary>The mesh of an id; any thread.</summary>
    internal static Mesh? Find(int id) => Known.Find(id);

    /// <summary>Changes with its data.</summary>
    internal int DataVersion => version;

    /// <summary>Rises when the bounds may have changed.</summary>
    internal int BoundsVersion { get => field + (boundsSet ? 0 : version); private set { field = value; Disturb(); } }

    /// <summary>A guarded mesh was changed; it is guarded no longer.</summary>
    internal static bool IsDisturbed { get; set; }

    /// <summary>From now on <see cref="IsDisturbed"/> tells when it is changed.</summary>
    internal void Guard() => isGuarded = true;

    /// <summary>Rises with every change.</summary>
    internal int Changes { get; private set; }

    void Disturb() {
        Changes++;
        if (!isGuarded) return;
        isGuarded = false;
        IsDisturbed = true;
    }

    /// <summary>Its data are not left to the GPU alone.</summary>
    internal bool IsReadable => hasData;
    internal bool HasData(VertexData data) => streams[(int)data].Count > 0;
    internal int WidthOf(VertexData data) => streams[(int)data].Count == 0 ? 0 : streams[(int)data].Width;
    /// <summary>The indices of a part where they lie. To be read at once: they change with the mesh.</summary>
    public ReadOnlySpan<int> IndicesOf(int part) => (uint)part < (uint)parts.Length && hasData ? parts[part].Indices.AsSpan(0, parts[part].Count) : default;
    internal bool IsLines(int part) => parts[part].IsLines;
    internal ReadOnlySpan<byte> BytesOf(VertexData data) { ref var s = ref streams[(int)data]; return s.Data.AsSpan(0, s.Count * s.Stride); }

    /// <summary>The data where they lie, without a copy; none when they have another width. To be read at once: they change with the mesh.</summary>
    public ReadOnlySpan<T> InPlace<T>(VertexData data) where T : unmanaged =>
        WidthOf(data) * 4 == Unsafe.SizeOf<T>() ? MemoryMarshal.Cast<byte, T>(BytesOf(data)) : default;

    /// <summary>The data as they are read by the program: floats that a vertex lacks are 0, and a colour is white.</summary>
    internal T[] Get<T>(VertexData data) where T : unmanaged {
        CheckData();
        ref var s = ref streams[(int)data];
        if (s.Count == 0) return [];
        var all = new T[data == VertexData.Position ? s.Count : Math.Max(s.Count, VertexCount)];
        int width = Unsafe.SizeOf<T>() / 4;
        var to = MemoryMarshal.Cast<T, float>(all.AsSpan());
        if (data == VertexData.Colour) to.Fill(1);
        if (s.Width == width) MemoryMarshal.Cast<byte, float>(s.Data.AsSpan(0, s.Count * s.Stride)).CopyTo(to);
        else if (s.Width < 0) for (int i = 0; i < s.Count * 4; i++) { if (i % 4 < width) to[i / 4 * width + i % 4] = s.Data[i] / 255f; }
        else {
            var from = MemoryMarshal.Cast<byte, float>(s.Data);
            for (int i = 0; i < s.Count; i++) for (int k = 0; k < Math.Min(width, s.Width); k++) to[i * width + k] = from[i * s.Width + k];
        }
        return all;
    }

    void CheckData() { if (!hasData) throw new InvalidOperationException($"The data of mesh \"{Name}\" were left to the GPU: clear it first"); }

    Bounds Fit() {
        ref var s = ref streams[0];
        if (s.Count == 0 || s.Width < 2) return default;
        var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        var all = MemoryMarshal.Cast<byte, float>(s.Data);
        for (int i = 0, at = 0; i < s.Count; i++, at += s.Width) {
            var p = new Vector3(all[at], all[at + 1], s.Width > 2 ? all[at + 2] : 0);
            (min, max) = (Vector3.Min(min, p), Vector3.Max(max, p));
        }
        return Bounds.Between(min, max);
    }

    // Finds meshes by id from any thread, without keeping them.
    static class Known {
        static readonly System.Collections.Concurrent.ConcurrentDictionary<int, WeakReference<Mesh>> all = new();

        public static void Add(Mesh mesh) => all[mesh.Id] = new(mesh);
        public static void Remove(int id) => all.TryRemove(id, out _);
        public static Mesh? Find(int id) => all.TryGetValue(id, out var weak) && weak.TryGetTarget(out var mesh) ? mesh : null;
    }
}
