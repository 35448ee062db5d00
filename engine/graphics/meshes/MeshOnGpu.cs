/*
 * Brings the vertices and indices of a mesh to the GPU and keeps track of where they lie there.
 * Prepare is the way in: it picks a page shared with other small meshes, buffers of the mesh's
 * own, or a stretch of memory for a single view, and then sends only what is marked as changed.
 * The marks are set where data is written and cleared by the step that sends them, so indices go
 * first, then whole vertex streams, then the small changes that are left over. The generation of
 * the GL context tells whether the present buffers still count; when it differs, they are built
 * anew from the data in memory. VertexSource, FirstVertex and FirstIndex give a draw the place
 * that resulted.
 */
using System.Runtime.InteropServices;
using Engine.Assets;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

public sealed unsafe partial class Mesh {
    /// <summary>Where the number of the instance comes in, beside the vertex data and the skin.</summary>
    internal const uint BonesLocation = Kinds, WeightsLocation = Kinds + 1, InstanceLocation = Kinds + 2;

    /// <summary>
    /// In the vertex buffer the streams lie one after another, not interleaved: all of kind 0, all
    /// of kind 1 and so on, then bone numbers, then weights.
    /// </summary>
    uint vertices, indexBuffer;
    VertexArray? own;
    MeshPage? page;                                     // in place of all these, while it shares
    /// <summary>
    /// Counted in vertices and indices, not in bytes. The first two also hold the place within a
    /// stretch; the last two are what has to be given back to the page.
    /// </summary>
    int pageVertex, pageIndex, pageVertices, pageIndices;
    /// <summary>
    /// The generation is that of the context the buffers were made in, and -1 forces new ones.
    /// vertexRoom counts bytes, indexRoom counts indices. changedStreams has one bit for each kind
    /// of data.
    /// </summary>
    int generation, vertexRoom, indexRoom, changedStreams = ~0, layoutHash;
    long onGpu;
    bool indicesChanged = true, skinChanged, hasData = true;
    /// <summary>
    /// Only for streams whose bit in changedStreams is not set: a stream that is sent whole brings
    /// these along.
    /// </summary>
    readonly List<(int Kind, int First, int Count)> changedVertices = [];
    readonly List<(int Part, int First, int Count)> changedIndices = [];
    /// <summary>
    /// Where each part begins, counted from the mesh's own first index. Only right after
    /// PlaceParts.
    /// </summary>
    int[] firstIndex = [];

    /// <summary>Indices that point beyond the vertices: drawn as an error.</summary>
    internal bool IsBroken { get; private set; }

    /// <summary>Where its vertices come from, after <see cref="Prepare"/>. Meshes that share one can be drawn by one call.</summary>
    internal VertexArray VertexSource => stretch?.Array ?? page?.Array ?? own!;
    internal int FirstVertex => stretch == null && page == null ? 0 : pageVertex;
    internal int FirstIndex(int part) => (stretch == null && page == null ? 0 : pageIndex) + firstIndex[part];

    /// <summary>It is written anew for each view: its data lies in memory that both sides see, and is gone after the frame.</summary>
    internal bool IsForOneView;
    MeshStretch? stretch;

