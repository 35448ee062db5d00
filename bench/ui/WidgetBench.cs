using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Bench;

/// <summary>Many widgets at once, of which one changes.</summary>
public static class WidgetBench {
    const int WidgetCount = 500;

    [Bench("ui/widgets", "500 tabs on the screen, each with two images and a text: one is chosen, beside all of them")]
    public static void Change(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720 });
        try {
            var canvas = new SceneObject("canvas").Add<Canvas>();
            var tabs = new UI_Tab[WidgetCount];
            for (int i = 0; i < WidgetCount; i++) tabs[i] = NewTab(canvas.Transform, i);
            App.RunFrames(10);
            double still = report.Time(static () => App.RunFrames(1));
            report.Allocated("a frame without a change", static () => App.RunFrames(1));
            bool isChosen = false;
            double one = report.Time(() => { tabs[123].SetTabSelect(isChosen = !isChosen); App.RunFrames(1); });
            double all = report.Time(() => { isChosen = !isChosen; foreach (var tab in tabs) tab.SetTabSelect(isChosen); App.RunFrames(1); });
            report.Line($"a frame without a change: {BenchReport.Text(still)}; one changes: {BenchReport.Text(Math.Max(0, one - still))} more; all {WidgetCount}: {BenchReport.Text(all - still)} more");
        } finally { App.Stop(); }
    }

    static UI_Tab NewTab(Transform parent, int number) {
        var face = new SceneObject("tab", parent).Add<Image>();
        (face.Rect.Size, face.Rect.AnchoredPosition) = (new(44, 24), new(number % 25 * 48 - 576, number / 25 * 30 - 290));
        var mark = new SceneObject("mark", face.Transform).Add<Image>();
        mark.Rect.Size = new(8);
        var text = new SceneObject("text", face.Transform).Add<Label>();
        (text.Text, text.FontSize, text.Rect.Size) = ($"{number}", 14, new Vector2(40, 20));
        var tab = face.SceneObject.Add<UI_Tab>();
        tab.m_kImageStateList.Add(new() { m_kTargetImage = face });
        tab.m_kTextStateList.Add(new() { m_kTargetText = text });
        tab.m_kTransform_SelectedFlag = mark.Transform;
        return tab;
    }
}
