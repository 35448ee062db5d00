using Engine.Assets;

namespace Engine.Sounds;

/// <summary>How sounds are played.</summary>
public sealed partial class SoundSettings : Asset {
    /// <summary>So many are heard at once; the softest others run on silently.</summary>
    [Stored] public int MostVoices = 64;
}