    /// <summary>Sends what has changed to the GPU now, not only when it is next drawn; false when there is nothing to draw.</summary>
    public bool Prepare() {
        if (GlContext.Current is not { } context || IsGone) return false;
        var gl = context.Gl;
        if (IsForOneView) return PrepareForView(context);
        // Others lie in the same page, so a changed mesh moves out. StandAlone sets the generation
        // to -1 and forbids sharing, which leads through the next block to buffers of its own.
        if (page != null && generation == GlContext.Generation && IsChanged) StandAlone();
        if (generation != GlContext.Generation) {
            // Without data in memory there is nothing to fill new buffers from.
            if (!hasData) return false;
            page = null;
            if (TryShare(gl)) return true;
            (vertices, indexBuffer, generation) = (gl.CreateBuffer(), gl.CreateBuffer(), GlContext.Generation);
            own = new(indexBuffer);
            (vertexRoom, indexRoom, onGpu, layoutHash, changedStreams, indicesChanged, skinChanged) = (0, 0, 0, 0, ~0, true, true);
        }
        // Data left to the GPU for good (frame is -1) can be drawn in any frame, vertices from
        // SetForFrame only in the frame they were written for.
        if (!hasData) return frame < 0 || frame == Time.Frame;
        if (indicesChanged) SendIndices(gl);
        if (changedStreams != 0 || skinChanged) SendVertices(gl);
        if (changedVertices.Count + changedIndices.Count > 0) SendChanges(gl);
        return VertexCount > 0;
    }

    /// <summary>
    /// True means that nothing is left to do; false asks for another call, since the time was used
    /// up before the upload began.
    /// </summary>
    bool IGetsReady.GetReady(LoadTime time) {
        if (!IsChanged) return true;
        if (time.IsUp) return false;
        Prepare();
        return true;
    }

    bool IsChanged => hasData && !IsGone && GlContext.Current != null
        && (generation != GlContext.Generation || indicesChanged || skinChanged || changedStreams != 0
            || changedVertices.Count + changedIndices.Count > 0);

    static readonly Dictionary<int, (int Number, int Meshes)> layouts = [];
    /// <summary>
    /// Given at the first request and kept from then on, even if the layout changes later.
    /// </summary>
    int sortNumber = -1;

    /// <summary>11 bits by which things are sorted: meshes with the same kinds of vertex data follow each other, since one call may draw them.</summary>
    internal int SortNumber {
        get {
            if (sortNumber >= 0) return sortNumber;
            int layout = Skin == null ? 0 : 1;
            // A missing stream counts 0, bytes (-1) count 1 and four floats count 6, so that none
            // of them looks like another.
            for (int i = 0; i < Kinds; i++) layout = layout * 31 + (streams[i].Count > 0 ? streams[i].Width + 2 : 0);
            var known = layouts.TryGetValue(layout, out var found) ? found : (layouts.Count, 0);
            layouts[layout] = (known.Item1, known.Item2 + 1);
            // Three bits for the layout, eight for the mesh within it; both wrap round. The third
            // mesh of the second layout gets 1 << 8 | 2 = 258.
            return sortNumber = (known.Item1 & 7) << 8 | known.Item2 & 255;
        }
    }

    // ---- small meshes that don't change lie together ----

    /// <summary>Out of a file: it may lie in buffers with others, as long as nobody changes it.</summary>
    internal bool MayShare;

