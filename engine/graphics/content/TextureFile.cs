using System.Buffers.Binary;
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>The binary form of textures: a header of 64 bytes, then layer by layer the mips, the largest first.</summary>
internal sealed class TextureFile {
    const int HeadBytes = 64, StripeBytes = 1 << 18;

    public enum Shape { Flat, Array, Cube }

    public Shape Class;
    public int Width, Height, Layers = 1, Mips = 1;
    public TextureFormat Format;
    public bool IsLinear, IsReadable;
    public TextureFilter Filter = TextureFilter.Trilinear;
    public TextureWrap WrapU, WrapV;
    public int Anisotropy = 1;
    public float MipBias;
    public ReadOnlyMemory<byte> Pixels;

    int sentLayers, sentMips, sentRows;
    long sentBytes;
    NativeArray<byte> kept;

    ~TextureFile() => kept.Dispose();                   // nobody has made the texture

    public byte[] Write() {
        var file = new byte[HeadBytes + Pixels.Length];
        "ETEX"u8.CopyTo(file);
        int at = 4;
        ReadOnlySpan<int> head = [
            1, (int)Class, Width, Height, Layers, Mips, (int)Format, (IsLinear ? 1 : 0) | (IsReadable ? 2 : 0),
            (int)Filter, (int)WrapU, (int)WrapV, Anisotropy,
        ];
        foreach (int n in head) {
            BinaryPrimitives.WriteInt32LittleEndian(file.AsSpan(at), n);
            at += 4;
        }
        BinaryPrimitives.WriteSingleLittleEndian(file.AsSpan(at), MipBias);
        Pixels.Span.CopyTo(file.AsSpan(HeadBytes));
        return file;
    }

    /// <summary>Checks everything, so that nobody needs to look again; throws <see cref="InvalidDataException"/>.</summary>
    public static TextureFile Read(ReadOnlyMemory<byte> data) {
        var head = data.Span;
        if (head.Length < HeadBytes || !head.StartsWith("ETEX"u8)) throw new InvalidDataException("this is no texture");
        var n = new int[12];
        for (int i = 0; i < n.Length; i++) n[i] = BinaryPrimitives.ReadInt32LittleEndian(head[(4 + i * 4)..]);
        if (n[0] != 1) throw new InvalidDataException($"texture of version {n[0]}, known is 1");
        var file = new TextureFile {
            Class = Known<Shape>(n[1], "class"),
            Width = Held(n[2], 1, 65536, "width"),
            Height = Held(n[3], 1, 65536, "height"),
            Layers = Held(n[4], 1, 4096, "layers"),
            Mips = Held(n[5], 1, 17, "mips"),
            Format = Known<TextureFormat>(n[6], "format"),
            IsLinear = (n[7] & 1) != 0,
            IsReadable = (n[7] & 2) != 0,
            Filter = Known<TextureFilter>(n[8], "filter"),
            WrapU = Known<TextureWrap>(n[9], "wrap"),
            WrapV = Known<TextureWrap>(n[10], "wrap"),
            Anisotropy = n[11],
            MipBias = BinaryPrimitives.ReadSingleLittleEndian(head[52..]),
            Pixels = data[HeadBytes..],
        };
        if (file.Class == Shape.Cube && (file.Layers != 6 || file.Width != file.Height)) throw new InvalidDataException("a cube has six square sides");
        if (file.Class == Shape.Flat && file.Layers != 1) throw new InvalidDataException("a flat texture has one layer");
        if (file.Mips > BitOperations.Log2((uint)Math.Max(file.Width, file.Height)) + 1)
            throw new InvalidDataException($"{file.Mips} mips of {file.Width} x {file.Height} pixels");
        long bytes = 0;
        for (int i = 0; i < file.Mips; i++) bytes += file.MipBytes(i);
        if (file.Pixels.Length < bytes * file.Layers) throw new InvalidDataException($"{file.Pixels.Length} bytes of pixels, {bytes * file.Layers} are needed");
        return file;
    }

    /// <summary>On a worker: copies what a readable texture keeps of its pixels. With a large one a frame would wait for that.</summary>
    public TextureFile KeepAhead() {
        if (Class == Shape.Flat && IsReadable) kept = TakeKept();
        return this;
    }

    /// <summary>The largest mip in memory that belongs to the caller.</summary>
    public NativeArray<byte> TakeKept() {
        var taken = kept;
        kept = default;
        if (taken.Length > 0) return taken;
        taken = new(MipBytes(0), clear: false);
        Pixels.Span[..taken.Length].CopyTo(taken.Span);
        return taken;
    }

    public int MipBytes(int mip) => checked((int)FormatInfo.Of(Format).Size(Math.Max(1, Width >> mip), Math.Max(1, Height >> mip)));

    /// <summary>On the main thread: the texture with all its pixels.</summary>
    public Texture Create() {
        var texture = Begin();
        Send(texture, LoadTime.Endless);
        return texture;
    }

    /// <summary>On the main thread: the texture, still without pixels on the GPU.</summary>
    public Texture Begin() {
        (sentLayers, sentMips, sentRows, sentBytes) = (0, 0, 0, 0);         // the one before may have ended half-way
        Texture texture = Class switch {
            Shape.Flat => new Texture2D(this),
            Shape.Array => new TextureArray(Width, Height, Layers, Format, Mips > 1, IsLinear),
            _ => new CubeTexture(Width, Format, Mips > 1, IsLinear),
        };
        texture.SetMipCount(Mips);
        texture.TakeSampling(Filter, WrapU, WrapV, Anisotropy, MipBias);
        return texture;
    }

    /// <summary>Sends the pixels stripe by stripe until the time is up, so that a large texture doesn't hold up a frame; true when all are there.</summary>
    public unsafe bool Send(Texture texture, LoadTime time) {
        if (texture.GlId == 0) return true;
        var info = texture.Info;
        fixed (byte* from = Pixels.Span)
            while (sentLayers < Layers) {
                int width = texture.MipWidth(sentMips), height = texture.MipHeight(sentMips), line = info.Row(width);
                int rows = Math.Min(height - sentRows, Math.Max(1, StripeBytes / line) * info.Block);
                texture.Send(new(0, sentRows, width, rows), sentMips, sentLayers, from + sentBytes);
                sentBytes += (long)line * info.Rows(rows);
                if ((sentRows += rows) == height) (sentRows, sentMips) = (0, sentMips + 1);
                if (sentMips == Mips) (sentMips, sentLayers) = (0, sentLayers + 1);
                if (time.IsUp && sentLayers < Layers) return false;
            }
        return true;
    }

    static T Known<T>(int number, string what) where T : struct, Enum =>
        Enum.IsDefined((T)(object)number) ? (T)(object)number : throw new InvalidDataException($"there is no {what} {number}");
    static int Held(int number, int min, int max, string what) =>
        number >= min && number <= max ? number : throw new InvalidDataException($"{what} {number}, possible are {min} to {max}");
}
