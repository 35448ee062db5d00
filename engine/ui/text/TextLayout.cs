using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>A text as letters with places: shaped once for a text, broken into lines once for a width. Keeps its memory.</summary>
internal sealed class TextLayout {
    public struct Letter {
        public Glyph? Glyph;                            // none: takes room only
        public Font Font;
        public int CodePoint, At, Look;                 // At: where it stands in the text
        public float X, Advance;                        // X: of the pen, from the left edge of the box
        public float Shift, Drop;                       // of the glyph, to the right and down
    }

    public struct Line {
        public int First, End;                          // letters, a line feed included
        public float Width;                             // without spaces at its end
        public bool GoesOn;                             // it was broken here, for want of width
    }

    const int SpacesOfTab = 4;
    const float Slack = 0.01f;                          // so that a text fits into the width it was measured with

    readonly TextMarkup markup = new();
    readonly List<Letter> letters = [];
    readonly List<Line> lines = [];
    readonly List<Font> fonts = [];
    readonly List<int> generations = [];
    string text = "";
    Font? font;
    bool? areDoubleNarrow, areSingleNarrow;             // the quotes that are open
    int said, saysNext, saysNextAt;                     // the nearest characters that say something, before this one in its line and behind it
    float size, brokenAt = -1, arrangedAt = -1;
    TextAlign align;
    FontStyle style;
    bool isRich, hasMissing;                            // fonts may get what is missing at any time

    public ReadOnlySpan<Letter> Letters => CollectionsMarshal.AsSpan(letters);
    public ReadOnlySpan<Line> Lines => CollectionsMarshal.AsSpan(lines);
    public ReadOnlySpan<TextLook> Looks => CollectionsMarshal.AsSpan(markup.Looks);

    /// <summary>The fonts that its letters are from.</summary>
    public List<Font> Fonts => fonts;

    public float Size => size;
    public float LineHeight => font!.LineHeight / font.Size * size;
    public float Ascent => font!.Ascent / font.Size * size;

    /// <summary>What it takes: its longest line and all lines, nothing for an empty text.</summary>
    public Vector2 Extent { get; private set; }

    /// <summary>Lays a text out. A width of 0 breaks no lines. What is as before costs nothing.</summary>
    public Vector2 Set(string text, Font font, float size, FontStyle style, bool isRich, float width) {
        if (!IsShaped(text, font, size, style, isRich)) {
            (this.text, this.font, this.size, this.style, this.isRich) = (text, font, size, style, isRich);
            Shape();
            if (!IsCurrent()) Shape();                  // an atlas began anew on the way
            brokenAt = -1;
        }
        if (brokenAt != width) Break(width);
        return Extent;
    }

    /// <summary>False when an atlas began anew, so that the glyphs lie elsewhere now.</summary>
    public bool IsCurrent() {
        for (int i = 0; i < fonts.Count; i++) if (fonts[i].Sheet.Version != generations[i]) return false;
        return true;
    }

    bool IsShaped(string text, Font font, float size, FontStyle style, bool isRich) =>
        !hasMissing && this.font == font && this.size == size && this.style == style && this.isRich == isRich && this.text == text && IsCurrent();

    void Shape() {
        letters.Clear();
        fonts.Clear();
        generations.Clear();
        markup.Start(style);
        areDoubleNarrow = areSingleNarrow = null;
        hasMissing = false;
        (said, saysNextAt) = (0, -1);
        int last = -1;
        for (int at = 0; at < text.Length;) {
            char c = text[at];
            if (c == '<' && isRich) {
                int behind = markup.Read(text, at);
                if (behind > at) { at = behind; continue; }
            }
            int codePoint = c, length = 1;
            if (char.IsSurrogate(c)) {
                // Half a pair is shown as what it is: a character that nobody has.
                if (char.IsHighSurrogate(c) && at + 1 < text.Length && char.IsLowSurrogate(text[at + 1]))
                    (codePoint, length) = (char.ConvertToUtf32(c, text[at + 1]), 2);
                else codePoint = 0xFFFD;
            }
            if (!IsIgnored(codePoint)) {
                letters.Add(Make(codePoint, at, last < 0 ? default : letters[last]));
                last = codePoint == '\n' ? -1 : letters.Count - 1;
                if (codePoint == '\n') said = 0; else if (!IsMute(codePoint)) said = codePoint;
            }
            at += length;
        }
        if (hasMissing) MissingCharacters.Tell(font!);
    }

    // Marks that only say how their neighbours are written.
    static bool IsIgnored(int c) => c
        is < ' ' and not ('\n' or '\t')
        or 0x7F or 0xAD or 0x200C or 0x200D or 0xFEFF
        or >= 0xFE00 and <= 0xFE0F
        or >= 0x202A and <= 0x202E
        or >= 0x2060 and <= 0x2064;

