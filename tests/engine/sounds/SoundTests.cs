/*
 * Plays tones through the sound engine without a device and judges it by what was mixed. A test
 * writes source files, loads them as bank "Test", posts events or plays clips, and runs frames.
 * Hear empties Left and Right first, so a short Hear before a longer one throws away the samples
 * of a change. Peak and Pitch then measure those lists, Sound.Figures counts what still runs, and
 * the callbacks given to Post record which ids have ended and in which order. Other tests go
 * straight to the decoders with altered files, or let a device thread drive a mixer of its own.
 */
using System.Numerics;
using Engine.Scenes;
using Engine.Sounds;

namespace Engine.Tests.Sounds;

public class SoundTests : SoundTest {
    [Theory]
    [InlineData(1f)]
    [InlineData(2.5f)]                                  // louder than a file of 16 bits can be
    public void A_sound_keeps_its_shape_and_its_loudness(float loudest) {
        const int frames = 100_000;
        float Wave(int i) => loudest * MathF.Sin(i * 0.01f);
        using var file = new MemoryStream();
        using var to = new BinaryWriter(file);
        to.Write("RIFF\0\0\0\0WAVEfmt "u8);
        // Two numbers of 16 bits are packed into one int, low half first: 2 << 16 | 3 is format 3
        // (floats) with 2 channels, and 32 << 16 | 8 is 8 bytes a frame with 32 bits a sample.
        foreach (int n in new[] { 16, 2 << 16 | 3, 48000, 48000 * 8, 32 << 16 | 8 }) to.Write(n);
        to.Write("data"u8);
        to.Write(frames * 8);
        for (int i = 0; i < frames; i++) { to.Write(Wave(i)); to.Write(-Wave(i)); }
        var kept = Samples.Decode(file.ToArray());
        Assert.Equal((frames, frames + 1), (kept.Frames, kept.Left.Length));
        for (int i = 0; i < frames; i += 777) {
            // Kept samples are multiplied by Scale to get their loudness back. The tolerance is a
            // little more than one step of 16 bits of the loudest sample: for 2.5 it is about
            // 0.00008.
            Assert.Equal(Wave(i), kept.Left[i] * kept.Scale, loudest / 30000);
            Assert.Equal(-Wave(i), kept.Right[i] * kept.Scale, loudest / 30000);
        }
    }

    [Fact]
    public void A_clip_is_heard_from_its_side_and_then_is_over() {
        var clip = new SoundClip(Tone());
        Assert.Equal(1, clip.Duration, 3);
        new SceneObject("ears").Add<SoundListener>();
        var bell = At(5);
        Assert.True(Sound.Play(clip, bell) > 1_000_000);
        Hear(10);
        Assert.True(Sound.Figures.PeakRight > 2 * Sound.Figures.PeakLeft);
        Assert.Equal(440, Pitch(Right), 0.5f);
        // The expected loudness is the tone's 0.5 times the square of what is left of the range:
        // at distance 5 of 40 that is (1 - 5/40)² = 0.875². At 20, further down, it is (1 -
        // 20/40)² = 0.25.
        Assert.Equal(0.5f * 0.875f * 0.875f, Peak(Right), 0.01f);

        bell.Transform.Position = new(-20, 0, 0);
        Hear(2);
        Hear(10);
        Assert.Equal(0.5f * 0.25f, Peak(Left), 0.01f);
        Assert.InRange(Peak(Right), 0.005f, 0.03f);     // softly, as in a room
        Hear(40);
        Hear(2);
        Assert.Equal(0, Peak(Left));
        Assert.Equal(0, Sound.Figures.Events);
    }

