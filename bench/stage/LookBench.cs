/*
 * Measures a headless frame in three states of one scene: with the look's object inactive, with
 * the look at rest, and while it blends into an area. The states follow from each other, so the
 * order of the measurements can't be changed, and ten frames go by after each switch before the
 * next time is taken.
 */
using Client.Stage;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Bench.Stage;

public static class LookBench {
    [Bench("stage/look", "a frame of a scene whose look stays, beside one that goes from area to area")]
    public static void Look(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless });
        try {
            var at = new SceneObject("Look") { Active = false };
            var look = at.Add<RD_RenderEffectController>();
            (look.enablePostArea, look.enableFog, look.m_kPostAreas, look.m_bIsNeedUpdateMatProperties) = (true, true, [], true);
            look.distanceFogGradient = new(new GradientKey(0, Colour.Clear), new GradientKey(1, Colour.White));
            // The blend must not end while it is measured: at 0.01 a frame, a transition of 1e6
            // takes 100 million frames. The trigger index is the one that is set below.
            var area = new SceneObject("Area").Add<RD_PostProcessArea>();
            (area.triggerIndex, area.data.enableFog, area.data.transitionTime, area.data.sceneColor) = (1, true, 1e6f, new(1, 0.5f, 0.2f));
            look.AddPostProcessArea(area);
            report.Time("without a look", static () => App.RunFrames(1, 0.01f));
            at.Active = true;
            App.RunFrames(10, 0.01f);
            report.Time("one that stays", static () => App.RunFrames(1, 0.01f));
            report.Allocated("it", static () => App.RunFrames(1, 0.01f));
            look.SetPostAreaTrigger(1, true);
            App.RunFrames(10, 0.01f);
            report.Time("one that blends", static () => App.RunFrames(1, 0.01f));
            report.Allocated("it", static () => App.RunFrames(1, 0.01f));
        } finally { App.Stop(); }
    }
}
