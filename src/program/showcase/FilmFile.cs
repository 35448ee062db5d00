/*
 * Builds an uncompressed AVI in memory and returns its bytes. Begin and End nest the chunks and
 * fill in their sizes, while Text and Numbers write the fields. Headers come first, then the
 * index, then for each picture its share of the sound followed by its pixels. As the index
 * precedes the data, its loop must foretell exactly the order and sizes that the last loop writes.
 */
using System.Text;

namespace Client.Showcase;

/// <summary>Writes small films: pictures of 256 colours and one channel of sound, not packed, in an .avi file.</summary>
static class FilmFile {
    public const int SampleRate = 22050;

    /// <summary>The painter gets the number of a picture and its pixels, one byte each, the lowest row first. The width must be a multiple of 4.</summary>
    public static byte[] Make(int width, int height, int rate, int pictures, (byte Red, byte Green, byte Blue)[] colours, Action<int, byte[]> paint, Func<int, short> sound, string codec = "\0\0\0\0") {
        var file = new MemoryStream();
        var to = new BinaryWriter(file, Encoding.Latin1);
        var starts = new Stack<long>();
        int size = width * height, samples = (int)((long)pictures * SampleRate / rate);
        // Rounds down from the start of the film, so that the shares add up to samples without
        // drift: at 12 pictures a second the first gets 1837, the second 1838. The long keeps the
        // product from overflowing.
        int SamplesBefore(int picture) => (int)((long)picture * SampleRate / rate);

        Begin("RIFF", "AVI ");
        Begin("LIST", "hdrl");
        Begin("avih"); Numbers(1_000_000 / rate, 0, 0, 0x10, pictures, 0, 2, 0, width, height, 0, 0, 0, 0); End();
        Begin("LIST", "strl");
        Begin("strh", "vids"); Text(codec); Numbers(0, 0, 0, 1, rate, 0, pictures, 0, -1, 0, 0, height << 16 | width); End();
        Begin("strf"); Numbers(40, width, height, 8 << 16 | 1); Text(codec); Numbers(size, 0, 0, 256, 0);
        for (int i = 0; i < 256; i++) {
            // The header promises 256 colours; those that the caller leaves out become black.
            var (red, green, blue) = i < colours.Length ? colours[i] : default;
            Numbers(red << 16 | green << 8 | blue);
        }
        End(); End();
        Begin("LIST", "strl");
        Begin("strh", "auds"); Numbers(0, 0, 0, 0, 2, SampleRate * 2, 0, samples, 0, -1, 2, 0, 0); End();
        Begin("strf"); Numbers(1 << 16 | 1, SampleRate, SampleRate * 2, 16 << 16 | 2); End();
        End(); End();

        Begin("idx1");                                  // before the pictures, so that a film that breaks off still knows its length
        // Offsets count from the word "movi", hence 4 for the first chunk. Each chunk adds 8 bytes
        // for its id and size.
        for (int i = 0, at = 4; i < pictures; i++) {
            int heard = (SamplesBefore(i + 1) - SamplesBefore(i)) * 2;
            Text("01wb"); Numbers(0x10, at, heard);
            at += 8 + heard;
            Text("00dc"); Numbers(0x10, at, size);
            at += 8 + size;
        }
        End();
        Begin("LIST", "movi");
        // One buffer for all pictures: paint finds the previous one in it and must overwrite
        // whatever changes.
        var pixels = new byte[size];
        for (int i = 0; i < pictures; i++) {
            Begin("01wb");
            for (int s = SamplesBefore(i); s < SamplesBefore(i + 1); s++) to.Write(sound(s));
            End();
            paint(i, pixels);
            Begin("00dc"); to.Write(pixels); End();
        }
        End(); End();
        return file.ToArray();

        void Text(string text) { foreach (char c in text) to.Write((byte)c); }
        void Numbers(params ReadOnlySpan<int> all) { foreach (int n in all) to.Write(n); }
        void Begin(string id, string? kind = null) {
            Text(id);
            to.Write(0);
            starts.Push(file.Position);
            if (kind != null) Text(kind);
        }
        void End() {
            long end = file.Position, start = starts.Pop();
            // The size field lies just before start; afterwards the position returns to the end,
            // so that writing goes on there.
            file.Position = start - 4;
            to.Write((int)(end - start));
            file.Position = end;
        }
    }
}