    Letter Make(int codePoint, int at, in Letter before) {
        var letter = new Letter { CodePoint = codePoint, At = at, Look = markup.Looks.Count - 1, Font = font! };
        if (codePoint is '\n' or '\t' or 0x200B) return letter;
        var glyph = font!.Resolve(codePoint, out letter.Font);
        if (glyph == null) {
            if (LineBreaks.IsSpace(codePoint) || codePoint == 0xA0) { letter.Advance = size / 4; return letter; }
            MissingCharacters.Note(codePoint);
            hasMissing = true;
            glyph = font.Missing;
        }
        Note(letter.Font);
        float scale = size / letter.Font.Size;
        letter.Glyph = glyph;
        letter.Advance = glyph.Advance * glyph.Scale * scale;
        if (IsWideMark(codePoint) && IsNarrow(codePoint, at) && glyph.Advance > 0.8f * letter.Font.Size) {
            float side = 0.06f * letter.Font.Size;
            letter.Shift = (side - glyph.BearingX) * glyph.Scale * scale;
            letter.Advance = (glyph.Width + 2 * side) * glyph.Scale * scale;
            if (codePoint == '…') letter.Drop = (glyph.BearingY - glyph.Height) * glyph.Scale * scale;
        }
        if (before.Glyph != null && before.Font == letter.Font && codePoint < 0x2E80 && before.CodePoint < 0x2E80)
            CollectionsMarshal.AsSpan(letters)[^1].Advance += letter.Font.PairOffset(before.Glyph, glyph).X * scale;
        return letter;
    }

    // Chinese fonts have quotes and dots as wide as a character, and three dots half way up. Among other letters they are set closer,
    // and stand on the line; a closing quote goes by its opening one.
    bool IsNarrow(int mark, int at) {
        if (mark == '”' && areDoubleNarrow is { } asDouble) { areDoubleNarrow = null; return asDouble; }
        if (mark == '’' && areSingleNarrow is { } asSingle) { areSingleNarrow = null; return asSingle; }
        if (mark == '·' && (at == 0 || text[at - 1] == ' ')) return true;
        bool isNarrow = !LineBreaks.IsIdeograph(said) && !LineBreaks.IsIdeograph(Behind(at + 1));
        if (mark == '“') areDoubleNarrow = isNarrow; else if (mark == '‘') areSingleNarrow = isNarrow;
        return isNarrow;
    }

    // The next character that is no space, no mark and no tag; 0 at the end of the line. A row of marks shares the answer.
    int Behind(int at) {
        if (at <= saysNextAt) return saysNext;
        for (saysNext = 0; at < text.Length && text[at] != '\n'; at++)
            if (isRich && text[at] == '<' && text.AsSpan(at + 1).IndexOfAny('>', '<', '\n') is > 0 and var length && text[at + 1 + length] == '>')
                at += length + 1;
            else if (!IsMute(text[at])) { saysNext = text[at]; break; }
        saysNextAt = at;
        return saysNext;
    }
    static bool IsMute(int c) => IsWideMark(c) || LineBreaks.IsSpace(c);
    static bool IsWideMark(int c) => c is '·' or '•' or '…' or >= '‘' and <= '”';

    void Note(Font used) {
        if (fonts.Contains(used)) return;
        fonts.Add(used);
        generations.Add(used.Sheet.Version);
    }

    // ---- lines ----

    void Break(float width) {
        brokenAt = width;
        arrangedAt = -1;
        lines.Clear();
        float most = width > 0 ? width + size * Slack : float.MaxValue, pen = 0, ink = 0, widest = 0;
        int first = 0, mayEnd = 0;
        var all = CollectionsMarshal.AsSpan(letters);
        for (int i = 0; i < all.Length; i++) {
            ref var letter = ref all[i];
            if (letter.CodePoint == '\n') {
                letter.X = pen;
                End(i + 1, ink, false);
                continue;
            }
            bool isSpace = LineBreaks.IsSpace(letter.CodePoint);
            if (i > first && !isSpace) {
                if (LineBreaks.Between(all[i - 1].CodePoint, letter.CodePoint)) mayEnd = i;
                if (pen + letter.Advance > most) {
                    int end = mayEnd > first ? mayEnd : i;                  // a word longer than the line is cut
                    End(end, WidthOf(all, first, end), true);
                    i = end - 1;
                    continue;
                }
            }
            if (letter.CodePoint == '\t') letter.Advance = TabAt(pen);
            letter.X = pen;
            pen += letter.Advance;
            if (!isSpace) ink = pen;
        }
        End(all.Length, ink, false);
        Extent = all.Length == 0 ? default : new(widest, lines.Count * LineHeight);

        void End(int end, float lineWidth, bool goesOn) {
            lines.Add(new() { First = first, End = end, Width = lineWidth, GoesOn = goesOn });
            widest = Math.Max(widest, lineWidth);
            (first, mayEnd, pen, ink) = (end, end, 0, 0);
        }
    }

