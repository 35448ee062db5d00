/*
 * Times the steps of PostProcessFeature on a 1280 x 720 target beside plain blits, so that the
 * cost of the shaders stands apart from that of moving pixels. Both features sit in one render
 * path; the local Draw picks between them through the camera's flags and copies.Active, then
 * renders by hand. Whole is set outside Draw and holds until it is changed back.
 */
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Bench.Stage;

public static class ScreenBench {
    const int Width = 1280, Height = 720, Levels = 7;

    /// <summary>The same passes without anything to work out: each copies as many pixels, or the whole picture.</summary>
    sealed class Copies : RenderFeature {
        public bool Light, Edges, Whole;

        protected internal override void Draw(RenderView view, CommandList commands) {
            var source = view.Picture;
            var levels = new RenderTexture[Light ? Levels : 0];
            for (int i = 0; i < levels.Length; i++) {
                // The first level has a quarter of the width and height, 320 x 180, the next 160 x
                // 90, and the seventh 5 x 2. With Whole the shift stays 0 and the levels are 1280
                // x 720.
                int shift = Whole ? 0 : i + 2;
                levels[i] = RenderTexture.Rent(Width >> shift, Height >> shift, source.Format);
                commands.Blit(i == 0 ? source : levels[i - 1], levels[i]);
            }
            // Back up the chain: 7 copies down, 6 up and the two with other make the 15 passes
            // that Levels * 2 + 1 gives.
            for (int i = levels.Length - 2; i >= 0; i--) commands.Blit(levels[i + 1], levels[i]);
            var other = RenderTexture.Rent(Width, Height, source.Format);
            if (Light) commands.Blit(source, other);
            if (Edges) commands.Blit(other, source);
            // The recorded blits have to run before their textures go back to be rented again.
            commands.Run();
            other.Return();
            foreach (var level in levels) level.Return();
        }
    }

    [Bench("stage/full-screen", "all steps over the whole picture, beside as many plain copies of the same sizes", NeedsPictures = true)]
    public static void FullScreen(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 });
        try {
            Gpu.SaveWork = false;
            Material Of(string shader) => new(Asset.Parse<Shader>(File.ReadAllText($"content/materials/{shader}.glsl")));
            var (steps, copies) = (new PostProcessFeature { PostEffect = Of("post-effect"), Lut = Of("lut") }, new Copies());
            // Gives the bloom the same limit that sets how many levels Copies makes.
            steps.PostEffect.SetInt("_BloomMaxIterations", Levels);
            RenderPipeline.Current = new() { Paths = [new() { Features = [steps, copies] }] };
            var eye = new SceneObject("Eye").Add<Camera>();
            (eye.Enabled, eye.Clear, eye.Target) = (false, CameraClear.Nothing, new(Width, Height, TextureFormat.Rgba16Float, depth: true));
            CommandList.Now.SetTarget(eye.Target);
            CommandList.Now.ClearTarget(new(0.9f, 0.6f, 0.3f));
            var corner = new RenderTexture(1, 1);
            int Draw(bool light, bool edges, bool copied) {
                (eye.PostProcessing, eye.Smooth, copies.Active, copies.Light, copies.Edges) = (light && !copied, edges && !copied, copied, light, edges);
                eye.Render();
                // Without a pixel read back, the clock could stop while the graphics card still
                // works.
                CommandList.Now.Blit(eye.Target, corner);
                corner.ReadAsync().Finish();            // all is drawn by then
                return Width;
            }
            foreach (var (what, light, edges) in ((string, bool, bool)[])[("all", true, true), ("light and colours", true, false), ("soft edges", false, true)])
                report.Compare(what, () => Draw(light, edges, false), "plain copies", () => Draw(light, edges, true));
            copies.Whole = true;
            report.Compare("all", () => Draw(true, true, false),
                $"a copy of the whole picture for each of the {Levels * 2 + 1} passes", () => Draw(true, true, true));
            copies.Whole = false;
            // The feature has both flags off here, so this sets a picture without any step against
            // the full 15 copies.
            report.Compare("none", () => Draw(false, false, false), "plain copies", () => Draw(true, true, true));
        } finally { App.Stop(); }
    }
}
