using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>
/// Buffers that many small meshes of the same layout share, so that one call can draw them all. Each kind of vertex data has a stretch of its own.
/// </summary>
internal sealed class MeshPage {
    const int Vertices = 1 << 16, Indices = 1 << 18;

    /// <summary>Larger meshes have buffers of their own.</summary>
    public const int MostVertices = Vertices / 4, MostIndices = Indices / 4;

    static readonly Dictionary<int, List<MeshPage>> all = [];
    static int generation;

    readonly int layout, madeIn = GlContext.Generation;
    readonly Room vertices = new(Vertices), indices = new(Indices);
    readonly VertexFormat[] formats;                    // of the kinds: another layout may have the same number by chance
    readonly int[] starts;                              // of them, in the buffer
    readonly long bytes;

    public readonly uint VertexBuffer, IndexBuffer;
    public readonly VertexArray Array;

    MeshPage(GL gl, int layout, ReadOnlySpan<VertexFormat> formats) {
        (this.layout, this.formats) = (layout, formats.ToArray());
        starts = new int[formats.Length];
        int size = 0;
        for (int i = 0; i < formats.Length; i++) { starts[i] = size; size += formats[i].Stride * Vertices; }
        bytes = size + Indices * 4L;
        (VertexBuffer, IndexBuffer) = (gl.CreateBuffer(), gl.CreateBuffer());
        unsafe {
            gl.NamedBufferStorage(VertexBuffer, (nuint)size, null, BufferStorageMask.DynamicStorageBit);
            gl.NamedBufferStorage(IndexBuffer, Indices * 4, null, BufferStorageMask.DynamicStorageBit);
        }
        Array = new(IndexBuffer);
        for (int i = 0; i < formats.Length; i++) if (formats[i].Stride > 0) Array.Read((uint)i, formats[i], VertexBuffer, starts[i]);
        GpuMemory.CountBuffer(bytes);
    }

    /// <summary>A page with room for a mesh, and where it lies there.</summary>
    public static MeshPage Take(GL gl, ReadOnlySpan<VertexFormat> formats, int vertexCount, int indexCount, out int firstVertex, out int firstIndex) {
        if (generation != GlContext.Generation) { all.Clear(); generation = GlContext.Generation; }
        int layout = 0;
        foreach (var format in formats) layout = layout * 31 + format.GetHashCode();
        if (!all.TryGetValue(layout, out var pages)) all.Add(layout, pages = []);
        foreach (var page in pages) {
            if (!formats.SequenceEqual(page.formats) || (firstVertex = page.vertices.Take(vertexCount)) < 0) continue;
            if ((firstIndex = page.indices.Take(indexCount)) >= 0) return page;
            page.vertices.Give(firstVertex, vertexCount);
        }
        var made = new MeshPage(gl, layout, formats);
        pages.Add(made);
        (firstVertex, firstIndex) = (made.vertices.Take(vertexCount), made.indices.Take(indexCount));
        return made;
    }

    /// <summary>A mesh leaves; the last one takes the page with it.</summary>
    public void Give(int firstVertex, int vertexCount, int firstIndex, int indexCount) {
        if (madeIn != GlContext.Generation || GlContext.Current is not { } context) return;           // its buffers went with their context
        vertices.Give(firstVertex, vertexCount);
        indices.Give(firstIndex, indexCount);
        if (!vertices.IsEmpty) return;
        all[layout].Remove(this);
        Array.Delete(context);
        context.Gl.DeleteBuffer(VertexBuffer);
        context.Gl.DeleteBuffer(IndexBuffer);
        GpuMemory.CountBuffer(-bytes);
    }

    /// <summary>Where the data of a kind begin for a vertex.</summary>
    public int PlaceOf(int kind, int vertex, int stride) => starts[kind] + vertex * stride;

    // Free stretches, in their order.
    sealed class Room(int size) {
        readonly List<(int First, int Count)> free = [(0, size)];

        public bool IsEmpty => free.Count == 1 && free[0].Count == size;

        public int Take(int count) {
            for (int i = 0; i < free.Count; i++) {
                var (first, left) = free[i];
                if (left < count) continue;
                if (left == count) free.RemoveAt(i); else free[i] = (first + count, left - count);
                return first;
            }
            return -1;
        }

        public void Give(int first, int count) {
            int at = 0;
            while (at < free.Count && free[at].First < first) at++;
            if (at < free.Count && first + count == free[at].First) { count += free[at].Count; free.RemoveAt(at); }
            if (at > 0 && free[at - 1].First + free[at - 1].Count == first) free[at - 1] = (free[at - 1].First, free[at - 1].Count + count);
            else free.Insert(at, (first, count));
        }
    }
}
