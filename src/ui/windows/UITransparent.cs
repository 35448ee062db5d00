using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>The colour that an image has on a see-through panel.</summary>
[Stored]
public sealed partial class ImageColorPair {
    public Image? image;
    public Colour color;
}

/// <summary>The colour that a plain picture has on a see-through panel.</summary>
[Stored]
public sealed partial class RImageColorPair {
    public RawImage? rImage;
    public Colour color;
}

/// <summary>Makes a panel see-through: its graphics fade, and a coloured copy of its background lies over the background.</summary>
public sealed partial class UITransparent : Component, IRenewed {
    /// <summary>It is see-through.</summary>
    [Stored] public bool m_bIsEnable;
    /// <summary>The opacity and brightness of what follows it.</summary>
    [Stored] public float m_alpha = 1, m_exposure = 1;
    /// <summary>Images that keep their own opacity.</summary>
    [Stored] public List<Image> m_kImageList = [];
    /// <summary>What the copy of the background leaves out, by name.</summary>
    [Stored] public List<UIRect> m_kHideRectTransformList = [];
    /// <summary>Plain pictures that stay opaque.</summary>
    [Stored] public List<RawImage> m_kRawImageList = [];
    /// <summary>Texts that stay opaque.</summary>
    [Stored] public List<Label> m_kTmpTextList = [];
    /// <summary>Colours for images of the copy, by name; of two with one name the first counts.</summary>
    [Stored] public List<ImageColorPair> m_kImageColorPairs = [];
    /// <summary>Colours for plain pictures of the copy, likewise by name.</summary>
    [Stored] public List<RImageColorPair> m_kRImageColorPairs = [];
    /// <summary>The background; none: there is no copy.</summary>
    [Stored] public UIRect? m_bgImage;
    /// <summary>The copy has a colour of its own, not that of the background.</summary>
    [Stored] public bool m_bIsCustomCopyBgColor;
    /// <summary>That colour.</summary>
    [Stored] public Colour m_kCopyImageColor;

    [Stored] UIRect? m_bgCopyImage;                     // so that a copy of the panel knows its own

    /// <summary>Shows what the fields say.</summary>
    public void Refresh() {
        if (!m_bIsEnable) {
            EndCopy();
            (m_alpha, m_exposure) = (1, 1);
        } else if (!m_bgCopyImage.Alive() && m_bgImage.Alive()) m_bgCopyImage = CopyOf(m_bgImage);
        foreach (var graphic in SceneObject.GetAllBelow<Graphic>(includeInactive: true)) Fade(graphic);
        if (m_bgCopyImage.Alive()) Colour(m_bgCopyImage.SceneObject);
    }

    void IRenewed.Renew() => EndCopy();

    void EndCopy() {
        if (m_bgCopyImage.Alive()) m_bgCopyImage.SceneObject.DestroyNow();
        m_bgCopyImage = null;
    }

    // It covers the background, whatever size that takes.
    static UIRect CopyOf(UIRect background) {
        var copy = background.SceneObject.Copy(background, startInactive: true);
        copy.Get<UITransparent>()?.DestroyNow();
        copy.Get<UIGraphicSwitch>()?.DestroyNow();
        var rect = (UIRect)copy.Transform;
        (rect.LocalRotation, rect.LocalScale) = (System.Numerics.Quaternion.Identity, System.Numerics.Vector3.One);
        rect.Fill();
        copy.Active = true;
        return rect;
    }

    void Fade(Graphic graphic) {
        if (!graphic.m_IsUseExposure) return;
        switch (graphic) {
            case Label text: text.Alpha = m_kTmpTextList.Contains(text) ? 1 : m_alpha; break;
            case Image image: if (!m_kImageList.Contains(image)) image.Alpha = m_alpha; break;
            case RawImage picture: picture.Alpha = m_kRawImageList.Contains(picture) ? 1 : m_alpha; break;
            default: return;
        }
        graphic.SetExposureValue(m_exposure);
    }

    void Colour(SceneObject copy) {
        var parts = copy.GetAllBelow<UIRect>(includeInactive: true);
        for (int i = parts.Count - 1; i > 0; i--)
            if (m_kHideRectTransformList.Exists(hidden => hidden.Alive() && hidden.Name == parts[i].Name)) parts[i].SceneObject.DestroyNow();
        foreach (var graphic in copy.GetAllBelow<Graphic>(includeInactive: true)) {
            graphic.PointerTarget = false;              // what lies under it is still used
            if (graphic is Image && m_kImageColorPairs.Find(p => p.image.Alive() && p.image.Name == graphic.Name) is { } image) graphic.Colour = image.color;
            if (graphic is RawImage && m_kRImageColorPairs.Find(p => p.rImage.Alive() && p.rImage.Name == graphic.Name) is { } picture)
                graphic.Colour = picture.color;
        }
        if (copy.Get<Graphic>() is { } own) own.Colour = m_bIsCustomCopyBgColor ? m_kCopyImageColor : own.Colour with { A = m_alpha };
    }
}
