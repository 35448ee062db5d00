/*
 * Measures in a headless app what idle components, updating components and moving transforms add
 * to a frame. The loads are piled up in one scene and never removed, so each cost is the
 * difference from the measurement before it and the order of the steps must stay as it is.
 */
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Bench;

public static class Components {
    sealed class Idle : Component;

    sealed class Turner : Component {
        protected override void OnUpdate() => Transform.LocalRotation *= step;
        /// <summary>
        /// Worked out once and shared, so that an update is a single multiplication.
        /// </summary>
        static readonly Quaternion step = Quaternion.Euler(0, 1, 0);
    }

    [Bench("engine/components", "idle ones cost nothing; steps and moving transforms allocate nothing")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        try {
            double empty = report.Time(Frame);
            for (int i = 0; i < 10_000; i++) new SceneObject().Add<Idle>();
            double idle = report.Time(Frame);
            report.Line($"a frame: {BenchReport.Text(empty)} when empty, {BenchReport.Text(idle)} with 10,000 idle components");

            var leaves = new List<Transform>();
            for (int i = 0; i < 5_000; i++) {
                var top = new SceneObject().Add<Turner>().Transform;
                // The leaf sits two objects below the turning one, so its world position depends
                // on both of its parents.
                leaves.Add(new SceneObject("", new SceneObject("", top).Transform).Transform);
            }
            double busy = report.Time(Frame);
            report.Line($"5,000 that update: {BenchReport.Text(busy - idle)} more");
            var sum = Vector3.Zero;
            // Reading Position of all leaves makes the engine work out their world transforms, and
            // adding them to a captured sum puts the results to use.
            void Read() { App.RunFrames(1); foreach (var leaf in leaves) sum += leaf.Position; }
            report.Line($"and 5,000 moving transforms three levels deep, all read: {BenchReport.Text(report.Time(Read) - busy)} more");
            report.Allocated("such a frame", Read);
        } finally { App.Stop(); }
        static void Frame() => App.RunFrames(1);
    }
}
