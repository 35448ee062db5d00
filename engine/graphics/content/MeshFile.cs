/*
 * Packs a mesh into one block of bytes and rebuilds it in two steps. Write and Read must agree on
 * a single order: header, part table, vertex streams, indices, then the skin if there is one. Read
 * does the checking and yields a Content whose streams are slices of the given data, so that
 * memory must stay unchanged until Create has used it. Create repeats none of the checks and
 * relies on the counts and widths that Read has accepted.
 */
using System.Buffers.Binary;
using System.Runtime.InteropServices;
using System.Text;

namespace Engine.Graphics;

/// <summary>The binary form of meshes: a header of 80 bytes, the parts, the vertex data kind by kind, the indices, perhaps a skin.</summary>
internal static class MeshFile {
    const int HeadBytes = 80;

    public static byte[] Write(Mesh mesh) {
        var file = new MemoryStream();
        var head = new byte[HeadBytes];
        "EMSH"u8.CopyTo(head);
        // The first four bytes hold the mark, and each call of Int moves on by four, so the order
        // of the calls is the layout. As Read sees it in whole numbers: 1 is the version, 2 the
        // vertices, 3 the parts, 4 the skin flag, 5 to 10 the bounds, and from 11 on the widths.
        // Twenty numbers fit into the header, which leaves room for nine widths.
        int at = 4;
        void Int(int value) { BinaryPrimitives.WriteInt32LittleEndian(head.AsSpan(at), value); at += 4; }
        Int(1); Int(mesh.VertexCount); Int(mesh.PartCount); Int(mesh.Skin != null ? 1 : 0);
        var (centre, extents) = (mesh.Bounds.Centre, mesh.Bounds.Extents);
        foreach (float f in (ReadOnlySpan<float>)[centre.X, centre.Y, centre.Z, extents.X, extents.Y, extents.Z]) Int(BitConverter.SingleToInt32Bits(f));
        for (int i = 0; i < Mesh.Kinds; i++) Int(mesh.WidthOf((VertexData)i));
        file.Write(head);
        for (int p = 0; p < mesh.PartCount; p++) file.Write(MemoryMarshal.AsBytes<int>([mesh.IndicesOf(p).Length, mesh.IsLines(p) ? 1 : 0]));
        for (int i = 0; i < Mesh.Kinds; i++) {
            var bytes = mesh.BytesOf((VertexData)i);
            // Each stream takes exactly vertices times stride, because the file stores no stream
            // lengths and Read works them out from the widths. Longer data is cut off and shorter
            // data is filled up with zeros; otherwise everything behind it would shift.
            int whole = mesh.VertexCount * Stride(mesh.WidthOf((VertexData)i));
            file.Write(bytes[..Math.Min(whole, bytes.Length)]);
            file.Write(new byte[whole - Math.Min(whole, bytes.Length)]);
        }
        for (int p = 0; p < mesh.PartCount; p++) file.Write(MemoryMarshal.AsBytes(mesh.IndicesOf(p)));
        if (mesh.Skin is { } skin) WriteSkin(file, skin);
        return file.ToArray();
    }

    /// <summary>What a file contains, checked.</summary>
    public sealed class Content {
        public int Vertices;
        public Bounds Bounds;
        public int[] Widths = [];
        public (int Count, bool IsLines)[] Parts = [];
        public ReadOnlyMemory<byte> Streams, Indices;
        public Skin? Skin;
    }

    /// <summary>On any thread; throws <see cref="InvalidDataException"/>.</summary>
    public static Content Read(ReadOnlyMemory<byte> data) {
        var all = data.Span;
        if (all.Length < HeadBytes || !all.StartsWith("EMSH"u8)) throw new InvalidDataException("this is no mesh");
        var head = MemoryMarshal.Cast<byte, int>(all[..HeadBytes]).ToArray();
        if (head[1] != 1) throw new InvalidDataException($"mesh of version {head[1]}, known is 1");
        var (vertices, parts) = (head[2], head[3]);
        // These rough limits come before anything is allocated by the counts, and they keep parts
        // * 8 below from overflowing. The exact size is checked further down.
        if (vertices < 0 || vertices > all.Length / 4 || parts < 0 || parts > all.Length / 8)
            throw new InvalidDataException($"{vertices} vertices in {parts} parts");
        static float Float(int bits) => BitConverter.Int32BitsToSingle(bits);
        var content = new Content {
            Vertices = vertices, Widths = head[11..(11 + Mesh.Kinds)], Parts = new (int, bool)[parts],
            Bounds = new(new(Float(head[5]), Float(head[6]), Float(head[7])), new(Float(head[8]), Float(head[9]), Float(head[10]))),
        };
        // Both sums are long, so that large counts can't wrap around and slip through the
        // comparison with the file's length.
        long streams = 0, indices = 0;
        foreach (int width in content.Widths) {
            if (width is < -1 or > 4) throw new InvalidDataException($"vertex data of {width} floats");
            streams += (long)vertices * Stride(width);
        }
        // Width 3 for kind 0 also means that each vertex costs at least 12 bytes of the file. A
        // mesh without vertices may have any permitted width here.
        if (vertices > 0 && content.Widths[0] != 3) throw new InvalidDataException("its vertices have no places");
        int at = HeadBytes + parts * 8;
        if (at > all.Length) throw new InvalidDataException("the file ends too early");
        for (int p = 0; p < parts; p++) {
            var part = MemoryMarshal.Cast<byte, int>(all.Slice(HeadBytes + p * 8, 8));
            if (part[0] < 0) throw new InvalidDataException($"part {p} has {part[0]} indices");
            content.Parts[p] = (part[0], part[1] != 0);
            indices += part[0] * 4L;
        }
        // Bytes left over are allowed, since the skin follows. Once this has passed, both sums are
        // no larger than the length of the data, so the casts to int below lose nothing.
        if (at + streams + indices > all.Length) throw new InvalidDataException($"{all.Length} bytes, {at + streams + indices} are needed");
        content.Streams = data.Slice(at, (int)streams);
        content.Indices = data.Slice(at + (int)streams, (int)indices);
        // The cast to uint turns a negative number into a huge one, so one comparison covers both
        // ends. With 0 vertices, any index at all is a fault.
        foreach (int vertex in MemoryMarshal.Cast<byte, int>(content.Indices.Span))
            if ((uint)vertex >= (uint)vertices) throw new InvalidDataException($"a triangle has vertex {vertex} of {vertices}");
        // Only the lowest bit of the flag counts. The skin has no length of its own in the header,
        // so ReadSkin gets all the rest and finds the end itself.
        if ((head[4] & 1) != 0) content.Skin = ReadSkin(all[(at + (int)(streams + indices))..], vertices);
        return content;
    }

