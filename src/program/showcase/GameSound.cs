using System.Collections;
using Client.Audio;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>The game's sound, for a showcase that also runs without the game around it.</summary>
public sealed class GameSound : Component {
    readonly GameFiles files = new();

    protected override void OnCreated() => StartRoutine(Open());

    IEnumerator Open() {
        yield return files.Open(withLook: false);
        if (files.IsOurs) AudioManager.Instance.Init();
    }

    protected override void OnUpdate() {
        files.Update();
        if (files.IsReady && files.IsOurs) AudioManager.Update();
    }

    protected override void OnDestroyed() {
        if (files.IsReady && files.IsOurs) AudioManager.Instance.Uninit();
        files.Close();
    }
}
