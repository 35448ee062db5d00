/*
 * Compares a whole frame of the signs that show draws with one of the same signs as buttons on a
 * canvas. The canvas being active or not is the switch: Ours turns it off, and the hook before
 * rendering then moves and draws; Elements turns it on and moves the people itself.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Bench.Hud;

/// <summary>Signs with icon, text and button made of elements of the interface, which stand beside what is made for signs over people.</summary>
static class SignElements {
    /// <summary>Move lets the people walk; show draws ours for a frame.</summary>
    public static void Compare(BenchReport report, Camera eye, Transform[] people, string text, Action move, Action show) {
        var canvas = new SceneObject("Signs").Add<Canvas>();
        var button = Asset.BuiltIn<ObjectTemplate>("UI/Button")!;
        var signs = people.Select(_ => {
            var sign = button.Instantiate(canvas.Transform);
            sign.GetBelow<Label>()!.Text = text;
            new SceneObject("Icon", sign.Transform).Add<Image>().Rect.Size = new(20);
            return (UIRect)sign.Transform;
        }).ToArray();
        FrameLoop.Add(FrameStage.BeforeRender, () => {
            // Without this, a frame with elements would move the people twice and draw ours as
            // well.
            if (canvas.SceneObject.Active) return;
            move();
            show();
        });
        int Ours() {
            canvas.SceneObject.Active = false;
            App.RunFrames(1);
            return people.Length;
        }
        int Elements() {
            canvas.SceneObject.Active = true;
            move();
            for (int i = 0; i < people.Length; i++) {
                var at = eye.WorldToScreen(people[i].Position);
                // Counts from the middle of the screen: at 1280 by 720, a point at (700, 300)
                // becomes (60, -60).
                signs[i].AnchoredPosition = new(at.X - Screen.Width / 2f, at.Y - Screen.Height / 2f);
            }
            App.RunFrames(1);
            return people.Length;
        }
        Ours();
        int draws = Gpu.LastFrame.Draws;
        Elements();
        report.Line($"{draws} draws a frame, with elements {Gpu.LastFrame.Draws}");
        report.Compare("a whole frame", Ours, "elements", Elements);
    }
}
