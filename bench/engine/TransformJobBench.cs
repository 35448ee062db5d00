/*
 * Compares a job that poses many transforms with a plain loop that does the same. Run calls Move
 * for 10 and for 500 characters, which makes 200 and 10,000 points; Move times Swing through
 * Job.Each against SetLocalPose one by one. Both sides share the variable angle, which rises by
 * 0.01 in a pass.
 */
using System.Numerics;
using Engine;
using Engine.Jobs;
using Engine.Maths;
using Engine.Scenes;

namespace Bench;

public static class TransformJobBench {
    /// <summary>
    /// The formula has to match the loop in Move, or the two sides do different work.
    /// </summary>
    struct Swing : ITransformJob {
        public float Angle;
        public readonly void Run(int index, TransformAccess transform) {
            transform.SetLocalPose(new(0, MathF.Sin(Angle + index), 0), Quaternion.Euler(0, Angle, 0));
        }
    }

    [Bench("engine/transforms", "10 and 500 characters with 20 points each: a job moves them, beside setting them one by one")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        try {
            Move(report, 10);
            Move(report, 500);
        } finally {
            // The path is read before the stop, and the folder is deleted only after it, when the
            // app no longer runs.
            string folder = App.Options.PersistentFolder!;
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    static void Move(BenchReport report, int characters) {
        using var points = new TransformList();
        for (int i = 0; i < characters; i++) {
            var character = new SceneObject("character").Transform;
            character.Position = new(i, 0, 0);
            for (int p = 0; p < 20; p++) points.Add(new SceneObject("point", character).Transform);
        }
        Transform[] all = [.. Enumerable.Range(0, points.Count).Select(i => points[i]!)];
        float angle = 0;
        void ByJob() => Job.Each(new Swing { Angle = angle += 0.01f }, points, writes: true).Wait();
        // The last function resets angle and returns the pose of point 77, an index that the
        // smaller run with its 200 points also has.
        report.Compare($"{points.Count:N0} transforms", ByJob, "a plain loop", () => {
            angle += 0.01f;
            for (int i = 0; i < all.Length; i++) all[i].SetLocalPose(new(0, MathF.Sin(angle + i), 0), Quaternion.Euler(0, angle, 0));
        }, () => { angle = 0; return (points[77]!.LocalPosition, points[77]!.LocalRotation); });
        report.Allocated($"{points.Count:N0} transforms", ByJob);
    }
}
