/*
 * Gives LanguagePicture the name of an image's sprite, which it loads at creation and again when
 * the language may have changed.
 */
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using ZkAsset;

namespace Client.UI;

/// <summary>Keeps an image in the present language.</summary>
public sealed partial class LangTransUtils_Image : LanguagePicture {
    [Stored] public Image? m_kImage;

    protected override LoadType Kind => LoadType.Sprite;

    protected override string FindName() {
        m_kImage ??= SceneObject.Get<Image>();
        return m_kImage.Alive() ? UIImageExtension.GetImageSpriteFullName(m_kImage) : "";
    }

    /// <summary>
    /// Called when the load ends, and the image may be gone by then.
    /// </summary>
    protected override void Show(ResHandle picture) { if (m_kImage.Alive()) m_kImage.Sprite = picture.GetAsset<Sprite>(); }
}
