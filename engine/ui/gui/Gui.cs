using Engine.Graphics;

namespace Engine.UI;

/// <summary>
/// Controls without objects, for developer panels: only inside OnGui, in pixels from the upper left, y down.
/// Without a place a control flows in the row, column, area, scroll view or window around it.
/// </summary>
public static partial class Gui {
    /// <summary>As width or height: all there is.</summary>
    public const float Full = float.MaxValue;

    // ---- in the flow ----

    /// <summary>A text.</summary>
    public static void Label(string text, GuiStyle? style = null, float width = 0, float height = 0) =>
        DrawText(text, style ??= GuiStyle.Label, Flow(text, style, width, height));

    /// <summary>A text in a frame.</summary>
    public static void Box(string text, GuiStyle? style = null, float width = 0, float height = 0) =>
        DrawBox(text, style ??= GuiStyle.Box, Flow(text, style, width, height));

    /// <summary>True when it was pressed and released.</summary>
    public static bool Button(string text, GuiStyle? style = null, float width = 0, float height = 0) =>
        DoButton(text, style ??= GuiStyle.Button, Flow(text, style, width, height));

    /// <summary>Gives its new state.</summary>
    public static bool Toggle(bool on, string text = "", GuiStyle? style = null, float width = 0, float height = 0) =>
        DoToggle(on, text, style ??= GuiStyle.Toggle, Flow(text, style, width, height));

    /// <summary>Buttons in rows, one of which is chosen; gives its number.</summary>
    public static int Choice(int selected, IReadOnlyList<string> texts, int columns, GuiStyle? style = null, float width = 0, float height = 0) =>
        DoChoice(selected, texts, columns, style ??= GuiStyle.Button, FlowGrid(texts, columns, style, width, height));

    /// <summary>Room between controls. Full pushes the rest to the edge.</summary>
    public static void Space(float size = Full) {
        if (isMeasuring) tree.AddLeaf(groupIsRow ? new(size, 0) : new(0, size), default, null);
        else tree.Next();
    }

    /// <summary>Free room, to draw in at fixed places; gives where it is.</summary>
    public static Rect Room(float width, float height) {
        if (!isMeasuring) return tree.Next();
        tree.AddLeaf(new(width, height), default, null);
        return default;
    }

    // ---- at a fixed place, counted from the corner of the window, area or scroll view around it ----

    /// <summary>A text at a place.</summary>
    public static void Label(Rect place, string text, GuiStyle? style = null) => DrawText(text, style ?? GuiStyle.Label, Fixed(place));

    /// <summary>A text in a frame at a place.</summary>
    public static void Box(Rect place, string text, GuiStyle? style = null) => DrawBox(text, style ?? GuiStyle.Box, Fixed(place));

    /// <summary>A button at a place.</summary>
    public static bool Button(Rect place, string text, GuiStyle? style = null) => DoButton(text, style ?? GuiStyle.Button, Fixed(place));

    /// <summary>A toggle at a place.</summary>
    public static bool Toggle(Rect place, bool on, string text = "", GuiStyle? style = null) => DoToggle(on, text, style ?? GuiStyle.Toggle, Fixed(place));

    /// <summary>A choice at a place.</summary>
    public static int Choice(Rect place, int selected, IReadOnlyList<string> texts, int columns, GuiStyle? style = null) =>
        DoChoice(selected, texts, columns, style ?? GuiStyle.Button, Fixed(place));

    /// <summary>A texture over a place; with its own shape it stands in the middle.</summary>
    public static void Picture(Rect place, Texture texture, bool keepShape = false) {
        if (!isDrawing) return;
        place = Fixed(place);
        if (keepShape && texture.Width > 0 && texture.Height > 0) {
            float scale = Math.Min(place.Width / texture.Width, place.Height / texture.Height);
            var size = new Vector2(texture.Width, texture.Height) * scale;
            place = new(place.Centre - size / 2, size);
        }
        GuiPainter.Picture(place, texture, Colour);
    }

    /// <summary>The height of a text that is drawn next, in a place of this width.</summary>
    public static float HeightOf(string text, GuiStyle style, float width) {
        var layout = NextText();
        textCount--;                                    // the same one is drawn
        return Measure(layout, text, style, style.Wrap ? Math.Max(1, width - style.Padding.Both(0)) : 0).Y + style.Padding.Both(1);
    }

    // ---- groups ----

    /// <summary>Controls side by side.</summary>
    public static GuiScope Row(GuiStyle? style = null, float width = 0, float height = 0) => OpenGroup(true, style, width, height);

    /// <summary>Controls one below the other.</summary>
    public static GuiScope Column(GuiStyle? style = null, float width = 0, float height = 0) => OpenGroup(false, style, width, height);

    /// <summary>A column at a place.</summary>
    public static GuiScope Area(Rect place, GuiStyle? style = null) => OpenArea(place, style);

    /// <summary>A column of which a part is seen, from the offset on.</summary>
    public static GuiScope Scroll(ref Vector2 offset, float width = Full, float height = Full) => OpenScroll(ref offset, width, height);

    /// <summary>A window with a title. Gives its place, which changes when it is dragged, and grows until everything fits.</summary>
    public static Rect Window(int id, Rect place, Action<int> content, string title = "", GuiStyle? style = null, float minWidth = 0, float minHeight = 0) =>
        DoWindow(id, place, content, title, style ?? GuiStyle.Window, new(minWidth, minHeight));

    /// <summary>Inside a window: where it can be taken to move it, counted from its corner; none: everywhere. Controls called before it come first.</summary>
    public static void DragWindow(Rect? strip = null) => TakeWindow(strip);

    /// <summary>Multiplies all colours; white at the beginning of every OnGui.</summary>
    public static Colour Colour { get; set; } = Colour.White;

    /// <summary>Moves, turns and scales what follows, also the places where it is hit; nothing at the beginning of every OnGui.</summary>
    public static Matrix4 Matrix { get; set; } = Matrix4.Identity;
}

/// <summary>Ends a group of controls when it is disposed.</summary>
public readonly ref struct GuiScope {
    internal readonly ref Vector2 Offset;
    internal readonly int Kind;

    internal GuiScope(int kind) => Kind = kind;
    internal GuiScope(int kind, ref Vector2 offset) { Kind = kind; Offset = ref offset; }

    /// <summary>Ends the group.</summary>
    public void Dispose() => Gui.Close(this);
}