    /// <summary>
    /// Changes nothing when it returns false, so that Prepare can go on to make buffers for this
    /// mesh alone.
    /// </summary>
    bool TryShare(GL gl) {
        int count = VertexCount, indexCount = 0;
        foreach (var p in parts) indexCount += p.Count;
        bool skinned = Skin != null;
        if (!MayShare || count is 0 or > MeshPage.MostVertices || indexCount is 0 or > MeshPage.MostIndices) return false;
        if (skinned && (Skin!.Indices.Length < count * 4 || Skin.Weights.Length < count * 4)) return false;
        Span<VertexFormat> formats = stackalloc VertexFormat[Kinds + 2];
        for (int i = 0; i < Kinds; i++) {
            // A page gets no filling for missing vertices, so a stream must be absent or have
            // exactly one value for each.
            if (streams[i].Count != 0 && streams[i].Count != count) return false;
            formats[i] = FormatOf(i);
        }
        formats[(int)BonesLocation] = formats[(int)WeightsLocation] = skinned ? new(4, 4, true) : default;
        page = MeshPage.Take(gl, formats, count, indexCount, out pageVertex, out pageIndex);
        (generation, pageVertices, pageIndices) = (GlContext.Generation, count, indexCount);
        for (int i = 0; i < Kinds; i++) {
            if (formats[i].Stride == 0) continue;
            int bytes = count * formats[i].Stride;
            fixed (byte* from = i == (int)VertexData.Colour ? LinearColours(streams[i], 0, bytes) : streams[i].Data)
                gl.NamedBufferSubData(page.VertexBuffer, page.PlaceOf(i, pageVertex, formats[i].Stride), (nuint)bytes, from);
        }
        if (skinned) {
            fixed (byte* from = Skin!.Indices)
                gl.NamedBufferSubData(page.VertexBuffer, page.PlaceOf((int)BonesLocation, pageVertex, 4), (nuint)count * 4, from);
            fixed (byte* from = Skin.Weights)
                gl.NamedBufferSubData(page.VertexBuffer, page.PlaceOf((int)WeightsLocation, pageVertex, 4), (nuint)count * 4, from);
        }
        // Must come before the upload below: FirstIndex adds the place in the page to what is
        // worked out here. The indices themselves go unshifted, counted from the mesh's first
        // vertex, so a draw has to add FirstVertex.
        PlaceParts();
        for (int i = 0; i < parts.Length; i++)
            if (parts[i].Count > 0)
                fixed (int* from = parts[i].Indices)
                    gl.NamedBufferSubData(page.IndexBuffer, FirstIndex(i) * 4, (nuint)parts[i].Count * 4, from);
        CheckIndices();
        (changedStreams, indicesChanged, skinChanged) = (0, false, false);
        changedVertices.Clear();
        changedIndices.Clear();
        return true;
    }

    /// <summary>From now on it has buffers of its own.</summary>
    internal void StandAlone() {
        MayShare = false;
        // Once the data are dropped, the page holds the only copy, so the mesh stays in it.
        if (page == null || !hasData) return;
        LeavePage();
        generation = -1;
    }

    void LeavePage() {
        // Gives the place back once: page is null afterwards, and a second call does nothing.
        page?.Give(pageVertex, pageVertices, pageIndex, pageIndices);
        page = null;
    }

    /// <summary>
    /// A missing stream gives the default format, whose stride of 0 marks it as absent.
    /// </summary>
    VertexFormat FormatOf(int kind) => streams[kind] is { Count: > 0, Width: var width } ? new(StrideOnGpu(kind), width < 0 ? 4 : width, width < 0) : default;

    int PlaceParts() {
        int total = 0;
        if (firstIndex.Length != parts.Length) firstIndex = new int[parts.Length];
        // Parts of 6, 0 and 9 indices begin at 0, 6 and 6, and the total is 15.
        for (int i = 0; i < parts.Length; i++) { firstIndex[i] = total; total += parts[i].Count; }
        return total;
    }

    void SendIndices(GL gl) {
        indicesChanged = false;
        changedIndices.Clear();
        int total = PlaceParts();
        if (total > indexRoom) Count(ref indexRoom, total, 4);
        gl.NamedBufferData(indexBuffer, (nuint)indexRoom * 4, null, GLEnum.DynamicDraw);      // new memory: earlier draws keep theirs
        for (int i = 0; i < parts.Length; i++)
            if (parts[i].Count > 0) fixed (int* from = parts[i].Indices) gl.NamedBufferSubData(indexBuffer, firstIndex[i] * 4, (nuint)parts[i].Count * 4, from);
        CheckIndices();
    }

