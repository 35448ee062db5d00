/*
 * Times 500 signs over moving people, and then the same made of interface elements. In each of 600
 * rounds HUDLateUpdate goes first, StartCalcHUDMeshData begins the mesh work and, after a pause
 * that isn't counted, FinishCalcHUDMeshData ends it.
 */
using System.Diagnostics;
using Client.Hud;
using Engine;
using Engine.Scenes;

namespace Bench.Hud;

/// <summary>What signs over many people cost.</summary>
public static class PlatesBench {
    const int Count = 500;

    [Bench("hud/plates", "500 signs with icon, text and button over people who move, beside the same made of elements of the interface")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720 });
        try {
            using var stage = new PlateStage();
            var people = Enumerable.Range(0, Count).Select(static _ => new SceneObject("Person").Transform).ToArray();
            foreach (var person in people)
                HUD_Helper.HUDSetStallDisplayText(stage.Show(person, "", ERoleType.Stall), "Fresh fish", "sign", "sign", static () => { });
            int frame = 0;
            void Move() {
                frame++;
                // With frame 1, person 30 stands at x = 5 - 12 = -7, y = 1 - 10 = -9 and z = 14 +
                // 31 % 7 * 0.1 = 14.3.
                for (int i = 0; i < Count; i++) people[i].Position = new(i % 25 - 12, i / 25 - 10, 14 + (frame + i) % 7 * 0.1f);
            }
            stage.Settle();

            // The rest of a frame lies between both steps, and the jobs work meanwhile.
            List<double> all = [], quiet = [];
            for (int i = 0; i < 600; i++) {
                Move();
                long start = Stopwatch.GetTimestamp();
                HUD_Helper.HUDLateUpdate();
                // Read while the clock runs on: first also contains this span, so all holds the
                // update plus both mesh steps, and quiet the update alone, per sign.
                double update = Stopwatch.GetElapsedTime(start).TotalSeconds;
                stage.Display.StartCalcHUDMeshData();
                double first = Stopwatch.GetElapsedTime(start).TotalSeconds;
                Thread.Sleep(3);
                start = Stopwatch.GetTimestamp();
                stage.Display.FinishCalcHUDMeshData();
                all.Add(first + Stopwatch.GetElapsedTime(start).TotalSeconds);
                quiet.Add(update / Count);
                if (i % 2 == 1) App.RunFrames(1);
            }
            foreach (var times in new[] { all, quiet }) {
                // The rounds are still in order of time here, so this drops the first 300 as
                // warm-up; once sorted, entry 0 is the least and entry 150 the median.
                times.RemoveRange(0, 300);
                times.Sort();
            }
            report.Line($"{Count} signs take the main thread {BenchReport.Text(all[0])} a frame, usually {BenchReport.Text(all[all.Count / 2])}");
            report.Line($"asking one whether it has changed: {BenchReport.Text(quiet[0])}, usually {BenchReport.Text(quiet[quiet.Count / 2])}");
            for (int i = 0; i < 10; i++) stage.Frame();
            report.Allocated("a frame of them", () => { Move(); stage.Frame(isSlow: true); });

            SignElements.Compare(report, stage.Eye, people, "Fresh fish", Move, () => stage.Frame());
        } finally { App.Stop(); }
    }
}