    [Fact]
    public void Events_play_stop_and_report_their_end_once() {
        // The frame counts below fit about 60 frames a second. "Short" plays half a second at
        // pitch 1.5, so it sounds at 440 * 1.5 = 660 Hz for a third of a second: it still runs
        // after 15 frames and is over after 23.
        Write("tone.wav", Tone(0.5f));
        Write("low.wav", Tone(2, 220));
        Load("""
            { "events": {
                "Short": [ { "play": { "file": "tone.wav", "pitch": 1.5 } } ],
                "Loop": [ { "stop": "Loop" }, { "play": { "file": "low.wav", "loops": true, "volume": 0.5 } } ],
                "Late": [ { "play": "tone.wav", "delay": 0.5 } ],
                "Quiet": [ { "stop": "Loop", "fade": 0.25 } ] } }
            """);
        var ends = new List<uint>();
        uint shortOne = Post("short", null, ends.Add);
        Hear(15);
        Assert.Equal(660, Pitch(Left), 1f);
        Hear(8);
        Assert.Equal([shortOne], ends);

        // "Loop" stops itself before it plays, so the second post ends the first. A peak of 0.25,
        // the tone's 0.5 at volume 0.5, proves that only one is left.
        uint first = Post("Loop", null, ends.Add), second = Post("Loop", null, ends.Add);
        Hear(200);                                      // longer than the file
        Assert.Equal(0.25f, Peak(Left), 0.005f);        // one of them
        Assert.Equal([shortOne, first], ends);
        // "Quiet" only starts a fade and has nothing to play, so its own end comes in a later
        // frame, yet before that of the loop, whose fade of 0.25 seconds takes about 15 frames.
        uint quiet = Post("Quiet", null, ends.Add);
        Assert.DoesNotContain(quiet, ends);             // never inside the call
        Hear(8);
        Assert.True(Peak(Left) > 0.1f);
        Assert.DoesNotContain(second, ends);            // still in its fade
        Hear(12);
        Hear(1);
        Assert.Equal(0, Peak(Left));
        Assert.Equal([shortOne, first, quiet, second], ends);

        uint late = Post("Late", null, ends.Add);
        Hear(28);
        Assert.Equal(0, Peak(Left));
        Hear(10);
        Assert.True(Peak(Left) > 0.4f);
        Sound.Stop(late);
        Hear(1);
        Hear(2);
        Assert.Equal(0, Peak(Left));
        // Closing ends what still plays and tells its listener before Close returns, as no frame
        // runs before the check. Afterwards a post gives 0.
        uint open = Post("Loop", null, ends.Add);
        Assert.Equal(0u, Post("Nothing"));
        Sound.Close();
        Assert.Equal([late, open], ends[^2..]);
        Assert.Equal(0u, Post("Loop"));
    }

    [Fact]
    public void An_end_may_close_everything_and_is_still_told_once() {
        Write("tone.wav", Tone());
        Load("""{ "events": { "Nothing": [], "Tone": [ { "play": "tone.wav" } ] } }""");
        var ends = new List<uint>();
        // The first callback closes the engine while other ends are still to be told. The second,
        // which is due as well, and the third, whose tone is still playing, must each be told
        // exactly once all the same.
        uint first = Post("Nothing", null, id => { ends.Add(id); Sound.Close(); });
        uint second = Post("Nothing", null, ends.Add), third = Post("Tone", null, ends.Add);
        App.RunFrames(2);
        Assert.Equal([first, second, third], ends);
        Assert.False(Sound.IsOpen);
        Assert.Equal(SoundResult.Failed, Finished(Sound.LoadBank("Test.bnk")));
        static SoundResult Finished(BankRequest request) { request.Finish(); return request.Result; }
    }

    [Fact]
    public void What_leaves_ends_its_loops_and_lets_the_rest_ring_on() {
        Write("tone.wav", Tone());
        Load("""
            {
                "events": {
                    "Loop": [ { "play": { "file": "tone.wav", "loops": true } } ],
                    "Once": [ { "play": { "file": "tone.wav", "range": 20 } } ]
                }
            }
            """);
        var seen = new List<string>();
        SoundObject.Registered += o => seen.Add("+" + o.Name);
        SoundObject.Unregistered += o => seen.Add("-" + o.Name);
        new SceneObject("ears").Add<SoundListener>();
        var thing = At(10);
        int ends = 0;
        // Both sounds hang on the same object, which is registered once. Destroying it ends the
        // loop, which would otherwise never end, while the other plays to the end of its file from
        // where the object last was.
        Post("Loop", thing, _ => ends++);
        Post("Once", thing, _ => ends++);
        App.RunFrames(5);
        thing.DestroyNow();
        Hear(2);
        Hear(10);
        // At 10 of a range of 20 a quarter of 0.5 is left, 0.125, which rounds to 0.12.
        Assert.Equal((0.12f, 1), (MathF.Round(Peak(Right), 2), ends));
        Assert.Equal(["+thing", "-thing"], seen);
        Assert.Equal(0u, Post("Once", thing));

        // A point has to be set before anything can be posted on it: the same post gives 0 here
        // and an id after SetPoint. Removing the point ends its loop, as destroying an object
        // does.
        Assert.Equal(0u, Sound.Post(Sound.IdOf("Loop"), 7));
        Sound.SetPoint(7, new(0, 0, 3), Vector3.UnitZ, Vector3.UnitY);
        Assert.NotEqual(0u, Sound.Post(Sound.IdOf("Loop"), 7, _ => ends++));
        App.RunFrames(60);
        Assert.Equal(2, ends);
        Sound.RemovePoint(7);
        App.RunFrames(3);
        Assert.Equal((3, 0), (ends, Sound.Figures.Events));
    }

