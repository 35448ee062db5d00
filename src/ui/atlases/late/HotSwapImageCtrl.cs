/*
 * Waits for a ResOperate and puts its sprite on an Image, a RawImage or both. The first operate to
 * arrive is held until the component is destroyed, and its reference is given back then unless
 * AppConst.UseResources is set.
 */
using Vexmoor;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace HotSwap;

/// <summary>An image whose picture comes later.</summary>
public sealed partial class HotSwapImageCtrl : Component {
    [Engine.Stored] public string m_kSelfName = "", m_FileName = "";
    [Engine.Stored] public HotSwap_Res_Enum m_kImageEnum;
    [Engine.Stored] public Image? m_kImage;
    [Engine.Stored] public RawImage? m_kRawImage;
    [Engine.Stored] public bool m_kIsRegister;

    ResOperate? m_kRO;

    public bool IsValid() => m_kImage != null || m_kRawImage != null;

    /// <summary>Takes the first one that comes, and uses it until the end.</summary>
    public void ResLoaded(object? obj) {
        if (obj == null || !IsValid() || m_kRO != null) return;
        m_kRO = obj as ResOperate;
        // For other kinds the operate is still held, so that OnDestroyed can give it back, but no
        // picture is set.
        if (m_kRO == null || m_kImageEnum != HotSwap_Res_Enum.OneSprite) return;
        var sprite = m_kRO.GetLoadedRes() as Sprite;
        // Without a sprite the RawImage keeps its texture, while the Image below is emptied.
        if (m_kRawImage != null && sprite != null) m_kRawImage.Texture = sprite.Texture;
        if (m_kImage != null) m_kImage.Sprite = sprite;
    }

    protected override void OnDestroyed() { if (!AppConst.UseResources) m_kRO?.RemoveRef(null); }
}
