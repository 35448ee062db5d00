/*
 * Measures what changed widgets add to a frame: Change fills an off-screen canvas with tabs from
 * NewTab, times a frame in which nothing is set, and subtracts that from frames that write one
 * tab, write all of them, or flip a selection. The writing actions share the counter that picks
 * the values. App.Stop stands in finally, because App.Start throws while an engine runs.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Bench;

/// <summary>Many widgets at once, of which one changes.</summary>
public static class WidgetBench {
    const int WidgetCount = 500;

    [Bench("ui/widgets", "500 tabs on the screen, each with two images and a text: one changes, beside all of them")]
    public static void Change(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720 });
        try {
            var canvas = new SceneObject("canvas").Add<Canvas>();
            var tabs = new UI_Tab[WidgetCount];
            for (int i = 0; i < WidgetCount; i++) tabs[i] = NewTab(canvas.Transform, i);
            App.RunFrames(10);
            double still = report.Time(static () => App.RunFrames(1));
            report.Allocated("a frame without a change", static () => App.RunFrames(1));
            int number = 0;
            // Made ahead, so that turning numbers into strings doesn't count as the cost of a
            // changed text.
            string[] texts = [.. Enumerable.Range(0, 100).Select(static i => i.ToString())];
            void Write(UI_Tab tab) {
                tab.m_kTextStateList[0].m_kTargetText!.Text = texts[number % 100];
                // 0.5 for even numbers and 1 for odd ones, so consecutive writes differ.
                tab.m_kImageStateList[0].m_kTargetImage!.Alpha = 0.5f + number % 2 * 0.5f;
            }
            double one = report.Time(() => { number++; Write(tabs[123]); App.RunFrames(1); });
            double all = report.Time(() => { number++; foreach (var tab in tabs) Write(tab); App.RunFrames(1); });
            // Noise can put one below still: the floors then give 0 here and a divisor above zero
            // below.
            report.Line($"a frame without a change: {BenchReport.Text(still)}; text and colour of one: {BenchReport.Text(Math.Max(0, one - still))} more; "
                + $"of all {WidgetCount}: {BenchReport.Text(all - still)} more, {(all - still) / Math.Max(one - still, 1e-9):0} times that");
            bool isChosen = false;
            double mark = report.Time(() => { tabs[123].SetTabSelect(isChosen = !isChosen); App.RunFrames(1); });
            report.Line($"one is chosen, and its mark comes or goes: {BenchReport.Text(Math.Max(0, mark - still))} more");
        } finally { App.Stop(); }
    }

    /// <summary>
    /// Tabs stand in rows of 25: number 123 is column 23 of row 4, at x = 23 * 48 - 576 = 528 and y
    /// = 4 * 30 - 290 = -170.
    /// </summary>
    static UI_Tab NewTab(Transform parent, int number) {
        var face = new SceneObject("tab", parent).Add<Image>();
        (face.Rect.Size, face.Rect.AnchoredPosition) = (new(44, 24), new(number % 25 * 48 - 576, number / 25 * 30 - 290));
        var mark = new SceneObject("mark", face.Transform).Add<Image>();
        mark.Rect.Size = new(8);
        var text = new SceneObject("text", face.Transform).Add<Label>();
        (text.Text, text.FontSize, text.Rect.Size) = ($"{number}", 14, new Vector2(40, 20));
        var tab = face.SceneObject.Add<UI_Tab>();
        // Change reaches the image and the text as entry 0 of these lists.
        tab.m_kImageStateList.Add(new() { m_kTargetImage = face });
        tab.m_kTextStateList.Add(new() { m_kTargetText = text });
        tab.m_kTransform_SelectedFlag = mark.Transform;
        return tab;
    }
}