    static float WidthOf(ReadOnlySpan<Letter> all, int first, int end) {
        while (end > first && LineBreaks.IsSpace(all[end - 1].CodePoint)) end--;
        return end > first ? all[end - 1].X + all[end - 1].Advance : 0;
    }

    // Up to the next of the places that all lines share.
    float TabAt(float pen) {
        float step = (font!.Resolve(' ', out _)?.Advance ?? font.Size / 4) / font.Size * size * SpacesOfTab;
        return (MathF.Floor(pen / step + 0.01f) + 1) * step - pen;
    }

    // ---- places ----

    /// <summary>Puts the letters of each line where the alignment wants them in a box of this width.</summary>
    public void Arrange(float width, TextAlign align) {
        if (arrangedAt == width && this.align == align) return;
        (arrangedAt, this.align) = (width, align);
        var all = CollectionsMarshal.AsSpan(letters);
        foreach (ref readonly var line in Lines) {
            var wanted = line.First < line.End && Looks[all[line.First].Look].Align is not 0 and var own ? own : align;
            float room = width - line.Width, pen = (wanted & TextAlign.Centre) != 0 ? room / 2 : (wanted & TextAlign.Right) != 0 ? room : 0;
            float gap = (wanted & TextAlign.Justified) != 0 && line.GoesOn && room > 0 ? room / Math.Max(1, GapsOf(all, line)) : 0;
            for (int i = line.First; i < line.End; i++) {
                if (gap > 0 && i > line.First && IsGap(all, i)) pen += gap;
                all[i].X = pen;
                pen += all[i].Advance;
            }
        }
    }

    /// <summary>From the upper edge of a box of this height down to the first line.</summary>
    public float TopIn(float height) => (align & TextAlign.Middle) != 0 ? (height - lines.Count * LineHeight) / 2
        : (align & TextAlign.Bottom) != 0 ? height - lines.Count * LineHeight
        : 0;

    static int GapsOf(ReadOnlySpan<Letter> all, in Line line) {
        int count = 0, end = line.End;
        while (end > line.First && LineBreaks.IsSpace(all[end - 1].CodePoint)) end--;
        for (int i = line.First + 1; i < end; i++) if (IsGap(all, i)) count++;
        return count;
    }

    static bool IsGap(ReadOnlySpan<Letter> all, int i) => LineBreaks.Between(all[i - 1].CodePoint, all[i].CodePoint);

    // ---- from places to letters and back; y down from the upper edge of a box ----

    /// <summary>The letter at a point, -1 for none.</summary>
    public int LetterAt(Vector2 point, float height) {
        float down = (point.Y - TopIn(height)) / LineHeight;
        if (down < 0 || down >= lines.Count) return -1;
        ref readonly var line = ref Lines[(int)down];
        for (int i = line.First; i < line.End; i++)
            if (point.X >= letters[i].X && point.X < letters[i].X + letters[i].Advance) return i;
        return -1;
    }

    /// <summary>Where in the text somebody would write who clicks there.</summary>
    public int PlaceAt(Vector2 point, float height) {
        ref readonly var line = ref Lines[Math.Clamp((int)MathF.Floor((point.Y - TopIn(height)) / LineHeight), 0, lines.Count - 1)];
        for (int i = line.First; i < line.End; i++)
            if (letters[i].CodePoint == '\n' || point.X < letters[i].X + letters[i].Advance / 2) return letters[i].At;
        // What follows a broken line stands at the start of the next one.
        return line.GoesOn && LineBreaks.IsSpace(letters[line.End - 1].CodePoint) ? letters[line.End - 1].At
            : line.End < letters.Count ? letters[line.End].At
            : text.Length;
    }

    /// <summary>Left edge and line of what is written at a place in the text.</summary>
    public (float X, int Line) CaretAt(int place) {
        int letter = 0, line = 0;
        while (letter < letters.Count && letters[letter].At < place) letter++;
        while (line < lines.Count - 1 && (letter >= lines[line].End)) line++;
        if (letter < lines[line].End) return (letters[letter].X, line);
        if (lines[line].End > lines[line].First) return (letters[^1].X + letters[^1].Advance, line);
        return (EmptyLineStart(), line);
    }

    float EmptyLineStart() => (align & TextAlign.Centre) != 0 ? arrangedAt / 2 : (align & TextAlign.Right) != 0 ? arrangedAt : 0;
}
