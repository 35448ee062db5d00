using Engine.Assets;

namespace Engine.Videos;

/// <summary>A film inside a bundle, held in memory while it is loaded.</summary>
public sealed class VideoClip : Asset {
    /// <summary>From the bytes of the file, which must not change any more.</summary>
    public VideoClip(byte[] file) => File = file;

    internal byte[] File { get; }

    internal sealed class Reader : AssetReader {
        public override Type Kind => typeof(VideoClip);
        public override object Decode(ReadOnlyMemory<byte> data) => data.ToArray();
        public override Asset Create(object decoded) => new VideoClip((byte[])decoded);
    }
}
