/*
 * Lays out a string as one quad for each visible letter and hands the quads to the draw job. The
 * setters for words, font size and rectangle run RebuildCharInfo, which measures the letters,
 * shrinks them if asked, breaks them into lines and ends in SetDrawData. The letter arrays carry
 * the result between these steps, so they must fit the present string before SetDrawData reads
 * them. A change of colour needs no layout.
 */
using System.Numerics;
using Client.Hud;
using Engine;
using Engine.Maths;
using HUD.Font;

namespace HUDUber;

/// <summary>Words of a panel. They are as wide as they need; a largest width makes them wrap or shrink.</summary>
public sealed partial class Text : Graphic {
    /// <summary>
    /// Letters past this count are neither measured nor drawn, though the string keeps them.
    /// </summary>
    const int MostLetters = 1000;
    /// <summary>
    /// Rounding can push a line that just fits a little over the width; without this slack its last
    /// letter would wrap.
    /// </summary>
    const float ErrorRange = 0.01f;

    [Stored] public int m_iFontSize;
    [Stored] public FontStyle m_eFontStyle;
    [Stored] public Colour m_kFontColor = Colour.White;
    /// <summary>
    /// Letter spacing shrinks together with the letters under m_bAutoScale; line spacing keeps its
    /// size.
    /// </summary>
    [Stored] public int m_fLineSpacing = 5, m_iLetterSpacing = 5;
    [Stored] public string? m_kStrText = "";
    /// <summary>It wraps at the largest width, and is as high as its lines.</summary>
    [Stored] public bool m_bAutoSize;
    /// <summary>
    /// Limits the width only while m_bAutoSize or m_bAutoScale is on; with neither, the rectangle
    /// takes the full width of the text.
    /// </summary>
    [Stored] public int m_iMaxWidth = 200;
    /// <summary>It shrinks to the largest width.</summary>
    [Stored] public bool m_bAutoScale;
    /// <summary>The name of its outline and shadow.</summary>
    [Stored] public string m_kSDFCfgName = "";

    // Of each letter, from the upper left corner of the text.
    [Kept("room for letters, of which those of the text count")] CharacterInfo[] m_kCharInfos = [];
    [Kept("the same")] byte[] m_kCharFontIdx = [];

    static MeshUIFontHelper Fonts => m_MeshUIManagerInst.GetFontHelper();
    int Count => Math.Min(m_kStrText?.Length ?? 0, MostLetters);

    public override partial void Renew();

    internal override void Copy(Graphic src) {
        base.Copy(src);
        if (src is not Text text) return;
        // Only settings are taken over here. The letter arrays still hold the node's former
        // layout, so RebuildCharInfo has to follow.
        m_iFontSize = text.m_iFontSize;
        m_eFontStyle = text.m_eFontStyle;
        m_kStrText = text.m_kStrText;
        m_kFontColor = text.m_kFontColor;
        m_fLineSpacing = text.m_fLineSpacing;
        m_iLetterSpacing = text.m_iLetterSpacing;
        (m_bAutoSize, m_iMaxWidth, m_bAutoScale, m_kSDFCfgName) = (text.m_bAutoSize, text.m_iMaxWidth, text.m_bAutoScale, text.m_kSDFCfgName);
    }

    internal override Graphic BuildNew(Panel panel) {
        var text = (Text)m_MeshUINodePoolInst.GetNode(GraphicType.Text)!;
        text.Copy(this);
        text.BuildChildren(this, panel);
        text.RebuildCharInfo();
        return text;
    }

    // ---- what scripts change ----

    public override bool SetText(string? text) {
        if (m_kStrText == null) MDebug.singleton.AddErrorLog("MeshUI Node Str Is Nil  " + m_kNodeName);
        if (m_kStrText == text) return false;
        // Null is stored as an empty string, which the layout turns into width 0 and no quads.
        m_kStrText = text ?? "";
        RebuildCharInfo();
        return true;
    }

    public override bool SetFontSize(int size) {
        if (m_iFontSize == size) return false;
        m_iFontSize = size;
        RebuildCharInfo();
        return true;
    }

    public override bool SetRectWH(int width, int height) {
        if (!base.SetRectWH(width, height)) return false;
        // The layout sets the width anew from the letters, and with m_bAutoSize the height as
        // well.
        RebuildCharInfo();
        return true;
    }

    public override void SetColor(Colour colour) {
        m_kFontColor = colour;
        ShowColour();
    }

    // ---- layout ----

