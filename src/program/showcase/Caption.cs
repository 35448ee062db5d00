using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>A line at an edge of the picture that says what is seen and what can be done.</summary>
public sealed class Caption : Component {
    const float Size = 26, Edge = 20, Border = 10;       // full pages leave little room

    Graphic? plate;
    Label? text;

    /// <summary>The line.</summary>
    [Stored] public string Text { get; set; } = "";

    /// <summary>The corner or edge where it stands, from 0, 0 in the lower left to 1, 1.</summary>
    [Stored] public Vector2 Place { get; set; } = new(0.5f, 0);

    protected override void OnStart() {
        var canvas = new SceneObject("Caption", Transform).Add<Canvas>();
        (canvas.ReferenceSize, canvas.SortingOrder) = (new(1920, 1080), 100);
        plate = Pieces.Plate(canvas.Transform, Pieces.Panel);
        plate.PointerTarget = false;
        text = Pieces.Text(plate.Transform, Text, Size, align: TextAlign.Centre | TextAlign.Middle);
        plate.Rect.SetAnchors(Place, Place);
        plate.Rect.Pivot = Place;
        plate.Rect.AnchoredPosition = (new Vector2(0.5f) - Place) * 2 * Border;
        text.Rect.Fill();
        Show(Text);
    }

    /// <summary>Another line in place of it.</summary>
    public void Show(string line) {
        Text = line;
        if (plate == null || text == null) return;
        text.Text = line;
        plate.Rect.Size = text.Measure(line, 1600) + new Vector2(2 * Edge, Edge / 3);
    }
}
