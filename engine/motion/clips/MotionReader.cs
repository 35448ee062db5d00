using Engine.Assets;

namespace Engine.Motion;

/// <summary>Brings clips out of bundles, and also takes their text form.</summary>
sealed class MotionReader : AssetReader {
    public override Type Kind => typeof(MotionClip);
    public override object Decode(ReadOnlyMemory<byte> data) =>
        MotionFile.Is(data.Span) ? MotionFile.Read(data.Span) : MotionImporter.Read(ContentNode.Read("motion", data));
    public override Asset Create(object decoded) => new MotionClip((MotionData)decoded);
}