    // Into the memory that is there: the driver keeps the order between these few bytes and earlier draws.
    void SendChanges(GL gl) {
        foreach (var (kind, first, count) in changedVertices) {
            int at = 0, stride = StrideOnGpu(kind);
            // Has to match the order in SendVertices, where each stream that is there takes room
            // for VertexCount vertices. With 100 vertices and two streams of 12 bytes before it, a
            // stream begins at 2400.
            for (int i = 0; i < kind; i++) if (streams[i].Count > 0) at += StrideOnGpu(i) * VertexCount;
            ref var s = ref streams[kind];
            bool isColour = kind == (int)VertexData.Colour;
            // Converted colours begin at the start of the scratch array, while other data begin at
            // vertex 0 and need the offset.
            fixed (byte* from = isColour ? LinearColours(s, first, count * stride) : s.Data)
                gl.NamedBufferSubData(vertices, at + first * stride, (nuint)(count * stride), isColour ? from : from + first * stride);
        }
        // A broken mesh is checked as a whole again, since the change may have mended it. A sound
        // one needs that only if one of the new indices is too large.
        bool mayBeBroken = IsBroken;
        foreach (var (part, first, count) in changedIndices) {
            fixed (int* from = parts[part].Indices) gl.NamedBufferSubData(indexBuffer, (firstIndex[part] + first) * 4, (nuint)count * 4, from + first);
            mayBeBroken |= Largest(MemoryMarshal.Cast<int, uint>(parts[part].Indices.AsSpan(first, count))) >= VertexCount;
        }
        if (mayBeBroken) CheckIndices();
        changedVertices.Clear();
        changedIndices.Clear();
    }

    void SendVertices(GL gl) {
        // Bit 0 stands for the positions, which decide the number of vertices: with fewer of them,
        // indices that were right may now point beyond the end.
        if ((changedStreams & 1) != 0) CheckIndices();
        (changedStreams, skinChanged) = (0, false);
        changedVertices.Clear();
        // The hash begins with the count because the places of the streams depend on it, not only
        // on their widths.
        int count = VertexCount, bytes = 0, hash = count;
        for (int i = 0; i < Kinds; i++) {
            bytes += streams[i].Count > 0 ? StrideOnGpu(i) * count : 0;
            hash = hash * 31 + (streams[i].Count > 0 ? streams[i].Width + 2 : 0);
        }
        // A skin with fewer than four bone numbers and four weights for each vertex is left out,
        // so nothing is read past the end of its arrays.
        bool skinned = Skin != null && Skin.Indices.Length >= count * 4 && Skin.Weights.Length >= count * 4;
        if (skinned) { bytes += count * 8; hash = ~hash; }
        if (bytes > vertexRoom) Count(ref vertexRoom, bytes, 1);
        gl.NamedBufferData(vertices, (nuint)Math.Max(4, vertexRoom), null, GLEnum.DynamicDraw);

        // The vertex array refers to the buffer, which stays the same when it gets new memory. It
        // needs telling only when offsets or formats differ.
        bool newLayout = hash != layoutHash;
        layoutHash = hash;
        int at = 0;
        for (uint i = 0; i < Kinds; i++) {
            ref var s = ref streams[i];
            if (s.Count == 0) { if (newLayout) own!.Read(i, default); continue; }
            // Values beyond the vertex count are cut off, missing ones are filled in. With 100
            // vertices, a stream of 80 at 8 bytes gives 640 and misses 160.
            int stride = StrideOnGpu((int)i), given = Math.Min(s.Count, count) * stride, missing = count * stride - given;
            if (given > 0)
                fixed (byte* from = i == (int)VertexData.Colour ? LinearColours(s, 0, given) : s.Data)
                    gl.NamedBufferSubData(vertices, at, (nuint)given, from);
            if (missing > 0) Fill(gl, at + given, missing, i == (int)VertexData.Colour ? s.Width : 0);
            if (newLayout) own!.Read(i, FormatOf((int)i), vertices, at);
            at += count * stride;
        }
        SendSkin(gl, skinned, newLayout, at, count);
    }

