using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

/// <summary>Boxes that the player sees while there is no game yet, or when it can't go on. They need nothing of the content.</summary>
static class StartDialog {
    const float Width = 960, Height = 540;              // of the canvas that is stretched over the screen

    public static void Fill(Rect place, Colour colour) {
        var before = Gui.Colour;
        Gui.Colour = colour;
        Gui.Picture(place, Asset.BuiltIn<Texture2D>("White")!);
        Gui.Colour = before;
    }

    /// <summary>A title, a message, and one or two buttons; gives the number of the one that was pressed, else 0.</summary>
    public static int Draw(string title, string message, string first, string? second = null) {
        var matrix = Gui.Matrix;
        float scale = Math.Min(Screen.Width / Width, Screen.Height / Height);
        // In the middle, whatever the shape of the screen.
        Gui.Matrix = Matrix4.Pose(new((Screen.Width - Width * scale) / 2, (Screen.Height - Height * scale) / 2, 0), Quaternion.Identity, new(scale, scale, 1));
        const float x = (Width - 740) / 2, y = (Height - 310) / 2;
        Fill(new(x, y, 740, 310), new(0.055f, 0.067f, 0.09f, 1));
        var text = new GuiStyle(GuiStyle.Label) { Align = Align.MiddleCentre, Wrap = true };
        Gui.Label(new Rect(x + 20, y + 18, 700, 40), title, new(text) { FontSize = 24, Bold = true });
        Gui.Label(new Rect(x + 25, y + 70, 690, 130), message, new(text) { FontSize = 19, RichText = false });
        var button = new GuiStyle(GuiStyle.Button) { FontSize = 19, Wrap = true };
        int pressed = 0;
        if (second == null) {
            if (Gui.Button(new Rect(x + 205, y + 220, 330, 60), first, button)) pressed = 1;
        } else {
            if (Gui.Button(new Rect(x + 25, y + 220, 330, 60), first, button)) pressed = 1;
            if (Gui.Button(new Rect(x + 385, y + 220, 330, 60), second, button)) pressed = 2;
        }
        Gui.Matrix = matrix;
        return pressed;
    }

    /// <summary>A small button in the upper right corner that ends the program.</summary>
    public static bool DrawQuit() {
        float s = Math.Min(Screen.Width / 800f, Screen.Height / 430f);
        return Gui.Button(new Rect(Screen.Width - 164 * s, 24 * s, 140 * s, 40 * s), "Close game", new(GuiStyle.Button) { FontSize = MathF.Round(17 * s) });
    }
}
