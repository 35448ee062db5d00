using Engine;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Showcase;

/// <summary>Lets the controls of a page be heard, where nothing else sounds.</summary>
public sealed class PanelSounds : Component {
    bool isOwn;

    protected override void OnCreated() {
        isOwn = !Sound.IsOpen;
        if (!isOwn) return;
        Sound.Open();
        Sound.AddFolder(Folders.Shipped + "/sounds");
        Sound.LoadBank("Bay.bnk");
    }

    protected override void OnDestroyed() { if (isOwn) Sound.Close(); }
}