    /// <summary>
    /// Writes straight into a stretch instead of buffers of its own. A new one is taken after each
    /// change of vertices or indices; the skin does not go along.
    /// </summary>
    bool PrepareForView(GlContext context) {
        if (changedStreams == 0 && !indicesChanged && generation == GlContext.Generation) return VertexCount > 0;
        (changedStreams, indicesChanged, generation) = (0, false, GlContext.Generation);
        int count = VertexCount, total = PlaceParts();
        Span<VertexFormat> formats = stackalloc VertexFormat[Kinds];
        for (int i = 0; i < Kinds; i++) formats[i] = FormatOf(i);
        stretch = MeshStretch.Take(context, formats, count, total, out pageVertex, out pageIndex);
        for (int i = 0; i < Kinds; i++) {
            ref var s = ref streams[i];
            if (s.Count == 0) continue;
            var to = stretch.Vertices(i, pageVertex, count);
            int given = Math.Min(to.Length, formats[i].Stride * s.Count);
            (i == (int)VertexData.Colour ? LinearColours(s, 0, given) : s.Data).AsSpan(0, given).CopyTo(to);
            // Clears the rest so that nothing that lay in this memory before shows up in vertices
            // without a value.
            to[given..].Clear();
        }
        for (int i = 0; i < parts.Length; i++) parts[i].Indices.AsSpan(0, parts[i].Count).CopyTo(stretch.Indices(FirstIndex(i), parts[i].Count));
        CheckIndices();
        return count > 0;
    }

    // Shaders calculate with linear colours, so they lie there like that: bytes then need 16 bits each.
    int StrideOnGpu(int kind) => streams[kind] is { Width: < 0 } ? 8 : streams[kind].Stride;

    /// <summary>
    /// Scratch memory shared by all meshes: the result of LinearColours holds only until its next
    /// call, so it must be uploaded or copied at once.
    /// </summary>
    static byte[] linear = [];
    static readonly ushort[] linearOfByte = [.. Enumerable.Range(0, 256).Select(static i => (ushort)MathF.Round(Colour.ToLinear(i / 255f) * 65535))];

    // From a vertex on, so many bytes as they lie on the GPU.
    static byte[] LinearColours(in Stream colours, int first, int bytes) {
        if (linear.Length < bytes) linear = new byte[Math.Max(bytes, linear.Length * 2)];
        if (colours.Width < 0) {
            // Four bytes in memory become eight on the GPU, so only half as many are read: 80
            // bytes for ten vertices come from 40.
            var from = colours.Data.AsSpan(first * 4, bytes / 2);
            var to = MemoryMarshal.Cast<byte, ushort>(linear.AsSpan(0, bytes));
            for (int i = 0; i + 3 < from.Length; i += 4) {
                to[i] = linearOfByte[from[i]];
                to[i + 1] = linearOfByte[from[i + 1]];
                to[i + 2] = linearOfByte[from[i + 2]];
                // Alpha is not a colour and stays in proportion: 255 * 257 = 65535, the largest
                // value of 16 bits.
                to[i + 3] = (ushort)(from[i + 3] * 257);
            }
        } else {
            var from = MemoryMarshal.Cast<byte, float>(colours.Data.AsSpan(first * colours.Stride, bytes));
            var to = MemoryMarshal.Cast<byte, float>(linear.AsSpan(0, bytes));
            if (colours.Width == 4) ToLinear(MemoryMarshal.Cast<float, Colour>(from), MemoryMarshal.Cast<float, Colour>(to));
            else for (int i = 0; i < from.Length; i++) to[i] = Colour.ToLinear(from[i]);
        }
        return linear;
    }

    // Neighbours often have the same colour, and working one out takes long.
    static void ToLinear(ReadOnlySpan<Colour> from, Span<Colour> to) {
        Colour last = default, lastLinear = default;
        for (int i = 0; i < from.Length; i++) {
            if (from[i] != last) lastLinear = (last = from[i]).Linear;
            to[i] = lastLinear;
        }
    }

