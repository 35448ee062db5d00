/*
 * Measures the interface without drawing, in two benches. Tweens runs 1,000 animators through
 * whole frames and then by direct calls, beside Loop, which works out the same eases on elements
 * of its own. States builds elements from a template whose switch data is serialized here, then
 * has their group change state. In both, the elements get a few frames before the clock runs.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;
using UIAnimation;

namespace Bench;

/// <summary>Elements that move, and elements that take another state.</summary>
public static class InterfaceBench {
    const int TweenCount = 1000, SwitchCount = 200;

    /// <summary>The least that anybody would write: the same curves, and the same places written.</summary>
    sealed class Loop {
        public readonly Transform[] Elements = new Transform[TweenCount];
        public readonly EaseFunction[] Eases = new EaseFunction[TweenCount];
        public float Time;

        public void Step() {
            // Engine.Time is written out because the field Time hides the class. The remainder
            // keeps Time within one round of two seconds, there and back.
            Time = (Time + Engine.Time.Delta) % 2;
            // Up for a second and down for the next: 0.25 stays 0.25, and 1.25 gives 0.75. This
            // matches PINGPONG with a length of 1.
            float way = Time < 1 ? Time : 2 - Time;
            for (int i = 0; i < TweenCount; i++) Elements[i].LocalPosition = new(100 * Eases[i](way, 1, 0, 0), 0, 0);
        }
    }

    [Bench("ui/tweens", "1,000 elements that move at once by all kinds of eases, beside a plain loop over the same curves")]
    public static void Tweens(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless });
        try {
            var canvas = new SceneObject("canvas").Add<Canvas>();
            var (loop, tweens) = (new Loop(), new UIAnimator[TweenCount]);
            for (int i = 0; i < TweenCount; i++) {
                var mover = new SceneObject("element", canvas.Transform).Add<UIAnimatorMovement>();
                (mover.TargetPosition, mover.EaseTypes, mover.LoopMode, mover.length) = (new(100, 0, 0), [(EaseType)(i % 31)], ELoopMode.PINGPONG, 1);
                tweens[i] = mover;
                loop.Elements[i] = new SceneObject("element", canvas.Transform).Add<UIRect>();
                loop.Eases[i] = EaseManager.ToEaseFunction((EaseType)(i % 31));
            }
            App.RunFrames(3);
            // Taken before Play, with the elements of both sides already there, so that moving -
            // still leaves what the running tweens add.
            double still = report.Time(static () => App.RunFrames(1));
            foreach (var tween in tweens) tween.Play(true);
            App.RunFrames(3);
            double moving = report.Time(static () => App.RunFrames(1));
            report.Allocated("a frame", static () => App.RunFrames(1));
            report.Line($"a frame takes {BenchReport.Text(moving - still)} more; {BenchReport.Text(still)} when nothing moves");
            // Calls Animate directly, so the layout and the other work of a frame stay out, as
            // they do for loop.Step.
            var own = report.Time(() => { foreach (var tween in tweens) tween.Animate(); });
            var plain = report.Time(loop.Step);
            report.Line($"all of them without the frame around them: {own}; the plain loop: {plain}, {own.Best / plain.Best:0.0} times that");
        } finally { App.Stop(); }
    }

    [Bench("ui/states", "200 elements take another state of colour, size, place and opacity, and the same one again")]
    public static void States(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless });
        try {
            var canvas = new SceneObject("canvas").Add<Canvas>();
            var group = canvas.SceneObject.Add<UIGraphicSwitchGroup>();
            // Two values for each property, so the states are 0 and 1. The type of a value has to
            // suit its property: Colour, Vector2 or float.
            string states = States(("Color", [new Engine.Maths.Colour(1, 0, 0), new Engine.Maths.Colour(0, 1, 0)]),
                ("Size", [new Vector2(10), new Vector2(20)]),
                ("Position", [new Vector2(0), new Vector2(5)]),
                ("CanvasGroupAlpha", [1f, 0.5f]));
            var template = Engine.Assets.Asset.Parse<Engine.Scenes.ObjectTemplate>(
                $$"""{ "components": [ { "type": "Image" }, { "type": "UIGroup" }, { "type": "UIGraphicSwitch", "states": "{{states}}" } ] }""");
            for (int i = 0; i < SwitchCount; i++) template.Instantiate(canvas.Transform);
            // Comes after the copies are made, so that the group can find them; the length of
            // uiGraphicSwitches in the report shows how many it has.
            group.Refresh();
            App.RunFrames(3);
            int state = 0;
            // 1 - state flips between 0 and 1, so each call brings a real change.
            report.Time($"{group.uiGraphicSwitches.Length} to another state", () => group.GraphicSwitch(state = 1 - state));
            report.Allocated("that", () => group.GraphicSwitch(state = 1 - state));
            // state is passed as the last flip left it, which times the call when nothing has to
            // change.
            report.Time("to the same state", () => group.GraphicSwitch(state));
        } finally { App.Stop(); }
    }

    /// <summary>
    /// Packs the states as the switch component reads them: one processor for each property,
    /// serialized into a container, and that as Base64. Base64 has no quotes or backslashes, so the
    /// result can stand in the template's JSON as it is.
    /// </summary>
    static string States(params (string Property, object[] Values)[] states) {
        var container = new GraphicSwitchContainer();
        foreach (var (property, values) in states) {
            var processor = ProcessorFactory.Create(property)!;
            // Makes room first, since SetValue writes by index.
            processor.ResizeDataArray(values.Length);
            for (int i = 0; i < values.Length; i++) processor.SetValue(i, values[i]);
            container.switches!.Add(processor.Serialize([]));
        }
        return Convert.ToBase64String(MemoryPack.MemoryPackSerializer.Serialize(container));
    }
}