    [Fact]
    public void Samples_are_asked_for_channel_by_channel_until_they_end() {
        Load("""{ "events": { "VideoInput": [ { "play": { "input": true } } ] } }""");
        var calls = new List<int>();
        var on = At(0);
        int formats = 0, blocks = 0;
        // Channel 0 is asked first and alone counts the blocks, since || skips the count for
        // channel 1. Its 21st call returns false, which ends the sound. The second callback sets
        // the format, and is called once.
        uint id = Sound.PostInput(Sound.IdOf("VideoInput"), on, (playing, channel, samples) => {
            calls.Add(channel);
            Array.Fill(samples, channel == 0 ? 0.25f : -0.5f);
            return channel == 1 || blocks++ < 20;
        }, (_, format) => { formats++; (format.SampleRate, format.Channels) = (24000, 2); });
        Assert.NotEqual(0u, id);
        Hear(10);
        Assert.Equal((0.25f, -0.5f, 1), (Left[4000], Right[4000], formats));
        Assert.Equal([0, 1, 0, 1], calls[..4]);
        Assert.InRange(blocks, 8, 10);                  // half as many as are mixed
        Hear(30);
        Assert.Equal(0, Sound.Figures.Events);
        // An exception in the callback must not get out of RunFrames: it is reported as an error,
        // and the event ends.
        Sound.PostInput(Sound.IdOf("VideoInput"), on, static (_, _, _) => throw new InvalidOperationException("no samples"));
        App.RunFrames(3);
        Assert.Contains("no samples", TakeError());
        Assert.Equal(0, Sound.Figures.Events);
    }

    [Fact]
    public void The_softest_run_on_silently_and_nothing_is_allocated() {
        Sound.Close();
        Sound.Open(Assets.Asset.Parse<SoundSettings>("""{ "mostVoices": 2 }"""));
        // The hook for mixed samples sits on the mixer of the current Playback, so it is set again
        // after the engine was reopened.
        Listen();
        new SceneObject("ears").Add<SoundListener>();
        var clip = new SoundClip(Tone(3));
        // The four stand at 8, 16, 24 and 32, and only two voices are allowed, so the nearer two
        // are heard and the others run on silently.
        var things = Enumerable.Range(1, 4).Select(i => At(i * 8)).ToList();
        foreach (var thing in things) Sound.Play(clip, thing);
        App.RunFrames(3);
        Assert.Equal((2, 2), (Sound.Figures.Voices, Sound.Figures.SilentVoices));
        things[3].Transform.Position = new(0, 0, 1);    // now the loudest
        things[0].Transform.Position = new(0, 0, 39);
        Hear(3);
        Hear(5);
        // Only the tone that was moved to distance 1 can be this loud on the left: it must have
        // taken a voice from a softer one.
        Assert.True(Peak(Left) > 0.3f);
        // Collecting samples in lists would itself allocate, so the hook is taken off before
        // measuring.
        Sound.Playback!.Mixer.Mixed = null;
        Assert.Equal(0, LeastAllocated(static () => App.RunFrames(5)));
    }

