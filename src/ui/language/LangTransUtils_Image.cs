using Client.Base;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using GlobalEvent;
using ZkAsset;

namespace Client.UI;

/// <summary>Keeps an image in the present language: content may have its own picture for each.</summary>
public sealed partial class LangTransUtils_Image : Component {
    string m_kSpriteName = "";
    [Stored] public Image? m_kImage;
    IEventHandler? _langreateEvent;

    protected override void OnCreated() {
        m_kImage ??= SceneObject.Get<Image>();
        if (m_kImage.Alive()) m_kSpriteName = UIImageExtension.GetImageSpriteFullName(m_kImage);
        Apply();
    }

    protected override void OnEnabled() => _langreateEvent = GlobalEventManager.RegisterEvent(GlobalEventType.ChangeLanguage, _ => Apply());
    protected override void OnDisabled() => GlobalEventManager.UnregisterEvent(GlobalEventType.ChangeLanguage, ref _langreateEvent);

    void Apply() {
        if (m_kSpriteName.Length > 0)
            NewResourceManager.Instance.AsyncLoadAsset(m_kSpriteName, LoadType.Sprite, handle => { if (m_kImage.Alive()) m_kImage.Sprite = handle.GetAsset<Sprite>(); });
    }
}
