namespace Engine.UI;

/// <summary>A text laid out for any other mesh. Keep it and use it again.</summary>
public sealed class TextBlock {
    readonly TextLayout layout = new();
    Vector2 box;

    /// <summary>None: the built-in one.</summary>
    public Font? Font;
    /// <summary>How large its letters are.</summary>
    public float Size = 24;
    /// <summary>How they are changed.</summary>
    public FontStyle Style;
    /// <summary>Where the text stands in its box.</summary>
    public TextAlign Align = TextAlign.Left | TextAlign.Top;
    /// <summary>What no tag colours.</summary>
    public Colour Colour = Colour.White;

    /// <summary>Breaks a text into lines and gives the size it takes. A width or height of 0 sets no limit.</summary>
    public Vector2 Layout(string text, float width = 0, float height = 0) {
        var extent = layout.Set(text, FontNow, Size, Style, true, width);
        box = new(width > 0 ? width : extent.X, height > 0 ? height : extent.Y);
        return extent;
    }

    /// <summary>Adds one quad for each character, y up from the upper left corner of the box.</summary>
    public void Fill(UIMesh mesh) {
        layout.Arrange(box.X, Align);
        new TextPainter(layout, mesh) { Box = box, Colour = Colour, FillsGaps = true, Area = new(0, -box.Y, box.X, box.Y) }.Fill(FontNow);
    }

    Font FontNow => Font.Alive() ? Font : BuiltInFonts.Default;
}
