/*
 * Measures what the engine's UI costs per frame by running the app off screen and timing
 * App.RunFrames. Each benchmark hands its work to InEngine, which starts the app and stops it
 * again even if the work throws, so scene objects may only be made inside that delegate. Costs are
 * mostly differences: a frame is timed before and after something is added or changed, so the
 * order of the steps is part of the measurement. Add and Group build the UI objects, while Rows
 * and Counter are test doubles that feed the scroll view and the layout and count how they are
 * used.
 */
using System.Diagnostics;
using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Bench;

/// <summary>What a large UI costs while little or nothing happens in it.</summary>
public static class CanvasBench {
    /// <summary>
    /// RectangleCount is split over 10 x 10 groups, so it has to be a multiple of 100 for all
    /// rectangles to be made.
    /// </summary>
    const int GraphicCount = 2000, RectangleCount = 10000, ListenerCount = 500;

    [Bench("engine/canvas", "2,000 graphics, half of them texts: a frame without a change, with one new text, with one that moves")]
    public static void Canvas(BenchReport report) => InEngine(() => {
        // Ten frames pass first, so that the work of starting up stays out of the empty frame that
        // is subtracted below.
        App.RunFrames(10);
        double empty = report.Time(static () => App.RunFrames(1));
        var labels = new List<Label>();
        // The clock starts before the canvas exists and is read after the first frame, so the time
        // covers making the objects as well as drawing them.
        long start = Stopwatch.GetTimestamp();
        var canvas = new SceneObject("canvas").Add<Canvas>();
        // A grid of 50 columns 24 apart and 40 rows 16 apart: graphic 1999 lands at (576, 304).
        // The size of 22 x 14 leaves a gap of 2 between neighbours.
        for (int i = 0; i < GraphicCount; i++) {
            // Odd numbers become labels, so labels[k] is graphic 2k + 1; labels[500] is graphic
            // 1001.
            var rect = i % 2 == 0 ? Add<Image>(canvas.Transform).Rect : Add<Label>(canvas.Transform).Rect;
            (rect.AnchoredPosition, rect.Size) = (new(i % 50 * 24 - 600, i / 50 * 16 - 320), new(22, 14));
            if (rect.SceneObject.Get<Label>() is not { } label) continue;
            (label.Text, label.FontSize) = ($"{i}", 10);
            labels.Add(label);
        }
        App.RunFrames(1);
        double built = Stopwatch.GetElapsedTime(start).TotalSeconds;
        report.Line($"{GraphicCount} graphics are built and drawn in {BenchReport.Text(built)}, as {canvas.Content.DrawCount} draws");

        // What is left after subtracting the empty frame can fall below zero by noise, hence the
        // Max in the report.
        double still = report.Time(static () => App.RunFrames(1)) - empty;
        report.Line($"a frame without a change: {BenchReport.Text(Math.Max(0, still))} more than without the canvas, {still / built:0.00%} of the building");
        report.Allocated("a frame without a change", static () => App.RunFrames(1));

        // FilledCount is a running total, so only its growth over the one frame tells how many
        // meshes were filled. The number is shared by both timed lambdas below.
        int filled = Graphic.FilledCount, number = 0;
        labels[500].Text = "new";
        App.RunFrames(1);
        report.Line($"one new text: {Graphic.FilledCount - filled} of {GraphicCount} meshes filled again");
        // The strings are made ahead, so that the timed frame does not pay for formatting them.
        string[] texts = [.. Enumerable.Range(0, 100).Select(static i => i.ToString())];
        // Consecutive calls pick different strings ("1", "2", ... "99", "0"), so the text really
        // changes in each timed frame.
        double written = report.Time(() => { labels[500].Text = texts[++number % 100]; App.RunFrames(1); }) - empty;
        report.Line($"a frame with one new text: {BenchReport.Text(written)}");
        // The factor is 1 for odd numbers and -1 for even ones, so the graphic steps to and fro
        // and does not drift away over many calls.
        double moved = report.Time(() => { labels[7].Rect.AnchoredPosition += Vector2.One * (++number % 2 * 2 - 1); App.RunFrames(1); }) - empty;
        report.Line($"a frame in which one graphic moves: {BenchReport.Text(moved)}");
    });

    [Bench("engine/layout", "10,000 rectangles in rows and columns: one text changes")]
    public static void Layout(BenchReport report) => InEngine(() => {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        var all = new List<Counter>();
        // The levels alternate in direction: a vertical page, 10 horizontal groups in it, 10
        // vertical groups in each of those, and 100 counters in each of these.
        var page = Group(canvas.Transform, true);
        ((UIRect)page).Size = new(20000);               // room for everybody
        for (int c = 0; c < 10; c++) {
            var column = Group(page, false);
            for (int r = 0; r < 10; r++) {
                var row = Group(column, true);
                for (int i = 0; i < RectangleCount / 100; i++) all.Add(Add<Counter>(row));
            }
        }
        long start = Stopwatch.GetTimestamp();
        App.RunFrames(1);
        report.Line($"{all.Count} rectangles are laid out in {BenchReport.Text(Stopwatch.GetElapsedTime(start).TotalSeconds)}");
        // The first layout has asked all counters, so they are reset here; what is counted after
        // the next frame comes from the one change alone.
        foreach (var text in all) text.Asked = 0;
        all[4321].SetWidth(30);
        App.RunFrames(1);
        report.Line($"one text changes: {all.Count(static t => t.Asked > 0)} of them are measured again");
        int number = 0;
        // The widths run through 20 to 39 and differ from call to call, the first being 21.
        var with = report.Time(() => { all[4321].SetWidth(++number % 20 + 20); App.RunFrames(1); });
        var without = report.Time(static () => App.RunFrames(1));
        report.Line($"a frame with that: {BenchReport.Text(with)}, without: {BenchReport.Text(without)}");
    });