    // Four bone numbers and four weights in bytes for each vertex.
    void SendSkin(GL gl, bool skinned, bool newLayout, int at, int count) {
        // Bones and weights are switched off only with a new layout. Losing or gaining a skin
        // changes the hash, so that case is not missed.
        if (!skinned) {
            if (!newLayout) return;
            own!.Read(BonesLocation, default);
            own.Read(WeightsLocation, default);
            return;
        }
        fixed (byte* from = Skin!.Indices) gl.NamedBufferSubData(vertices, at, (nuint)count * 4, from);
        fixed (byte* from = Skin.Weights) gl.NamedBufferSubData(vertices, at + count * 4, (nuint)count * 4, from);
        if (!newLayout) return;
        own!.Read(BonesLocation, new(4, 4, true), vertices, at);
        own.Read(WeightsLocation, new(4, 4, true), vertices, at + count * 4);
    }

    // Zeros, or white in floats or bytes.
    void Fill(GL gl, int at, int bytes, int colourWidth) {
        var values = new byte[bytes];
        // Bytes of 255 make each 16-bit number 65535, which is full white, as 1 is in floats.
        if (colourWidth < 0) values.AsSpan().Fill(255);
        else if (colourWidth > 0) MemoryMarshal.Cast<byte, float>(values.AsSpan()).Fill(1);
        fixed (byte* from = values) gl.NamedBufferSubData(vertices, at, (nuint)bytes, from);
    }

    void CheckIndices() {
        uint most = 0;
        // Read as unsigned, a negative index becomes huge and is found by the same comparison: -1
        // turns into 4294967295, and the message casts it back. What counts is all indices of a
        // part, not only those that DrawOnly leaves.
        foreach (var p in parts) most = Math.Max(most, Largest(MemoryMarshal.Cast<int, uint>(p.Indices.AsSpan(0, p.Count))));
        bool broken = most >= VertexCount && VertexCount > 0;
        // Logged only when the mesh becomes broken, not again at each later check.
        if (broken && !IsBroken) Log.Error($"Mesh \"{Name}\" has {VertexCount} vertices, and an index {(int)most}: it is shown as an error", this);
        IsBroken = broken;
    }

    static uint Largest(ReadOnlySpan<uint> values) {
        var most = Vector<uint>.Zero;
        int i = 0;
        // Whole vectors first, then the largest of their lanes, then what is left over. With 8
        // lanes and 19 values, two vectors cover 16 and the last loop 3. An empty span gives 0.
        for (; i <= values.Length - Vector<uint>.Count; i += Vector<uint>.Count) most = Vector.Max(most, new Vector<uint>(values[i..]));
        uint result = 0;
        for (int k = 0; k < Vector<uint>.Count; k++) result = Math.Max(result, most[k]);
        for (; i < values.Length; i++) result = Math.Max(result, values[i]);
        return result;
    }

    void Count(ref int room, int needed, int size) {
        long old = (long)room * size;
        // The first time exactly what is needed, later at least half as much again, so that a
        // growing mesh doesn't ask for more each time: room for 100 becomes 150 when 101 are
        // needed, but 400 when 400 are. The limit keeps the size in bytes within an int.
        room = room == 0 ? needed : (int)Math.Min(int.MaxValue / size, Math.Max(needed, room * 3L / 2));
        onGpu += (long)room * size - old;
        GpuMemory.CountBuffer((long)room * size - old);
    }

    /// <inheritdoc/>
    protected override void OnReleased() {
        Known.Remove(Id);
        Disturb();
        // Before the return below, since a mesh in a page may have no buffers of its own.
        LeavePage();
        // Buffer names count only in the context generation that made them; in another one they
        // could belong to something else.
        if (own == null || generation != GlContext.Generation || GlContext.Current is not { } context) return;
        own.Delete(context);
        context.Gl.DeleteBuffer(vertices);
        context.Gl.DeleteBuffer(indexBuffer);
        GpuMemory.CountBuffer(-onGpu);
        own = null;
    }
}
