using System.Runtime.InteropServices;
using Engine.Assets;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>A flat picture whose pixels the program can read and write.</summary>
public sealed unsafe class Texture2D : Texture {
    NativeArray<byte> pixels;
    bool hasOwnMips;                                    // out of a file, which sends them itself

    /// <summary>A picture of this size, black and clear at first, unless the caller fills it anyway.</summary>
    public Texture2D(int width, int height, TextureFormat format = TextureFormat.Rgba8, bool mips = false, bool linear = false, bool clear = true)
        : base(width, height, 1, format, mips, linear) => pixels = new(MipBytes(0), clear: clear);

    Texture2D(int width, int height, TextureFormat format, int mips, bool linear) : base(width, height, 1, format, mips > 1, linear) {
        SetMipCount(mips);
        IsReadable = false;
    }

    /// <summary>One that only the GPU fills, by copies; its pixels take no other memory. It is black and clear at first, unless it has blocks.</summary>
    public static Texture2D OnGpu(int width, int height, TextureFormat format, int mips = 1, bool linear = false) => new(width, height, format, mips, linear);

    /// <summary>Out of a content file, which sends its own mips.</summary>
    internal Texture2D(TextureFile file) : base(file.Width, file.Height, 1, file.Format, file.Mips > 1, file.IsLinear) {
        IsReadable = file.IsReadable || GlContext.Current == null;
        if (IsReadable) pixels = file.TakeKept();
        hasOwnMips = true;
    }

    internal override TextureTarget Target => TextureTarget.Texture2D;

    /// <summary>The memory behind all members that read and write pixels: the largest mip, row by row or block by block.</summary>
    public NativeArray<byte> Pixels => IsReadable ? pixels : throw new InvalidOperationException($"The pixels of \"{Name}\" were left to the GPU");

    /// <summary>The program can still read and write its pixels.</summary>
    public bool IsReadable { get; private set; } = true;

    /// <summary>Takes over a PNG or JPEG with its size; false when it is neither, or too large for the GPU.</summary>
    public bool Load(byte[] image) {
        if (!IsReadable) throw new InvalidOperationException($"The pixels of \"{Name}\" were left to the GPU");
        if (Decode(image, out string fault) is not { } picture) {
            Log.Warning($"No picture can be read: {fault}", this);
            return false;
        }
        // Formats that bytes can't be put into as they are become Rgba8, the one that every picture fits.
        var format = Format is TextureFormat.Rgb8 ? Format : TextureFormat.Rgba8;
        Reshape(picture.Width, picture.Height, format, MipCount > 1, IsLinear && Info.HoldsColours);
        var to = pixels.Span;
        if (format == TextureFormat.Rgba8) picture.Data.CopyTo(to);
        else for (int i = 0, k = 0; i < to.Length; i += 3, k += 4) (to[i], to[i + 1], to[i + 2]) = (picture.Data[k], picture.Data[k + 1], picture.Data[k + 2]);
        Upload();
        return true;
    }

    /// <summary>The picture as a PNG file.</summary>
    public byte[] ToPng() {
        if (Format == TextureFormat.Rgba8) return Png.Write(Pixels.Span, Width, Height);
        var bytes = new byte[Width * Height * 4];
        var to = MemoryMarshal.Cast<byte, Colour32>(bytes.AsSpan());
        for (int y = 0, i = 0; y < Height; y++) for (int x = 0; x < Width; x++) to[i++] = GetPixel(x, y);
        return Png.Write(bytes, Width, Height);
    }

    /// <summary>One pixel as people see it; a place outside gives the nearest one.</summary>
    public Colour GetPixel(int x, int y) => PixelCodec.Read(Format, At(x, y));

    /// <summary>Changes one pixel; seen after <see cref="Upload()"/>. Outside of the picture nothing happens.</summary>
    public void SetPixel(int x, int y, Colour colour) {
        if ((uint)x < (uint)Width && (uint)y < (uint)Height) PixelCodec.Write(Format, At(x, y), colour);
    }

    /// <summary>All pixels, the lowest row first.</summary>
    public Colour[] GetPixels() {
        var all = new Colour[Width * Height];
        for (int y = 0, i = 0; y < Height; y++) for (int x = 0; x < Width; x++) all[i++] = GetPixel(x, y);
        return all;
    }

