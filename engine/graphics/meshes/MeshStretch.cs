using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>
/// Memory of one frame for meshes that are written anew for each view. Those with the same kinds of vertex data lie side by side, so one call
/// can draw them, and where they lie is told to the GPU once a frame.
/// </summary>
internal sealed unsafe class MeshStretch {
    const int LeastVertices = 2048;

    static readonly List<MeshStretch> all = [];
    static int generation, frame;

    readonly VertexFormat[] formats;
    readonly int[] starts;                              // of the kinds, in the memory
    readonly int vertices, indices, bytes;
    GpuStream.Place place;
    byte* memory;
    int takenIn = -1, usedVertices, usedIndices;

    public readonly VertexArray Array;

    MeshStretch(ReadOnlySpan<VertexFormat> formats, int vertices, int indices) {
        (this.formats, this.vertices, this.indices, Array) = (formats.ToArray(), vertices, indices, new(0));
        starts = new int[formats.Length];
        for (int i = 0; i < formats.Length; i++) { starts[i] = bytes; bytes += formats[i].Stride * vertices; }
        bytes += indices * 4;
    }

    /// <summary>Room for a mesh until the frame ends.</summary>
    public static MeshStretch Take(
        GlContext context, ReadOnlySpan<VertexFormat> formats, int vertexCount, int indexCount, out int firstVertex, out int firstIndex) {
        if (generation != GlContext.Generation) { all.Clear(); generation = GlContext.Generation; }
        int most = LeastVertices;
        MeshStretch? found = null;
        foreach (var one in all) {
            if (!formats.SequenceEqual(one.formats)) continue;
            if (one.takenIn != frame && vertexCount <= one.vertices && indexCount <= one.indices) one.Begin(context);
            if (one.takenIn == frame && one.usedVertices + vertexCount <= one.vertices && one.usedIndices + indexCount <= one.indices) { found = one; break; }
            most = Math.Max(most, one.vertices * 2);
        }
        if (found == null) {
            all.Add(found = new(formats, Math.Max(most, vertexCount), Math.Max(most * 2, indexCount)));
            found.Begin(context);
        }
        (firstVertex, firstIndex) = (found.usedVertices, (found.place.Offset + found.bytes) / 4 - found.indices + found.usedIndices);
        found.usedVertices += vertexCount;
        found.usedIndices += indexCount;
        return found;
    }

    /// <summary>What lies here is gone.</summary>
    public static void EndFrame() => frame++;

    void Begin(GlContext context) {
        place = CommandList.Stream(context).Take(bytes, 256, out memory);
        (takenIn, usedVertices, usedIndices) = (frame, 0, 0);
        Array.ReadIndices(place.Buffer);
        for (int i = 0; i < formats.Length; i++) if (formats[i].Stride > 0) Array.Read((uint)i, formats[i], place.Buffer, place.Offset + starts[i]);
    }

    /// <summary>Where the data of a kind go for vertices from one on.</summary>
    public Span<byte> Vertices(int kind, int first, int count) => new(memory + starts[kind] + first * formats[kind].Stride, count * formats[kind].Stride);

    /// <summary>Where indices go, counted as the GPU does.</summary>
    public Span<int> Indices(int first, int count) => new((int*)(memory - place.Offset) + first, count);
}
