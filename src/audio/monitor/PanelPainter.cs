/*
 * Supplies the colours and text styles of the panel and the pieces it is built from: headings,
 * coloured cells, rows of label and value, and percentage bars. Cell and Fill work through the
 * shared Gui.Colour and set it to white afterwards, not to what it was before, so a caller with a
 * tint of its own must set it again after them.
 */
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

namespace WwisePerformance;

/// <summary>Colours, texts and bars of the panel.</summary>
static class PanelPainter {
    public static readonly Colour green = new(0.3f, 1, 0.3f), amber = new(1, 0.9f, 0.2f), softRed = new(1, 0.3f, 0.3f),
        yellow = new(1, 0.92156863f, 0.015686275f), red = new(1, 0, 0), pureGreen = new(0, 1, 0),
        cyan = new(0, 1, 1), magenta = new(1, 0, 1), grey = new(0.5f, 0.5f, 0.5f), white = Colour.White;

    /// <summary>
    /// Must stay below the colours: static fields are initialised in the order of the text, and
    /// these styles read yellow, white, red, pureGreen and grey.
    /// </summary>
    public static readonly GuiStyle HeaderStyle = Style(14, yellow, true), LabelStyle = Style(12, new(0.8f, 0.8f, 0.8f)),
        ValueStyle = Style(12, white, true), WarningStyle = Style(12, red, true),
        RunningStyle = Style(13, pureGreen, true), StoppedStyle = Style(13, grey, true), CaptionStyle = Style(11, white, true, Align.MiddleCentre);

    static GuiStyle Style(float size, Colour colour, bool bold = false, Align align = Align.MiddleLeft) {
        var style = new GuiStyle(GuiStyle.Label) { FontSize = size, Bold = bold, Align = align };
        // One colour for all three states, so that a text doesn't change under the pointer.
        style.Normal.Text = style.Hovered.Text = style.Pressed.Text = colour;
        return style;
    }

    /// <summary>By how much of what is possible is used.</summary>
    public static Colour Rate(float percent, float good, float fair) => percent < good ? green : percent < fair ? amber : softRed;

    public static void Head(string text) {
        Gui.Space(10);
        Gui.Label(text, HeaderStyle);
    }

    public static void Cell(string text, Colour colour, float width = 0) {
        Gui.Colour = colour;
        Gui.Label(text, ValueStyle, width);
        Gui.Colour = white;
    }

    public static void Value(string label, string value, Colour colour) {
        using var row = Gui.Row();
        Gui.Label(label, LabelStyle, 120);
        Cell(value, colour);
    }

    public static void Bar(float percent, Colour colour) {
        var room = Gui.Room(550, 22);
        Fill(room, new(0.2f, 0.2f, 0.2f));
        // The margin of 2 on each side leaves the dark ground visible as a frame. Only the fill is
        // clamped, the caption is not: 130 percent fills the bar and still reads "130.00%".
        Fill(new(room.X + 2, room.Y + 2, (room.Width - 4) * Math.Clamp(percent / 100, 0, 1), room.Height - 4), colour);
        Gui.Label(room, $"{percent:F2}%", CaptionStyle);
    }

    public static void Fill(Rect place, Colour colour) {
        Gui.Colour = colour;
        Gui.Picture(place, Asset.BuiltIn<Texture>("White")!);
        Gui.Colour = white;
    }
}
