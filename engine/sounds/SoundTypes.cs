namespace Engine.Sounds;

/// <summary>How a request went.</summary>
public enum SoundResult {
    /// <summary>It is done.</summary>
    Success = 1,
    /// <summary>It could not be done; the log says why.</summary>
    Failed = 2,
    /// <summary>The bank was there before.</summary>
    AlreadyLoaded = 69
}

/// <summary>A bus that hears an object besides its own, and how loud.</summary>
public readonly record struct SoundSend(uint Bus, float Level);

/// <summary>Fills all samples of one channel; false ends the input. Called on another thread.</summary>
public delegate bool SampleSource(uint playing, int channel, float[] samples);

/// <summary>What samples of an input look like.</summary>
public sealed class SampleFormat {
    /// <summary>Frames a second.</summary>
    public int SampleRate = 48000;
    /// <summary>1 for one loudspeaker, 2 for left and right.</summary>
    public int Channels = 1;
}

/// <summary>What the last second of sound was like. The first two are percent of one core.</summary>
public struct SoundFigures {
    /// <summary>Mixing, with effects.</summary>
    public float Cpu;
    /// <summary>Effects alone.</summary>
    public float EffectCpu;
    /// <summary>Sounds that are heard.</summary>
    public int Voices;
    /// <summary>Sounds that run on unheard.</summary>
    public int SilentVoices;
    /// <summary>Events that are not over.</summary>
    public int Events;
    /// <summary>The loudest sample.</summary>
    public float PeakLeft;
    /// <summary>The loudest sample.</summary>
    public float PeakRight;
}