    [Fact]
    public void Sounds_that_come_and_go_allocate_nothing() {
        Write("tone.wav", Tone(0.05f));
        Load("""{ "events": { "Tone": [ { "play": { "file": "tone.wav", "range": 20 } } ] } }""");
        new SceneObject("ears").Add<SoundListener>();
        var (clip, on, tone) = (new SoundClip(Tone(0.05f)), At(1), Sound.IdOf("Tone"));
        Sound.Playback!.Mixer.Mixed = null;
        void Play() {
            for (int i = 0; i < 20; i++) {
                Sound.Post(tone, on);
                Sound.Stop(Sound.Play(clip, on));
                App.RunFrames(1);
            }
        }
        // The first run fills whatever is made only once, so that the second measures the steady
        // state. A tone of 0.05 seconds lasts about 3 frames, so events end while others begin.
        Play();
        Assert.Equal(0, LeastAllocated(Play));
    }

    /// <summary>
    /// Posts a new event whenever it is asked for its place, so the set of playing events grows
    /// while the engine goes through it. The limit of 5 keeps this from going on for ever.
    /// </summary>
    sealed class Restless : SoundObject {
        public override Vector3 Position {
            get {
                if (EnabledInTree && Sound.Figures.Events < 5) Post("Tone", At(0));
                return base.Position;
            }
        }
    }

    [Fact]
    public void No_place_and_no_sample_silences_the_others() {
        Write("tone.wav", Tone(3));
        Load("""
            {
                "buses": { "Hall": { "reverb": 1 } },
                "events": {
                    "Tone": [ { "play": { "file": "tone.wav", "range": 20, "bus": "Hall" } } ],
                    "Input": [ { "play": { "input": true, "bus": "Hall" } } ]
                }
            }
            """);
        new SceneObject("ears").Add<SoundListener>();
        // 1e30 is finite, but its square is too large for a float and becomes infinite, so a test
        // for finite places alone wouldn't catch it. The bus has a reverb because that feeds on
        // its own past: one bad sample left in it would spoil the later tone too.
        foreach (float odd in (float[])[float.NaN, float.PositiveInfinity, 1e30f]) {
            var lost = At(1);
            Post("Tone", lost);
            Hear(2);
            lost.Transform.Position = new(odd, 0, 0);
            var input = At(0);
            Sound.PostInput(Sound.IdOf("Input"), input, (_, _, samples) => { Array.Fill(samples, odd); return true; });
            Hear(5);
            lost.DestroyNow();
            input.DestroyNow();
            Sound.StopAll();
            Hear(5);
            Post("Tone", At(1));
            Hear(5);
            Assert.All(Left, static s => Assert.True(float.IsFinite(s)));
            Assert.True(Peak(Right) > 0.1f);
        }
        Sound.StopAll();
        var restless = new SceneObject("restless");
        restless.Add<Restless>();
        Post("Tone", restless);
        Hear(5);                                        // it posts while all are asked for their places
        Assert.True(Sound.Figures.Events >= 5);
    }

    [Fact]
    public void One_broken_sample_leaves_the_rest_of_its_sound() {
        byte[] tone = Tone(1), wav = new byte[44 + (tone.Length - 44) * 2];       // the same with numbers of 32 bits
        tone.AsSpan(0, 44).CopyTo(wav);
        BitConverter.TryWriteBytes(wav.AsSpan(20), (short)3);
        BitConverter.TryWriteBytes(wav.AsSpan(32), (short)(BitConverter.ToInt16(tone, 32) * 2));
        BitConverter.TryWriteBytes(wav.AsSpan(34), (short)32);
        BitConverter.TryWriteBytes(wav.AsSpan(40), wav.Length - 44);
        // Each number of 2 bytes goes to twice its distance from the head: the one at 46 goes to
        // 48, which is the one overwritten next.
        for (int i = 44; i < tone.Length; i += 2) BitConverter.TryWriteBytes(wav.AsSpan(44 + (i - 44) * 2), BitConverter.ToInt16(tone, i) / 32768f);
        // If the scale of the whole sound were taken from this one sample, the tone beside it
        // would shrink to nothing.
        BitConverter.TryWriteBytes(wav.AsSpan(48), 1e30f);
        Sound.Play(new SoundClip(wav));
        App.RunFrames(10);
        Hear(10);
        Assert.True(Peak(Left) > 0.1f);
    }

