/*
 * Checks textures by sending known pixels to the GPU and reading them back: formats, parts, mips,
 * blocks, layers, packing and rented targets. Checked makes and uploads a pattern whose colour
 * depends on the place, and Read waits for a read back of one mip of one layer. Pixels on the CPU
 * side reach the GPU only through Upload, so tests that write to Pixels call it before they read.
 * Rows are stored with the lowest first, so pixel (x, y) is at y * width + x.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Maths;

namespace Engine.Tests;

public sealed class TextureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 16, Height = 16 }) {
    // Finish waits for the read back to end; before that there is no result to return.
    static byte[] Read(Texture texture, int mip = 0, int layer = 0) {
        var read = texture.ReadAsync(mip, layer);
        read.Finish();
        return read.Result!;
    }

    // Red grows with x, green with y, and blue changes from pixel to pixel, so that swapped axes
    // or shifted rows show up.
    static Texture2D Checked(int width, int height, TextureFormat format = TextureFormat.Rgba8, bool mips = false) {
        var texture = new Texture2D(width, height, format, mips) { Name = "Checked" };
        for (int y = 0; y < height; y++) for (int x = 0; x < width; x++) texture.SetPixel(x, y, new(x / (float)width, y / (float)height, (x + y) % 2));
        texture.Upload();
        return texture;
    }

    [Theory]
    [InlineData(TextureFormat.R8, 1, 0, 0)]
    [InlineData(TextureFormat.Rg8, 1, 1, 0)]
    [InlineData(TextureFormat.Rgb8, 1, 1, 1)]
    [InlineData(TextureFormat.Rgba8, 1, 1, 1)]
    [InlineData(TextureFormat.Rgb565, 1, 1, 1)]
    [InlineData(TextureFormat.Rgba4444, 1, 1, 1)]
    [InlineData(TextureFormat.R16, 1, 0, 0)]
    [InlineData(TextureFormat.Rg16, 1, 1, 0)]
    [InlineData(TextureFormat.R32Float, 1, 0, 0)]
    [InlineData(TextureFormat.Rgba16Float, 1, 1, 1)]
    [InlineData(TextureFormat.Rgba32Float, 1, 1, 1)]
    public void Pixels_survive_the_way_to_the_gpu_and_back(TextureFormat format, int r, int g, int b) {
        // With five pixels a row, R8 takes 5 bytes and Rgb8 takes 15. Neither divides by four, so
        // wrong row padding would shift the rows.
        var texture = Checked(5, 3, format);
        Assert.Equal(texture.GetBytes(), Read(texture));
        var copy = Texture2D.CopyOf(texture);
        Assert.Equal((TextureFormat.Rgba8, texture.IsLinear), (copy.Format, copy.IsLinear));
        var (seen, given) = (copy.GetPixel(4, 1), texture.GetPixel(4, 1));
        Assert.True(Vector4.Distance(seen, given) < 0.01f, $"{given} became {seen}");
        // Pixel (4, 1) was given 4/5, 1/3 and (4 + 1) % 2 = 1; channels that the format lacks are
        // multiplied by 0. The tolerance is wide because a channel of 4 bits has steps of 1/15.
        Assert.True(Vector4.Distance(given, new(0.8f * r, 0.333f * g, b, 1)) < 0.08f, $"{given}");
    }

    [Fact]
    public void A_driver_takes_others_of_their_kind_for_the_same() {
        var gl = GlContext.Current!.Gl;
        Texture[] all = [
            Checked(5, 4, mips: true), new Texture2D(8, 8, TextureFormat.Bc7) { Wrap = TextureWrap.Clamp },
            new Texture2D(3, 3) { Filter = TextureFilter.Point }, new Texture2D(4, 4) { Anisotropy = 4 },
            new TextureArray(8, 5, 3), new CubeTexture(8, TextureFormat.Rgba8, true, false),
            new RenderTexture(6, 8, depth: true).Depth
        ];
        foreach (var texture in all) {
            // The kind is read from a finished texture, a second one is made from it, and reading
            // that one must give an equal kind. It has no owner besides the test, which therefore
            // deletes it.
            var kind = TextureKind.Of(gl, 0, texture.GlId);
            uint other = kind.Make(gl);
            Assert.Equal(kind, TextureKind.Of(gl, 0, other));
            gl.DeleteTexture(other);
        }
        // Equal kinds would prove little if the comparison ignored a property, so the seven
        // textures must also differ from each other.
        Assert.Equal(all.Length, all.Select(t => TextureKind.Of(gl, 0, t.GlId)).Distinct().Count());
    }

    [Fact]
    public void Whole_numbers_keep_all_their_bits() {
        var texture = new Texture2D(2, 2, TextureFormat.Rgba32Uint);
        // Number 7 is the fourth channel of the second pixel. The value needs all 32 bits, and a
        // way through floats with 24 bits of precision would change it.
        MemoryMarshal.Cast<byte, uint>(texture.Pixels.Span)[7] = 0xDEADBEEF;
        texture.Upload();
        Assert.Equal(0xDEADBEEF, MemoryMarshal.Cast<byte, uint>(Read(texture))[7]);
    }

    [Fact]
    public void Parts_and_mips_follow_an_upload() {
        var texture = Checked(8, 8, mips: true);
        // The sizes are 8, 4, 2 and 1.
        Assert.Equal(4, texture.MipCount);
        texture.Pixels.Span.Fill(255);
        texture.Upload(new(2, 4, 3, 2));
        var bytes = Read(texture);
        // The part covers x from 2 to 4 and y from 4 to 5. Pixel (4, 5) is its last corner and has
        // the new value, while (5, 5) beside it keeps the old one, although Pixels was filled
        // everywhere.
        Assert.Equal([255, 255, 255, 255], bytes.AsSpan((5 * 8 + 4) * 4, 4).ToArray());
        Assert.NotEqual([255, 255, 255, 255], bytes.AsSpan((5 * 8 + 5) * 4, 4).ToArray());
        texture.Upload();
        // Mip 3 is a single pixel, white only if the mips were made anew from the whole upload.
        Assert.Equal([255, 255, 255, 255], Read(texture, 3));
        // 6 + 3 = 9 goes beyond the width of 8.
        Assert.Throws<ArgumentException>(() => texture.Upload(new(6, 0, 3, 1)));
    }

    [Fact]
    public void Blocks_are_copied_from_pixels_and_uploaded_whole() {
        var blocks = new Texture2D(12, 8, TextureFormat.Astc4x4);
        // 12 by 8 pixels are 3 by 2 blocks, with 16 bytes each.
        Assert.Equal(6 * 16, blocks.Pixels.Length);
        blocks.Upload();
        blocks.Pixels.Span.Fill(7);
        blocks.Upload(new(4, 0, 4, 8));
        // The part from x = 4, four wide and eight high, is the middle column, which is blocks 1
        // and 4 of the six.
        Assert.Equal([0, 7, 0, 0, 7, 0], Enumerable.Range(0, 6).Select(i => (int)Read(blocks)[i * 16]));
        // A part has to begin on the edge of a block, and 2 isn't a multiple of 4.
        Assert.Throws<ArgumentException>(() => blocks.Upload(new(2, 0, 4, 8)));
        Assert.Throws<InvalidOperationException>(() => blocks.GetPixel(0, 0));

        var numbers = new Texture2D(2, 1, TextureFormat.Rgba32Uint);
        numbers.Pixels.Span.Fill(9);
        numbers.Upload();
        // One Rgba32Uint pixel has 16 bytes, as many as a block, so two pixels become two blocks.
        // The target is given in pixels: (4, 4) is block 4, and the next one is block 5.
        CommandList.Now.Copy(numbers, new(0, 0, 2, 1), blocks, 4, 4);
        Assert.Equal([0, 7, 0, 0, 9, 9], Enumerable.Range(0, 6).Select(i => (int)Read(blocks)[i * 16]));
        // From x = 8 only one block is left in the row, but two are to be copied.
        Assert.Throws<ArgumentException>(() => CommandList.Now.Copy(numbers, new(0, 0, 2, 1), blocks, 8, 4));
        // An Rgba8 pixel has 4 bytes and can't stand for a block of 16.
        Assert.Throws<ArgumentException>(() => CommandList.Now.Copy(Checked(4, 4), new(0, 0, 1, 1), blocks, 0, 0));
    }

    [Fact]
    public void Layers_are_filled_by_copies() {
        var (a, b) = (Checked(4, 4, mips: true), Checked(4, 4, mips: true));
        b.Pixels.Span.Fill(50);
        b.Upload();
        var array = TextureArray.Of([a, b]);
        Assert.Equal((2, 3), (array.LayerCount, array.MipCount));
        Assert.Equal(a.GetBytes(), Read(array, 0, 0));
        // Mip 2 of a 4 by 4 layer is one pixel. It holds 50 only if the copy took the mips along
        // with the first level.
        Assert.Equal([50, 50, 50, 50], Read(array, 2, 1));
        Assert.Equal(0, TextureArray.Of([]).LayerCount);

        var other = new TextureArray(4, 4, 2, mips: true);
        CommandList.Now.Copy(array, other);
        Assert.Equal([50, 50, 50, 50], Read(other, 2, 1));
        // A texture with one layer can't take an array of two.
        Assert.Throws<ArgumentException>(() => CommandList.Now.Copy(array, a));
    }

    [Fact]
    public void A_png_comes_back_as_it_was_with_the_lowest_row_first() {
        var texture = Checked(7, 5);
        var loaded = new Texture2D(2, 2);
        Assert.True(loaded.Load(texture.ToPng()));
        Assert.Equal((7, 5), (loaded.Width, loaded.Height));
        Assert.Equal(texture.GetBytes(), loaded.GetBytes());
        // The first 33 bytes of a PNG are its signature and header, so 60 bytes still tell the
        // size but lack the end of the image.
        var broken = texture.ToPng()[..60];
        Assert.False(loaded.Load(broken));
        Assert.False(loaded.Load([1, 2, 3]));
        // Neither failed load may change the size or replace what was loaded before.
        Assert.Equal(7, loaded.Width);
        Assert.Throws<ArgumentException>(() => loaded.SetBytes(new byte[7 * 5 * 4 - 1]));
    }

    [Fact]
    public void Pictures_are_packed_without_touching_each_other() {
        // The sizes run from 3 by 28 to 27 by 12, and each picture is filled with its own number,
        // so that a pixel tells whose it is.
        var images = Enumerable.Range(1, 9).Select(i => {
            var image = new Texture2D(i * 3, 30 - i * 2);
            image.Pixels.Span.Fill((byte)i);
            return image;
        }).ToArray();
        var sheet = new Texture2D(1, 1);
        var places = sheet.Pack(images, padding: 2)!;
        for (int i = 0; i < images.Length; i++) {
            var p = places[i];
            // Places are given as shares of the sheet, so they are scaled by its size and rounded
            // to get whole pixels.
            int x = (int)MathF.Round(p.X * sheet.Width), y = (int)MathF.Round(p.Y * sheet.Height);
            foreach (var (dx, dy) in new[] { (0, 0), (images[i].Width - 1, images[i].Height - 1) })
                Assert.Equal(i + 1, (int)MathF.Round(sheet.GetPixel(x + dx, y + dy).R * 255));
        }
        // The first picture is 28 high and can't fit into 16, so there is no result.
        Assert.Null(sheet.Pack(images, 0, 16));

        // Packed anew with more, a sheet keeps what it had.
        var (width, height, before) = (sheet.Width, sheet.Height, sheet.GetPixels());
        // The sheet is one of its own sources here, so its old pixels have to be read before they
        // are overwritten. Its size may change too, which is why the old one was kept above.
        var own = sheet.Pack([images[0], sheet, images[1]])![1];
        int left = (int)MathF.Round(own.X * sheet.Width), low = (int)MathF.Round(own.Y * sheet.Height);
        for (int i = 0; i < before.Length; i += 97) Assert.Equal(before[i], sheet.GetPixel(left + i % width, low + i / width));
    }

    [Fact]
    public void What_was_rented_comes_back_with_the_frame() {
        var first = RenderTexture.Rent(8, 8);
        Assert.NotSame(first, RenderTexture.Rent(8, 8));
        App.RunFrames(1);
        var again = new[] { RenderTexture.Rent(8, 8), RenderTexture.Rent(8, 8) };
        // The order in which targets come back isn't fixed, so it is enough that the first is one
        // of the two.
        Assert.Contains(first, again);
        (first.Filter, first.Wrap) = (TextureFilter.Point, TextureWrap.Mirror);
        again[0].Return();
        again[1].Return();
        // With the other one destroyed, the first is the only target left to be rented, which
        // makes the next check certain.
        again.First(t => t != first).DestroyNow();
        Assert.Same(first, RenderTexture.Rent(8, 8));
        // Filter and wrap go back to their defaults, so that one user's settings don't reach the
        // next.
        Assert.Equal((TextureFilter.Bilinear, TextureWrap.Clamp), (first.Filter, first.Wrap));
        Assert.True(RenderTexture.Rent(8, 8).Alive());
        Assert.NotSame(first, RenderTexture.Rent(8, 8, depth: true));
        App.RunFrames(100);
        // A target that nobody rents for long enough is destroyed.
        Assert.False(first.Alive());
    }

    [Fact]
    public void A_read_back_ends_when_its_texture_does() {
        var texture = Checked(4, 4);
        var read = texture.ReadAsync();
        texture.DestroyNow();
        // Finish must return although the texture is gone, and the failure is told by Error with
        // no result.
        read.Finish();
        Assert.NotNull(read.Error);
        Assert.Null(read.Result);
    }

    [Fact]
    public void Targets_show_colours_as_they_were_given() {
        var target = new RenderTexture(8, 8, mips: true);
        CommandList.Now.SetTarget(target);
        CommandList.Now.ClearTarget(new Colour(0.5f, 0.25f, 1, 0.5f));
        Assert.True(Vector4.Distance(Texture2D.CopyOf(target).GetPixel(0, 0), new(0.5f, 0.25f, 1, 0.5f)) < 0.005f);
        CommandList.Now.SetViewport(0, 0, 4, 8);
        // ClearTarget keeps to the viewport, so only x from 0 to 3 turns white and pixel (4, 7)
        // keeps its red of 0.5.
        CommandList.Now.ClearTarget(Colour.White);
        Assert.Equal(1, Texture2D.CopyOf(target).GetPixel(3, 7).R);
        Assert.True(Texture2D.CopyOf(target).GetPixel(4, 7).R < 0.6f);
        var smallest = Read(target, 3);                 // half white in linear light, half the other colour
        // Red 0.5 is about 0.214 in linear light; the mean with 1 is 0.607, which is stored as
        // about 204. A mean of the stored values would give 191.
        Assert.InRange(smallest[0], 200, 210);
    }
}
