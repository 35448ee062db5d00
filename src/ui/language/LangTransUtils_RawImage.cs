/*
 * Lets LanguagePicture load the texture of a raw image under the name found at creation, and puts
 * it in.
 */
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using ZkAsset;

namespace Client.UI;

/// <summary>Keeps a raw image in the present language.</summary>
public sealed partial class LangTransUtils_RawImage : LanguagePicture {
    [Stored] public RawImage? m_kRawImage;

    protected override LoadType Kind => LoadType.Texture;

    /// <summary>
    /// Asked once, at creation: a texture set later doesn't change the name, and without one
    /// nothing is loaded.
    /// </summary>
    protected override string FindName() {
        m_kRawImage ??= SceneObject.Get<RawImage>();
        return m_kRawImage.Alive() ? UIImageExtension.GetRawImageSpriteFullName(m_kRawImage) : "";
    }

    protected override void Show(ResHandle picture) { if (m_kRawImage.Alive()) m_kRawImage.Texture = picture.GetAsset<Texture>(); }
}
