using Engine.Assets;

namespace Engine.UI;

/// <summary>Glyphs that were drawn at build time, for the font that refers to them.</summary>
internal sealed class GlyphSheet(GlyphTable table) : Asset {
    public GlyphTable Table => table;

    public sealed class Reader : AssetReader {
        public override Type Kind => typeof(GlyphSheet);
        public override object Decode(ReadOnlyMemory<byte> data) => GlyphTable.Read(data.Span);
        public override Asset Create(object decoded) => new GlyphSheet((GlyphTable)decoded);
    }
}
