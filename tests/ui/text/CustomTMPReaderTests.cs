/*
 * Checks glyph lookups against a small font file that is built in memory. Reader copies that file,
 * or a damaged version of it, into native memory and wraps it in a CustomTMPReader. The tests then
 * ask for characters by layer and code, compare the glyph that is filled in, and follow two
 * readers as the shared manager takes them over and drops them.
 */
using Engine;
using Engine.Maths;
using Engine.UI;
using Format;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Tests;

public unsafe class CustomTMPReaderTests {
    /// <summary>
    /// Layer 0 is empty; layer 1 holds its codes out of numeric order, one of them above
    /// int.MaxValue. The indices 1 to 3 tell the characters apart.
    /// </summary>
    static readonly byte[] file = DataFileWriter.Write(new CustomTMP_CoreManifest.Source {
        fontAssets = [
            new() { glyphTable = [] },
            new() { glyphTable = new() { [0x80000000] = Character(1), [0] = Character(2), [0x6587] = Character(3) } }
        ]
    });

    static CustomTMP_TMPCharacterUnionData.Source Character(uint index) => new() {
        characterData = new() { scale = 2 },
        glyphData = new() {
            index = index, scale = 1.5f, metrics = new() { width = 10, horizontalBearingY = 8, horizontalAdvance = 11 },
            glyphRect = new() { x = 4, y = 5, width = 6, height = 7 }
        }
    };

    static CustomTMPReader Reader(byte[]? file = null) {
        file ??= CustomTMPReaderTests.file;
        nint memory = FileStreamNI.Alloc(file.Length);
        file.CopyTo(new Span<byte>((void*)memory, file.Length));
        return new CustomTMPReader(new UnmanagedDataView(memory, file.Length), true);
    }

    [Fact]
    public void A_damaged_file_is_given_up_once() {
        int faults = 0;
        void Count(string text, string stack, LogKind kind) => faults += kind == LogKind.Error ? 1 : 0;
        Log.Written += Count;
        // Overwrites one 32-bit word per round, from byte 16 on, in a fresh copy of the file.
        for (int at = 16; at < file.Length; at += 4) {
            byte[] damaged = [.. file];
            BitConverter.TryWriteBytes(damaged.AsSpan(at), 0x10000000);
            using var reader = Reader(damaged);
            faults = 0;
            // Six lookups per damaged file: a reader that turns invalid may log one error over
            // them, one that stays valid none.
            for (int i = 0; i < 3; i++) foreach (uint character in new uint[] { 0, 0x6587 }) reader.TryGetCharacter(1, character, new Glyph());
            Assert.Equal(reader.IsValid ? 0 : 1, faults);
        }
        Log.Written -= Count;
    }

    [Fact]
    public void Fills_characters_of_a_font() {
        using var reader = Reader();
        Assert.Equal([2, 3, 1], new uint[] { 0, 0x6587, 0x80000000 }.Select(character => {
            var glyph = new Glyph();
            Assert.True(reader.TryGetCharacter(1, character, glyph));
            // The scale is the product of both scales, 2 * 1.5 = 3; the metrics come through
            // unscaled.
            Assert.Equal((3f, 10f, 8f, 11f, new RectInt(4, 5, 6, 7)), (glyph.Scale, glyph.Width, glyph.BearingY, glyph.Advance, glyph.Area));
            return glyph.Index;
        }));
        var untouched = new Glyph { Index = 5 };
        // Below the first layer, the empty one, and one past the last.
        foreach (int layer in new[] { -1, 0, 2 }) Assert.False(reader.TryGetCharacter(layer, 0, untouched));
        Assert.False(reader.TryGetCharacter(1, 'x', untouched));
        Assert.Equal(5, untouched.Index);
    }

    [Fact]
    public void A_new_reader_takes_over_from_the_old() {
        var manager = CustomFormatReaderManager.Instance;
        IGlyphSource source = manager;
        CustomTMPReader first = Reader(), second = Reader();
        manager.Init(first);
        Assert.True(source.IsValid && source.Has(1, 0x6587));
        manager.Init(second);
        Assert.False(first.IsValid);
        // The replaced reader has to answer false here.
        Assert.False(first.IsExistValidCharacterInfo(1, 0x6587));
        manager.Dispose();
        Assert.False(source.Has(1, 0x6587));            // its memory is gone
        manager.Init(null);
        Assert.False(source.IsValid || source.Has(1, 0x6587));
    }
}
