/*
 * Times 500 panels over moving people, and then the same signs made of interface elements. Each of
 * 600 rounds moves the people, starts the jobs with UpdateJob, waits, and ends them with
 * FinishJob; only these two calls are on the clock. InitMeshuiMgr and Arrive come before the first
 * AddMeshUI.
 */
using System.Diagnostics;
using Engine;
using Engine.Scenes;
using HUDUber;

namespace Bench.Hud;

/// <summary>What panels over moving things cost.</summary>
public static class PanelsBench {
    const int Count = 500;

    [Bench("hud/panels", "500 panels with icon, text and button over people who move, beside the same made of elements of the interface")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720 });
        try {
            using var stage = new PanelStage();
            MeshUIUtils.InitMeshuiMgr(null);
            stage.Arrive();
            var people = Enumerable.Range(0, Count).Select(static _ => new SceneObject("Person").Transform).ToArray();
            foreach (var person in people) MeshUIUtils.AddMeshUI(person, PanelStage.Sign);
            int frame = 0;
            void Move() {
                frame++;
                // Only the depth changes from frame to frame, through seven steps from 14 to 14.6,
                // and neighbours in the list are at different steps.
                for (int i = 0; i < Count; i++) people[i].Position = new(i % 25 - 12, i / 25 - 10, 14 + (frame + i) % 7 * 0.1f);
            }

            // The rest of a frame lies between both steps, and the jobs work meanwhile.
            List<double> all = [], lists = [];
            for (int i = 0; i < 600; i++) {
                Move();
                long start = Stopwatch.GetTimestamp();
                PanelStage.Manager.UpdateJob();
                double first = Stopwatch.GetElapsedTime(start).TotalSeconds;
                Thread.Sleep(3);
                start = Stopwatch.GetTimestamp();
                PanelStage.Manager.FinishJob();
                all.Add(first + Stopwatch.GetElapsedTime(start).TotalSeconds);
                lists.Add(first / Count);
                // A whole frame in every second round, outside both timings.
                if (i % 2 == 1) App.RunFrames(1);
            }
            foreach (var times in new[] { all, lists }) {
                // Drops the first 300 rounds as warm-up; this must come before the sort, which
                // loses their order. Of the 300 left, entry 0 is the fastest and entry 150 the
                // median.
                times.RemoveRange(0, 300);
                times.Sort();
            }
            report.Line($"{Count} panels take the main thread {BenchReport.Text(all[0])} a frame, usually {BenchReport.Text(all[all.Count / 2])}");
            report.Line($"one that only moves: {BenchReport.Text(lists[0])}, usually {BenchReport.Text(lists[lists.Count / 2])}");
            report.Allocated("a frame of them", () => { Move(); PanelStage.Frame(); App.RunFrames(1); });

            SignElements.Compare(report, stage.Eye, people, "Fish", Move, () => PanelStage.Frame());
        } finally { App.Stop(); }
    }
}
