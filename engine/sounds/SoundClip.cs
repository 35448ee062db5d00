using Engine.Assets;

namespace Engine.Sounds;

/// <summary>A sound out of an .ogg or .wav file. A broken one is silent.</summary>
public sealed class SoundClip : Asset {
    /// <summary>From the bytes of the file.</summary>
    public SoundClip(byte[] file) {
        try { Samples = Samples.Decode(file); } catch (InvalidDataException e) { Log.Error($"A sound stays silent: {e.Message}"); }
    }

    SoundClip(Samples samples) => Samples = samples;

    /// <summary>Seconds.</summary>
    public float Duration => (float)Samples.Frames / Samples.Rate;

    internal Samples Samples { get; } = Samples.None;

    internal sealed class Reader : AssetReader {
        public override Type Kind => typeof(SoundClip);
        public override object Decode(ReadOnlyMemory<byte> data) => Samples.Decode(data);
        public override Asset Create(object decoded) => new SoundClip((Samples)decoded);
    }
}
