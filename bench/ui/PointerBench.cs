/*
 * Finds what 300 ClickEvent controls add to a frame while the pointer moves: the same Frame is
 * timed before and after they are made, and the difference is reported.
 */
using Client.UI;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Bench;

/// <summary>What it costs that controls look at the pointer.</summary>
public static class PointerBench {
    const int ControlCount = 300;

    [Bench("ui/pointer", "300 controls look at a moving pointer in every frame")]
    public static void Controls(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720 });
        try {
            int at = 0;
            void Frame() {
                // Moves 7 pixels a frame and wraps at the right edge, so the pointer is in a new
                // place each time.
                SimulatedInput.MoveMouse(at = (at + 7) % 1280, 300);
                App.RunFrames(1);
            }
            double empty = report.Time(Frame);
            var canvas = new SceneObject().Add<Canvas>().Transform;
            for (int i = 0; i < ControlCount; i++) {
                var control = new SceneObject("", canvas);
                // A grid of 20 columns and 15 rows: control 25 lies at 5 * 60 - 600 = -300 and 1 *
                // 40 - 300 = -260.
                control.Add<UIRect>().AnchoredPosition = new(i % 20 * 60 - 600, i / 20 * 40 - 300);
                control.Add<ClickEvent>().RaycastPassThrough = true;
            }
            report.Line($"a frame takes {BenchReport.Text(Math.Max(0, report.Time(Frame) - empty))} more");
            report.Allocated("a frame", Frame);
        } finally { App.Stop(); }
    }
}
