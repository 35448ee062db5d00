using System.Numerics;
using Engine;
using Engine.Graphics;
using EngineFont = Engine.UI.Font;

namespace HUD.Font;

/// <summary>Letters out of distance fields: sharp at every size, with outlines and shadows by their material.</summary>
public sealed partial class SdfFont : BaseFont, IDisposable {
    [Stored] public EngineFont? m_kFont;
    /// <summary>Pixels of the atlas that each letter gets on each side, for outlines.</summary>
    [Stored] public Vector2 m_kCharExt;
    /// <summary>Between letters, in the units of the font.</summary>
    [Stored] public float m_fCharSpace;
    /// <summary>A template; without one that of the font.</summary>
    [Stored] public Material? m_kFontMaterial;
    Material? m_kRuntimeFontMaterial;
    bool isListening;

    /// <summary>For fonts that no file describes.</summary>
    public void Init(EngineFont font, Vector2 kCharExt) {
        (m_kFont, m_kCharExt) = (font, kCharExt);
        Listen();
    }

    public bool Equals(EngineFont font) => m_kFont.Alive() && m_kFont == font;

    /// <summary>In the units of the font, not scaled to any size.</summary>
    public override float lineHeight => m_kFont?.LineHeight ?? 0;
    public override bool IsAtlasStatic => m_kFont is { IsGrowing: false };
    public override Material? FontMaterial => RuntimeCopy(ref m_kRuntimeFontMaterial, m_kFontMaterial, m_kFont);

    public override void RequestCharactersInTexture(string characters, int size, FontStyle style) {
        if (!string.IsNullOrEmpty(characters)) m_kFont?.Add(characters, borrows: true);
    }

    public override bool GetCharacterInfo(char ch, out CharacterInfo info, int size, FontStyle style, char prevCh) {
        info = default;
        if (m_kFont?.Find(ch) is not { } glyph) return false;
        float scale = size / m_kFont.Size;
        var closer = m_kFont.Find(prevCh) is { } before ? m_kFont.PairOffset(before, glyph) : default;
        info.size = size;
        info.advance = scale * (glyph.Advance + m_fCharSpace + closer.X);          // what follows comes along
        Place(ref info, m_kFont, glyph, scale, m_kCharExt, closer);
        return true;
    }

    public override bool HasCharacter(char ch) => m_kFont?.Find(ch) != null;
    public override Texture2D? GetTexture() => TextureOf(m_kFont);
    public List<EngineFont> GetFallbackFont() => m_kFont?.Fallbacks ?? [];
    public Texture? GetFontAtlasTex() => m_kFont?.Atlas;

    /// <summary>Hears no more of its font.</summary>
    public void Dispose() {
        EngineFont.Rebuilt -= _textureRebuiltCB;
        isListening = false;
    }

    protected override void OnLoaded() => Listen();
    protected override void OnReleased() => Dispose();

    void Listen() {
        if (!isListening) EngineFont.Rebuilt += _textureRebuiltCB;
        isListening = true;
    }

    void _textureRebuiltCB(EngineFont font) { if (font == m_kFont) FontTextureRebuilt(this); }
}
