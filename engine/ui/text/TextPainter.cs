namespace Engine.UI;

/// <summary>Turns a text that is laid out into a mesh: y up, from the upper left corner of its box.</summary>
internal ref struct TextPainter(TextLayout layout, UIMesh mesh) {
    const float Slant = 0.2f;                           // of italics: to the right for each step up
    const float BoldWeight = 0.2f;                      // thicker on each side by this part of the field's margin
    const float LineThickness = 0.06f, UnderlineAt = -0.14f, StrikeAt = 0.27f, MarkTop = 0.98f, MarkBottom = -0.26f;    // in ems above the base line

    /// <summary>The upper left corner in the mesh, and the size of the box.</summary>
    public Vector2 Corner, Box;
    public Colour Colour = Colour.White;
    public bool IgnoresColourTags;
    /// <summary>Multiplies the colours over each character; none: white.</summary>
    public CornerColours? Gradient;
    public int VisibleCharacters = int.MaxValue;
    /// <summary>Also characters without ink get a quad, an empty one.</summary>
    public bool FillsGaps;
    public float Colourfulness = 1;
    /// <summary>While the text is being written.</summary>
    public TextCaret? Caret;
    /// <summary>Where the graphic is, for coordinates from 0 to 1 within it.</summary>
    public Rect Area;

    /// <summary>Marks first, then the letters, font by font, then the lines under and through them.</summary>
    public void Fill(Font font) {
        if (Caret != null) Corner += new Vector2(-Caret.Scroll.X, Caret.Scroll.Y);
        float top = Corner.Y - layout.TopIn(Box.Y) - layout.Ascent;
        var looks = layout.Looks;
        bool hasMarks = false, hasLines = false;
        foreach (ref readonly var look in looks) {
            hasMarks |= look.Mark != null;
            hasLines |= (look.Style & (FontStyle.Underline | FontStyle.Strike)) != 0;
        }
        if (hasMarks) FillBars(font, top, 0);
        if (Caret is { First: var first, Last: var last } && last > first) FillSelection(font.Sheet, top, first, last, Caret.Selection);
        foreach (var used in layout.Fonts) {
            if (used != font || layout.Fonts.Count > 1) mesh.Use(used.Atlas);
            FillLetters(used, top);
        }
        if (!hasLines && Caret == null) return;
        if (layout.Fonts.Count > 1 || !layout.Fonts.Contains(font)) mesh.Use(font.Atlas);
        if (hasLines) {
            FillBars(font, top, FontStyle.Underline);
            FillBars(font, top, FontStyle.Strike);
        }
        if (Caret == null) return;
        if (Caret.OpenLast > Caret.OpenFirst) FillOpen(font.Sheet, top);
        if (Caret.IsOn) {
            var (x, line) = layout.CaretAt(Caret.At);
            AddBar(font.Sheet, Corner.X + x - Caret.Width / 2, Corner.X + x + Caret.Width / 2, top - line * layout.LineHeight, 0, Colour);
        }
    }

    void FillSelection(FontAtlas sheet, float top, int first, int last, Colour colour) {
        var (from, line) = layout.CaretAt(first);
        var (to, lastLine) = layout.CaretAt(last);
        for (; line <= lastLine; line++, from = 0) {
            ref readonly var l = ref layout.Lines[line];
            // A line feed in the selection shows as a narrow strip.
            float end = line == lastLine ? to
                : l.End > l.First ? layout.Letters[l.End - 1].X + Math.Max(layout.Letters[l.End - 1].Advance, layout.Size * 0.2f)
                : 0;
            float above = top - line * layout.LineHeight + layout.Ascent;
            StandOn(top - line * layout.LineHeight);
            AddSolid(sheet, Rect.Between(Corner.X + from, above - layout.LineHeight, Corner.X + end, above), colour);
        }
    }

    // A line under what the input method has not yet accepted.
    void FillOpen(FontAtlas sheet, float top) {
        var (from, line) = layout.CaretAt(Caret!.OpenFirst);
        var (to, lastLine) = layout.CaretAt(Caret.OpenLast);
        for (; line <= lastLine; line++, from = 0) {
            float end = line == lastLine ? to : layout.Lines[line].Width;
            AddBar(sheet, Corner.X + from, Corner.X + end, top - line * layout.LineHeight, FontStyle.Underline, Colour);
        }
    }

    void FillLetters(Font font, float top) {
        var letters = layout.Letters;
        var sheet = font.Sheet;
        float scale = layout.Size / font.Size, margin = sheet.Margin;
        var texel = sheet.TexelSize;
        int line = 0;
        for (int i = 0; i < letters.Length && i < VisibleCharacters; i++) {
            while (i >= layout.Lines[line].End) line++;
            ref readonly var letter = ref letters[i];
            if (letter.Font != font || letter.Glyph is not { } glyph) continue;
            if (glyph.Area.Width == 0 && !FillsGaps) continue;
            ref readonly var look = ref layout.Looks[letter.Look];
            float size = scale * glyph.Scale, y = top - line * layout.LineHeight - letter.Drop, x = Corner.X + letter.X + letter.Shift;
            // The field goes on around the ink.
            float marginX = glyph.Area.Width == 0 ? 0 : margin * glyph.Width / glyph.Area.Width * size;
            float marginY = glyph.Area.Height == 0 ? 0 : margin * glyph.Height / glyph.Area.Height * size;
            var place = Rect.Between(x + glyph.BearingX * size - marginX, y + (glyph.BearingY - glyph.Height) * size - marginY,
                x + (glyph.BearingX + glyph.Width) * size + marginX, y + glyph.BearingY * size + marginY);
            var uv = glyph.Area.Width == 0 ? default : new Rect(
                (glyph.Area.X - margin) * texel.X, (glyph.Area.Y - margin) * texel.Y,
                (glyph.Area.Width + 2 * margin) * texel.X, (glyph.Area.Height + 2 * margin) * texel.Y);
            StandOn(y + letter.Drop);
            float slant = (look.Style & FontStyle.Italic) != 0 ? Slant : 0;
            AddQuad(place, uv, ColourOf(look), (look.Style & FontStyle.Bold) != 0 ? BoldWeight : 0, slant * (place.Y - y), slant * (place.YMax - y));
        }
    }

    // Neighbours on a line with the same marks and colour share a bar. 0 stands for the marks.
    void FillBars(Font font, float top, FontStyle kind) {
        var letters = layout.Letters;
        for (int line = 0; line < layout.Lines.Length; line++) {
            ref readonly var l = ref layout.Lines[line];
            int end = Math.Min(l.End, VisibleCharacters);
            while (end > l.First && LineBreaks.IsSpace(letters[end - 1].CodePoint) || end > l.First && letters[end - 1].CodePoint == '\n') end--;
            for (int i = l.First; i < end;) {
                ref readonly var look = ref layout.Looks[letters[i].Look];
                int next = i + 1;
                while (next < end && SameBar(look, layout.Looks[letters[next].Look], kind)) next++;
                if (kind == 0 ? look.Mark != null : (look.Style & kind) != 0) {
                    float from = Corner.X + letters[i].X, to = Corner.X + letters[next - 1].X + letters[next - 1].Advance;
                    AddBar(font.Sheet, from, to, top - line * layout.LineHeight, kind, kind == 0 ? WithAlpha(look.Mark!.Value) : ColourOf(look));
                }
                i = next;
            }
        }
    }

    static bool SameBar(in TextLook a, in TextLook b, FontStyle kind) =>
        kind == 0 ? a.Mark == b.Mark : (a.Style & kind) == (b.Style & kind) && a.Colour == b.Colour;

    void AddBar(FontAtlas sheet, float from, float to, float baseLine, FontStyle kind, Colour colour) {
        float em = layout.Size;
        StandOn(baseLine);
        if (kind == 0) {
            AddSolid(sheet, Rect.Between(from, baseLine + MarkBottom * em, to, baseLine + MarkTop * em), colour);
            return;
        }
        float middle = baseLine + (kind == FontStyle.Underline ? UnderlineAt : StrikeAt) * em, half = LineThickness * em * sheet.BarStretch / 2;
        AddQuad(Rect.Between(from, middle - half, to, middle + half), sheet.Bar, colour, 0, 0, 0);
    }

    // The very middle of the bar.
    void AddSolid(FontAtlas sheet, Rect place, Colour colour) =>
        AddQuad(place, new(sheet.Bar.X, sheet.Bar.Y + sheet.Bar.Height / 2, sheet.Bar.Width, 0), colour, 0, 0, 0);

    void AddQuad(Rect place, Rect uv, Colour colour, float weight, float leanBelow, float leanAbove) {
        Colour32 c0, c1, c2, c3;
        if (Gradient is { } g) (c0, c1, c2, c3) = (colour * g.BottomLeft, colour * g.TopLeft, colour * g.TopRight, colour * g.BottomRight);
        else c0 = c1 = c2 = c3 = colour;
        if (Caret != null && !Clip(ref place, ref uv)) return;
        int first = Add(place.X + leanBelow, place.Y, uv.X, uv.Y, weight, c0);
        Add(place.X + leanAbove, place.YMax, uv.X, uv.YMax, weight, c1);
        Add(place.XMax + leanAbove, place.YMax, uv.XMax, uv.YMax, weight, c2);
        Add(place.XMax + leanBelow, place.Y, uv.XMax, uv.Y, weight, c3);
        mesh.AddTriangle(first, first + 1, first + 2);
        mesh.AddTriangle(first, first + 2, first + 3);
    }

    // A text that is being written moves within its rectangle. A single line may be higher than that.
    readonly bool Clip(ref Rect place, ref Rect uv) {
        float spare = layout.Lines.Length == 1 ? layout.LineHeight : 0;
        var seen = Rect.Between(Math.Max(place.X, Area.X - 1), Math.Max(place.Y, Area.Y - spare),
            Math.Min(place.XMax, Area.XMax + 1), Math.Min(place.YMax, Area.YMax + spare));
        if (seen.Width <= 0 || seen.Height <= 0) return false;
        uv = new(uv.X + (seen.X - place.X) / place.Width * uv.Width, uv.Y + (seen.Y - place.Y) / place.Height * uv.Height,
            uv.Width * seen.Width / place.Width, uv.Height * seen.Height / place.Height);
        place = seen;
        return true;
    }

    int Add(float x, float y, float u, float v, float weight, Colour32 colour) =>
        mesh.Add(new(x, y, 0), colour, new(u, v, weight, Colourfulness),
            new(Area.Width > 0 ? (x - Area.X) / Area.Width : 0, Area.Height > 0 ? (y - Area.Y) / Area.Height : 0, 0, 1));

    // What is added from now on stands on this line.
    readonly void StandOn(float baseLine) { if (mesh.Lines.Count == 0 || mesh.Lines[^1].Y != baseLine) mesh.Lines.Add((mesh.Vertices.Count, baseLine)); }

    Colour ColourOf(in TextLook look) => look.Colour is { } own && !IgnoresColourTags ? WithAlpha(own) : Colour;
    Colour WithAlpha(Colour own) => own with { A = own.A * Colour.A };
}
