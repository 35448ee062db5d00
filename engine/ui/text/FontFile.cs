using Engine.Assets;

namespace Engine.UI;

/// <summary>A font file that a growing font draws its characters from.</summary>
internal sealed class FontFile(FontSource source) : Asset {
    public FontSource Source => source;

    public sealed class Reader : AssetReader {
        public override Type Kind => typeof(FontFile);
        public override object Decode(ReadOnlyMemory<byte> data) => FontSource.Read(data.Span);
        public override Asset Create(object decoded) => new FontFile((FontSource)decoded);
    }
}
