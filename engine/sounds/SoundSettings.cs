using Engine.Assets;

namespace Engine.Sounds;

/// <summary>How many sounds are heard at once.</summary>
public sealed partial class SoundSettings : Asset {
    /// <summary>The loudest are heard; the others run on silently.</summary>
    [Stored] public int MostVoices = 64;
}
