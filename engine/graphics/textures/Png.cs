/*
 * Turns RGBA pixels, four bytes each, into a whole PNG held in memory. Write composes the
 * signature, the header, one compressed run of rows and the end mark; Block frames each piece
 * after the signature with its length and checksum.
 */
using System.Buffers.Binary;
using System.IO.Compression;
using Engine.Maths;

namespace Engine.Graphics;

/// <summary>Writes PNG files.</summary>
internal static class Png {
    /// <summary>From RGBA pixels whose first row is the lowest.</summary>
    public static byte[] Write(ReadOnlySpan<byte> pixels, int width, int height) {
        var file = new MemoryStream();
        file.Write([0x89, (byte)'P', (byte)'N', (byte)'G', 13, 10, 26, 10]);
        Span<byte> head = stackalloc byte[13];
        BinaryPrimitives.WriteInt32BigEndian(head, width);
        BinaryPrimitives.WriteInt32BigEndian(head[4..], height);
        (head[8], head[9]) = (8, 6);                    // bits, and colours with alpha
        Block(file, "IHDR"u8, head);

        var packed = new MemoryStream();
        using (var zip = new ZLibStream(packed, CompressionLevel.Fastest, leaveOpen: true)) {
            var row = new byte[width * 4 + 1];
            row[0] = 1;                                 // each pixel as the difference from the one before
            // PNG wants the top row first, so the rows are taken from the last one down.
            for (int y = height - 1; y >= 0; y--) {
                var from = pixels.Slice(y * width * 4, width * 4);
                from[..Math.Min(4, from.Length)].CopyTo(row.AsSpan(1));
                // The cast wraps, and a reader's sum wraps back: 10 after 250 is stored as 16, and
                // 250 + 16 gives 10 again.
                for (int i = 4; i < from.Length; i++) row[i + 1] = (byte)(from[i] - from[i - 4]);
                zip.Write(row);
            }
        }
        // Only valid once the zip stream is disposed, which writes its last bytes. The buffer can
        // be longer than what was written, hence the cut.
        Block(file, "IDAT"u8, packed.GetBuffer().AsSpan(0, (int)packed.Length));
        Block(file, "IEND"u8, default);
        return file.ToArray();
    }

    static void Block(MemoryStream file, ReadOnlySpan<byte> kind, ReadOnlySpan<byte> data) {
        Span<byte> number = stackalloc byte[4];
        BinaryPrimitives.WriteInt32BigEndian(number, data.Length);
        file.Write(number);
        file.Write(kind);
        file.Write(data);
        // The checksum runs on from the kind into the data, and leaves out the length.
        BinaryPrimitives.WriteUInt32BigEndian(number, Crc32.Append(Crc32.Append(0, kind), data));
        file.Write(number);
    }
}
