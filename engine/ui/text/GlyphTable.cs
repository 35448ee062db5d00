/*
 * Turns a glyph table into one flat little-endian byte array and back. Write and Read walk the
 * same sequence: mark, version, counts, line height, glyphs, pairs, then the rows as raw bytes. No
 * field names or offsets are stored, so a change to the sequence or to a field must be made in
 * both, along with the size constants and the version.
 */
using System.Buffers.Binary;

namespace Engine.UI;

/// <summary>The glyphs of a font that were drawn at build time: their numbers, and the rows of the atlas that they lie in.</summary>
internal sealed class GlyphTable {
    /// <summary>
    /// The mark and four values of 4 bytes make 20; a glyph has 12 such values, a pair 4. With 2
    /// glyphs and 1 pair the rows begin at 20 + 96 + 16 = 132.
    /// </summary>
    const int HeadBytes = 20, GlyphBytes = 48, PairBytes = 16;

    public float LineHeight;
    public Glyph[] Glyphs = [];
    public (int First, int Second, Vector2 Offset)[] Pairs = [];
    public byte[] Rows = [];

    public byte[] Write() {
        var file = new byte[HeadBytes + Glyphs.Length * GlyphBytes + Pairs.Length * PairBytes + Rows.Length];
        // Starts behind the mark; Int and Float below share it and move it on by 4 with each
        // value.
        int at = 4;
        "EFNT"u8.CopyTo(file);
        Int(1); Int(Glyphs.Length); Int(Pairs.Length); Float(LineHeight);
        foreach (var g in Glyphs) {
            Int(g.CodePoint); Int(g.Index);
            Float(g.Scale); Float(g.Width); Float(g.Height); Float(g.BearingX); Float(g.BearingY); Float(g.Advance);
            Int(g.Area.X); Int(g.Area.Y); Int(g.Area.Width); Int(g.Area.Height);
        }
        foreach (var (first, second, offset) in Pairs) { Int(first); Int(second); Float(offset.X); Float(offset.Y); }
        Rows.CopyTo(file, at);
        return file;

        void Int(int value) { BinaryPrimitives.WriteInt32LittleEndian(file.AsSpan(at), value); at += 4; }
        void Float(float value) => Int(BitConverter.SingleToInt32Bits(value));
    }

    /// <summary>Throws <see cref="InvalidDataException"/> for anything else.</summary>
    public static GlyphTable Read(ReadOnlySpan<byte> file) {
        if (file.Length < HeadBytes || !file.StartsWith("EFNT"u8)) throw new InvalidDataException("these are no glyphs");
        var from = new Cursor(file[4..]);
        if (from.Int() is var version and not 1) throw new InvalidDataException($"glyphs of version {version}, known is 1");
        int glyphs = from.Int(), pairs = from.Int();
        // Counted in long, since 100,000,000 glyphs times 48 would overflow an int. Passing this
        // before the arrays are made also means the reads below can't run out of bytes.
        if (glyphs < 0 || pairs < 0 || HeadBytes + (long)glyphs * GlyphBytes + (long)pairs * PairBytes > file.Length)
            throw new InvalidDataException($"{glyphs} glyphs and {pairs} pairs don't fit into {file.Length} bytes");
        var sheet = new GlyphTable { LineHeight = from.Float(), Glyphs = new Glyph[glyphs], Pairs = new (int, int, Vector2)[pairs] };
        // Initialisers run in the order written, which therefore has to be that of Write.
        for (int i = 0; i < glyphs; i++)
            sheet.Glyphs[i] = new() {
                CodePoint = from.Int(), Index = from.Int(), Scale = from.Float(), Width = from.Float(), Height = from.Float(),
                BearingX = from.Float(), BearingY = from.Float(), Advance = from.Float(), Area = new(from.Int(), from.Int(), from.Int(), from.Int()),
            };
        for (int i = 0; i < pairs; i++) sheet.Pairs[i] = (from.Int(), from.Int(), new(from.Float(), from.Float()));
        // Has no stored length: whatever follows the pairs belongs to it.
        sheet.Rows = from.Rest.ToArray();
        return sheet;
    }

    /// <summary>
    /// Each read shortens Rest, so a copy of the cursor would advance on its own.
    /// </summary>
    ref struct Cursor(ReadOnlySpan<byte> rest) {
        public ReadOnlySpan<byte> Rest = rest;

        public int Int() {
            int value = BinaryPrimitives.ReadInt32LittleEndian(Rest);
            Rest = Rest[4..];
            return value;
        }
        public float Float() => BitConverter.Int32BitsToSingle(Int());
    }
}
