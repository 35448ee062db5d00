/*
 * Turns decoded RGBA pictures and their options into the bytes that TextureFile.Write produces.
 * Import takes one picture and ImportMany a list of equal size, and both end in Make, which fills
 * the header from the options. For each picture, Make then lets Half shrink the mip before it and
 * Packed turn each mip into the wanted format. Pixels stay plain RGBA, four bytes each, until
 * Packed, and blocks come from the packer handed to the constructor.
 */
using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>Packs RGBA pixels into blocks of a format.</summary>
internal delegate byte[] BlockPacker(ReadOnlySpan<byte> pixels, int width, int height, TextureFormat format);

/// <summary>Makes textures out of pictures, for the content builder. Faults are thrown as <see cref="ContentException"/>.</summary>
internal sealed class TextureImporter(BlockPacker packer) {
    static readonly string[] optionNames = ["format", "mips", "linear", "filter", "wrap", "readable", "anisotropy", "mipBias"];
    /// <summary>
    /// Static fields are set from top to bottom, so this must stay below optionNames, which it
    /// spreads.
    /// </summary>
    internal static readonly string[] NamesOfMany = ["type", "images", .. optionNames];

    /// <summary>A picture with the options that stand beside it, if there are any.</summary>
    public byte[] Import(string path, byte[] image, ContentNode? options) {
        options?.Allow(optionNames);
        var picture = Texture2D.Decode(image, out string fault) ?? throw new ContentException(path, 1, fault);
        return Make(TextureFile.Shape.Flat, [picture], options);
    }

    /// <summary>An array or a cube out of several pictures of one size; the content of a file with "images".</summary>
    public byte[] ImportMany(ContentNode file, Func<string, byte[]?> open) {
        file.Allow(NamesOfMany);
        var type = file.Get("type") ?? throw file.Fault("expected a \"type\": TextureArray or CubeTexture");
        if (type.Text is not ("TextureArray" or "CubeTexture")) throw type.Fault("expected TextureArray or CubeTexture");
        var images = (file.Get("images") ?? throw file.Fault("expected a list \"images\"")).List;
        bool isCube = type.Text == "CubeTexture";
        if (isCube && images.Count != 6) throw file.Get("images")!.Fault("a cube has six images: right, left, up, down, ahead, behind");
        if (images.Count == 0) throw file.Get("images")!.Fault("expected at least one image");
        var pictures = new (int Width, int Height, byte[] Data)[images.Count];
        for (int i = 0; i < images.Count; i++) {
            var data = open(images[i].Text) ?? throw images[i].Fault($"there is no file \"{images[i].Text}\"");
            pictures[i] = Texture2D.Decode(data, out string fault) ?? throw images[i].Fault($"\"{images[i].Text}\": {fault}");
            // Make takes width, height and the number of mips from the first picture alone, so a
            // picture of another size would break the layout of the layers.
            if (pictures[i].Width != pictures[0].Width || pictures[i].Height != pictures[0].Height)
                throw images[i].Fault($"\"{images[i].Text}\" has {pictures[i].Width} x {pictures[i].Height} pixels, "
                    + $"the first one {pictures[0].Width} x {pictures[0].Height}");
            if (isCube && pictures[i].Width != pictures[i].Height)
                throw images[i].Fault($"the sides of a cube are square, \"{images[i].Text}\" has {pictures[i].Width} x {pictures[i].Height} pixels");
            // Turned in place before Make, so that the smaller mips, which are made from these
            // pixels, are turned over as well.
            if (isCube) TurnOver(pictures[i].Data, pictures[i].Width * 4);
        }
        return Make(isCube ? TextureFile.Shape.Cube : TextureFile.Shape.Array, pictures, file);
    }

