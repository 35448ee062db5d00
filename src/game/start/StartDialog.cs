using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

namespace Client.Game;

/// <summary>Boxes that the player sees while there is no game yet, or when it can't go on. They need nothing of the content.</summary>
static class StartDialog {
    const float Width = 960, Height = 540;              // of the canvas that is stretched over the screen

    /// <summary>A start that goes well takes less, and shows no boxes: they would only flash.</summary>
    public const double PatienceSeconds = 1;

    public static void Fill(Rect place, Colour colour) {
        var before = Gui.Colour;
        Gui.Colour = colour;
        Gui.Picture(place, Asset.BuiltIn<Texture2D>("White")!);
        Gui.Colour = before;
    }

    /// <summary>A title, a message, and one or two buttons, the first of which helps most; gives the number of the one that was pressed, else 0.</summary>
    public static int Draw(StartText title, StartText message, StartText first, StartText? second = null) {
        StartPace.Calm();
        var matrix = Gui.Matrix;
        float scale = Math.Min(Screen.Width / Width, Screen.Height / Height);
        // In the middle, whatever the shape of the screen.
        Gui.Matrix = Matrix4.Pose(new((Screen.Width - Width * scale) / 2, (Screen.Height - Height * scale) / 2, 0), Quaternion.Identity, new(scale, scale, 1));
        const float x = (Width - 740) / 2, y = (Height - 310) / 2;
        Gui.Box(new(x, y, 740, 310), "", new(GuiStyle.Box) { Normal = GuiStyle.TextField.Normal });
        var text = new GuiStyle(GuiStyle.Label) { Align = Align.MiddleCentre, Wrap = true };
        Gui.Label(new Rect(x + 20, y + 18, 700, 40), title.Shown, new(text) { FontSize = 24, Bold = true });
        Gui.Label(new Rect(x + 25, y + 70, 690, 130), message.Shown, new(text) { FontSize = 19, RichText = false });
        int pressed = 0;
        if (second == null) {
            if (Gui.Button(new Rect(x + 205, y + 220, 330, 60), first.Shown, Button(19, isFirst: true))) pressed = 1;
        } else {
            if (Gui.Button(new Rect(x + 25, y + 220, 330, 60), first.Shown, Button(19, isFirst: true))) pressed = 1;
            if (Gui.Button(new Rect(x + 385, y + 220, 330, 60), second.Shown, Button(19, isFirst: false))) pressed = 2;
        }
        Gui.Matrix = matrix;
        if (pressed > 0) StartPace.Hurry();
        return pressed;
    }

    /// <summary>A small button at a corner of a panel that ends the program.</summary>
    public static bool DrawQuit(Rect panel, float scale) =>
        Gui.Button(new Rect(panel.XMax - 140 * scale, panel.Y - 48 * scale, 140 * scale, 40 * scale),
            new StartText("START_QUIT").Shown, Button(MathF.Round(17 * scale), isFirst: false));

    /// <summary>The first one has the accent.</summary>
    public static GuiStyle Button(float fontSize, bool isFirst) {
        var style = new GuiStyle(GuiStyle.Button) { FontSize = fontSize, Wrap = true };
        if (isFirst) (style.Normal, style.Hovered, style.Pressed) = (style.Pressed, style.Pressed, style.Hovered);
        return style;
    }
}