    [Fact]
    public void An_ogg_with_other_blocks_than_it_says_is_refused() {
        using var kept = typeof(SoundTests).Assembly.GetManifestResourceStream("tone.ogg")!;
        var file = new byte[kept.Length];
        kept.ReadExactly(file);
        Assert.Equal(1, new SoundClip(file).Duration, 0.01f);
        // The byte holds both block sizes as powers of two, the short one in its low half: 8
        // stands for 2^8 = 256, and D for 2^13 = 8,192.
        file[0x38] = 0xD8;                              // 8,192 in place of 2,048
        // Without a new sum the page would be damaged in a second way, and the sizes might never
        // be looked at.
        Seal(file, 58);
        _ = new SoundClip(file);
        Assert.Contains("other sizes", TakeError());
    }

    [Fact]
    public void An_ogg_that_begins_anew_is_the_same_again() {
        using var file = SampleFile.Open(typeof(SoundTests).Assembly.GetManifestResourceStream("tone.ogg")!);
        List<float> All() {
            var (all, block) = (new List<float>(), new float[5000]);
            for (int got; (got = file.Read(block, block.Length)) > 0;) all.AddRange(block.AsSpan(0, got));
            return all;
        }
        var first = All();
        // Vorbis blocks overlap, so a tail kept from the last block would change the first samples
        // of the second reading.
        file.Rewind();
        Assert.Equal(first, All());
    }

    [Fact]
    public void An_ogg_whose_head_ends_too_early_is_refused() {
        using var kept = typeof(SoundTests).Assembly.GetManifestResourceStream("tone.ogg")!;
        var file = new byte[kept.Length];
        kept.ReadExactly(file);
        int book = file.AsSpan().IndexOf("BCV"u8);
        // "BCV" opens a codebook. Two bytes of dimensions and three of entries follow, then a bit
        // saying that lengths come in order, each with a count of entries. With zeros after it
        // every count is 0, so a reader that waits for all entries would never finish.
        file[book + 8] = 1;
        file.AsSpan(book + 9, 58 + 3475 - book - 9).Clear();    // each length is that of no further entry, for ever
        Seal(file.AsSpan(58), 3475);
        _ = new SoundClip(file);
        Assert.Contains("ends too early", TakeError());
    }

    // A page's sum of itself.
    static void Seal(Span<byte> ogg, int length) {
        // The sum is taken with its own four bytes as zero, so they are cleared before the loop.
        ogg.Slice(22, 4).Clear();
        uint sum = 0;
        foreach (byte b in ogg[..length]) {
            // A CRC of 32 bits, highest bit first, starting at 0. A single byte 1 is shifted to
            // the top bit in seven steps, and the eighth pushes it out and leaves 0x04c11db7.
            sum ^= (uint)b << 24;
            for (int k = 0; k < 8; k++) sum = (sum & 0x80000000) != 0 ? sum << 1 ^ 0x04c11db7 : sum << 1;
        }
        BitConverter.TryWriteBytes(ogg[22..], sum);
    }

    [Fact]
    public void Too_loud_a_sum_is_turned_down_without_a_click() {
        var clip = new SoundClip(Tone(1, 100));
        Sound.Play(clip);
        App.RunFrames(1);
        // These five run in step and alone would reach 5 * 0.5 = 2.5, far above 1, while the first
        // tone is already sounding.
        for (int i = 0; i < 5; i++) Sound.Play(clip);
        Hear(20);
        Assert.InRange(Peak(Left), 0.95f, 1);
        float steepest = 0;
        for (int i = 1; i < Left.Count; i++) steepest = Math.Max(steepest, MathF.Abs(Left[i] - Left[i - 1]));
        Assert.True(steepest < 0.08f, $"{steepest}");   // a tone of 100 Hz rises by 0.013
    }

    [Fact]
    public void A_device_is_fed_while_the_main_thread_is_busy() {
        SDL.SDL3.SDL_SetHint(SDL.SDL3.SDL_HINT_AUDIO_DRIVER, "dummy"u8);
        var mixer = new Mixer();
        using (var device = SoundDevice.Open(mixer)) {
            Assert.NotNull(device);
            // Only the device's own thread can raise the count here. Once the device is disposed
            // the count must stand still, which the sleep below gives it time to disprove.
            Waiting.Until(() => mixer.Blocks > 20);       // no frame runs meanwhile
        }
        SDL.SDL3.SDL_ResetHint(SDL.SDL3.SDL_HINT_AUDIO_DRIVER);
        long after = mixer.Blocks;
        Thread.Sleep(50);
        Assert.Equal(after, mixer.Blocks);
    }
}
