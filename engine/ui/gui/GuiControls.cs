/*
 * Runs a component's GUI code twice for an event or a drawing. The first pass measures and builds
 * the tree; the second walks that tree in the same order and either handles the event or draws.
 * Places, text layouts and control ids are found by counting calls, so both passes must make the
 * same calls in the same order. What is held or dragged stays in static fields from one event to
 * the next, while Push and Close save and restore the surroundings of a group. Drawing also notes
 * the boxes that controls cover, by which events find the component and window under the mouse.
 */
using Engine.Scenes;

namespace Engine.UI;

public static partial class Gui {
    const int GroupScope = 0, AreaScope = 1, ScrollScope = 2;
    const float WheelStep = 60;

    /// <summary>Of the bar beside what is scrolled.</summary>
    internal const float BarWidth = 10;

    /// <summary>A control, told apart by its component and its place in the order of calls.</summary>
    readonly record struct ControlId(int Owner, int Number);

    /// <summary>
    /// The surroundings of a group, taken before it changed them, so that closing can put them
    /// back. Group is its own position in the tree; View is set only for scroll views.
    /// </summary>
    struct Level { public Vector2 Origin; public Rect? Clip; public bool IsRow; public int Group, Window; public Rect View; }

    static readonly GuiTree tree = new();
    /// <summary>
    /// Reused by order of calls: the n-th text of a pass gets the n-th layout, counted by
    /// textCount.
    /// </summary>
    static readonly List<TextLayout> layouts = [];
    static readonly Stack<Level> levels = new();
    /// <summary>
    /// When isMeasuring and isDrawing are both false, the pass handles an event. isUsed means that
    /// a control has already taken the event.
    /// </summary>
    static bool isMeasuring, isDrawing, groupIsRow, isUsed;
    /// <summary>
    /// The origin is added to places in the flow and to fixed ones. The grip is the distance from
    /// the corner of the held bar or dragged window to the point where it was seized.
    /// </summary>
    static Vector2 origin, grip;
    static Rect? clip;
    /// <summary>
    /// Window is 0 outside windows. Control numbers start at 1 in each pass, so a real id never
    /// equals the default one, which stands for nothing held.
    /// </summary>
    static int owner, window, control, textCount;
    static ControlId held;
    static (int Owner, int Window) dragged;
    static GuiSpot? under;

    // ---- passes ----

    /// <summary>Something is held, so movements matter.</summary>
    internal static bool IsHolding => held != default || dragged != default;

    /// <summary>
    /// The clip counts y down, this result counts it up: on a screen 600 high, a clip from y 100 to
    /// 300 begins at 600 - 300 = 300.
    /// </summary>
    internal static Rect? ClipOnScreen => clip is { } c ? new Rect(c.X, Screen.Height - c.YMax, c.Width, c.Height) : null;

    /// <summary>Both passes of one component.</summary>
    internal static void Run(Component of) {
        // Wraps only between components, because both passes of one must begin at the same layout;
        // otherwise the list could grow on and on.
        textCount = textCount > 4096 ? 0 : textCount;
        int firstText = textCount;
        long stamp = of.Stamp;
        isDrawing = false;
        Begin(of, true);
        try { of.CallGui(); } finally { tree.Close(); }
        if (of.Stamp != stamp) return;                  // it is gone, or switched off
        // Without an event the second pass draws; with one it only reacts.
        isDrawing = GuiPasses.Event.Kind == GuiEventKind.None;
        // Goes back, so that the second pass meets the same layouts that the first one measured.
        textCount = firstText;
        Begin(of, false);
        of.CallGui();
        isDrawing = false;
    }

    internal static void BeginEvent(in GuiEvent e) {
        (isUsed, textCount, isFocusClaimed) = (false, 0, false);
        under = GuiPasses.At(e.Position);
    }

    /// <summary>
    /// Runs after the components have seen the event: Follow still needs the held id on Up to tell
    /// a click.
    /// </summary>
    internal static void EndEvent(in GuiEvent e) {
        if (e.Kind == GuiEventKind.Up) (held, dragged) = (default, default);
        if (e.Kind == GuiEventKind.Down && held != focus) Unfocus();
    }

    /// <summary>A text field that was not drawn any more loses the keyboard.</summary>
    internal static void EndDrawing() { if (!isFocusClaimed) Unfocus(); }

