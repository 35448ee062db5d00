/*
 * Times one director.Step over a timeline of 50 tracks and counts the garbage of a whole App
 * frame. Run builds motion and activation tracks by turns, gives each an Animator as its target
 * under the track's name, and plays the timeline for 60 frames, so that start-up work is over
 * before the measuring begins.
 */
using Engine;
using Engine.Assets;
using Engine.Motion;
using Engine.Scenes;

namespace Bench;

public static class TimelineBench {
    const int Tracks = 50, Clips = 20;

    [Bench("engine/timeline", "A timeline of 50 tracks with 20 clips each: a frame of it, and its garbage")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        try {
            var director = new SceneObject("director").Add<TimelineDirector>();
            var clip = Asset.Parse<MotionClip>("""{ "duration": 1, "loops": true, "curves": { "": { "rotation": [[0, 0, 0, 0], [1, 0, 360, 0]] } } }""");
            var timeline = new Timeline();
            for (int i = 0; i < Tracks; i++) {
                string name = $"track {i}";
                TimelineTrack track = i % 2 == 0 ? new MotionTrack { Name = name } : new ActivationTrack { Name = name };
                // Clips start 50 apart and last 60, so neighbours overlap by 10: the first covers
                // 0 to 60, the second 50 to 110.
                for (int c = 0; c < Clips; c++) track.Clips.Add(new() { Start = c * 50, Duration = 60, Content = clip });
                timeline.Tracks.Add(track);
                director.SetTarget(name, new SceneObject(name).Add<Animator>());
            }
            director.Timeline = timeline;
            director.Play();
            App.RunFrames(60);
            report.Line($"a frame takes {BenchReport.Text(report.Time(() => director.Step(1 / 60f, 1 / 60f)))}");
            report.Allocated("a frame", () => App.RunFrames(1), 100);
        } finally { App.Stop(); }
    }
}
