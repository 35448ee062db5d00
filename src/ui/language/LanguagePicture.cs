using Client.Base;
using Client.Content;
using Engine.Scenes;
using GlobalEvent;
using ZkAsset;

namespace Client.UI;

/// <summary>Keeps a picture in the present language: content may have its own for each.</summary>
public abstract class LanguagePicture : Component {
    string name = "";
    IEventHandler? _langreateEvent;

    protected override void OnCreated() {
        name = FindName();
        Apply();
    }

    protected override void OnEnabled() => _langreateEvent = GlobalEventManager.RegisterEvent(GlobalEventType.ChangeLanguage, _ => Apply());
    protected override void OnDisabled() => GlobalEventManager.UnregisterEvent(GlobalEventType.ChangeLanguage, ref _langreateEvent);

    void Apply() {
        if (name.Length > 0) NewResourceManager.Instance.AsyncLoadAsset(name, Kind, Show);
    }

    /// <summary>The name of what is shown; empty when that is unknown.</summary>
    protected abstract string FindName();

    protected abstract LoadType Kind { get; }

    protected abstract void Show(ResHandle picture);
}
