/*
 * Shows two long lists and a carousel that use their cells again for other entries. OnStart builds
 * them: each list gets a Rows, which keeps idle rows, makes one with a New method if none is idle,
 * and writes an entry into it with a Fill method; the carousel gets a template, whose LanternCell
 * turns a position into place, size and colour. What a cell shows as text follows from its index
 * alone, so an entry reads the same whenever it comes back. OnUpdate sets everything moving after
 * three seconds without use.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Ten thousand letters in a list that has a dozen rows, a talk with lines of all lengths, and a carousel of lanterns.</summary>
public sealed class ListsShowcase : Component {
    const int LetterCount = 10000, TalkCount = 2000;
    const float RestSeconds = 3;                        // without a hand on them, the lists move by themselves

    static readonly string[] names = ["Anna", "Bo", "Chen 陈", "Dara", "Emil", "Fang 方", "Grete", "Hai 海", "Ida", "Jun 俊", "Kaya", "Lin 林"];
    static readonly string[] things = ["a lost oar", "the tide tables", "three lanterns", "an invitation", "a bill for rope", "灯油", "新渔网", "a song without words", "the recipe for plum soup", "一封迟到的信"];
    static readonly string[] talk = [
        "Morning.", "Did you hear the bell last night?", "听到了，风很大。", "Twice. Once at two, once at half past, and then nothing until the fog was gone and one could see the boats again.", "Ha!",
        "The green one is back. 绿色的那条船回来了，船上多了一只猫，谁也不知道它是从哪里来的。", "Whose cat?", "Nobody's. Everybody's.", "Bring rope when you come, the long one, and tell Emil that his lamp is ready."
    ];

    /// <summary>
    /// The fixed seed gives the same sequence of moves in every run.
    /// </summary>
    readonly Random random = new(7);
    CellScrollView letters = null!, messages = null!;
    Carousel lanterns = null!;
    Label count = null!, choice = null!;
    float rest;

    protected override void OnStart() {
        var left = Pieces.Plate(Transform, Pieces.Ink, "Letters").Rect.At(64, 64, 880, 952);
        Pieces.Text(left, "10,000 letters 一万封信", 28).Rect.At(32, 20, 560, 48);
        count = Pieces.Text(left, "", 20, Pieces.Quiet, TextAlign.Right | TextAlign.Middle);
        count.Rect.At(560, 20, 288, 48);
        letters = NewList(left, 32, 84, 816, 836);
        (letters.Source, letters.Count) = (new Rows(NewLetter, FillLetter), LetterCount);

        var right = Pieces.Plate(Transform, Pieces.Ink, "Talk").Rect.At(976, 64, 880, 560);
        Pieces.Text(right, "Talk on the pier 码头闲谈", 28).Rect.At(32, 20, 700, 48);
        messages = NewList(right, 32, 84, 816, 444);
        (messages.Source, messages.Count) = (new Rows(NewMessage, FillMessage), TalkCount);

        var below = Pieces.Plate(Transform, Pieces.Ink, "Lanterns").Rect.At(976, 656, 880, 360);
        choice = Pieces.Text(below, "", 28, align: TextAlign.Centre | TextAlign.Middle);
        choice.Rect.At(32, 20, 816, 48);
        var view = Pieces.Plate(below, Pieces.Night, "View");
        view.Rect.At(32, 84, 816, 244);
        view.SceneObject.Add<RectMask>();
        lanterns = view.SceneObject.Add<Carousel>();
        lanterns.CellTemplate = NewLantern(view.Transform);
        lanterns.CellInterval = 0.22f;
        lanterns.CellFilled = (cell, i) => cell.SceneObject.GetBelow<Label>()!.Text = $"{i + 1}";
        // Added before the first ScrollTo, so that a selection made by it can already be written.
        // Indices count from 0, the text from 1.
        lanterns.Selected.Add(i => choice.Text = $"Lantern {i + 1} of {lanterns.Count} 灯笼");
        lanterns.Count = 40;

        // Source and Count must be set by now, as filling asks for rows. The letters begin at the
        // first one, the talk at its newest message.
        letters.FillFromStart();
        messages.FillFromEnd();
        lanterns.ScrollTo(3);
        SceneObject.Add<Panels>();
    }

    protected override void OnUpdate() {
        // A Position.Y of 1 reads as the first letter and 0 as the last: 0.75 gives 0.75 * -9999 +
        // 10000 = 2500.75, shown as 2501.
        count.Text = $"{letters.Position.Y * -(LetterCount - 1) + LetterCount:0} / {LetterCount}";
        bool isUsed = letters.IsDragging || letters.IsWheelScrolling || letters.IsBarDragging || messages.IsDragging || messages.IsWheelScrolling || messages.IsBarDragging;
        // Any use of either list starts the wait again from 0, so the lists don't move by
        // themselves under someone's hand.
        rest = isUsed ? 0 : rest + Time.RealDelta;
        if (rest < RestSeconds) return;
        rest = 0;
        // One time in three the list goes to a certain letter within 1.5 seconds; otherwise it
        // gets a push up or down and runs out by itself.
        if (random.Next(3) == 0) letters.ScrollWithin(random.Next(LetterCount), 1.5f);
        else letters.Velocity = new(0, random.Next(-9000, 9000));
        messages.Velocity = new(0, random.Next(-3000, 2000));
        lanterns.ScrollTo(random.Next(lanterns.Count), 0.8f);
    }

    static CellScrollView NewList(Transform parent, float x, float y, float width, float height) {
        // The built-in template brings a finished viewport, content and bar, but with a plain
        // ScrollView. The new list takes these parts over, and then the plain one is removed, so
        // that a single component moves the content.
        var made = Asset.BuiltIn<ObjectTemplate>("UI/ScrollView")!.Instantiate(parent);
        var plain = made.Get<ScrollView>()!;
        var list = made.Add<CellScrollView>();
        (list.Horizontal, list.Viewport, list.Content, list.VerticalBar) = (false, plain.Viewport, plain.Content, plain.VerticalBar);
        plain.VerticalBar = null;
        plain.DestroyNow();
        // No layout of the template may stay on the content, or it would place the rows as well.
        foreach (var layout in list.Content!.SceneObject.GetAll<ILayoutControl>()) ((Component)layout).DestroyNow();
        list.Rect().At(x, y, width, height);
        return list;
    }

    // ---- rows that are used again and again ----

    sealed class Rows(Func<SceneObject> make, Action<Transform, int> fill) : ICellSource {
        /// <summary>
        /// Rows that were returned and wait for another index. This grows no larger than the number
        /// of rows ever made.
        /// </summary>
        readonly Stack<SceneObject> free = new();
        public SceneObject? Take(int index) => free.Count > 0 ? free.Pop() : make();
        public void Fill(Transform cell, int index) => fill(cell, index);
        /// <summary>
        /// The row keeps its old texts while it is idle; Fill overwrites them at its next use.
        /// </summary>
        public void Return(Transform cell) {
            cell.SceneObject.Active = false;
            free.Push(cell.SceneObject);
        }
    }

    static UIRect NewRow(float height) {
        var row = Pieces.Plate(null!, Pieces.Slate, "Row");
        // Anchored to the whole upper edge of its parent, with the pivot there too: a SizeDelta.X
        // of 0 means as wide as the parent, and the height grows downwards.
        row.Rect.SetAnchors(Vector2.UnitY, Vector2.One);
        (row.Rect.Pivot, row.Rect.SizeDelta) = (new(0.5f, 1), new(0, height));
        return row.Rect;
    }

    SceneObject NewLetter() {
        var row = NewRow(64);
        // The order of these four texts matters: FillLetter finds them by child number, 0 to 3.
        Pieces.Text(row, "", 20, Pieces.Quiet, TextAlign.Right | TextAlign.Middle).Rect.At(8, 0, 80, 64);
        Pieces.Text(row, "").Rect.At(112, 0, 180, 64);
        Pieces.Text(row, "", 20, Pieces.Paper).Rect.At(296, 0, 340, 64);
        Pieces.Text(row, "", 20, Pieces.Accent, TextAlign.Right | TextAlign.Middle).Rect.At(640, 0, 128, 64);
        return row.SceneObject;
    }

    static void FillLetter(Transform row, int i) {
        row.SceneObject.Get<Image>()!.Colour = i % 2 == 0 ? Pieces.Slate : Pieces.Ink;
        Set(0, $"{i + 1}");
        // 7 has no common divisor with the 12 names, nor 13 with the 10 things, so each is used
        // before one repeats. Row 5 gets 35 % 12 = 11, "Lin 林", and 65 % 10 = 5, "灯油".
        Set(1, names[i * 7 % names.Length]);
        Set(2, things[i * 13 % things.Length]);
        Set(3, $"{i * 31 % 12 + 1}.{i * 17 % 28 + 1}.");
        void Set(int child, string text) => row.Child(child).SceneObject.Get<Label>()!.Text = text;
    }

    SceneObject NewMessage() {
        var row = NewRow(64);
        var column = row.SceneObject.Add<LineLayout>();
        (column.Vertical, column.ControlSize, column.Expand, column.Spacing, column.Padding) = (true, Axes.Both, Axes.Width, 2, new() { Left = 16, Right = 16, Top = 10, Bottom = 14 });
        // The 64 from NewRow is just a start: the row becomes as high as its layout wants, so a
        // long line that wraps makes a higher row.
        row.SceneObject.Add<SizeFitter>().Height = FitMode.Preferred;
        Pieces.Text(row, "", 16, Pieces.Accent);
        Pieces.Text(row, "", 20, Pieces.Paper, TextAlign.Left | TextAlign.Top);
        return row.SceneObject;
    }

    static void FillMessage(Transform row, int i) {
        row.SceneObject.Get<Image>()!.Colour = i % 2 == 0 ? Pieces.Slate : Pieces.Ink;
        // Messages are a minute apart, and the hour runs from 6 to 17 before it starts over:
        // message 125 is at 8:05.
        row.Child(0).SceneObject.Get<Label>()!.Text = $"{names[i * 5 % names.Length]}   {6 + i / 60 % 12}:{i % 60:00}";
        // Adding i / 9 shifts the order by one after every nine messages, so the talk doesn't
        // repeat in the same turn. Message 125 gets (875 + 13) % 9 = 6, "Whose cat?".
        row.Child(1).SceneObject.Get<Label>()!.Text = talk[(i * 7 + i / 9) % talk.Length];
    }

    static SceneObject NewLantern(Transform parent) {
        var cell = Pieces.Place(parent, "Lantern");
        cell.SetAnchors(new(0.5f), new(0.5f));
        cell.Size = new(140, 180);
        cell.SceneObject.Add<LanternCell>();
        var glow = new SceneObject("Glow", cell).Add<Image>();
        (glow.Sprite, glow.Colour, glow.Rect.Size) = (Asset.BuiltIn<Sprite>("UI/Round"), Pieces.Accent, new(120));
        var number = Pieces.Text(cell, "", 44, Pieces.Night, TextAlign.Centre | TextAlign.Middle);
        number.Rect.Size = new(120);
        // The template sits in the view itself and must not be seen there.
        cell.SceneObject.Active = false;
        return cell.SceneObject;
    }

    /// <summary>Hangs on a line across the view, large and bright in the middle.</summary>
    sealed class LanternCell : Component, ICarouselCell {
        public void OnPosition(float position) {
            var rect = (UIRect)Transform;
            // Position runs from 0 to 1 across the view. At 0.5 near is 1, and the lantern hangs
            // lowest at scale 1.2; at 0 near is 0, across is -0.1, and it is 40 higher at scale
            // 0.55.
            float side = position * 2 - 1, near = 1 - MathF.Abs(side), across = position * 1.2f - 0.1f;         // begins and ends outside of the view
            rect.SetAnchors(new(across, 0.5f), new(across, 0.5f));
            rect.AnchoredPosition = new(0, side * side * 40 - 10);
            rect.LocalScale = new Vector3(0.55f + 0.65f * near);
            SceneObject.GetBelow<Image>()!.Colour = Colour.Lerp(Pieces.Slate, Pieces.Accent, near);
        }
    }
}
