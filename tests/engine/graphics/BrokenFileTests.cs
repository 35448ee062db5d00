/*
 * Feeds damaged pictures, meshes and fonts to their readers and measures what the reading
 * allocates. Files lists chosen damage with a part of the message it must cause, while the second
 * test changes bytes at random and accepts success or InvalidDataException. Both go through Read,
 * which also uses what was read, since some damage shows only when a glyph is measured or drawn.
 * The offsets are those of the whole files built here, so a change to a writer or to the font may
 * move them.
 */
using System.Buffers.Binary;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

namespace Engine.Tests;

/// <summary>Files that may come from anywhere: they are refused with a reason, and take no more memory than they can fill.</summary>
public sealed class BrokenFileTests : EngineTest {
    /// <summary>
    /// Allocations are counted for the current thread, with the whole reading and the exception
    /// included.
    /// </summary>
    const int MostBytes = 20_000_000;

    static readonly byte[] picture = Noise(60, 50);
    static readonly byte[] font = BuiltInFiles.Bytes("fonts/signs.ttf");

    static byte[] Noise(int width, int height) {
        var texture = new Texture2D(width, height);
        // The fixed seed gives the same pixels in each run, so a failure can be repeated.
        new Random(1).NextBytes(texture.Pixels.Span);
        return texture.ToPng();
    }

    static byte[] Skinned() {
        var mesh = new Mesh { Positions = [default, new(1, 0, 0), new(0, 1, 0)], Indices = [0, 1, 2] };
        // Three vertices with four bones each need 12 indices and 12 weights.
        mesh.Skin = new(["bone"], [Matrix4.Identity], new byte[12], new float[12]);
        return MeshFile.Write(mesh);
    }

    /// <summary>A copy with a number written over it; those of pictures and fonts begin with their highest byte.</summary>
    static byte[] With(byte[] file, int at, int value, bool highFirst = true) {
        var copy = (byte[])file.Clone();
        if (highFirst) BinaryPrimitives.WriteInt32BigEndian(copy.AsSpan(at), value); else BinaryPrimitives.WriteInt32LittleEndian(copy.AsSpan(at), value);
        return copy;
    }

    static int TableOf(string name) =>
        (int)BinaryPrimitives.ReadUInt32BigEndian(font.AsSpan(font.AsSpan().IndexOf(System.Text.Encoding.ASCII.GetBytes(name)) + 8));

    // A mesh without vertex data, whose skin is for a hundred million vertices.
    static byte[] HollowMesh() {
        // Byte 11 is the highest of a little-endian number that begins at 8, so a 6 there means 6
        // * 16,777,216 = 100,663,296 vertices in a file of 84 bytes.
        var file = new byte[84];
        "EMSH"u8.CopyTo(file);
        (file[4], file[11], file[16]) = (1, 6, 1);
        return file;
    }

    /// <summary>
    /// In a PNG the width is at byte 16, the height at 20, and the next chunk's length at 33. So
    /// 0x7FFFFFF0 there claims almost 2 GB, and the cut at 41 ends just after that chunk's name.
    /// </summary>
    public static TheoryData<string, string, byte[]> Files => new() {
        { "picture", "no PNG or JPEG", [1, 2, 3] },
        { "picture", "cut off", [0xFF, 0xD8, 0xFF, 0xFE, 0, 9] },
        { "picture", "cut off", picture[..41] },
        { "picture", "cut off", With(picture, 33, 0x7FFFFFF0) },
        { "picture", "claims 16000 x 16000", With(With(picture, 16, 16000), 20, 16000) },
        { "picture", "16384 a side", With(picture, 16, 20000) },
        { "picture", "no pixels", With(picture, 20, 0) },
        { "mesh", "vertices", HollowMesh() },
        { "mesh", "skin ends too early", Skinned()[..^1] },
        { "mesh", "vertex 3 of 3", With(Skinned(), 80 + 8 + 36, 3, highFirst: false) },
        { "font", "no font", new byte[172] },
        { "font", "cut off", font[..^200] },
        { "font", "units an em", With(font, TableOf("head") + 18, 0) },
        { "font", "lies outside", With(font, TableOf("loca") + 40, 0x7FFFFFFF) },
        { "font", "shape of glyph", With(font, TableOf("glyf") + 10, 0x7FFF7FFF) },
        { "font", "no list of its characters", With(font, TableOf("cmap"), 0) },
    };

    [Theory]
    [MemberData(nameof(Files))]
    public void A_broken_file_is_refused_before_it_takes_memory(string kind, string reason, byte[] file) {
        // Measured around the call alone, so a reader that trusts a claimed size fails here even
        // if it refuses the file afterwards.
        long before = GC.GetAllocatedBytesForCurrentThread();
        var fault = Assert.ThrowsAny<InvalidDataException>(() => Read(kind, file));
        Assert.Contains(reason, fault.Message);
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, MostBytes);
    }

    [Fact]
    public void Files_with_any_damage_are_read_or_refused() {
        var random = new Random(3);
        // The font gets fewer rounds because each one goes through hundreds of glyphs.
        foreach (var (kind, whole, rounds) in new[] { ("picture", picture, 2000), ("mesh", Skinned(), 2000), ("font", font, 60) })
            for (int round = 0; round < rounds; round++) {
                var file = (byte[])whole.Clone();
                // Counting down to 0 inclusive changes one to four bytes.
                for (int i = random.Next(4); i >= 0; i--) {
                    // Half of the changes fall within the first 400 bytes, as a hit among the
                    // headers does more than one in the bulk of the data.
                    int end = random.Next(2) == 0 ? file.Length : Math.Min(file.Length, 400);
                    file[random.Next(end)] = (byte)random.Next(256);
                }
                long before = GC.GetAllocatedBytesForCurrentThread();
                // One round in four also cuts the file at a random length. Any exception of
                // another type gets through and fails the test.
                try { Read(kind, file[..(random.Next(4) == 0 ? random.Next(file.Length) : file.Length)]); } catch (InvalidDataException) { }
                Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, MostBytes);
            }
    }

    static void Read(string kind, byte[] file) {
        if (kind == "picture") PictureReader.Read(file, 16384);
        else if (kind == "mesh") MeshFile.Create(MeshFile.Read(file)).DestroyNow();
        else {
            var source = FontSource.Read(file);
            var field = new byte[1 << 18];
            // Steps of 9 visit 452 characters from the space up to 0x1000, whether the font has
            // them or not.
            for (int c = ' '; c < 0x1000; c += 9) {
                var glyph = new Glyph { Index = source.IndexOf(c) };
                source.Measure(glyph, 40);
                source.Kerning(glyph.Index, source.IndexOf('A'));
                // Damaged outlines can claim huge areas. Below 400 a side, a glyph needs under
                // 160,000 bytes, which leaves room in the field of 262,144.
                if (glyph.Area is { Width: > 0 and < 400, Height: > 0 and < 400 }) GlyphField.Draw(source, glyph, 40, 5, field);
            }
        }
    }
}
