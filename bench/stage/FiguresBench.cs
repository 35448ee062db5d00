/*
 * Measures the frames in which people are dressed, headless, with one Wardrobe for all rounds.
 * Come asks for a number of people and steps the wardrobe, and Go gives them back through the
 * handles that Come left in the shared array, so a Come needs a Go of the same count before the
 * next one. A first round of 20 runs ahead of the measuring and stops the bench if the first
 * person has no head.
 */
using System.Diagnostics;
using Client.Base;
using Client.Stage;
using Engine;
using Stage.Tests.Figures;

namespace Bench;

/// <summary>People who are dressed out of the pool.</summary>
public static class FiguresBench {
    const int Crowd = 20;

    static readonly string[] parts = ["head", "hair", "hat", "beard", "pipe", "basket"];

    [Bench("figures", "somebody with six parts that are loaded: from the pool to the first picture, and 20 who come at once")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        try {
            SceneLayers.Register();
            using var wardrobe = new Wardrobe();
            foreach (string part in parts) wardrobe.Add(part);
            var handles = new long[Crowd];
            double longest = 0;
            // Longest starts again at zero on each call, so it holds the slowest Step of the
            // latest Come; the asking is outside the time.
            void Come(int count, int frames) {
                longest = 0;
                for (int i = 0; i < count; i++) handles[i] = wardrobe.Ask(parts);
                for (int frame = 0; frame < frames; frame++) {
                    long start = Stopwatch.GetTimestamp();
                    wardrobe.Step();
                    longest = Math.Max(longest, Stopwatch.GetElapsedTime(start).TotalSeconds);
                }
            }
            void Go(int count) { for (int i = 0; i < count; i++) wardrobe.GiveBack(handles[i]); }
            Come(Crowd, 60);
            if (wardrobe.GetIDObjectByType<RD_Visible_UniversalAnimator>(handles[0])?.GetPart(RoleModelPartType.Head) == null)
                throw new InvalidOperationException("nobody is dressed");
            Go(Crowd);
            report.Time("one comes, is dressed and goes, twelve frames in all", () => { Come(1, 12); Go(1); });
            // The least of 20 longest frames is kept, so a pause from elsewhere in one round, say
            // 9 ms beside the usual 3, doesn't count.
            double least = double.MaxValue;
            for (int round = 0; round < 20; round++) {
                Come(Crowd, 60);
                least = Math.Min(least, longest);
                Go(Crowd);
            }
            report.Line($"{Crowd} come at once: the longest frame takes {BenchReport.Text(least)}");
        } finally { App.Stop(); }
    }
}
