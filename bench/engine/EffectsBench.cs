/*
 * Measures two things the engine does per frame: moving particles, and running render passes that
 * do nothing. The particles are set against a plain loop over structs and reported as a rate. The
 * cost of a pass is found within one scene by switching a hundred of them on and off by turns and
 * comparing the medians. Both benchmarks start the app themselves and stop it in a finally block.
 */
using System.Diagnostics;
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Effects;
using Engine.Graphics;
using Engine.Scenes;

namespace Bench;

public static class EffectsBench {
    /// <summary>
    /// Size is never touched by the loop but still takes up room: 11 floats make 44 bytes that the
    /// loop strides over.
    /// </summary>
    struct Plain { public Vector3 Position, Velocity; public float Age, Lifetime, Size, Angle, Spin; }

    [Bench("engine/particles", "20,000 particles beside a plain loop over an array of structs")]
    public static void Particles(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        try {
            double empty = report.Time(Frame);
            // Four emitters with 5,000 births a second and a life of one second hold about 20,000
            // particles, as many as the plain loop handles.
            for (int i = 0; i < 4; i++) {
                var emitter = new SceneObject().Add<ParticleEmitter>();
                (emitter.MaxParticles, emitter.Rate, emitter.Lifetime, emitter.Gravity) = (5000, 5000, new(1), 0.2f);
            }
            // Lets births and ends come into balance, so that the timed frames work on the full
            // number.
            App.RunFrames(120);
            var plain = new Plain[20_000];
            // An age of 1e9 is never reached, so the loop pays for the test but does not restart a
            // particle.
            for (int i = 0; i < plain.Length; i++) plain[i] = new() { Lifetime = 1e9f, Velocity = Vector3.One, Size = 1, Spin = i };
            void Loop() {
                // By reference, since otherwise the changes would go to a copy and not into the
                // array.
                foreach (ref var p in plain.AsSpan()) {
                    if ((p.Age += 0.016f) >= p.Lifetime) p.Age = 0;
                    p.Velocity.Y -= 0.03f;
                    p.Position += p.Velocity * 0.016f;
                    p.Angle += p.Spin * 0.016f;
                }
            }
            double ours = report.Time(Frame) - empty, loop = report.Time(Loop);
            // The 20 counts thousands and 1e3 turns seconds into milliseconds: 0.0005 s gives 20 /
            // 0.5 = 40 thousand a millisecond.
            report.Line($"{20 / (ours * 1e3):0.0} thousand particles a millisecond, with births, ends and bounds; "
                + $"the plain loop {20 / (loop * 1e3):0.0} thousand");
            report.Allocated("a frame", Frame);
        } finally { App.Stop(); }
        static void Frame() => App.RunFrames(1);
    }

    /// <summary>
    /// Overrides nothing, so what is measured is the pipeline's own handling of a feature.
    /// </summary>
    sealed class Nothing : RenderFeature;

    [Bench("engine/pipeline", "what an empty pass costs beside a picture with 1,000 renderers")]
    public static void Pipeline(BenchReport report) {
        App.Start(new AppOptions {
            Mode = AppMode.OffScreen, Width = 640, Height = 360, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName,
        });
        try {
            new SceneObject().Add<Camera>();
            var material = new Material(Shader.Find("Standard"));
            // A wall of 40 x 25 cubes at z = 30, all with one mesh and one material.
            for (int i = 0; i < 1000; i++) {
                var cube = new SceneObject().Add<MeshRenderer>();
                (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), material);
                cube.Transform.Position = new(i % 40 - 20, i / 40 - 12, 30);
            }
            // A hundred of them, since one is less than the frames differ by themselves. By turns, as other programs disturb both.
            var features = Enumerable.Range(0, 100).Select(static _ => (RenderFeature)new Nothing()).ToList();
            RenderPipeline.Current = new() { Paths = [new() { Features = features }] };
            App.RunFrames(60);
            var times = new List<double>[] { [], [] };
            for (int i = 0; i < 600; i++) {
                // Even frames run without the features and fill times[0], odd ones run with them
                // and fill times[1], 300 each.
                foreach (var feature in features) feature.Active = i % 2 == 1;
                long start = Stopwatch.GetTimestamp();
                App.RunFrames(1);
                times[i % 2].Add(Stopwatch.GetElapsedTime(start).TotalSeconds);
            }
            // Medians keep a few disturbed frames from shifting the result.
            double without = Middle(times[0]), with = Middle(times[1]);
            // The division by 100 passes and the factor 100 for per cent cancel out. With 1.0 ms
            // without and 1.2 ms with them, a pass takes 2 µs, and 1.2 / 1.0 - 1 = 0.20 is already
            // its share in per cent.
            report.Line($"a frame takes {BenchReport.Text(without)}, an empty pass {BenchReport.Text(Math.Max(0, with - without) / 100)}: "
                + $"{(with / without - 1):0.00} % of it");
        } finally { App.Stop(); }
        // For an even count this takes the upper of the two middle values, index 150 of 300.
        static double Middle(List<double> all) => all.Order().ElementAt(all.Count / 2);
    }
}