    /// <summary>
    /// The grip and isUsed can stay: one is written whenever something is seized, the other at the
    /// start of an event.
    /// </summary>
    internal static void Forget() {
        layouts.Clear();
        levels.Clear();
        tree.Clear();
        (held, dragged, focus, under, textCount) = (default, default, default, null, 0);
    }

    static void Begin(Component of, bool measures) {
        (isMeasuring, owner, window, control, origin, clip, groupIsRow) = (measures, of.Id, 0, 0, default, null, false);
        (Colour, Matrix) = (Colour.White, Matrix4.Identity);
        levels.Clear();
        if (measures) {
            tree.Clear();
            // The root is a column over the whole screen. Run closes it after measuring, and the
            // second pass steps over it with the first Next.
            tree.Open(false, default, null, null, new(0, 0, Screen.Width, Screen.Height));
        } else { tree.Rewind(); tree.Next(); }
    }

    // ---- places ----

    static TextLayout NextText() {
        // One new layout is enough, since the count moves forward only here, one at a time.
        if (textCount == layouts.Count) layouts.Add(new());
        return layouts[textCount++];
    }

    /// <summary>
    /// Callers give a width of 0 for text that is not to be wrapped.
    /// </summary>
    static Vector2 Measure(TextLayout layout, string text, GuiStyle style, float width) =>
        layout.Set(text, style.Font ?? BuiltInFonts.Default, style.FontSize, style.Bold ? FontStyle.Bold : 0, style.RichText, width);

    /// <summary>
    /// Measuring returns an empty place, as real ones are known only once the tree is closed. A
    /// text of 40.3 by 15.2 with paddings of 12 and 6 in all asks for 53 by 22.
    /// </summary>
    static Rect Flow(string text, GuiStyle style, float width, float height, float least = 0) {
        if (!isMeasuring) return Moved(tree.Next());
        var layout = NextText();
        textCount--;                                    // the same one is drawn
        var size = Measure(layout, text, style, 0);
        // An empty text still takes the height of a line.
        if (size.Y == 0) size.Y = layout.LineHeight;
        var content = new Vector2(Math.Max(least, MathF.Ceiling(size.X) + style.Padding.Both(0)), MathF.Ceiling(size.Y) + style.Padding.Both(1));
        tree.AddLeaf(new(width, height), content, style.Margin, style.Wrap ? style : null, layout, text);
        return default;
    }

    /// <summary>
    /// Cells are all as large as the largest text needs. Seven texts in 3 columns make (7 + 2) / 3
    /// = 3 rows; cells 50 wide with a gap of 4 make 54 * 3 - 4 = 158.
    /// </summary>
    static Rect FlowGrid(IReadOnlyList<string> all, int columns, GuiStyle style, float width, float height) {
        if (!isMeasuring) return Moved(tree.Next());
        var cell = Vector2.Zero;
        int first = textCount;
        foreach (var text in all) cell = Vector2.Max(cell, Measure(NextText(), text, style, 0));
        // DoChoice takes the same layouts again, one for each text.
        textCount = first;
        columns = Math.Clamp(columns, 1, Math.Max(1, all.Count));
        int rows = (all.Count + columns - 1) / columns;
        var gap = new Vector2(Math.Max(style.Margin.Left, style.Margin.Right), Math.Max(style.Margin.Top, style.Margin.Bottom));
        cell = new(MathF.Ceiling(cell.X) + style.Padding.Both(0), MathF.Ceiling(cell.Y) + style.Padding.Both(1));
        tree.AddLeaf(new(width, height), (cell + gap) * new Vector2(columns, rows) - gap, style.Margin);
        return default;
    }

    static Rect Moved(Rect place) => place with { X = place.X + origin.X, Y = place.Y + origin.Y };

    static Rect Fixed(Rect place) => Moved(place);

    // The box on the screen, y down, cut by the scroll views around it.
    static Rect OnScreen(Rect place) {
        // A turned rectangle becomes the upright box around it, so the box can be larger than what
        // is seen.
        var box = new Bounds(new(place.Centre, 0), new(place.Size / 2, 0)).Transformed(Matrix);
        return Common(Rect.Between(box.Min.X, box.Min.Y, box.Max.X, box.Max.Y), clip);
    }

    static Rect Common(Rect a, Rect? with) {
        if (with is not { } b) return a;
        float x = Math.Max(a.X, b.X), y = Math.Max(a.Y, b.Y);
        // Rectangles that don't meet give size 0, not a negative one: 0 to 10 with 20 to 30 gives
        // 20 to 20.
        return Rect.Between(x, y, Math.Max(x, Math.Min(a.XMax, b.XMax)), Math.Max(y, Math.Min(a.YMax, b.YMax)));
    }