    [Bench("engine/list", "10,000 rows of two texts, scrolled by a whole view in every frame")]
    public static void List(BenchReport report) => InEngine(() => {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        var list = Add<CellScrollView>(canvas.Transform);
        ((UIRect)list.Transform).Size = new(400, 600);
        list.SceneObject.Add<RectMask>();
        list.Content = Add<Image>(list.Transform).Rect;
        // Both anchors lie at y = 1 and span x from 0 to 1, so the content is as wide as the list
        // and hangs from that one edge.
        list.Content.AnchorMin = Vector2.UnitY;
        list.Content.AnchorMax = Vector2.One;
        list.Content.Pivot = Vector2.UnitY;
        list.Content.AnchoredPosition = default;
        var rows = new Rows([.. Enumerable.Range(0, 10000).Select(static i => $"Row {i}")]);
        (list.Horizontal, list.Source, list.Count) = (false, rows, 10000);
        list.FillFromStart();
        App.RunFrames(5);
        double still = report.Time(static () => App.RunFrames(1));
        int frame = 0;
        // The position goes from 1 towards 0 in 600 steps and then starts again. With rows 40 high
        // the content is 400,000, so a step is about 666, more than the view of 600: no row stays
        // in view from one frame to the next.
        void Scroll() { list.Position = new(0, 1 - frame++ % 600 / 600f); App.RunFrames(1); }
        report.Line($"a frame: {BenchReport.Text(report.Time(Scroll))}, at rest {BenchReport.Text(still)}; {rows.Made} rows were made");
        // 600 frames are one full pass through the list, including the jump back.
        report.Allocated("a frame", Scroll, 600);
    });

    /// <summary>
    /// A pool of rows: Return pushes them on the stack and Take pops them, so Made grows only when
    /// the stack is empty and shows how many rows the list needs at once.
    /// </summary>
    sealed class Rows(string[] texts) : ICellSource {
        readonly Stack<SceneObject> free = new();
        public int Made;

        /// <summary>
        /// The index plays no part here, as any free row will do. A reused one still has its old
        /// texts until Fill writes the new ones.
        /// </summary>
        public SceneObject? Take(int index) {
            if (free.TryPop(out var row)) return row;
            Made++;
            row = new SceneObject("row");
            row.Add<Image>().Rect.Size = new(400, 40);
            for (int i = 0; i < 2; i++) Add<Label>(row.Transform).Rect.AnchoredPosition = new(i * 100, 0);
            return row;
        }

        /// <summary>
        /// Relies on the two labels being children 0 and 1, as Take makes them. Both get the same
        /// ready string, so filling formats nothing.
        /// </summary>
        public void Fill(Transform row, int index) { for (int i = 0; i < 2; i++) row.Child(i).SceneObject.Get<Label>()!.Text = texts[index]; }

        public void Return(Transform row) {
            row.SceneObject.Active = false;
            free.Push(row.SceneObject);
        }
    }

    [Bench("engine/pointer", "500 components listen to every pointer in every frame")]
    public static void Listeners(BenchReport report) => InEngine(() => {
        // One pointer at (100, 100) is reported in place of real input. It is set before the empty
        // frame is timed, so that the two measurements differ by the listeners only.
        PointerPart.Source = static into => into.Add(new() { Position = new(100) });
        int calls = 0;
        double empty = report.Time(static () => App.RunFrames(1));
        for (int i = 0; i < ListenerCount; i++) Pointer.Progress += _ => calls++;
        report.Line($"a frame takes {BenchReport.Text(Math.Max(0, report.Time(static () => App.RunFrames(1)) - empty))} more");
        report.Allocated("a frame", static () => App.RunFrames(1));
    });

    static void InEngine(Action work) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720 });
        try { work(); } finally { App.Stop(); }
    }

    /// <summary>
    /// The UIRect goes on before T, so callers may cast the Transform of what they get to UIRect.
    /// </summary>
    static T Add<T>(Transform parent) where T : Component, new() {
        var o = new SceneObject("", parent);
        o.Add<UIRect>();
        return o.Add<T>();
    }

    static Transform Group(Transform parent, bool vertical) {
        var line = Add<LineLayout>(parent);
        (line.Vertical, line.ControlSize, line.Expand) = (vertical, Axes.Both, Axes.None);
        return line.Transform;
    }

    /// <summary>Stands for a text: says how wide it is, and counts how often it is asked.</summary>
    sealed class Counter : Component, ILayoutInput {
        float width = 20;
        public int Asked;
        /// <summary>
        /// Marks the layout even when the value is the same. The cast needs an object with a
        /// UIRect, such as Add makes.
        /// </summary>
        public void SetWidth(float value) { width = value; ((UIRect)Transform).MarkLayout(); }
        public void Measure(int axis) => Asked++;
        public float MinSize(int axis) => 0;
        /// <summary>
        /// Axis 0 is the width, which SetWidth changes; the height is fixed at 10.
        /// </summary>
        public float PreferredSize(int axis) => axis == 0 ? width : 10;
        public float FlexibleSize(int axis) => 0;
    }
}
