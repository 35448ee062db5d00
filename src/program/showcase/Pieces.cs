using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>What the panels of the showcases are built of. Places count from the upper left.</summary>
static class Pieces {
    public static readonly Colour
        Night = Colour.Parse("#141A28"),
        Ink = Colour.Parse("#1C2333"),
        Panel = Ink with { A = 0.9f },
        Slate = Colour.Parse("#2A3349"),
        Paper = Colour.Parse("#F4EFE6"),
        Quiet = Colour.Parse("#A9A7C4"),
        Accent = Colour.Parse("#FFB45A"),
        Plain = Colour.Parse("#4A5878"),
        Warning = Colour.Parse("#E2604A");

    /// <summary>Puts a rectangle at a place of its parent.</summary>
    public static UIRect At(this UIRect rect, float x, float y, float width, float height) {
        rect.SetAnchors(Vector2.UnitY, Vector2.UnitY);
        rect.Size = new(width, height);
        rect.AnchoredPosition = new Vector2(x, -y) + (rect.Pivot - Vector2.UnitY) * rect.Size;
        return rect;
    }

    /// <summary>A canvas that takes up the same part of small and large windows.</summary>
    public static Canvas Screen() {
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        canvas.ReferenceSize = new(1920, 1080);
        return canvas;
    }

    public static UIRect Place(Transform parent, string name = "Place") => new SceneObject(name, parent).Add<UIRect>();

    /// <summary>A plate with round corners.</summary>
    public static Image Plate(Transform parent, Colour colour, string name = "Plate") {
        var plate = new SceneObject(name, parent).Add<Image>();
        (plate.Sprite, plate.Kind, plate.Colour) = (Asset.BuiltIn<Sprite>("UI/Plate"), ImageKind.Sliced, colour);
        return plate;
    }

    public static Label Text(Transform parent, string text, float size = 20, Colour? colour = null, TextAlign align = TextAlign.Left | TextAlign.Middle) {
        var label = new SceneObject(text.Length > 24 ? text[..24] : text, parent).Add<Label>();
        (label.Text, label.FontSize, label.Colour, label.Align, label.PointerTarget) = (text, size, colour ?? Paper, align, false);
        return label;
    }

    /// <summary>A built-in control that gives way when it is pressed.</summary>
    public static T Control<T>(Transform parent, string? text = null, string? template = null) where T : Selectable {
        var made = Asset.BuiltIn<ObjectTemplate>("UI/" + (template ?? typeof(T).Name))!.Instantiate(parent);
        if (text != null) made.GetBelow<Label>()!.Text = text;
        if (typeof(T) != typeof(ScrollBar) && template == null) made.Add<PressFeel>();
        return made.Get<T>()!;
    }

    /// <summary>The one that counts among its neighbours, in the accent colour; or one like all others again.</summary>
    public static void Stress(this Button button, bool isStressed = true) {
        float tint = isStressed ? 0.94f : 0.77f;        // brighter under the pointer
        (button.TargetGraphic!.Colour, button.NormalTint) = (isStressed ? Accent : Plain, new(tint, tint, tint));
        button.SceneObject.GetBelow<Label>()!.Colour = isStressed ? Night : Paper;
    }

    /// <summary>A window for developers inside OnGui. On a screen with fewer than 720 rows it is smaller, so that the scene beside it is still seen.</summary>
    public static Rect Window(int id, Rect place, Action<int> content, string title, float minWidth = 0) {
        Gui.Matrix = Matrix4.Pose(default, Quaternion.Identity, new(Math.Min(1, Math.Min(Engine.Screen.Width, Engine.Screen.Height) / 720f)));
        return Gui.Window(id, place, content, title, minWidth: minWidth);
    }

    public static UIRect Rect(this Component c) => (UIRect)c.Transform;

    /// <summary>Children one below the other, or side by side.</summary>
    public static LineLayout Line(Transform parent, bool vertical, float spacing,
        Axes control = Axes.None, Axes expand = Axes.None, Align align = Align.MiddleLeft) {
        var line = new SceneObject(vertical ? "Column" : "Row", parent).Add<LineLayout>();
        (line.Vertical, line.Spacing, line.ControlSize, line.Expand, line.ChildAlign) = (vertical, spacing, control, expand, align);
        return line;
    }

    /// <summary>How large something wants to be in a layout; -1: no wish.</summary>
    public static T Wants<T>(this T c, float width, float height, float flexibleWidth = -1, float flexibleHeight = -1) where T : Component {
        var element = c.SceneObject.Get<LayoutElement>() ?? c.SceneObject.Add<LayoutElement>();
        (element.MinSize, element.PreferredSize, element.FlexibleSize) = (new(width, height), new(width, height), new(flexibleWidth, flexibleHeight));
        return c;
    }
}