    /// <summary>
    /// Undoes the Matrix, so that a point on the screen can be compared with places as the controls
    /// know them.
    /// </summary>
    static Vector2 ToPanel(Vector2 point) {
        if (Matrix == Matrix4.Identity) return point;
        var p = Matrix.Inverse.Point(new(point, 0));
        return new(p.X, p.Y);
    }

    /// <summary>
    /// The place is compared before the Matrix, the clip on the screen, because OnScreen has
    /// already applied the Matrix to the clip.
    /// </summary>
    static bool IsOver(Rect place, Vector2 point) => place.Contains(ToPanel(point)) && (clip == null || clip.Value.Contains(point));

    // Only the foremost thing under the mouse gets what it does.
    static bool IsMine => under is { } spot && spot.Owner == owner && spot.Window == window;

    // ---- controls ----

    static ControlId NextId() => new(owner, ++control);

    /// <summary>Follows presses on a place; true when it was clicked.</summary>
    static bool Follow(ControlId id, Rect place) {
        if (isMeasuring || isDrawing) return false;
        var e = GuiPasses.Event;
        // The first control in the order of calls takes the press; isUsed keeps it from those that
        // follow.
        if (e.Kind == GuiEventKind.Down && e.Button == 0 && !isUsed && IsMine && IsOver(place, e.Position)) (held, isUsed) = (id, true);
        return e.Kind == GuiEventKind.Up && e.Button == 0 && held == id && IsOver(place, e.Position);
    }

    /// <summary>
    /// Also notes the box for later hits, so a control must ask while it is drawn, or the mouse
    /// won't find it.
    /// </summary>
    static ControlState StateOf(ControlId id, Rect place) {
        GuiPasses.AddSpot(new(OnScreen(place), owner, window));
        bool isOver = IsOver(place, GuiPasses.Mouse);
        // Held but left by the mouse, it is only highlighted, as letting go there is no click.
        if (held == id) return isOver ? ControlState.Pressed : ControlState.Highlighted;
        return isOver && held == default && GuiPasses.At(GuiPasses.Mouse) is { } spot && spot.Owner == owner && spot.Window == window
            ? ControlState.Highlighted : ControlState.Normal;
    }

    static void DrawText(string text, GuiStyle style, Rect place) => Draw(text, style, place, style.Normal);

    static void DrawBox(string text, GuiStyle style, Rect place) {
        if (isDrawing) GuiPasses.AddSpot(new(OnScreen(place), owner, window));
        Draw(text, style, place, style.Normal);
    }

    static void Draw(string text, GuiStyle style, Rect place, in GuiLook look, bool framed = true) {
        // Taken before any return, so that passes which don't draw count the text too.
        var layout = NextText();
        if (!isDrawing) return;
        if (framed && look.Background != null) GuiPainter.Picture(place, look.Background, Colour, style.Border);
        var p = style.Padding;
        var inner = new Rect(place.X + p.Left, place.Y + p.Top, Math.Max(0, place.Width - p.Both(0)), Math.Max(0, place.Height - p.Both(1)));
        if (text.Length == 0) return;
        // Wrapping needs the final width, which was not known while measuring.
        Measure(layout, text, style, style.Wrap ? Math.Max(1, inner.Width) : 0);
        GuiPainter.Text(layout, inner, style, look.Text * Colour);
    }

    static bool DoButton(string text, GuiStyle style, Rect place) {
        var id = NextId();
        bool clicked = Follow(id, place);
        Draw(text, style, place, isDrawing ? style.In(StateOf(id, place)) : style.Normal);
        return clicked;
    }

    static bool DoToggle(bool on, string text, GuiStyle style, Rect place) {
        var id = NextId();
        if (Follow(id, place)) on = !on;
        if (isDrawing) {
            var state = StateOf(id, place);
            // The box stands in the left padding: with 24 there and a place 20 high, it is 16 wide
            // and begins 2 below the top.
            float side = Math.Min(Math.Max(0, style.Padding.Left - 8), place.Height);
            var box = new Rect(place.X + 2, place.Y + (place.Height - side) / 2, side, side);
            // The pressed look means on, so a toggle that is off shows the highlighted one while
            // it is held.
            var look = on ? style.Pressed : style.In(state == ControlState.Pressed ? ControlState.Highlighted : state);
            GuiPainter.Picture(box, look.Background, Colour, style.Border);
        }
        Draw(text, style, place, style.Normal, framed: false);
        return on;
    }

