using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A sprite, and the key that shows it.</summary>
public sealed partial class UI_Comm_ImageSwitchData {
    [Stored("sprite")] Sprite? m_kSprite;
    [Stored("key")] string m_kKey = "";

    /// <summary>What is shown.</summary>
    public Sprite? Sprite { get => m_kSprite; set => m_kSprite = value; }
    /// <summary>What shows it.</summary>
    public string Key { get => m_kKey; set => m_kKey = value; }
}

/// <summary>Shows one of several sprites on its image, by a key. The image's own sprite stays underneath.</summary>
public sealed partial class UI_Comm_ImageSwitchComponent : Component, IRenewed {
    [Stored("sprites")] List<UI_Comm_ImageSwitchData> m_kSpriteDatas = [];
    [Stored("toNativeSize")] bool m_bToNativeSize;
    [Stored("key")] string? m_kKey = "";
    Image? m_kImage;
    bool isSet;

    /// <summary>The sprite that is shown. A key that no sprite has shows the image's own one.</summary>
    public string? Key {
        get => m_kKey;
        set {
            if (value == m_kKey && isSet) return;
            (m_kKey, isSet) = (value, true);
            if (Image is not { } image) return;
            image.OverrideSprite = GetSprite(value);
            if (m_bToNativeSize) image.UseSpriteSize();
        }
    }

    /// <summary>The image takes the size of its sprite.</summary>
    public bool ToNativeSize { get => m_bToNativeSize; set => m_bToNativeSize = value; }

    /// <summary>How many sprites there are.</summary>
    public int IndexLength => m_kSpriteDatas.Count;

    /// <summary>The image on its object.</summary>
    public Image? Image {
        get {
            if (m_kImage.Alive()) return m_kImage;
            m_kImage = SceneObject.Get<Image>();
            if (m_bToNativeSize) m_kImage?.UseSpriteSize();
            return m_kImage;
        }
    }

    /// <summary>The sprite of a key; none when there is none.</summary>
    public Sprite? GetSprite(string? key) => Find(key)?.Sprite;

    /// <summary>Gives a key another sprite. The image shows it once the key is set the next time.</summary>
    public void SetSprite(Sprite? sprite, string key) {
        if (!sprite.Alive()) return;
        if (Find(key) is { } known) known.Sprite = sprite; else m_kSpriteDatas.Add(new() { Sprite = sprite, Key = key });
    }

    void IRenewed.Renew() => isSet = false;

    protected override void OnDestroyed() => m_kSpriteDatas.Clear();

    UI_Comm_ImageSwitchData? Find(string? key) {
        foreach (var data in m_kSpriteDatas) if (data.Key == key) return data;
        return null;
    }
}
