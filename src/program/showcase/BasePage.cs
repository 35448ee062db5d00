/*
 * Lays out a titled page of equal cards, three to a row, on a canvas of 1920 by 1080. The
 * constructor builds the cards up front and keeps each text label under its card's name; later
 * calls reach the card through that label's parent, so a name that the constructor was not given
 * throws. Text is replaced in place, a bar is made on first use and then resized, and table rows
 * are added as new pieces on top.
 */
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>A page with a card for each part of a tour: a name, and what happens there in lines, a table or a bar.</summary>
sealed class BasePage {
    const float Width = 528, Height = 304, Gap = 24, Edge = 28, Top = 112;
    const int Columns = 3;

    readonly Dictionary<string, Label> cards = [];
    readonly Dictionary<string, Image> bars = [];

    public BasePage(Transform parent, string title, params ReadOnlySpan<string> names) {
        var canvas = new SceneObject("Page", parent).Add<Canvas>();
        canvas.ReferenceSize = new(1920, 1080);
        var night = new SceneObject("Night", canvas.Transform).Add<Image>();
        night.Colour = Pieces.Night;
        night.Rect.Fill();
        var page = Pieces.Place(canvas.Transform, "Cards");
        // Rounds the number of rows up: six names give (6 + 2) / 3 = 2 rows, so the page is 1632
        // wide and 112 + 2 * 328 - 24 = 744 high.
        page.Size = new(Columns * (Width + Gap) - Gap, Top + (names.Length + Columns - 1) / Columns * (Height + Gap) - Gap);
        page.SceneObject.Add<Appear>();
        Pieces.Text(page, title, 44).Rect.At(0, 0, page.Size.X, 72);
        for (int i = 0; i < names.Length; i++) {
            var card = Pieces.Plate(page, Pieces.Slate, names[i]);
            card.Rect.At(i % Columns * (Width + Gap), Top + i / Columns * (Height + Gap), Width, Height);
            Pieces.Text(card.Transform, names[i], 44, Pieces.Accent).Rect.At(Edge, Edge - 8, Width - 2 * Edge, 60);
            cards[names[i]] = Pieces.Text(card.Transform, "", 28, align: TextAlign.Left | TextAlign.Top);
            cards[names[i]].Rect.At(Edge, Row(0), Width - 2 * Edge, Height - Row(0));
        }
    }

    /// <summary>
    /// Row 0 starts at 90, below the name, and row 4 ends at 290, so five rows fit a card 304 high.
    /// </summary>
    static float Row(int number) => Edge + 62 + number * 40;

    public void Tell(string name, string text) => cards[name].Text = text;

    /// <summary>How much is done, from 0 to 1, in a bar at the foot of its card.</summary>
    public void Fill(string name, float part) {
        var card = cards[name].Transform.Parent!;
        if (!bars.TryGetValue(name, out var bar)) {
            Pieces.Plate(card, Pieces.Night, "Way").Rect.At(Edge, Height - 88, Width - 2 * Edge, 48);
            bars[name] = bar = Pieces.Plate(card, Pieces.Accent, "Bar");
        }
        // At least 24 wide, so that the bar shows even at 0; at 1 it is 472, as wide as its way.
        bar.Rect.At(Edge, Height - 88, Math.Max(24, part * (Width - 2 * Edge)), 48);
    }

    /// <summary>Rows of a table; the first one names the columns.</summary>
    public void List(string name, IReadOnlyList<(string First, string Second)> rows) {
        var card = cards[name].Transform.Parent!;
        for (int i = 0; i < rows.Count; i++) {
            var colour = i == 0 ? Pieces.Quiet : Pieces.Paper;
            if (i % 2 == 1) Pieces.Plate(card, Pieces.Night, "Row").Rect.At(Edge - 12, Row(i), Width - 2 * Edge + 24, 40);
            Pieces.Text(card, rows[i].First, 28, colour).Rect.At(Edge, Row(i), 300, 40);
            Pieces.Text(card, rows[i].Second, 28, colour, TextAlign.Right | TextAlign.Middle).Rect.At(Width - Edge - 160, Row(i), 160, 40);
        }
    }
}
