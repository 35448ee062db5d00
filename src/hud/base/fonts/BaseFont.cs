using System.Numerics;
using Client.Hud;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.UI;
using EngineFont = Engine.UI.Font;

namespace HUD.Font;

/// <summary>Where the texts of the HUD and the maps get their letters from. Characters are UTF-16 units.</summary>
public abstract class BaseFont : Asset {
    /// <summary>Puts these characters into the texture.</summary>
    public abstract void RequestCharactersInTexture(string characters, int size, FontStyle style);

    /// <summary>One character at a size; false, and all zeros, when the font doesn't have it.</summary>
    public abstract bool GetCharacterInfo(char ch, out CharacterInfo info, int size, FontStyle style, char prevCh);

    public abstract Texture2D? GetTexture();
    public abstract bool HasCharacter(char ch);

    /// <summary>What its letters are drawn with.</summary>
    public abstract Material? FontMaterial { get; }

    /// <summary>It has only the characters that were built in.</summary>
    public abstract bool IsAtlasStatic { get; }

    /// <summary>From base line to base line.</summary>
    public abstract float lineHeight { get; }

    protected void FontTextureRebuilt(BaseFont baseFont) => HUD_DisplayMgr.FontRebuiltCallback(baseFont);

    /// <summary>The texture of a font's letters, if it is one with pixels.</summary>
    private protected static Texture2D? TextureOf(EngineFont? font) => font.Alive() ? font.Material.GetTexture("_MainTex") as Texture2D : null;

    /// <summary>A copy of the template that shows this texture, kept for the next time.</summary>
    private protected Material? RuntimeCopy(ref Material? copy, Material? template, EngineFont? font) {
        if (copy.Alive()) return copy;
        template = template.Alive() ? template : font.Alive() ? font.Material : null;
        if (template == null) return null;
        copy = template.Copy();
        copy.SetTexture("_MainTex", GetTexture());
        if (font.Alive()) copy.SetFloat("_Margin", font.Material.GetFloat("_Margin"));
        return copy;
    }

    /// <summary>Rectangle and place of a glyph that is drawn larger by some pixels of its texture on each side, and shifted.</summary>
    private protected static void Place(ref CharacterInfo info, EngineFont font, Glyph glyph, float scale, Vector2 more, Vector2 shift) {
        info.minX = scale * (glyph.BearingX + shift.X - more.X);
        info.maxX = scale * (glyph.BearingX + glyph.Width + shift.X + more.X);
        info.minY = scale * (shift.Y + glyph.BearingY - more.Y - glyph.Height);
        info.maxY = scale * (shift.Y + glyph.BearingY + more.Y);
        info.glyphHeight = glyph.Height;
        var pixel = new Vector2(1f / font.Atlas.Width, 1f / font.Atlas.Height);
        Vector2 min = (new Vector2(glyph.Area.X, glyph.Area.Y) - more) * pixel, max = (new Vector2(glyph.Area.XMax, glyph.Area.YMax) + more) * pixel;
        (info.uvBottomLeft, info.uvTopLeft, info.uvTopRight, info.uvBottomRight) = (min, new(min.X, max.Y), max, new(max.X, min.Y));
    }
}
