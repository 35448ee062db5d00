/*
 * Finds for each letter the font that has it, and keeps the material of the labels supplied with
 * font textures and outline values. InitMapFont starts loading the main font; TakeFont then builds
 * the set from it and its fallbacks, and until then no letter is found. A caller requests a text
 * first and then asks for its letters one by one. The index it gets back is the font's place in
 * the set, which also decides its texture slot.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using HUD.Font;

namespace Client.Hud;

/// <summary>The letters of map labels: a font and those that help it out, each with its texture in the material of the labels.</summary>
public sealed class MapFontHelper {
    const string FontAsset = "sdf font.asset";
    const int MaxFontTexNum = 8;

    static readonly ValueName Outline_Color = "outline_color", Outline_Thickness = "outline_thickness", Outline_Dilate = "outline_dilate",
        Underlay_Color = "underlay_color", Underlay_Offsetx = "underlay_offsetx", Underlay_Offsety = "underlay_offsety",
        Underlay_Dilate = "underlay_dilate", Underlay_Softness = "underlay_softness";
    static readonly ValueName[] FontTexList = [.. Enumerable.Range(1, MaxFontTexNum).Select(static i => (ValueName)$"_FontTex{i}")];
    static readonly Vector2 kFontCharExt = new(2, 2);

    List<SdfFont>? m_kFontList;
    Material? m_kMaterial;
    MTextConfigData? m_kConfigData;
    /// <summary>
    /// Remembers only letters that were found, so a missing one is looked for again each time.
    /// </summary>
    readonly Dictionary<char, byte> m_kCharToFondIdx = [];
    HUD_IResHandle? load;

    /// <summary>Its fonts have come.</summary>
    public bool IsReady => m_kFontList != null;

    public void InitMapFont(Material? kMat, MTextConfigData kConfigData) {
        // Ends an earlier use first, so that SetStyle isn't subscribed twice and the old load is
        // given back.
        UnInitFont();
        (m_kMaterial, m_kConfigData) = (kMat, kConfigData);
        kMat?.SetKeyword("FONT_SET", true);
        SetStyle(kConfigData);
        MTextConfigData.OnSDFConfigChanged += SetStyle;
        load = HUD_DisplayMgr.singleton.GetResLoader()?.Load(FontAsset, TakeFont);
    }

    /// <summary>A letter, and which font of the set it comes from; −1, and all zeros, when none has it.</summary>
    public int GetCharacterInfo(char cChar, out CharacterInfo kCharInfo, int iSize, FontStyle eStyle, char cPreCh) {
        kCharInfo = default;
        int index = IndexOf(cChar);
        if (index >= 0) m_kFontList![index].GetCharacterInfo(cChar, out kCharInfo, iSize, eStyle, cPreCh);
        return index;
    }

    /// <summary>Fonts that grow draw what they lack of a text; of several, the first one that can.</summary>
    public void Request(string text, int size, FontStyle style) {
        foreach (char c in text) {
            if (m_kFontList == null || m_kFontList.Exists(font => font.HasCharacter(c))) continue;
            // No font has the letter now, so a remembered index would be out of date.
            m_kCharToFondIdx.Remove(c);
            foreach (var font in m_kFontList) {
                if (font.IsAtlasStatic) continue;
                font.RequestCharactersInTexture(c.ToString(), size, style);
                if (font.HasCharacter(c)) break;
            }
        }
    }

    /// <summary>Whether it is one of the set. Its texture may be another one by now.</summary>
    public bool Has(BaseFont font) {
        if (m_kFontList?.Contains(font) != true) return false;
        // A rebuilt texture may have lost letters, so each is looked up afresh. The caller gets
        // this, and the new binding, along with the answer.
        m_kCharToFondIdx.Clear();
        BindTextures();
        return true;
    }

    public void UnInitFont() {
        MTextConfigData.OnSDFConfigChanged -= SetStyle;
        // Without a set the count is null, the comparison false, and the loop doesn't run.
        for (int i = 1; i < m_kFontList?.Count; i++) m_kFontList[i].DestroyNow();       // the first one is an asset of the game
        if (load != null) HUD_DisplayMgr.singleton.GetResLoader()?.UnLoad(load);
        (m_kFontList, m_kMaterial, m_kConfigData, load) = (null, null, null, null);
        m_kCharToFondIdx.Clear();
    }

    int IndexOf(char c) {
        if (m_kFontList == null) return -1;
        if (m_kCharToFondIdx.TryGetValue(c, out byte known)) return known;
        int index = m_kFontList.FindIndex(font => font.HasCharacter(c));
        if (index >= 0) m_kCharToFondIdx[c] = (byte)index;
        return index;
    }

    void TakeFont(EngineObject? loaded) {
        // A font that arrives after UnInitFont finds no style and is dropped.
        if (m_kConfigData == null || loaded is not SdfFont font) return;
        m_kFontList = [font];
        foreach (var other in font.GetFallbackFont()) {
            // Fonts made here belong to the helper, which is why UnInitFont destroys them.
            var made = new SdfFont();
            made.Init(other, kFontCharExt);
            m_kFontList.Add(made);
        }
        BindTextures();
    }

    void BindTextures() {
        // Font 0 goes to _FontTex1, font 7 to _FontTex8; later ones get no slot.
        for (int i = 0; i < Math.Min(m_kFontList!.Count, MaxFontTexNum); i++) m_kMaterial?.SetTexture(FontTexList[i], m_kFontList[i].GetFontAtlasTex());
    }

    void SetStyle(MTextConfigData style) {
        // The event tells of any style, and only the one in use counts. InitMapFont therefore
        // stores its style before calling this.
        if (style != m_kConfigData || !m_kMaterial.Alive()) return;
        m_kMaterial.SetColour(Outline_Color, style.SdfOutlineColor);
        m_kMaterial.SetFloat(Outline_Thickness, style.SdfOutlineThickness * 0.8f);
        m_kMaterial.SetFloat(Outline_Dilate, style.SdfOutlineDilate * 0.8f);
        m_kMaterial.SetColour(Underlay_Color, style.SdfUnderlayColor);
        // The factors turn the style's values into those of the material: an offset of 2 becomes
        // 0.313, as a thickness of 0.5 becomes 0.4 above.
        m_kMaterial.SetFloat(Underlay_Offsetx, style.SdfUnderlayOffsetX * 0.25f * 0.626f);
        m_kMaterial.SetFloat(Underlay_Offsety, style.SdfUnderlayOffsetY * 0.25f * 0.626f);
        m_kMaterial.SetFloat(Underlay_Dilate, style.SdfUnderlayDilate * 0.626f);
        m_kMaterial.SetFloat(Underlay_Softness, style.SdfUnderlaySoftness * 0.626f);
    }
}