    /// <summary>Changes all pixels, the lowest row first; seen after <see cref="Upload()"/>.</summary>
    public void SetPixels(Colour[] colours) {
        if (colours.Length < Width * Height) throw new ArgumentException($"{colours.Length} colours for {Width} x {Height} pixels");
        for (int y = 0, i = 0; y < Height; y++) for (int x = 0; x < Width; x++) SetPixel(x, y, colours[i++]);
    }

    /// <summary>A copy of <see cref="Pixels"/>.</summary>
    public byte[] GetBytes() => Pixels.Span.ToArray();

    /// <summary>Fills <see cref="Pixels"/>; throws when there are too few.</summary>
    public void SetBytes(byte[] data) {
        if (data.Length < Pixels.Length) throw new ArgumentException($"{data.Length} bytes for a texture of {Pixels.Length}");
        data.AsSpan(0, pixels.Length).CopyTo(pixels.Span);
    }

    /// <summary>Sends the pixels to the GPU, which makes the smaller mips.</summary>
    public void Upload() => Upload(new(0, 0, Width, Height));

    /// <summary>Sends a part of the pixels to the GPU. With blocks it begins and ends at whole ones.</summary>
    public void Upload(RectInt part) {
        MainThread.Check();
        var from = Pixels.Pointer;
        if (part.Width == 0 || part.Height == 0) return;
        CheckPart(this, part, 0, "upload");
        if (!IsOnGpu) { if (GlContext.Current != null) _ = GlId; return; }          // made with all its pixels
        SendPart(part, from);
        MakeMips();
    }

    /// <summary>
    /// Sends some rows to the GPU, from the given one on, and moves that on; true when it was the last part. For a large picture that nobody sees yet.
    /// </summary>
    public bool Upload(ref int row, int bytes) {
        MainThread.Check();
        var from = Pixels.Pointer;
        if (GlContext.Current == null) return true;
        if (!IsOnGpu) {
            (row, hasOwnMips) = (0, true);              // made without pixels
            _ = GlId;
        }
        int rows = Math.Min(Height - row, Math.Max(1, bytes / Info.Row(Width)) * Info.Block);
        if (rows > 0) SendPart(new(0, row, Width, rows), from);
        if ((row += rows) < Height) return false;
        MakeMips();
        return true;
    }

    /// <summary>Frees the memory of the pixels, which stay on the GPU alone.</summary>
    public void DropPixels() {
        if (!IsReadable) return;
        if (GlContext.Current != null) _ = GlId;
        IsReadable = false;
        pixels.Dispose();
        pixels = default;
    }

    /// <summary>Like <see cref="DropPixels"/>, but their memory goes on to the caller.</summary>
    public NativeArray<byte> TakePixels() {
        var taken = Pixels;
        if (GlContext.Current != null) _ = GlId;
        (IsReadable, pixels) = (false, default);
        return taken;
    }

    /// <summary>Makes it readable with the pixels of an equal texture, which leaves its own to the GPU.</summary>
    public void TakePixels(Texture2D from) {
        if (from.Pixels.Length != MipBytes(0)) throw new ArgumentException($"{from.Pixels.Length} bytes for a texture of {MipBytes(0)}");
        pixels.Dispose();
        (pixels, IsReadable) = (from.TakePixels(), true);
    }

    /// <summary>Makes it readable with the pixels that the GPU has already.</summary>
    public void KeepPixels(ReadOnlySpan<byte> known) {
        if (known.Length != MipBytes(0)) throw new ArgumentException($"{known.Length} bytes for a texture of {MipBytes(0)}");
        if (!IsReadable) pixels = new(known.Length, clear: false);
        known.CopyTo(pixels.Span);
        IsReadable = true;
    }

    /// <summary>Makes it readable again: brings the largest mip back from the GPU and waits for that.</summary>
    public void FetchPixels() {
        if (IsReadable) return;
        MainThread.Check();
        pixels = new(MipBytes(0));
        IsReadable = true;
        if (GlId == 0) return;
        var gl = GlContext.Current!.Gl;
        if (Info.IsBlocks) gl.GetCompressedTextureImage(GlId, 0, (uint)pixels.Length, pixels.Pointer);
        else gl.GetTextureImage(GlId, 0, Info.Pixels, Info.Type, (uint)pixels.Length, pixels.Pointer);
    }