    static int DoChoice(int selected, IReadOnlyList<string> all, int columns, GuiStyle style, Rect place) {
        columns = Math.Clamp(columns, 1, Math.Max(1, all.Count));
        int rows = Math.Max(1, (all.Count + columns - 1) / columns);
        var gap = new Vector2(Math.Max(style.Margin.Left, style.Margin.Right), Math.Max(style.Margin.Top, style.Margin.Bottom));
        // Reverses the sum in FlowGrid: (158 + 4) / 3 - 4 = 50. A fixed place is divided in the
        // same way.
        var cell = new Vector2((place.Width + gap.X) / columns, (place.Height + gap.Y) / rows) - gap;
        for (int i = 0; i < all.Count; i++) {
            var id = NextId();
            var at = new Rect(place.X + i % columns * (cell.X + gap.X), place.Y + i / columns * (cell.Y + gap.Y), cell.X, cell.Y);
            if (Follow(id, at)) selected = i;
            var state = isDrawing ? StateOf(id, at) : ControlState.Normal;
            Draw(all[i], style, at, i == selected ? style.Pressed : style.In(state));
        }
        return selected;
    }

    // ---- groups ----

    static void Push(int group, bool isRow) {
        // Must come before origin, clip or window are changed for the group, or closing would
        // restore the wrong values.
        levels.Push(new() { Origin = origin, Clip = clip, IsRow = groupIsRow, Group = group, Window = window });
        groupIsRow = isRow;
    }

    static GuiScope OpenGroup(bool isRow, GuiStyle? style, float width, float height) {
        if (isMeasuring) tree.Open(isRow, new(width, height), style?.Padding, style?.Margin);
        else {
            var place = Moved(tree.Next());
            if (style != null) Frame(place, style);
        }
        Push(tree.Position, isRow);
        return new(GroupScope);
    }

    static void Frame(Rect place, GuiStyle style) {
        if (!isDrawing) return;
        GuiPasses.AddSpot(new(OnScreen(place), owner, window));
        if (style.Normal.Background != null) GuiPainter.Picture(place, style.Normal.Background, Colour, style.Border);
    }

    static GuiScope OpenArea(Rect place, GuiStyle? style) {
        if (isMeasuring) tree.Open(false, default, style?.Padding, null, place);
        else if (style != null) Frame(Moved(tree.Next()), style);
        else tree.Next();
        Push(tree.Position, false);
        // Only after the frame was placed, which still counts from the outer corner.
        origin += place.Position;
        return new(AreaScope);
    }

    static GuiScope OpenScroll(ref Vector2 offset, float width, float height) {
        if (isMeasuring) {
            tree.Open(false, new(width, height), null, GuiStyle.Button.Margin, isScroll: true);
            Push(tree.Position, false);
            return new(ScrollScope, ref offset);
        }
        var view = Moved(tree.Next());
        Push(tree.Position, false);
        var content = tree.ContentOf(tree.Position);
        // Content 500 high in a view of 200 allows offsets from 0 to 300; content that fits forces
        // 0. The caller's variable is changed directly.
        offset = Vector2.Clamp(offset, default, Vector2.Max(default, content - view.Size));
        if (isDrawing) GuiPasses.AddSpot(new(OnScreen(view), owner, window));
        var level = levels.Pop();
        // Close needs the view for the bar and the wheel, but Push doesn't know it.
        levels.Push(level with { View = view });
        clip = OnScreen(view);
        origin -= offset;
        return new(ScrollScope, ref offset);
    }

    internal static void Close(GuiScope scope) {
        if (levels.Count == 0) return;                  // an error has ended the pass
        var level = levels.Pop();
        (origin, clip, groupIsRow, window) = (level.Origin, level.Clip, level.IsRow, level.Window);
        if (isMeasuring) { tree.Close(); return; }
        // Runs after the content and with the outer surroundings restored, so an inner scroll view
        // gets the wheel first and the bar doesn't move with the content.
        if (scope.Kind == ScrollScope) FollowScroll(ref scope.Offset, level.View, tree.ContentOf(level.Group));
        tree.Leave(level.Group);
    }

