/*
 * Scrolls a list of 10,000 rows of uneven height as a finger would, and measures frame times,
 * memory, jumps and rest. LoopList asks Rows for a row through renderFunc and hands it back
 * through recoverFunc; Rows takes used rows again and makes one when none is free. Rows therefore
 * has to be hooked up before SetItemNum. Throw repeats the same path in rounds and keeps the best
 * time for each frame of it.
 */
using System.Diagnostics;
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Bench;

/// <summary>Long lists under a finger.</summary>
public static class ListBench {
    const int RowCount = 10000, FrameCount = 600, RoundCount = 20;

    [Bench("ui/list", "10,000 rows of mixed height, two texts each, thrown with a finger")]
    public static void Throw(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720 });
        try {
            var list = NewList(out var scroll);
            var rows = new Rows(list);
            long start = Stopwatch.GetTimestamp();
            list.SetItemNum(RowCount);
            App.RunFrames(1);
            report.Line($"opened in {BenchReport.Text(Stopwatch.GetElapsedTime(start).TotalSeconds)}; {rows.Made} rows exist");

            // The same way several times over: the best of each frame has no part of what else the machine does.
            Span<double> frames = new double[FrameCount];
            // Starts at the greatest value, so that the first round's time is taken by Min.
            frames.Fill(double.MaxValue);
            long least = long.MaxValue;
            for (int round = 0; round < RoundCount; round++) {
                list.SetItemNum(0);                     // forgets the heights
                list.SetItemNum(RowCount);
                // Back to the start with two frames to settle: frame i has to show the same rows
                // in every round, or the least of the rounds would mean nothing.
                list.ScrollToView(0, 0);
                App.RunFrames(2);
                long before = GC.GetAllocatedBytesForCurrentThread();
                for (int i = 0; i < FrameCount; i++) {
                    // Set anew each frame, so the throw doesn't slow down. 120 frames one way and
                    // 80 back make 720,000 against 400,000, so the list gets further in each of
                    // the three turns.
                    scroll.Velocity = new(0, i % 200 < 120 ? 6000 : -5000);
                    long from = Stopwatch.GetTimestamp();
                    App.RunFrames(1);
                    frames[i] = Math.Min(frames[i], Stopwatch.GetElapsedTime(from).TotalSeconds);
                }
                // The least of the rounds leaves out what is allocated once, such as new rows. It
                // counts this thread alone.
                least = Math.Min(least, GC.GetAllocatedBytesForCurrentThread() - before);
            }
            frames.Sort();
            double median = frames[FrameCount / 2];
            report.Line($"a frame: {BenchReport.Text(median)}, the longest {frames[^1] / median:0.0} times that; "
                + $"{rows.Made} rows exist, {least / FrameCount} bytes a frame");

            int jump = 0;
            // 3571 shares no factor with 10,000, so the jumps reach every row before one comes
            // again: 3571, 7142, 713 and so on.
            var jumping = report.Time(() => { list.ScrollToView(jump = (jump + 3571) % RowCount, 0); App.RunFrames(1); });
            report.Line($"a jump to any row, seen in the same frame: {BenchReport.Text(jumping)}");
            report.Line($"at rest: {BenchReport.Text(report.Time(static () => App.RunFrames(1)))}");
        } finally { App.Stop(); }
    }

    static LoopList NewList(out ScrollView scroll) {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        var view = new SceneObject("list", canvas.Transform).Add<UIRect>();
        (view.Pivot, view.Size) = (Vector2.UnitY, new(400, 600));
        view.SceneObject.Add<RectMask>();
        var content = new SceneObject("content", view).Add<UIRect>();
        // Anchors and pivot lie at the same corner, (0, 1), so the content keeps its start there
        // when its size changes.
        content.SetAnchors(Vector2.UnitY, Vector2.UnitY);
        (content.Pivot, content.AnchoredPosition) = (Vector2.UnitY, default);
        scroll = view.SceneObject.Add<ScrollView>();
        (scroll.Content, scroll.Horizontal) = (content, false);
        var list = view.SceneObject.Add<LoopList>();
        // The size before a row is known. Real heights run from 40 to 129, so the list has to
        // correct it as rows appear.
        list.defaultSize = new(400, 60);
        return list;
    }

    /// <summary>Stands for the scripts: gives the list its rows and fills them.</summary>
    sealed class Rows {
        /// <summary>
        /// Made ahead, so that no new strings count among the bytes of a frame.
        /// </summary>
        readonly string[] texts = [.. Enumerable.Range(0, RowCount).Select(static i => $"Row {i}")];
        readonly Stack<int> free = new();
        /// <summary>
        /// Which row shows a cell. A row is either in here or in free, and Remove keeps a cell from
        /// giving its row back twice.
        /// </summary>
        readonly Dictionary<int, int> shown = new(100);
        readonly List<UIRect> rows = [];
        readonly LoopList list;

        public int Made => rows.Count;

        public Rows(LoopList list) {
            (this.list, list.renderFunc) = (list, Render);
            list.recoverFunc = cell => { if (shown.Remove(cell, out int row)) free.Push(row); };
        }

        /// <summary>
        /// Returns the index of the row, which is also its index among the list's children.
        /// </summary>
        int Render(int cell) {
            if (!free.TryPop(out int row)) row = Make();
            shown[cell] = row;
            // The product and remainder come before the sum: cell 3 gives 111 % 90 = 21 and a
            // height of 61.
            rows[row].Size = new(400, 40 + cell * 37 % 90);
            for (int i = 0; i < 2; i++) rows[row].Child(i).SceneObject.Get<Label>()!.Text = texts[cell];
            return row;
        }

        int Make() {
            var row = new SceneObject("row").Add<Image>().Rect;
            for (int i = 0; i < 2; i++) new SceneObject("text", row).Add<Label>().Rect.AnchoredPosition = new(i * 100, 0);
            rows.Add(row);
            // The list needs a place for the child before SetChild can fill it. Rows are not
            // removed, so the index in rows and the one in the list stay equal.
            list.AddChild();
            list.SetChild(rows.Count - 1, row.SceneObject);
            return rows.Count - 1;
        }
    }
}
