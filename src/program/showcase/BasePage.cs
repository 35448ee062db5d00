using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>A page with a card for each part of a tour: a picture, a name, and what has happened there.</summary>
sealed class BasePage {
    const float Width = 528, Height = 304, Gap = 24, Edge = 28, Top = 112;
    const int Columns = 3;

    readonly Dictionary<string, Label> cards = [];

    public BasePage(Transform parent, string title, IReadOnlyList<Sprite> pictures, params ReadOnlySpan<string> names) {
        var canvas = new SceneObject("Page", parent).Add<Canvas>();
        canvas.ReferenceSize = new(1920, 1080);
        var night = new SceneObject("Night", canvas.Transform).Add<Image>();
        night.Colour = Pieces.Night;
        night.Rect.Fill();
        var page = Pieces.Place(canvas.Transform, "Cards");
        page.Size = new(Columns * (Width + Gap) - Gap, Top + (names.Length + Columns - 1) / Columns * (Height + Gap) - Gap);
        page.SceneObject.Add<Appear>();
        Pieces.Text(page, title, 44).Rect.At(0, 0, page.Size.X, 72);
        for (int i = 0; i < names.Length; i++) {
            var card = Pieces.Plate(page, Pieces.Slate, names[i]);
            card.Rect.At(i % Columns * (Width + Gap), Top + i / Columns * (Height + Gap), Width, Height);
            var picture = new SceneObject("Picture", card.Transform).Add<Image>();
            picture.Sprite = pictures[i];
            picture.Rect.At(Edge, Edge, 96, 96);
            Pieces.Text(card.Transform, names[i], 44, Pieces.Accent).Rect.At(Edge + 120, Edge, Width - 2 * Edge - 120, 96);
            cards[names[i]] = Pieces.Text(card.Transform, "", 28, align: TextAlign.Left | TextAlign.Top);
            cards[names[i]].Rect.At(Edge, Edge + 112, Width - 2 * Edge, Height - 2 * Edge - 112);
        }
    }

    public void Tell(string name, string text) => cards[name].Text = text;
}