    /// <summary>Any texture as a readable Rgba8 one. Waits for the GPU.</summary>
    public static Texture2D CopyOf(Texture source) {
        MainThread.Check();
        var copy = new Texture2D(source.Width, source.Height, TextureFormat.Rgba8, false, source.IsLinear) { Name = source.Name };
        if (GlContext.Current is not { } context || source.GlId == 0) {
            if (source is Texture2D { IsReadable: true } flat && !flat.Info.IsBlocks)
                for (int y = 0; y < copy.Height; y++) for (int x = 0; x < copy.Width; x++) copy.SetPixel(x, y, flat.GetPixel(x, y));
            return copy;
        }
        if (source.Format == TextureFormat.Rgba8) { Read(context.Gl, source, copy); return copy; }
        var drawn = RenderTexture.Rent(source.Width, source.Height, TextureFormat.Rgba8, false, source.IsLinear);
        CommandList.Now.Blit(source, drawn);
        Read(context.Gl, drawn, copy);
        drawn.Return();
        return copy;
    }

    /// <summary>Becomes a sheet of these pictures. Where each lies, 0 to 1; none when they don't fit.</summary>
    public Rect[]? Pack(Texture2D[] images, int padding = 0, int maxSize = 2048) {
        var sizes = images.Select(i => new Vector2Int(i.Width + padding, i.Height + padding)).ToArray();
        if (SheetPacker.Pack(sizes, maxSize + padding) is not { } sheet) return null;
        Texture2D? old = null;                          // its own picture may be among them, and goes with its shape
        if (images.Contains(this)) {
            if (IsReadable && !Info.IsBlocks) (old = new(Width, Height, Format, false, IsLinear)).SetBytes(GetBytes()); else old = CopyOf(this);
            images = [.. images.Select(i => i == this ? old : i)];
        }
        Reshape(Math.Max(1, sheet.Size.X - padding), Math.Max(1, sheet.Size.Y - padding), TextureFormat.Rgba8, MipCount > 1, IsLinear && Info.HoldsColours);
        var places = new Rect[images.Length];
        for (int i = 0; i < images.Length; i++) {
            var (image, at) = (images[i], sheet.Places[i]);
            using var readable = new Readable(image);
            for (int y = 0; y < image.Height; y++)
                for (int x = 0; x < image.Width; x++) SetPixel(at.X + x, at.Y + y, readable.Texture.GetPixel(x, y));
            places[i] = new((float)at.X / Width, (float)at.Y / Height, (float)image.Width / Width, (float)image.Height / Height);
        }
        old?.DestroyNow();
        Upload();
        return places;
    }

    /// <summary>A PNG or JPEG as RGBA with the lowest row first; null when it is neither, broken or too large, with what is wrong.</summary>
    internal static (int Width, int Height, byte[] Data)? Decode(ReadOnlySpan<byte> image, out string fault) {
        fault = "";
        try { return PictureReader.Read(image, Gpu.Limit(GpuLimit.TextureSize)); } catch (InvalidDataException e) {
            fault = e.Message;
            return null;
        }
    }

    /// <summary>The red of a PNG or JPEG as numbers of 16 bits; otherwise like <see cref="Decode"/>.</summary>
    internal static (int Width, int Height, ushort[] Data)? DecodeHeights(ReadOnlySpan<byte> image, out string fault) {
        fault = "";
        try { return PictureReader.ReadHeights(image, Gpu.Limit(GpuLimit.TextureSize)); } catch (InvalidDataException e) {
            fault = e.Message;
            return null;
        }
    }

    /// <summary>Throws when a part lies outside, or does not begin and end at blocks.</summary>
    internal static void CheckPart(Texture texture, RectInt part, int mip, string what) {
        int w = texture.MipWidth(mip), h = texture.MipHeight(mip), block = texture.Info.Block;
        if (part.Width < 0 || part.Height < 0 || part.X < 0 || part.Y < 0 || part.X + part.Width > w || part.Y + part.Height > h)
            throw new ArgumentException($"Can't {what} {part} of \"{texture.Name}\", which has {w} x {h} pixels there");
        if (part.X % block != 0 || part.Y % block != 0
            || part.Width % block != 0 && part.X + part.Width != w
            || part.Height % block != 0 && part.Y + part.Height != h)
            throw new ArgumentException($"Can't {what} {part} of \"{texture.Name}\": its blocks have {block} x {block} pixels");
    }

