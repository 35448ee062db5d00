/*
 * Measures what mixing 128 looping voices costs, and what the main thread pays to place them.
 * Voices starts a headless App, opens Sound with room for 128 voices, plays one decoded tone on
 * 128 emitters, then times Mixer.Mix and the local Move apart from each other. Move runs once
 * before the first Mix so that the voices have their places. The finally block stops the App after
 * a failure too.
 */
using System.Text;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Engine.Sounds;

namespace Bench;

public static class SoundBench {
    [Bench("engine/sound", "128 voices at moving places, each with a pitch of its own")]
    public static void Voices(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        try {
            Sound.Open(Asset.Parse<SoundSettings>("""{ "mostVoices": 128 }"""));
            new SceneObject().Add<SoundListener>();
            var playback = Sound.Playback!;
            var tone = Encoding.UTF8.GetBytes("""{ "seconds": 2, "layers": [ { "pitch": 330 } ] }""");
            var samples = Samples.Decode(SoundRecipe.Make(ContentNode.Read("tone", tone)));
            var things = new List<Transform>();
            for (int i = 0; i < 128; i++) {
                var thing = new SceneObject();
                things.Add(thing.Transform);
                // Pitch climbs from 0.6 for i = 0 to 1.87 for i = 127, so no two voices share one.
                playback.Play(samples, thing.Add<SoundObject>().Emitter, new() { Range = 60, Loops = true, Pitch = 0.6f + i * 0.01f });
            }
            int frame = 0;
            void Move() {
                frame++;
                for (int i = 0; i < things.Count; i++) things[i].Position = new(20 * MathF.Sin(i + frame * 0.02f), 0, 20 * MathF.Cos(i * 1.7f + frame * 0.02f));
                playback.Follow();
            }
            var block = new float[Mixer.Block * 2];
            Move();
            double mixing = report.Time(() => playback.Mixer.Mix(block)), placing = report.Time(Move);
            // Mix fills one block and Rate / Block blocks are due in a second, so seconds per
            // block times that ratio is the share of a core.
            report.Line($"mixing takes {mixing * Mixer.Rate / Mixer.Block * 100:0.00} % of one core; the main thread {BenchReport.Text(placing)} a frame");
            report.Line($"{Sound.Figures.Voices} voices are heard, {Sound.Figures.SilentVoices} are silent");
            report.Allocated("a frame with its sound", () => { Move(); playback.Mixer.Mix(block); });
        } finally { App.Stop(); }
    }
}