    byte[] Make(TextureFile.Shape shape, (int Width, int Height, byte[] Data)[] pictures, ContentNode? options) {
        var wrap = options?.Get("wrap")?.Enum<TextureWrap>() ?? (shape == TextureFile.Shape.Cube ? TextureWrap.Clamp : TextureWrap.Repeat);
        var file = new TextureFile {
            Class = shape, Width = pictures[0].Width, Height = pictures[0].Height, Layers = pictures.Length,
            Format = options?.Get("format")?.Enum<TextureFormat>() ?? TextureFormat.Rgba8,
            IsLinear = options?.Get("linear")?.Bool ?? false, IsReadable = options?.Get("readable")?.Bool ?? false,
            Filter = options?.Get("filter")?.Enum<TextureFilter>() ?? TextureFilter.Trilinear, WrapU = wrap, WrapV = wrap,
            Anisotropy = options?.Get("anisotropy")?.Int ?? 1, MipBias = options?.Get("mipBias")?.Number ?? 0,
        };
        // Without options the format is Rgba8, so one of these can only come from a "format" node,
        // and neither options nor that node is null here.
        if (file.Format is TextureFormat.Astc5x5 or TextureFormat.Astc6x6 or TextureFormat.Astc8x8)
            throw options!.Get("format")!.Fault("nobody here packs this format: take Astc4x4, Bc1, Bc3 or Bc7");
        // Halves down to a single pixel: 300 x 200 gives Log2(300) = 8, plus 1 = 9 mips.
        // TextureFile.Read refuses more than that. With mips off, the default of 1 stays.
        if (options?.Get("mips")?.Bool ?? true) file.Mips = BitOperations.Log2((uint)Math.Max(file.Width, file.Height)) + 1;
        bool colours = !file.IsLinear && FormatInfo.Of(file.Format).HoldsColours;
        var all = new MemoryStream();
        // Layer by layer, the largest mip first: TextureFile.Send walks through the pixels in this
        // order without any offsets in the file.
        foreach (var picture in pictures) {
            var (width, height, pixels) = picture;
            for (int mip = 0; mip < file.Mips; mip++) {
                // Made from the unpacked pixels of the mip before, so losses from packing don't
                // add up from mip to mip.
                if (mip > 0) (width, height, pixels) = Half(width, height, pixels, colours);
                all.Write(Packed(pixels, width, height, file.Format));
            }
        }
        // The buffer of the stream can be longer than what was written, so it is cut to Length.
        file.Pixels = all.GetBuffer().AsMemory(0, (int)all.Length);
        return file.Write();
    }

    byte[] Packed(byte[] pixels, int width, int height, TextureFormat format) {
        if (format == TextureFormat.Rgba8) return pixels;
        var info = FormatInfo.Of(format);
        // For Astc4x4 the packer is asked for Bc7, while the header keeps Astc4x4. Both take 16
        // bytes for 4 x 4 pixels, so the size is the same.
        if (info.IsBlocks) return packer(pixels, width, height, format == TextureFormat.Astc4x4 ? TextureFormat.Bc7 : format);
        var packed = new byte[info.Size(width, height)];
        for (int i = 0; i < width * height; i++)
            PixelCodec.Write(format, packed.AsSpan(i * info.Bytes), PixelCodec.Read(TextureFormat.Rgba8, pixels.AsSpan(i * 4)));
        return packed;
    }

    // The next mipmap: each pixel is the mean of those below it: of light, not of gamma values, and without the colour of clear ones.
    internal static (int Width, int Height, byte[] Pixels) Half(int width, int height, byte[] pixels, bool colours) {
        // A side of 1 stays 1 while the other goes on shrinking: 4 x 1 becomes 2 x 1, then 1 x 1.
        int w = Math.Max(1, width / 2), h = Math.Max(1, height / 2);
        var half = new byte[w * h * 4];
        var from = MemoryMarshal.Cast<byte, Colour32>(pixels.AsSpan());
        var to = MemoryMarshal.Cast<byte, Colour32>(half.AsSpan());
        for (int y = 0; y < h; y++)
            for (int x = 0; x < w; x++) {
                // The right edge of one pixel is the left edge of the next, so odd sizes lose
                // nothing: with width 5 and w 2, the first takes columns 0 and 1, the second 2 to
                // 4.
                int left = x * width / w, right = Math.Max(left + 1, (x + 1) * width / w), low = y * height / h, top = Math.Max(low + 1, (y + 1) * height / h);
                Vector4 sum = default, solid = default;
                for (int j = low; j < top; j++)
                    for (int i = left; i < right; i++) {
                        var c = from[j * width + i];
                        var light = colours ? new Vector4(linear[c.R], linear[c.G], linear[c.B], c.A / 255f) : new Vector4(c.R, c.G, c.B, c.A) / 255;
                        sum += light;
                        solid += light * light.W;
                    }
                var mean = sum / ((right - left) * (top - low));
                // Colour is weighted by alpha, and alpha itself is the plain mean. One solid red
                // pixel among three clear ones gives full red with alpha 0.25, not a dark red.
                // When all are clear the plain mean stays, as sum.W would divide by zero.
                if (colours && sum.W > 0) mean = (solid / sum.W) with { W = mean.W };
                var result = (Colour)mean;
                to[y * w + x] = colours ? result.Gamma : result;
            }
        return (w, h, half);
    }
    /// <summary>
    /// One entry for each value of a byte, so Half looks up the light instead of working it out for
    /// each pixel.
    /// </summary>
    static readonly float[] linear = [.. Enumerable.Range(0, 256).Select(static i => Colour.ToLinear(i / 255f))];

    // The GPU counts the rows of a cube's sides from the top.
    static void TurnOver(byte[] pixels, int row) {
        var spare = new byte[row];
        // Swaps rows from both ends towards the middle. With three rows of 12 bytes, 0 and 24
        // change places, then both stand at 12 and the middle row stays.
        for (int low = 0, high = pixels.Length - row; low < high; low += row, high -= row) {
            pixels.AsSpan(low, row).CopyTo(spare);
            pixels.AsSpan(high, row).CopyTo(pixels.AsSpan(low));
            spare.CopyTo(pixels.AsSpan(high));
        }
    }
}
