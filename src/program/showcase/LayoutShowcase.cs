/*
 * Builds one page out of nested layouts and changes its size, so that one sees how it adapts.
 * OnStart makes the head, the body with menu and cards, the foot and the corner. OnUpdate takes
 * the size through the four screens until somebody pulls the corner; from then on OnDrag sets it.
 * In both cases OnUpdate then works out the menu, the columns and the caption from the page's
 * present size.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>One page that fits a phone, a tablet, a monitor and a very wide one. It goes from one to the next, or follows its corner when that is pulled.</summary>
public sealed class LayoutShowcase : Component, IPointerDrag {
    /// <summary>
    /// One screen takes 3 s, so the whole round of four takes 12.
    /// </summary>
    const float RestSeconds = 2.2f, MoveSeconds = 0.8f;
    const float NarrowWidth = 700;                      // below it the menu goes, and texts stand below pictures
    static readonly (string Name, Vector2 Size)[] screens = [("Phone", new(420, 900)), ("Tablet", new(1180, 860)), ("Monitor", new(1600, 900)), ("Very wide", new(1840, 788))];

    static readonly (string Title, string Text, string Colour)[] cards = [
        ("Pier 码头", "Boats leave at six and at noon. 船早上六点和中午出发。", "#2B5F8A"), ("Lighthouse 灯塔", "Ninety-eight steps, and then the whole bay at once.", "#C8563C"),
        ("Tea house 茶馆", "Quiet until dusk. 黄昏以前很安静。", "#8A5A3C"), ("Bridge 石桥", "Older than the town. Mind the third stone.", "#8D8A86"),
        ("Market 集市", "Fish on the left, news on the right, everything else in between.", "#9DB35A"), ("Tower 瞭望塔", "The bell rings on the hour. 钟声每小时响一次。", "#5C7F5B"),
        ("Net yard 晒网场", "Green nets dry here when the wind turns.", "#3FA7A3"), ("Steps 石阶", "Two hundred up, two hundred down.", "#A9A7C4")
    ];

    Canvas canvas = null!;
    UIRect page = null!;
    LineLayout menu = null!;
    GridLayout grid = null!;
    Label size = null!;
    float time;
    /// <summary>
    /// Once true it stays so, and the round does not start again.
    /// </summary>
    bool isPulled;
    /// <summary>
    /// From the pointer to the page's corner, with y counted downwards.
    /// </summary>
    Vector2 grip;

    protected override void OnStart() {
        canvas = SceneObject.GetAbove<Canvas>()!;
        SceneObject.Add<GameSound>();
        var frame = Pieces.Plate(Transform, Pieces.Ink, "Screen");
        page = frame.Rect;
        page.Size = screens[0].Size;
        var rows = frame.SceneObject.Add<LineLayout>();
        (rows.Vertical, rows.ControlSize, rows.Expand, rows.Spacing, rows.Padding) = (true, Axes.Both, Axes.Width, 16, new() { Left = 24, Right = 24, Top = 20, Bottom = 24 });

        var head = Pieces.Line(page, false, 16, Axes.Both);
        head.Wants(-1, 56, 1);
        Pieces.Text(head.Transform, "Lantern Bay 灯笼湾", 28).Wants(-1, -1, 1).Wrap = false;
        size = Pieces.Text(head.Transform, "", 20, Pieces.Quiet, TextAlign.Right | TextAlign.Middle);
        size.Wrap = false;

        var body = Pieces.Line(page, false, 16, Axes.Both, Axes.Height, Align.UpperLeft);
        body.Wants(-1, -1, 1, 1);
        menu = Pieces.Line(body.Transform, true, 8, Axes.Both, Axes.Width, Align.UpperLeft);
        menu.Wants(220, -1, 0);
        foreach (string entry in (ReadOnlySpan<string>)["Places 地点", "People 居民", "Boats 船只", "Letters 信件", "Settings 设置"]) Pieces.Control<Button>(menu.Transform, entry).Wants(-1, 48);

        var list = Asset.BuiltIn<ObjectTemplate>("UI/ScrollView")!.Instantiate(body.Transform).Get<ScrollView>()!;
        list.Wants(-1, -1, 1, 1);
        // The content comes with a layout in a line. It has to be gone before the grid is added in
        // the same frame, or both would place the cards.
        list.Content!.SceneObject.Get<LineLayout>()!.DestroyNow();
        grid = list.Content.SceneObject.Add<GridLayout>();
        (grid.Spacing, grid.Padding) = (new(12), new() { Left = 4, Right = 4, Top = 4, Bottom = 4 });
        foreach (var (title, text, colour) in cards) Card(grid.Transform, title, text, Colour.Parse(colour));

        var foot = Pieces.Line(page, false, 12, Axes.Both, align: Align.MiddleRight);
        foot.Wants(-1, 48, 1);
        Pieces.Text(foot.Transform, "Pull the corner 拖动右下角", 16, Pieces.Quiet).Wants(-1, -1, 1);
        Pieces.Control<Button>(foot.Transform, "Go 出发").Wants(140, 48);

        var corner = new SceneObject("Corner", page).Add<Image>();
        (corner.Sprite, corner.Colour) = (Asset.BuiltIn<Sprite>("UI/Round"), Pieces.Accent);
        // The corner is a child of the page, whose layout would otherwise put it in the column
        // below the foot.
        corner.SceneObject.Add<LayoutElement>().IgnoreLayout = true;
        // Fixed to the lower right, so it goes along when the size changes.
        corner.Rect.SetAnchors(Vector2.UnitX, Vector2.UnitX);
        corner.Rect.Size = new(28);
    }

    static void Card(Transform parent, string title, string text, Colour colour) {
        var card = Pieces.Plate(parent, Pieces.Slate, title);
        var column = card.SceneObject.Add<LineLayout>();
        (column.Vertical, column.ControlSize, column.Expand, column.Spacing, column.Padding) = (true, Axes.Both, Axes.Width, 8, new() { Left = 12, Right = 12, Top = 12, Bottom = 12 });
        Pieces.Plate(card.Transform, colour, "Picture").Wants(-1, 72);
        Pieces.Text(card.Transform, title, 20, Pieces.Accent);
        Pieces.Text(card.Transform, text, 16, align: TextAlign.Left | TextAlign.Top).Wants(-1, -1, -1, 1);
    }

    protected override void OnUpdate() {
        if (!isPulled) {
            // On a screen that is taller than wide each page takes the whole width.
            canvas.ReferenceSize = Engine.Screen.Height > Engine.Screen.Width ? page.Size + new Vector2(48) : new(1920, 1080);
            time = (time + Time.RealDelta) % (screens.Length * (RestSeconds + MoveSeconds));
            int now = (int)(time / (RestSeconds + MoveSeconds));
            // Stays 0 during the rest of 2.2 s, then goes from 0 to 1 in 0.8 s.
            float part = Calc.Clamp((time % (RestSeconds + MoveSeconds) - RestSeconds) / MoveSeconds, 0, 1);
            // The curve starts and ends gently. At 5.6 s, now is 1 and part is 0.5, so the page is
            // halfway between tablet and monitor, 1390 by 880. The last screen leads back to the
            // first.
            page.Size = Vector2.Lerp(screens[now].Size, screens[(now + 1) % screens.Length].Size, part * part * (3 - 2 * part));
        }
        bool isNarrow = page.Size.X < NarrowWidth;
        menu.SceneObject.Active = !isNarrow;
        // As many columns as fit, which share the whole width.
        float width = grid.Rect().Size.X - grid.Padding.Left - grid.Padding.Right;
        // One gap is added because n columns have n - 1 gaps. A width of 1000 gives 1012 / 252, so
        // 4 columns, and the next line makes them 241 wide. There is at least one, which also
        // keeps that line from dividing by zero.
        int columns = Math.Max(1, (int)((width + grid.Spacing.X) / (isNarrow ? 300 : 252)));
        // Rounded down, so that the last column still fits in its row.
        grid.CellSize = new(MathF.Floor((width + grid.Spacing.X) / columns - grid.Spacing.X), 212);
        size.Text = isNarrow ? Screen() : $"{Screen()} {page.Size.X:0} × {page.Size.Y:0}";
    }

    string Screen() {
        // Within one unit of a listed size; in between, the caption has no name.
        foreach (var (name, of) in screens) if (Vector2.Distance(of, page.Size) < 1) return name;
        return "";
    }

    // ---- the corner; everything else leaves the drag to what lies below ----

    public void OnBeginDrag(PointerEvent e) {
        // Goes by the name given in OnStart, so the two must agree. A point that cannot be brought
        // into this rectangle starts nothing.
        if (e.RawPressed?.Name != "Corner" || Rect().FromScreen(e.Position) is not { } at) return;
        isPulled = true;
        // Keeps the corner at the same distance from the pointer. The page lies round the middle,
        // so its corner is at half its size, and y is turned because it counts upwards. With 1600
        // by 900, seized at (795, -445), the grip is (5, 5).
        grip = page.Size / 2 - new Vector2(at.X, -at.Y);
    }

    public void OnDrag(PointerEvent e) {
        // Doubled because the page grows to both sides. With that grip, a pointer at (895, -445)
        // gives 1800 by 900. The limits keep the page between 360 by 480 and 1880 by 1040.
        if (isPulled && Rect().FromScreen(e.Position) is { } at) page.Size = Vector2.Clamp((new Vector2(at.X, -at.Y) + grip) * 2, new(360, 480), new(1880, 1040));
    }

    UIRect Rect() => (UIRect)Transform;
}
