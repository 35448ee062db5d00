/*
 * Times 5,000 numbers over 200 moving people, then a whole frame of them beside as many labels on
 * a canvas. OnDraw starts a round and FinishDraw ends it; the first part times just these two on
 * the main thread. For the second part a hook before rendering makes the same two calls, but only
 * while the canvas is inactive, so Numbers and Labels choose their side by switching it.
 */
using System.Diagnostics;
using Client.Hud;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Scenes;
using Engine.UI;

namespace Bench.Hud;

/// <summary>What numbers over the world cost when there are very many.</summary>
public static class WordsBench {
    const int Count = 5000, Targets = 200;

    [Bench("hud/numbers", "5,000 numbers at once over 200 people who move, beside as many labels of the interface")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720 });
        try {
            // So long a life keeps the numbers there through the whole test, in which each OnDraw
            // passes just 0.001.
            using var stage = new WordStage(lifeTime: 1e6f);
            var people = Enumerable.Range(0, Targets).Select(static i => new SceneObject("Person").Transform).ToArray();
            // Three digits each, from 100 to 999, and 25 numbers to a person.
            for (int i = 0; i < Count; i++) stage.Say(WordStage.Plain, $"{100 + i % 900}", over: people[i % Targets]);
            int frame = 0;
            void Move() {
                frame++;
                for (int i = 0; i < Targets; i++) people[i].Position = new(i % 20 - 10, i / 20 - 5, 12 + (frame + i) % 7 * 0.1f);
            }

            // The rest of a frame lies between both steps, and the jobs work meanwhile.
            var times = new List<double>();
            for (int i = 0; i < 600; i++) {
                Move();
                long start = Stopwatch.GetTimestamp();
                stage.Helper.OnDraw(0.001f);
                double first = Stopwatch.GetElapsedTime(start).TotalSeconds;
                Thread.Sleep(3);
                start = Stopwatch.GetTimestamp();
                stage.Helper.FinishDraw();
                times.Add(first + Stopwatch.GetElapsedTime(start).TotalSeconds);
                if (i % 2 == 1) App.RunFrames(1);
            }
            // Cuts the first 300 rounds before the sort mixes them; times[0] is then the least of
            // the rest, and the middle entry the usual one.
            times.RemoveRange(0, 300);
            times.Sort();
            report.Line($"{stage.Helper.Count} numbers of {stage.Helper.QuadCount} letters take the main thread {BenchReport.Text(times[0])} a frame, "
                + $"usually {BenchReport.Text(times[times.Count / 2])}");
            report.Allocated("a frame of them", () => { Move(); stage.Helper.OnDraw(0.001f); stage.Helper.FinishDraw(); App.RunFrames(1); });

            var canvas = new SceneObject("Labels").Add<Canvas>();
            var labels = Enumerable.Range(0, Count).Select(i => {
                var label = new SceneObject("Number", canvas.Transform).Add<Label>();
                label.Text = $"{100 + i % 900}";
                return label;
            }).ToArray();
            canvas.SceneObject.Active = false;
            FrameLoop.Add(FrameStage.BeforeRender, () => {
                if (canvas.SceneObject.Active) return;
                Move();
                stage.Helper.OnDraw(0.001f);
                stage.Helper.FinishDraw();
            });
            int Numbers() {
                canvas.SceneObject.Active = false;
                App.RunFrames(1);
                return Count;
            }
            int Labels() {
                canvas.SceneObject.Active = true;
                // The hook stays idle while the canvas is active, so the people are moved here.
                Move();
                for (int i = 0; i < Count; i++) {
                    var at = stage.Eye.WorldToScreen(people[i % Targets].Position);
                    // 640 and 360 are half the screen, so places count from its middle. i /
                    // Targets, from 0 to 24, sets the labels of one person apart: label 4321
                    // belongs to person 121 and is shifted by 21.
                    labels[i].Rect.AnchoredPosition = new(at.X - 640, at.Y - 360 + i / Targets);
                }
                App.RunFrames(1);
                return Count;
            }
            Numbers();
            int draws = Gpu.LastFrame.Draws;
            Labels();
            report.Line($"{draws} draws a frame, with labels {Gpu.LastFrame.Draws}");
            report.Compare("a whole frame", Numbers, "labels", Labels);
        } finally { App.Stop(); }
    }
}