    /// <summary>On the main thread: the mesh itself.</summary>
    public static Mesh Create(Content content) {
        var mesh = new Mesh { PartCount = content.Parts.Length, Skin = content.Skin };
        var streams = content.Streams.Span;
        // The streams lie one behind the other in the order of the kinds, so each turn takes its
        // bytes off the front. A kind of width 0 takes none but is still set, with an empty span.
        for (int i = 0; i < Mesh.Kinds; i++) {
            int bytes = content.Vertices * Stride(content.Widths[i]);
            mesh.SetBytes((VertexData)i, streams[..bytes], content.Widths[i]);
            streams = streams[bytes..];
        }
        var indices = MemoryMarshal.Cast<byte, int>(content.Indices.Span);
        for (int p = 0; p < content.Parts.Length; p++) {
            mesh.SetIndices(indices[..content.Parts[p].Count], p, content.Parts[p].IsLines);
            indices = indices[content.Parts[p].Count..];
        }
        mesh.KnowBounds(content.Bounds);
        mesh.MayShare = true;
        return mesh;
    }

    /// <summary>
    /// Bytes for one vertex: a negative width stands for four single bytes, any other for that many
    /// floats. So -1 gives 4, 0 gives 0 and 3 gives 12.
    /// </summary>
    static int Stride(int width) => width < 0 ? 4 : width * 4;

    // The number of bones; name and matrix of each; for each vertex four bone numbers and four weights in bytes.
    static void WriteSkin(MemoryStream file, Skin skin) {
        using var writer = new BinaryWriter(file, Encoding.UTF8, leaveOpen: true);
        writer.Write(skin.Bones.Length);
        for (int b = 0; b < skin.Bones.Length; b++) {
            var name = Encoding.UTF8.GetBytes(skin.Bones[b]);
            writer.Write((ushort)name.Length);
            writer.Write(name);
            writer.Write(MemoryMarshal.AsBytes(new ReadOnlySpan<Matrix4>(in skin.BindPoses[b])));
        }
        // Indices and weights go in turn, four bytes each, so a vertex has its eight bytes
        // together, and ReadSkin finds vertex v at v * 8.
        for (int v = 0; v < skin.Indices.Length; v += 4) {
            writer.Write(skin.Indices.AsSpan(v, 4));
            writer.Write(skin.Weights.AsSpan(v, 4));
        }
    }

    static Skin ReadSkin(ReadOnlySpan<byte> data, int vertices) {
        // Slicing beyond the end throws a range exception, which the filter below turns into the
        // InvalidDataException that callers of Read expect. The faults thrown in here already have
        // that type and pass through.
        try {
            int count = BinaryPrimitives.ReadInt32LittleEndian(data);
            data = data[4..];
            if (count is < 0 or > 256) throw new InvalidDataException($"a skin with {count} bones");
            var (names, matrices) = (new string[count], new Matrix4[count]);
            for (int b = 0; b < count; b++) {
                int length = BinaryPrimitives.ReadUInt16LittleEndian(data);
                names[b] = Encoding.UTF8.GetString(data.Slice(2, length));
                matrices[b] = MemoryMarshal.Read<Matrix4>(data[(2 + length)..]);
                // Two bytes of length, the name and a matrix of 64 bytes: a name of 3 bytes makes
                // the entry 69 bytes long.
                data = data[(2 + length + 64)..];
            }
            // Dividing the length instead of multiplying the vertices avoids an overflow, and it
            // must come before the arrays are sized by the vertices.
            if (data.Length / 8 < vertices) throw new InvalidDataException("the skin ends too early");
            var (bones, weights) = (new byte[vertices * 4], new float[vertices * 4]);
            for (int v = 0; v < vertices; v++)
                for (int i = 0; i < 4; i++) {
                    bones[v * 4 + i] = data[v * 8 + i];
                    if (bones[v * 4 + i] >= count) throw new InvalidDataException($"a vertex follows bone {bones[v * 4 + i]} of {count}");
                    // A weight byte covers 0 to 1 in steps of 1/255: 255 becomes 1 and 51 becomes
                    // 0.2.
                    weights[v * 4 + i] = data[v * 8 + 4 + i] / 255f;
                }
            return new(names, matrices, bones, weights);
        } catch (Exception e) when (e is ArgumentOutOfRangeException or IndexOutOfRangeException) {
            throw new InvalidDataException("the skin ends too early", e);
        }
    }
}
