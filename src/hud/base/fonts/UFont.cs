using System.Numerics;
using Engine;
using Engine.Graphics;
using EngineFont = Engine.UI.Font;

namespace HUD.Font;

/// <summary>A font that draws its letters when they are asked for, each with its style.</summary>
public sealed partial class UFont : BaseFont, IDisposable {
    static readonly Vector2 edge = Vector2.One;         // of a letter, where it fades out

    [Stored] public EngineFont? m_kFont;
    /// <summary>A template; without one that of the font.</summary>
    [Stored] public Material? m_kFontMaterial;
    Material? m_kRuntimeFontMaterial;

    public override float lineHeight => m_kFont?.LineHeight ?? 0;
    public override bool IsAtlasStatic => false;
    public override Material? FontMaterial => RuntimeCopy(ref m_kRuntimeFontMaterial, m_kFontMaterial, m_kFont);

    public override void RequestCharactersInTexture(string characters, int size, FontStyle style) => m_kFont?.Add(characters, borrows: true);

    public override bool GetCharacterInfo(char ch, out CharacterInfo info, int size, FontStyle style, char prevCh) {
        info = default;
        if (m_kFont?.Find(ch) is not { } glyph) return false;
        float scale = size / m_kFont.Size;
        (info.size, info.style, info.advance) = (size, style, MathF.Round(scale * glyph.Advance));
        Place(ref info, m_kFont, glyph, scale, edge, default);
        return true;
    }

    public override bool HasCharacter(char ch) => m_kFont?.Find(ch, add: true) != null;
    public override Texture2D? GetTexture() => TextureOf(m_kFont);

    /// <summary>Hears no more of its font.</summary>
    public void Dispose() => EngineFont.Rebuilt -= _textureRebuiltCB;

    protected override void OnLoaded() => EngineFont.Rebuilt += _textureRebuiltCB;
    protected override void OnReleased() => Dispose();

    void _textureRebuiltCB(EngineFont font) { if (font == m_kFont) FontTextureRebuilt(this); }
}