    // The wheel, and a bar at the edge that shows how much there is and can be dragged.
    static void FollowScroll(ref Vector2 offset, Rect view, Vector2 content) {
        // Counted even when no bar is shown, so that the ids of later controls don't shift when
        // content begins to overflow.
        var id = NextId();
        var hidden = Vector2.Max(default, content - view.Size);
        var e = GuiPasses.Event;
        if (hidden.Y > 0.5f) {
            // A view of 200 over content of 500 gives a bar of 80 and a way of 120; offset 150 of
            // 300 puts it at 60. It never gets shorter than 24.
            float length = Math.Max(24, view.Height * view.Height / content.Y), way = view.Height - length;
            var bar = new Rect(view.XMax - BarWidth + 4, view.Y + way * offset.Y / hidden.Y, BarWidth - 4, length);
            if (isDrawing) {
                var state = StateOf(id, bar);
                GuiPainter.Picture(bar, null, new Colour(1, 1, 1, state == ControlState.Normal ? 0.25f : 0.5f) * Colour);
            } else {
                bool wasHeld = held == id;
                Follow(id, bar);
                // Remembered once, at the press, so that the bar doesn't jump to the mouse.
                if (!wasHeld && held == id) grip = ToPanel(e.Position) - bar.Position;
                if (held == id && way > 0) offset.Y = Calc.Clamp((ToPanel(e.Position).Y - grip.Y - view.Y) / way, 0, 1) * hidden.Y;
            }
        }
        // With nothing hidden the wheel stays unused, for a scroll view further out.
        if (isDrawing || e.Kind != GuiEventKind.Wheel || isUsed || !IsMine || hidden == default || !IsOver(view, e.Position)) return;
        isUsed = true;
        var step = new Vector2(e.Wheel.X, -e.Wheel.Y) * WheelStep;
        // When nothing is hidden above or below, the ordinary wheel scrolls sideways.
        if (hidden.Y <= 0.5f) step.X += step.Y;
        offset = Vector2.Clamp(offset + step, default, hidden);
    }

    // ---- windows ----

    static Rect DoWindow(int id, Rect place, Action<int> content, string title, GuiStyle style, Vector2 least) {
        // Hashed with a second value, so that id 0 is not taken for window 0, which means none.
        // The result differs between runs of the program, so it must not be stored.
        int number = HashCode.Combine(id, 1);
        place.Size = Vector2.Max(place.Size, least);
        if (isMeasuring) tree.Open(false, default, style.Padding, null, place);
        else place.Size = tree.Next().Size;
        Push(tree.Position, false);
        window = number;
        if (!isMeasuring && !isDrawing && dragged == (owner, number)) {
            place.Position = ToPanel(GuiPasses.Event.Position) - grip;
            // So much of it stays on the screen that it can be taken again.
            place.Position = Vector2.Clamp(place.Position, new(40 - place.Width, 0), Vector2.Max(default, new(Screen.Width - 40, Screen.Height - 20)));
        }
        var (outer, colour) = (Moved(place), Colour);
        if (isDrawing) {
            Frame(outer, style);
            DrawTitle(title, style, outer);
        } else NextText();
        origin = outer.Position;
        // Even if the content throws, the colour and surroundings are restored. Groups opened in
        // it must be closed in it, as the topmost level is taken for the window's own.
        try { content(id); } finally {
            Colour = colour;
            if (levels.Count > 0) {
                var level = levels.Pop();
                (origin, clip, groupIsRow, window) = (level.Origin, level.Clip, level.IsRow, level.Window);
                if (isMeasuring) tree.Close(grows: true); else tree.Leave(level.Group);
            }
        }
        return place;
    }

    static void DrawTitle(string title, GuiStyle style, Rect place) {
        var layout = NextText();
        if (title.Length == 0) return;
        Measure(layout, title, style, 0);
        // The title stands in the top padding, which therefore sets the height of its strip.
        var head = new Rect(place.X + style.Padding.Left, place.Y, place.Width - style.Padding.Both(0), style.Padding.Top);
        GuiPainter.Text(layout, head, style, style.Normal.Text * Colour);
    }

    /// <summary>
    /// Only seizes the window; DoWindow moves it on the events that follow, until EndEvent sees the
    /// release.
    /// </summary>
    static void TakeWindow(Rect? strip) {
        var e = GuiPasses.Event;
        if (isMeasuring || isDrawing || e.Kind != GuiEventKind.Down || e.Button != 0 || isUsed || !IsMine || window == 0) return;
        var at = ToPanel(e.Position);
        if (strip is { } s && !Moved(s).Contains(at)) return;
        (dragged, grip, isUsed) = ((owner, window), at - origin, true);
    }
}
