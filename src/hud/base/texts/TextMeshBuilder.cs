using System.Numerics;
using Engine.Maths;
using Engine.Native;
using HUD.Font;

namespace Client.Hud;

/// <summary>Lays texts out letter by letter, in lines that wrap when they may. One builder serves for text after text.</summary>
public sealed class TextMeshBuilder {
    const char FirstWithoutWords = '\u2E80';            // from here on a line may end after each character
    const string NeverFirst = "，。：；！？、）》」』”’…";       // … but not before one of these

    public BaseFont? Font;
    public int FontSize, WordSpacing, LineSpacing;
    public Colour FontColor;
    public FontStyle Style;
    public bool AutoLineWarpping, IsRTL;
    /// <summary>The most width and height; 0: no limit.</summary>
    public Vector2 TextArea;
    /// <summary>Where the next letter comes.</summary>
    public Vector2 Cursor;

    NativeList<Vector4> m_kRectList;
    NativeList<Colour> m_kColorList;
    NativeList<CharacterInfo> m_kCharInfoList;
    Vector4 m_kTextRect;

    /// <summary>With room for so many letters.</summary>
    public TextMeshBuilder(int capacity) {
        (m_kRectList, m_kColorList, m_kCharInfoList) = (new(capacity), new(capacity), new(capacity));
        Clear();
    }

    ~TextMeshBuilder() {
        m_kRectList.Dispose();
        m_kColorList.Dispose();
        m_kCharInfoList.Dispose();
    }

    public void SetParams(BaseFont font, int fontSize, Colour fontColor, FontStyle style,
        Vector2 textArea, int wordSpacing, bool autoLineWarpping, int lineSpacing, bool isRTL) {
        (Font, FontSize, FontColor, Style, TextArea) = (font, fontSize, fontColor, style, textArea);
        (WordSpacing, AutoLineWarpping, LineSpacing, IsRTL) = (wordSpacing, autoLineWarpping, lineSpacing, isRTL);
    }

    public void Clear() {
        m_kRectList.Clear();
        m_kColorList.Clear();
        m_kCharInfoList.Clear();
        (Cursor, m_kTextRect) = (default, default);
    }

    /// <summary>One item for each letter: left, bottom, right, top.</summary>
    public Span<Vector4> CharRectList => m_kRectList.Span;
    public Span<Colour> CharColorList => m_kColorList.Span;
    public Span<CharacterInfo> CharInfoList => m_kCharInfoList.Span;
    /// <summary>Around all letters and the origin.</summary>
    public Vector4 TextRect => m_kTextRect;

    /// <summary>Goes on with a text, as far as there is room.</summary>
    public void Append(string? text) {
        if (string.IsNullOrEmpty(text) || Font == null) return;
        if (!Font.IsAtlasStatic) Font.RequestCharactersInTexture(text, FontSize, Style);
        float height = Font.lineHeight + LineSpacing;
        var (word, wordX) = (m_kRectList.Count, Cursor.X);          // the first letter of the present word, and where it stands
        bool isLineFull = false;                                    // a blank has found no room, so nothing else may stand there
        for (int i = 0; i < text.Length; i++) {
            if (i > 0 && !NeverFirst.Contains(text[i]) && (text[i - 1] is ' ' or >= FirstWithoutWords || text[i] >= FirstWithoutWords))
                (word, wordX) = (m_kRectList.Count, Cursor.X);
            if (text[i] == '\n' && AutoLineWarpping) {
                (Cursor, isLineFull, word, wordX) = (new(0, Cursor.Y - height), false, m_kRectList.Count, 0);
                continue;
            }
            Font.GetCharacterInfo(text[i], out var info, FontSize, Style, i == 0 ? '\0' : text[i - 1]);
            float advance = _getCharacterAdvance(info);
            if (TextArea.X > 0) {
                if (Math.Abs(advance) > TextArea.X) return;
                if (isLineFull || Math.Abs(advance + Cursor.X) > TextArea.X) {
                    if (!AutoLineWarpping) return;
                    isLineFull = text[i] == ' ';
                    if (isLineFull) continue;
                    bool takesWord = wordX != 0 && word < m_kRectList.Count
                        && Math.Abs(Cursor.X - wordX + advance) <= TextArea.X && (TextArea.Y <= 0 || 2 * height - Cursor.Y <= TextArea.Y);
                    if (takesWord) MoveFrom(word, new(-wordX, -height));
                    Cursor = new(takesWord ? Cursor.X - wordX : 0, Cursor.Y - height);
                    wordX = 0;
                }
            }
            if (TextArea.Y > 0 && height - Cursor.Y > TextArea.Y) return;
            Place(info);
            Cursor.X += IsRTL ? -(advance + WordSpacing) : advance + WordSpacing;
        }
    }

    // A word that doesn't fit goes to the next line as a whole.
    void MoveFrom(int first, Vector2 by) {
        m_kTextRect = default;
        for (int i = 0; i < m_kRectList.Count; i++) {
            if (i >= first) m_kRectList[i] += new Vector4(by, by.X, by.Y);
            Include(m_kRectList[i]);
        }
    }

    void Include(Vector4 rect) =>
        m_kTextRect = new(Math.Min(rect.X, m_kTextRect.X), Math.Min(rect.Y, m_kTextRect.Y), Math.Max(rect.Z, m_kTextRect.Z), Math.Max(rect.W, m_kTextRect.W));

    void Place(in CharacterInfo info) {
        var rect = new Vector4(info.minX + Cursor.X, info.minY + Cursor.Y, info.maxX + Cursor.X, info.maxY + Cursor.Y);
        m_kRectList.Add(rect);
        m_kColorList.Add(FontColor);
        m_kCharInfoList.Add(info);
        Include(rect);
    }

    static float _getCharacterAdvance(in CharacterInfo info) => AdvanceOf(info.advance, info.style);

    /// <summary>Bold letters need a fifth more.</summary>
    internal static float AdvanceOf(float advance, FontStyle style) =>
        style is FontStyle.Bold or FontStyle.BoldAndItalic ? MathF.Round(advance * 1.2f) : advance;
}
