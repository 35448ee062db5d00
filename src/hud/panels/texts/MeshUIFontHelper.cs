using System.Numerics;
using Client.Hud;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using HUD.Font;
using Vexmoor;
using Vexmoor.Base;

namespace HUDUber;

/// <summary>The letters and text styles of all panels: a font with those it falls back to, each with a texture of the material.</summary>
public sealed class MeshUIFontHelper {
    const int MaxFontTexNum = 8, MostStyles = 50;
    const float OutlineShare = 0.8f, UnderlayShare = 0.626f, OffsetShare = 0.25f * UnderlayShare;

    readonly List<SdfFont> m_kFontList = [];
    readonly Dictionary<char, byte> m_kCharToFondIdx = [];
    readonly Dictionary<string, int> m_kSDFCfgName_IndexMap = [];
    readonly List<long> loads = [];
    Material? material;

    /// <summary>Letters have come, or lie elsewhere now: all texts must be laid out again.</summary>
    internal bool m_bRebuildFont { get; set; }

    /// <summary>Fetches font and styles for this material, once.</summary>
    internal void InitFont(Material? target) {
        material = target;
        HUD_DisplayMgr.FontRebuiltEvent -= OnFontTexRebuilt;
        HUD_DisplayMgr.FontRebuiltEvent += OnFontTexRebuilt;
        loads.Add(CoreSetting.m_kResourceLoader!.LoadUObjectAsync(AppConst.FontTTf, loaded => { if (loaded is SdfFont font) SetFont(font); }));
        loads.Add(CoreSetting.m_kResourceLoader.LoadUObjectAsync(AppConst.SDFTextCfg, loaded => {
            if (loaded is SDFTextConfig table) SetSDFCfgList(table.configList);
            else MDebug.singleton.AddErrorLog("sdftextconfig.asset is Null");
        }));
    }

    internal void UnInitFont() {
        HUD_DisplayMgr.FontRebuiltEvent -= OnFontTexRebuilt;
        foreach (long load in loads) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(load);     // what is still on its way won't come
        loads.Clear();
        foreach (var fallback in m_kFontList.Skip(1)) fallback.Dispose();
        m_kFontList.Clear();
        m_kCharToFondIdx.Clear();
    }

    internal void SetFont(SdfFont font) {
        m_kFontList.Clear();
        m_kFontList.Add(font);
        foreach (var other in font.GetFallbackFont()) {
            var fallback = new SdfFont();
            fallback.Init(other, new(2));
            m_kFontList.Add(fallback);
        }
        for (int i = 0; i < Math.Min(m_kFontList.Count, MaxFontTexNum); i++) {
            material?.SetTexture($"_FontTex{i + 1}", m_kFontList[i].GetFontAtlasTex());
            material?.SetFloat($"_HasFont{i + 1}", 1);
        }
        m_bRebuildFont = true;
    }

    /// <summary>Only as many as the material holds. Of two with one name the first counts.</summary>
    public void SetSDFCfgList(List<SDF_Conifg>? list) {
        if (list == null) return;
        if (list.Count > MostStyles) MDebug.singleton.AddErrorLogF("{0} text styles: the first {1} count", list.Count, MostStyles);
        m_kSDFCfgName_IndexMap.Clear();
        var (colours, shades, numbers) = (new Vector4[MostStyles], new Vector4[MostStyles], new float[6][]);
        for (int i = 0; i < numbers.Length; i++) numbers[i] = new float[MostStyles];
        for (int i = 0; i < Math.Min(list.Count, MostStyles); i++) {
            var (outline, underlay) = (list[i].outline, list[i].underlay);
            m_kSDFCfgName_IndexMap.TryAdd(list[i].cfgName, i);
            (colours[i], shades[i]) = (InShader(outline.color), InShader(underlay.color));
            (numbers[0][i], numbers[1][i]) = (outline.thickness * OutlineShare, outline.dilate * OutlineShare);
            (numbers[2][i], numbers[3][i]) = (underlay.offsetX * OffsetShare, underlay.offsetY * OffsetShare);
            (numbers[4][i], numbers[5][i]) = (underlay.dilate * UnderlayShare, underlay.softness * UnderlayShare);
        }
        m_bRebuildFont = true;
        if (material == null) return;
        material.SetVectors("outline_color", colours);
        material.SetVectors("underlay_color", shades);
        string[] names = ["outline_thickness", "outline_dilate", "underlay_offsetx", "underlay_offsety", "underlay_dilate", "underlay_softness"];
        for (int i = 0; i < names.Length; i++) material.SetFloats(names[i], numbers[i]);
    }

    /// <summary>0 for a name that nobody knows.</summary>
    public int GetSDFCfgIndex(string? name) => string.IsNullOrEmpty(name) ? 0 : m_kSDFCfgName_IndexMap.GetValueOrDefault(name);

    /// <summary>Each letter is drawn by the first font that can.</summary>
    internal void Request(string text) {
        foreach (char letter in text) {
            if (m_kCharToFondIdx.TryGetValue(letter, out byte known) && m_kFontList[known].HasCharacter(letter)) continue;
            string one = letter.ToString();
            int found = m_kFontList.FindIndex(font => {
                font.RequestCharactersInTexture(one, 0, FontStyle.Normal);
                return font.HasCharacter(letter);
            });
            if (found >= 0) m_kCharToFondIdx[letter] = (byte)found;
        }
    }

    /// <summary>The number of the font that has a letter; -1, and all zeros, when none has.</summary>
    public int GetCharacterInfo(char letter, out CharacterInfo info, int size, FontStyle style, char previous) {
        info = default;
        if (!m_kCharToFondIdx.TryGetValue(letter, out byte font)) return -1;
        m_kFontList[font].GetCharacterInfo(letter, out info, size, style, previous);
        return font;
    }

    // Its colours lie in linear light there.
    static Vector4 InShader(Colour colour) => new(colour.Linear.R, colour.Linear.G, colour.Linear.B, colour.A);

    void OnFontTexRebuilt(BaseFont font) => m_bRebuildFont |= font is SdfFont own && m_kFontList.Contains(own);
}
