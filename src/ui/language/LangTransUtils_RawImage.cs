using Client.Base;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using GlobalEvent;
using ZkAsset;

namespace Client.UI;

/// <summary>The same for a raw image.</summary>
public sealed partial class LangTransUtils_RawImage : Component {
    string m_kTextureName = "";
    [Stored] public RawImage? m_kRawImage;
    IEventHandler? _langreateEvent;

    protected override void OnCreated() {
        m_kRawImage ??= SceneObject.Get<RawImage>();
        if (m_kRawImage.Alive()) m_kTextureName = UIImageExtension.GetRawImageSpriteFullName(m_kRawImage);
        Apply();
    }

    protected override void OnEnabled() => _langreateEvent = GlobalEventManager.RegisterEvent(GlobalEventType.ChangeLanguage, _ => Apply());
    protected override void OnDisabled() => GlobalEventManager.UnregisterEvent(GlobalEventType.ChangeLanguage, ref _langreateEvent);

    void Apply() {
        if (m_kTextureName.Length > 0)
            NewResourceManager.Instance.AsyncLoadAsset(m_kTextureName, LoadType.Texture, handle => { if (m_kRawImage.Alive()) m_kRawImage.Texture = handle.GetAsset<Texture>(); });
    }
}
