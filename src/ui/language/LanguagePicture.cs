using Client.Content;
using Engine.Scenes;
using ZkAsset;

namespace Client.UI;

/// <summary>Keeps a picture in the present language: content may have its own for each.</summary>
public abstract class LanguagePicture : Component {
    string name = "";
    LanguageListener? language;

    protected override void OnCreated() {
        name = FindName();
        language = new(Apply);
        Apply();
    }

    protected override void OnDestroyed() => language?.End();

    void Apply() {
        if (name.Length > 0) NewResourceManager.Instance.AsyncLoadAsset(name, Kind, Show);
    }

    /// <summary>The name of what is shown; empty when that is unknown.</summary>
    protected abstract string FindName();

    protected abstract LoadType Kind { get; }

    protected abstract void Show(ResHandle picture);
}
