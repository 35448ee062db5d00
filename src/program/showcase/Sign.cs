/*
 * OnStart builds a canvas, a plate and a label below this object. Show writes words and colour and
 * fits the plate to them, whenever Text or Colour is set. OnLateUpdate moves the plate to where
 * the object is on the screen.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Words on a plate that stays over its object, from wherever one looks. Without words there is no plate.</summary>
public sealed class Sign : Component {
    const float Edge = 0.6f, Height = 1.5f;     // in lines

    Canvas? canvas;
    Image? plate;
    Label? label;

    /// <summary>What it says.</summary>
    [Stored] public string Text { get; set => Show(field = value); } = "";
    /// <summary>Of a screen with 1080 rows.</summary>
    [Stored] public float Size { get; set; } = 34;
    /// <summary>Of the plate.</summary>
    [Stored] public Colour Colour { get; set => Show(Text, field = value); } = Pieces.Panel;
    /// <summary>Of the words.</summary>
    [Stored] public Colour Ink { get; set; } = Pieces.Paper;

    protected override void OnStart() {
        canvas = new SceneObject("Sign", Transform).Add<Canvas>();
        (canvas.ReferenceSize, canvas.SortingOrder) = (new(1920, 1080), -1);
        plate = Pieces.Plate(canvas.Transform, Colour);
        plate.PointerTarget = false;
        plate.Rect.SetAnchors(default, default);
        label = Pieces.Text(plate.Transform, Text, Size, Ink, TextAlign.Centre | TextAlign.Middle);
        label.Rect.Fill();
        Show(Text);
    }

    void Show(string text, Colour? colour = null) {
        // Text and Colour can be set before OnStart has built anything; OnStart reads both itself.
        if (plate == null || label == null) return;
        (label.Text, plate.Colour) = (text, colour ?? plate.Colour);
        // With a Size of 34 the plate is 51 high and 40.8 wider than its words.
        plate.Rect.Size = new(label.Measure(text, 1600).X + 2 * Edge * Size, Size * Height);
    }

    protected override void OnLateUpdate() {
        if (plate == null || canvas == null || Camera.Main is not { } eye) return;
        var at = eye.WorldToScreen(Transform.Position);
        // Z is not above zero for an object behind the eye, so its plate is hidden.
        plate.SceneObject.Active = Text.Length > 0 && at.Z > 0;
        // Rounds to whole pixels before the change to canvas units: at a scale of 1.5, 300.4
        // becomes 300 and then 200.
        plate.Rect.AnchoredPosition = new Vector2(MathF.Round(at.X), MathF.Round(at.Y)) / canvas.Scale;
    }
}