    /// <summary>Lays all letters out, in lines.</summary>
    internal void RebuildCharInfo() {
        int count = Count;
        if (count == 0) {
            // SetDrawData still has to run, to clear the quads of the former words.
            m_kRect.Width = 0;
            if (m_bAutoSize) m_kRect.Height = 0;
            SetDrawData();
            return;
        }
        // The arrays only grow, and both together, so they can be longer than the text; that is
        // why the steps below take just the first count entries.
        if (m_kCharInfos.Length < count) (m_kCharInfos, m_kCharFontIdx) = (new CharacterInfo[count], new byte[count]);
        Fonts.Request(m_kStrText!);
        float advances = 0;
        for (int i = 0; i < count; i++) {
            m_kCharFontIdx[i] = (byte)Fonts.GetCharacterInfo(m_kStrText![i], out m_kCharInfos[i], m_iFontSize, m_eFontStyle, i > 0 ? m_kStrText[i - 1] : '\0');
            advances += m_kCharInfos[i].advance;
        }
        // There is one gap less than there are letters: five letters with advances of 380 in all
        // and a spacing of 5 give 380 + 4 * 5 = 400.
        float gap = m_iLetterSpacing, width = advances + gap * (count - 1);
        if (m_bAutoScale && width > m_iMaxWidth) {
            // A width of 400 against a largest width of 200 gives 0.5, and a gap of 5 becomes 2.5.
            // If the gap kept its size, the line would still be too wide and wrap.
            float scale = m_iMaxWidth / width;
            gap *= scale;
            foreach (ref var letter in m_kCharInfos.AsSpan(0, count)) {
                letter.minX *= scale;
                letter.maxX *= scale;
                letter.minY *= scale;
                letter.maxY *= scale;
                letter.advance *= scale;
            }
        }
        // BreakLines wraps at this width, so it has to be set before that call.
        m_kRect.Width = m_bAutoScale || m_bAutoSize ? Math.Min(width, m_iMaxWidth) : width;
        float bottom = BreakLines(m_kCharInfos.AsSpan(0, count), gap);
        if (m_bAutoSize) m_kRect.Height = -bottom;
        SetDrawData();
    }

    // A line is as high as its highest letter. Gives the last base line.
    float BreakLines(Span<CharacterInfo> letters, float gap) {
        float pen = 0, y = 0, height = 0;
        int start = 0;
        for (int i = 0; i < letters.Length; i++) {
            // A break can fall between any two letters, not just between words. A letter wider
            // than the line stays alone on it, since i > start keeps an empty line from being
            // closed.
            if (i > start && pen + letters[i].advance > m_kRect.Width + ErrorRange) {
                y -= height;
                // The height of a line is known only after its last letter, so its letters are
                // moved down afterwards.
                Move(letters[start..i], y);
                (y, start, pen, height) = (y - m_fLineSpacing, i, 0, 0);
            }
            (letters[i].minX, letters[i].maxX) = (letters[i].minX + pen, letters[i].maxX + pen);
            height = Math.Max(height, letters[i].maxY);
            pen += letters[i].advance + gap;
        }
        Move(letters[start..], y - height);
        return y - height;
    }

    static void Move(Span<CharacterInfo> letters, float y) {
        foreach (ref var letter in letters) (letter.minY, letter.maxY) = (letter.minY + y, letter.maxY + y);
    }

    internal override void UpdateNodePos() {
        base.UpdateNodePos();
        // The letters lie downwards from y 0, so the anchor is moved by the height of the text.
        MoveDrawAnchor(new(0, GetSize().Y));
    }

    // ---- drawing ----

    private protected override Colour Tint => m_kFontColor;

    internal override bool NeedDraw() => !string.IsNullOrEmpty(m_kStrText) && base.NeedDraw();

    private protected override void InitJobData() {
        m_iDrawDataIdx = m_MeshUIJobManagerInst.GetFreeDrawData();
        // A negative index means that no draw data was to be had; SetDrawData then returns at
        // once, while the layout still works.
        if (m_iDrawDataIdx < 0) return;
        m_MeshUIJobManagerInst.GetDrawData(m_iDrawDataIdx).m_bIsChar = true;
        ShowColour();
    }

    private protected override void SetDrawData() {
        if (m_iDrawDataIdx < 0) return;
        ref var draw = ref m_MeshUIJobManagerInst.GetDrawData(m_iDrawDataIdx);
        draw.Clear();
        for (int i = 0; i < Count; i++) {
            ref var letter = ref m_kCharInfos[i];
            if (letter.glyphHeight <= 0) continue;      // blanks, and what no font has
            draw.Add(new(letter.minX, letter.minY, letter.maxX, letter.maxY), new(letter.uvBottomLeft, letter.uvTopRight.X, letter.uvTopRight.Y));
            draw.m_kFontIdxArray.Add(m_kCharFontIdx[i]);
        }
        // Counts quads, not letters, as skipped ones add neither a rectangle nor a font index.
        // MostLetters keeps it within a short.
        draw.m_iSpriteCount = (short)draw.m_kRectArray.Count;
        draw.m_kDrawAnchorPos = m_kDrawAnchorPos;
        draw.m_iAtlas_SDFCfgId = (byte)Fonts.GetSDFCfgIndex(m_kSDFCfgName);
    }
}
