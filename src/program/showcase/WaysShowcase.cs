using System.Collections;
using Client.Scripts;

namespace Client.Showcase;

/// <summary>Scripts that find ways, and may ask for files of the game, in a scene that runs without it.</summary>
public sealed class WaysShowcase : SceneScripts {
    readonly ShowcaseFiles files = new();
    bool isOpen;

    protected override void OnStart() => StartRoutine(Open());

    IEnumerator Open() {
        yield return files.Open(withLook: false);
        base.OnStart();
        isOpen = true;
    }

    protected override void OnUpdate() {
        files.Update();
        if (isOpen) base.OnUpdate();
    }

    protected override void OnDestroyed() {
        if (isOpen) base.OnDestroyed();
        files.Close();
    }
}
