using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>A page that a tour writes line by line, with figures that run on below.</summary>
sealed class BasePage {
    const float Width = 1440, Height = 640, Edge = 48, Top = 136;

    readonly List<string> told = [];
    readonly Label lines, figures;

    public BasePage(Transform parent, string title) {
        var canvas = new SceneObject("Page", parent).Add<Canvas>();
        canvas.ReferenceSize = new(1920, 1080);
        var night = new SceneObject("Night", canvas.Transform).Add<Image>();
        night.Colour = Pieces.Night;
        night.Rect.Fill();
        var plate = Pieces.Plate(canvas.Transform, Pieces.Ink, "Panel");
        plate.Rect.Size = new(Width, Height);
        plate.SceneObject.Add<Appear>();
        Pieces.Text(plate.Transform, title, 44).Rect.At(Edge, 40, Width - 2 * Edge, 64);
        lines = Pieces.Text(plate.Transform, "", 24, align: TextAlign.Left | TextAlign.Top);
        lines.Rect.At(Edge, Top, Width - 2 * Edge, Height - Top - 120);
        figures = Pieces.Text(plate.Transform, "", 24, Pieces.Accent);
        figures.Rect.At(Edge, Height - 96, Width - 2 * Edge, 56);
    }

    /// <summary>Adds a line. One that begins like the last one takes its place.</summary>
    public void Tell(string line) {
        if (told.Count > 0 && told[^1].StartsWith(line[..8], StringComparison.Ordinal)) told[^1] = line; else told.Add(line);
        lines.Text = string.Join("\n\n", told);
    }

    public void Count(string text) => figures.Text = text;
}
