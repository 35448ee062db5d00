using System.Text;

namespace Builder;

/// <summary>Writes small films: pictures of 256 colours, packed as runs of the same one, and a channel of sound, in an .avi file.</summary>
static class FilmFile {
    public const int SampleRate = 22050;

    /// <summary>
    /// The painter gets the number of a picture and its pixels, one byte each, the lowest row first; several pictures are painted at once.
    /// The width must be a multiple of 4.
    /// </summary>
    public static byte[] Make(
        int width, int height, int rate, int pictures, (byte Red, byte Green, byte Blue)[] colours,
        Action<int, byte[]> paint, Func<int, short> sound, string codec = "mrle") {
        var file = new MemoryStream();
        var to = new BinaryWriter(file, Encoding.Latin1);
        var starts = new Stack<long>();
        int size = width * height, samples = (int)((long)pictures * SampleRate / rate);
        var packed = new byte[pictures][];
        Parallel.For(0, pictures, () => new byte[size], (i, _, pixels) => {
            paint(i, pixels);
            packed[i] = Pack(pixels, width);
            return pixels;
        }, static _ => { });
        int SamplesBefore(int picture) => (int)((long)picture * SampleRate / rate);

        Begin("RIFF", "AVI ");
        Begin("LIST", "hdrl");
        Begin("avih"); Numbers(1_000_000 / rate, 0, 0, 0x10, pictures, 0, 2, 0, width, height, 0, 0, 0, 0); End();
        Begin("LIST", "strl");
        Begin("strh", "vids"); Text(codec); Numbers(0, 0, 0, 1, rate, 0, pictures, 0, -1, 0, 0, height << 16 | width); End();
        Begin("strf"); Numbers(40, width, height, 8 << 16 | 1); Text(codec); Numbers(size, 0, 0, 256, 0);
        for (int i = 0; i < 256; i++) {
            var (red, green, blue) = i < colours.Length ? colours[i] : default;
            Numbers(red << 16 | green << 8 | blue);
        }
        End(); End();
        Begin("LIST", "strl");
        Begin("strh", "auds"); Numbers(0, 0, 0, 0, 2, SampleRate * 2, 0, samples, 0, -1, 2, 0, 0); End();
        Begin("strf"); Numbers(1 << 16 | 1, SampleRate, SampleRate * 2, 16 << 16 | 2); End();
        End(); End();

        Begin("idx1");                                  // before the pictures, so that a film that breaks off still knows its length
        for (int i = 0, at = 4; i < pictures; i++) {
            int heard = (SamplesBefore(i + 1) - SamplesBefore(i)) * 2;
            Text("01wb"); Numbers(0x10, at, heard);
            at += 8 + heard;
            Text("00dc"); Numbers(0x10, at, packed[i].Length);
            at += 8 + packed[i].Length;
        }
        End();
        Begin("LIST", "movi");
        for (int i = 0; i < pictures; i++) {
            Begin("01wb");
            for (int s = SamplesBefore(i); s < SamplesBefore(i + 1); s++) to.Write(sound(s));
            End();
            Begin("00dc"); to.Write(packed[i]); End();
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
            file.Position = start - 4;
            to.Write((int)(end - start));
            file.Position = end;
        }
    }

    // Pairs of a count and a colour; two zeros end a row, and a one after them the picture.
    static byte[] Pack(byte[] pixels, int width) {
        var into = new MemoryStream();
        for (int at = 0; at < pixels.Length;) {
            int run = 1, left = width - at % width;
            while (run < left && run < 255 && pixels[at + run] == pixels[at]) run++;
            into.Write([(byte)run, pixels[at]]);
            at += run;
            if (at % width == 0) into.Write([0, (byte)(at == pixels.Length ? 1 : 0)]);
        }
        return into.ToArray();
    }
}