    internal override ReadOnlySpan<byte> KnownPixels(int mip, int layer) => mip == 0 && IsReadable ? pixels.Span : default;

    private protected override void AfterCreate() {
        if (IsReadable && !hasOwnMips) { Send(new(0, 0, Width, Height), 0, 0, pixels.Pointer); MakeMips(); }
        else if (!IsReadable && !hasOwnMips && !Info.IsBlocks)
            for (int mip = 0; mip < MipCount; mip++) GlContext.Current!.Gl.ClearTexImage(GlId, mip, Info.Pixels, Info.Type, null);
        hasOwnMips = false;
    }

    private protected override void TakeOver(Asset fresh) {
        base.TakeOver(fresh);
        var other = (Texture2D)fresh;
        (pixels, IsReadable, hasOwnMips, other.pixels, other.IsReadable) = (other.pixels, other.IsReadable, other.hasOwnMips, pixels, IsReadable);
    }

    /// <inheritdoc/>
    protected override void OnReleased() {
        base.OnReleased();
        IsReadable = false;
        pixels.Dispose();
        pixels = default;
    }

    void SendPart(RectInt part, byte* from) {
        var (info, gl) = (Info, GlContext.Current!.Gl);
        if (part.Width == Width) { Send(part, 0, 0, from + (long)info.Row(Width) * (part.Y / info.Block)); return; }
        if (info.IsBlocks) {                            // rows of blocks one by one: drivers differ about gaps between them
            for (int y = part.Y; y < part.Y + part.Height; y += info.Block) {
                var row = new RectInt(part.X, y, part.Width, Math.Min(info.Block, part.Y + part.Height - y));
                Send(row, 0, 0, from + (long)info.Row(Width) * (y / info.Block) + part.X / info.Block * info.Bytes);
            }
            return;
        }
        gl.PixelStore(PixelStoreParameter.UnpackRowLength, Width);
        Send(part, 0, 0, from + (long)info.Row(Width) * part.Y + part.X * info.Bytes);
        gl.PixelStore(PixelStoreParameter.UnpackRowLength, 0);
    }

    void Reshape(int width, int height, TextureFormat format, bool mips, bool linear) {
        SetShape(width, height, 1, format, mips, linear);
        pixels.Dispose();
        pixels = new(MipBytes(0));
    }

    /// <summary>Adds rows above, or takes some away. What lies below them stays.</summary>
    internal void SetHeight(int height) {
        var old = pixels;
        int mips = MipCount;
        SetShape(Width, height, 1, Format, mips > 1, IsLinear);
        SetMipCount(mips);
        if (!IsReadable) return;
        pixels = new(MipBytes(0));
        old.Span[..Math.Min(old.Length, pixels.Length)].CopyTo(pixels.Span);
        old.Dispose();
    }

    Span<byte> At(int x, int y) {
        var info = Info;
        if (info.IsBlocks) throw new InvalidOperationException($"\"{Name}\" is packed as {Format}: take Texture2D.CopyOf to read single pixels");
        (x, y) = (Math.Clamp(x, 0, Width - 1), Math.Clamp(y, 0, Height - 1));
        return Pixels.Span.Slice((y * Width + x) * info.Bytes, info.Bytes);
    }

    static void Read(GL gl, Texture from, Texture2D to) {
        from.BeforeRead();
        gl.GetTextureImage(from.GlId, 0, PixelFormat.Rgba, PixelType.UnsignedByte, (uint)to.pixels.Length, to.pixels.Pointer);
    }

    // A texture whose pixels can be read: itself, or a copy for a moment.
    readonly struct Readable(Texture2D image) : IDisposable {
        public readonly Texture2D Texture = image.IsReadable && !image.Info.IsBlocks ? image : CopyOf(image);
        public void Dispose() { if (Texture != image) Texture.DestroyNow(); }
    }
}
