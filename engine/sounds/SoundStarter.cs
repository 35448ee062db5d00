using Engine.Scenes;

namespace Engine.Sounds;

/// <summary>Opens the sound engine as soon as its object is active.</summary>
public sealed partial class SoundStarter : Component {
    /// <summary>None for the usual ones.</summary>
    [Stored] public SoundSettings? Settings { get; set; }

    /// <inheritdoc/>
    protected override void OnEnabled() => Sound.Open(Settings);
}
