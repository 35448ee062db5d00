/*
 * Times a quiet frame of three managers, then plays a generated film and compares when its flashes
 * are seen with when its tones are heard. Run prepares a temporary folder, the engine and the
 * managers, and takes them down in finally; Film runs only if there is a decoder. Within Film, the
 * mixer's handler and the frame loop note moments on one clock, so that the two lists can be
 * subtracted.
 */
using System.Diagnostics;
using Builder;
using Client.Audio;
using Client.Chat;
using Client.Tests.Audio;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Sounds;
using Engine.Videos;
using Vexmoor.Base;

namespace Bench.Video;

/// <summary>What sounds, chat and films cost when nothing happens, what a large film costs, and how well it is heard with its pictures.</summary>
public static class FilmBench {
    const int Rate = 25, Flashes = 12;

    [Bench("video", "a quiet frame of the managers of sound, chat and films; a film of 1280 x 720; its sound beside its picture")]
    public static void Run(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720, PersistentFolder = folder });
        try {
            _ = new SoundStage(folder);
            var errors = Console.Error;
            Console.SetError(TextWriter.Null);          // the files of the game are missed
            AudioManager.Instance.Init();
            Console.SetError(errors);
            VideoManager.Instance.Init();
            var chat = NW_ChatNetworkManager.Instance;
            for (int i = 0; i < 60; i++) Frame();
            // Leaves App.RunFrames out, so the engine's own frame isn't in the figure.
            void Quiet() {
                AudioManager.Update();
                VoiceCallAdapter.Instance.OnUpdateLogic();
                chat.UpdateLogic();
            }
            report.Time("a quiet frame of the three managers", Quiet);
            report.Allocated("a quiet frame of the three managers", Quiet);
            if (VideoPlayer.Available) Film(report, folder); else report.Line("no films: there is no decoder");
        } finally {
            AudioManager.Instance.Uninit();
            CoreSetting.m_kResourceLoader = null;
            App.Stop();
            // Comes last, since App.Stop still saves settings and this folder is the engine's
            // PersistentFolder.
            Directory.Delete(folder, true);
        }
    }

    // Each second it flashes for a fifth of it, and a tone is heard as long.
    static void Film(BenchReport report, string folder) {
        string path = Path.Combine(folder, "flash.avi");
        // Of each 25 pictures, 20 to 24 are filled with colour 1, white; the 440 Hz tone likewise
        // starts 0.8 s into each second, so both begin together.
        File.WriteAllBytes(path, FilmFile.Make(1280, 720, Rate, Rate * (Flashes + 1), [(0, 0, 0), (255, 255, 255)],
            static (i, pixels) => Array.Fill(pixels, (byte)(i % Rate >= Rate * 4 / 5 ? 1 : 0)),
            static s => s % FilmFile.SampleRate >= FilmFile.SampleRate * 4 / 5
                ? (short)(12000 * Math.Sin(s * 440 * Math.Tau / FilmFile.SampleRate))
                : (short)0));
        var adapter = new SceneObject("film").Add<KinoraVideoPlayerAdapter>();
        adapter.Init();
        var player = adapter.SceneObject.Get<VideoPlayer>()!;

        List<double> seen = new(100), heard = new(100);
        bool isLoud = false, isLight = false;
        var clock = Stopwatch.StartNew();
        // Notes only the step from quiet to loud. The whole block is searched, as a sine keeps
        // passing zero; a moment is thus only as exact as a block is long.
        Sound.Playback!.Mixer.Mixed += block => {
            bool now = false;
            foreach (float sample in block) now |= MathF.Abs(sample) > 0.02f;
            if (now && !isLoud) heard.Add(clock.Elapsed.TotalSeconds);
            isLoud = now;
        };
        adapter.OpenMedia(path, true, false, PlayerPathType.AbsolutePathOrURL);
        long before = 0, pictures = 0;
        // Until the first flash is seen the loop goes on even if nothing plays yet; 15 seconds end
        // it in any case.
        while (clock.Elapsed.TotalSeconds < Flashes + 3 && (player.IsPlaying || seen.Count == 0)) {
            Frame();
            // Counts from the second flash to the tenth: 8 seconds, or the 200 pictures by which
            // the report divides.
            if (seen.Count == 2 && before == 0) before = GC.GetTotalAllocatedBytes(true);
            if (player.Picture is not Texture2D picture) continue;
            bool now = picture.Pixels.Span[0] > 128;
            if (now && !isLight) {
                seen.Add(clock.Elapsed.TotalSeconds);
                if (seen.Count == 10) pictures = GC.GetTotalAllocatedBytes(true) - before;
            }
            isLight = now;
        }
        report.Line($"a film of 1280 x 720: {pictures / (8.0 * Rate):0} bytes allocated for a picture");
        // Pairs each flash with the nearest tone: seen at 2.80 and heard at 2.84 gives 0.04,
        // positive for late sound. Sorting makes the middle entry the median and the ends the
        // extremes.
        var late = seen.Select(s => heard.Select(h => h - s).MinBy(Math.Abs)).Order().ToList();
        report.Line($"{late.Count} flashes: the sound comes {late[late.Count / 2] * 1000:0} ms after the picture, "
            + $"from {late[0] * 1000:0} to {late[^1] * 1000:0}");
        if (!player.Muted) report.Line("no figure: the sound went past the game's sounds");
        adapter.CloseMedia();
    }

    /// <summary>
    /// RunFrames moves the engine's clock by 1/60 s however long a frame took, so Film needs its
    /// Stopwatch for real time.
    /// </summary>
    static void Frame() {
        App.RunFrames(1);
        AudioManager.Update();
    }
}
