using System.Buffers.Binary;
using System.Runtime.InteropServices;
using StbImageSharp;

namespace Engine.Graphics;

/// <summary>
/// Reads PNG and JPEG files, whoever may have sent them. A file is measured before any memory is taken for its pixels: what claims more
/// than it can hold is refused. Any thread.
/// </summary>
internal static class PictureReader {
    const int MostPacked = 1032;                        // bytes that one byte of a PNG can stand for
    const int PixelsOfByte = 512;                       // of a JPEG: a bit for each block of 8 x 8

    /// <summary>RGBA with the lowest row first. Throws <see cref="InvalidDataException"/>, with what is wrong.</summary>
    public static (int Width, int Height, byte[] Data) Read(ReadOnlySpan<byte> file, long mostSide) {
        var read = Decoded(file, mostSide, static from => ImageResult.FromStream(from, ColorComponents.RedGreenBlueAlpha));
        int row = read.Width * 4;
        var data = new byte[row * read.Height];
        for (int y = 0; y < read.Height; y++) read.Data.AsSpan(y * row, row).CopyTo(data.AsSpan((read.Height - 1 - y) * row));
        return (read.Width, read.Height, data);
    }

    /// <summary>Its red as numbers of 16 bits with the lowest row first, all of them when the file has as many. Throws like <see cref="Read"/>.</summary>
    public static unsafe (int Width, int Height, ushort[] Data) ReadHeights(ReadOnlySpan<byte> file, long mostSide) => Decoded(file, mostSide, static from => {
        int width, height, channels;
        ushort* read = StbImage.stbi__load_and_postprocess_16bit(new(from), &width, &height, &channels, 4);
        if (read == null) throw new InvalidDataException(StbImage.stbi__g_failure_reason);
        var data = new ushort[width * height];
        for (int y = 0, i = 0; y < height; y++) for (int x = 0; x < width; x++) data[i++] = read[((height - 1 - y) * width + x) * 4];
        Marshal.FreeHGlobal((nint)read);
        return (width, height, data);
    });

    static T Decoded<T>(ReadOnlySpan<byte> file, long mostSide, Func<Source, T> decode) {
        var (width, height) =
            file.StartsWith((ReadOnlySpan<byte>)[0x89, (byte)'P', (byte)'N', (byte)'G', 13, 10, 26, 10]) ? MeasurePng(file)
            : file.StartsWith((ReadOnlySpan<byte>)[0xFF, 0xD8]) ? MeasureJpeg(file)
            : throw new InvalidDataException("this is no PNG or JPEG");
        if (width == 0 || height == 0) throw new InvalidDataException("this picture has no pixels");
        if (Math.Max(width, height) > mostSide) throw new InvalidDataException($"this picture has {width} x {height} pixels, {mostSide} a side are possible");
        try {
            using var from = new Source(file.ToArray(), width * height);
            return decode(from);
        } catch (Exception e) when (e is not OutOfMemoryException) {        // the decoder throws all sorts of things at broken files
            throw new InvalidDataException("this picture is broken", e);
        }
    }

    // Blocks with a length, a name and a check sum; the first has the size.
    static (long, long) MeasurePng(ReadOnlySpan<byte> file) {
        long width = 0, height = 0, needed = 0, packed = 0;
        for (long at = 8; at + 8 <= file.Length;) {
            var block = file[(int)at..];
            long length = BinaryPrimitives.ReadUInt32BigEndian(block);
            var name = block.Slice(4, 4);
            if (at + 12 + length > file.Length) throw new InvalidDataException("this PNG is cut off");
            if (at == 8) {
                if (length != 13 || !name.SequenceEqual("IHDR"u8)) throw new InvalidDataException("this PNG does not begin with its size");
                (width, height) = (BinaryPrimitives.ReadUInt32BigEndian(block[8..]), BinaryPrimitives.ReadUInt32BigEndian(block[12..]));
                int channels = block[17] switch { 2 => 3, 4 => 2, 6 => 4, _ => 1 };
                needed = (width * channels * block[16] + 7) / 8 * height;
            } else if (name.SequenceEqual("IDAT"u8)) packed += length;
            else if (name.SequenceEqual("IEND"u8)) break;
            at += 12 + length;
        }
        if (needed / MostPacked > packed) throw new InvalidDataException($"this PNG claims {width} x {height} pixels and has {packed} bytes for them");
        return (width, height);
    }

    // Segments that begin with FF and a kind, up to the one that the pixels follow.
    static (long, long) MeasureJpeg(ReadOnlySpan<byte> file) {
        long width = 0, height = 0;
        for (int at = 2; at + 4 <= file.Length;) {
            if (file[at] != 0xFF) throw new InvalidDataException("this JPEG is broken");
            int kind = file[at + 1];
            if (kind == 0xFF) { at++; continue; }       // filled up
            if (kind is 0x01 or >= 0xD0 and <= 0xD7) { at += 2; continue; }
            int length = BinaryPrimitives.ReadUInt16BigEndian(file[(at + 2)..]);
            if (kind == 0xD9 || length < 2 || at + 2 + length > file.Length) break;
            if (kind == 0xDA) {
                if (width * height / PixelsOfByte > file.Length)
                    throw new InvalidDataException($"this JPEG claims {width} x {height} pixels and has {file.Length} bytes for them");
                return (width, height);
            }
            if (kind is >= 0xC0 and <= 0xCF and not (0xC4 or 0xC8 or 0xCC) && length >= 8)
                (height, width) = (BinaryPrimitives.ReadUInt16BigEndian(file[(at + 5)..]), BinaryPrimitives.ReadUInt16BigEndian(file[(at + 7)..]));
            at += 2 + length;
        }
        throw new InvalidDataException("this JPEG is cut off");
    }

    // The decoder takes the end of a file for zeros, and may go on asking for ever. A picture that is cut off needs at most as many as it has pixels.
    sealed class Source(byte[] file, long pixels) : MemoryStream(file) {
        long left = pixels * 4 + (1 << 16);

        public override int ReadByte() => base.ReadByte() is >= 0 and var value ? value : Missing(1);

        public override int Read(byte[] buffer, int offset, int count) {
            int read = base.Read(buffer, offset, count);
            if (read < count) Missing(count - read);
            return read;
        }

        int Missing(int count) => (left -= count) >= 0 ? -1 : throw new EndOfStreamException("The picture ends too early");
    }
}
