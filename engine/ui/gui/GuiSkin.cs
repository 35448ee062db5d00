/*
 * Builds the six built-in styles when Current is first read, and paints their backgrounds pixel by
 * pixel. Every style but Label starts as a copy of an earlier one, so the order in the constructor
 * counts: Label needs its text colour before Box is copied from it, and Box must exist before
 * Button. Framed then replaces the copied border and backgrounds with plates from Plate.
 */
using System.Runtime.InteropServices;
using Engine.Graphics;

namespace Engine.UI;

/// <summary>The built-in styles, with backgrounds that are drawn when they are first needed.</summary>
sealed class GuiSkin {
    const int Corner = 6;

    static readonly Colour ink = Colour.Parse("#1C2333"), paper = Colour.Parse("#F4EFE6"), accent = Colour.Parse("#FFB45A"), quiet = Colour.Parse("#A9A7C4");

    static GuiSkin? current;

    public static GuiSkin Current => current ??= new();

    /// <summary>
    /// The next read of Current builds new styles and textures. A style that was fetched or copied
    /// before keeps the old ones.
    /// </summary>
    public static void Forget() => current = null;

    public readonly GuiStyle Label, Box, Button, Toggle, TextField, Window;

    GuiSkin() {
        Label = new() { Padding = new(2, 2, 2, 2), Margin = new(4, 4, 2, 2), Align = Align.MiddleLeft };
        Set(Label, paper);
        Box = new(Label) { Padding = new(8, 8, 6, 6), Align = Align.MiddleCentre };
        Framed(Box, Plate(new(1, 1, 1, 0.03f)));
        Button = new(Box) { Padding = new(12, 12, 6, 6), Margin = new(4, 4, 4, 4) };
        Framed(Button, Plate(Colour.Parse("#39445F")), Plate(Colour.Parse("#4A5878")), Plate(accent));
        // Comes after the copy from Box, whose pressed text has the light colour; the accent plate
        // gets dark text instead.
        Button.Pressed.Text = Colour.Parse("#0B0E15");
        Toggle = new(Label) { Padding = new(28, 4, 4, 4) };
        Framed(Toggle, Plate(ink, quiet), Plate(ink, paper), Plate(accent));
        TextField = new(Label) { Padding = new(8, 8, 6, 6), RichText = false, Margin = new(4, 4, 4, 4) };
        var dark = Colour.Parse("#10151F");
        Framed(TextField, Plate(dark, quiet with { A = 0.5f }), Plate(dark, quiet), Plate(dark, accent));
        Window = new(Label) { Padding = new(12, 12, 40, 12), FontSize = 20 };
        Framed(Window, Plate(ink with { A = 0.9f }));
    }

    static void Set(GuiStyle style, Colour text) => style.Normal.Text = style.Hovered.Text = style.Pressed.Text = text;

    static void Framed(GuiStyle style, Texture normal, Texture? hovered = null, Texture? pressed = null) {
        // One pixel more than the corner. A plate is 6 * 2 + 4 = 16 pixels wide, so 7 on each side
        // leave 2 in the middle to be stretched.
        style.Border = new(Corner + 1, Corner + 1, Corner + 1, Corner + 1);
        (style.Normal.Background, style.Hovered.Background, style.Pressed.Background) = (normal, hovered ?? normal, pressed ?? normal);
    }

    /// <summary>A small rectangle with round corners, and a line around it if asked for.</summary>
    public static Texture2D Plate(Colour fill, Colour? line = null, int corner = Corner) {
        int size = corner * 2 + 4;
        var texture = new Texture2D(size, size) { Name = "Plate", Wrap = TextureWrap.Clamp, Filter = TextureFilter.Bilinear };
        var pixels = MemoryMarshal.Cast<byte, Colour32>(texture.Pixels.Span);
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++) {
                // How far the pixel's centre lies in the corner zone, 0 between the zones. For
                // corner 6 and size 16, x = 0 gives 5.5, x = 5 gives 0.5 and x = 6 to 9 give 0.
                float dx = Math.Max(0, Math.Max(corner - x - 0.5f, x + 0.5f - (size - corner)));
                float dy = Math.Max(0, Math.Max(corner - y - 0.5f, y + 0.5f - (size - corner)));
                // Distance inwards from the edge: from the arc where both are above 0, else from
                // the nearest side. Pixel (0, 0) gets 6 - 7.78 = -1.78 and so becomes clear.
                float away = dx > 0 && dy > 0 ? corner - MathF.Sqrt(dx * dx + dy * dy) : Math.Min(Math.Min(x, size - 1 - x), Math.Min(y, size - 1 - y)) + 0.5f;
                // Along a straight side the outermost pixel has 0.5, so it is solid and all line;
                // the next has 1.5 and is all fill. The line is thus one pixel wide, and the arc
                // gets soft steps.
                float inside = Calc.Clamp(away + 0.5f, 0, 1), within = line == null ? 1 : Calc.Clamp(away - 0.5f, 0, 1);
                var colour = line is { } edge ? Colour.Lerp(edge, fill, within) : fill;
                pixels[y * size + x] = colour with { A = colour.A * inside };
            }
        texture.Upload();
        return texture;
    }
}
