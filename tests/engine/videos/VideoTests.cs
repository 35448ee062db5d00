/*
 * Plays small films made in memory and checks the player's events, clock, pictures, sound and
 * warnings. The constructor notes events in told and warnings in warnings; the tests run frames
 * until the awaited news or state is there. Film makes pictures and a tone with known values, so
 * that colours, times and loudness can be worked out beforehand. Most tests return early without a
 * decoder. Where a test waits for the same news twice, it has to clear told in between.
 */
using System.Runtime.CompilerServices;
using Builder;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Sounds;
using Engine.UI;
using Engine.Videos;

namespace Engine.Tests;

/// <summary>Without a decoder on the machine they show that this is told; with one they play small films.</summary>
public sealed class VideoTests : EngineTest {
    /// <summary>
    /// Ten pictures a second turn counts into times: Film(10) lasts one second and Film(60) six.
    /// </summary>
    const int Width = 32, Height = 20, Rate = 10;

    readonly VideoPlayer player;
    readonly List<string> told = [], warnings = [];

    public VideoTests() {
        player = new SceneObject("screen").Add<VideoPlayer>();
        // Whether a picture was there is noted at the moment of the event, because it may come
        // soon after.
        player.Started += () => told.Add(player.Picture.Alive() ? "started" : "started without a picture");
        player.Finished += () => told.Add("finished");
        player.Failed += _ => told.Add("failed");
        Log.Written += (text, _, kind) => { if (kind == LogKind.Warning) warnings.Add(text); };
    }

    // Red above, green below, and brighter from picture to picture.
    internal static byte[] Film(int pictures, string codec = "mrle") {
        var colours = new (byte, byte, byte)[256];
        // The palette holds two ramps of 128 steps: red from index 0, green from index 128.
        for (int i = 0; i < 128; i++) (colours[i], colours[128 + i]) = (((byte)(i * 2), 0, 0), (0, (byte)(i * 2), 0));
        return FilmFile.Make(Width, Height, Rate, pictures, colours, (i, pixels) => {
            // The rows begin at the bottom, so the first half of the pixels is the green one
            // below. The step goes from 60 to 120 and so stays within its ramp; from picture 30 on
            // the brightness no longer changes.
            for (int p = 0; p < pixels.Length; p++) pixels[p] = (byte)((p < pixels.Length / 2 ? 128 : 0) + 60 + Math.Min(i * 2, 60));
        }, static s => (short)(12000 * Math.Sin(s * 440 * Math.Tau / FilmFile.SampleRate)), codec);
    }

    /// <summary>
    /// The name is the same each time, so a second film replaces the first.
    /// </summary>
    string Save(byte[] film) {
        string path = Path.Combine(TemporaryFolder, "film.avi");
        File.WriteAllBytes(path, film);
        return path;
    }

    /// <summary>
    /// News that is already in the list counts at once, hence the clearing before something is
    /// awaited again.
    /// </summary>
    bool Until(string news) => App.RunUntil(() => told.Contains(news));

    [Fact]
    public void A_film_plays_to_its_end_and_begins_anew() {
        string path = Save(Film(10));
        player.Open(path);
        Assert.Equal((path, true, true), (player.Location, player.IsOpen, player.IsPlaying));
        if (!VideoPlayer.Available) {
            Assert.True(Until("failed"));
            Assert.False(player.IsOpen);
            Assert.DoesNotContain(warnings, static w => !w.Contains("Install VLC", StringComparison.Ordinal));     // said once, perhaps in another test
            return;
        }
        Assert.True(App.RunUntil(() => player.Picture.Alive()));
        var picture = (Texture2D)player.Picture!;
        Assert.Equal((Width, Height), (picture.Width, picture.Height));
        // GetPixel counts rows from the bottom, so Height - 1 is the top one.
        var (above, below) = (picture.GetPixel(3, Height - 1), picture.GetPixel(3, 0));
        Assert.True(above.R > 0.3f && above.G < 0.1f && below.G > 0.3f && below.R < 0.1f, $"{above} {below}");
        Assert.True(Until("finished"));
        Assert.Equal(["started", "finished"], told);
        // At its end the film stays open and its clock stands at its full length, 10 pictures / 10
        // per second = 1.
        Assert.Equal((true, false, 1.0), (player.IsOpen, player.IsPlaying, Math.Round(player.Time, 2)));
        told.Clear();
        // Playing from the end begins anew and tells of both start and end again.
        player.Play();
        Assert.True(Until("finished"));
        Assert.Equal(["started", "finished"], told);
        player.Close();
        Assert.Equal((false, 0.0, 0, null), (player.IsOpen, player.Duration, player.SampleRate, player.Picture));
        Assert.Empty(warnings);
    }

    [Fact]
    public void Whoever_skips_it_at_once_hears_of_its_end() {
        if (!VideoPlayer.Available) return;
        // Where the jump falls between opening and the first picture depends on timing, so it is
        // tried several times.
        for (int time = 0; time < 6; time++) {
            told.Clear();
            player.Open(new VideoClip(Film(160)));
            Assert.True(App.RunUntil(() => player.Duration > 0));
            // The length is awaited first: while it is 0, this would be a jump to the beginning.
            player.Time = player.Duration;
            Assert.True(App.RunUntil(() => told.Contains("finished") || told.Contains("failed")));
            Assert.Equal("started finished", string.Join(' ', told).Replace(" without a picture", ""));        // it may have shown none by then
        }
        Assert.Empty(warnings);
    }

    [Fact]
    public void One_that_waits_for_its_order_is_not_told_of_for_the_one_before() {
        if (!VideoPlayer.Available) return;
        var film = new VideoClip(Film(20));
        for (int time = 0; time < 20; time++) {
            player.Open(film);
            // The sample rate is known before a picture is shown. Opening the next film now
            // catches the news of the first one still on its way.
            App.RunUntil(() => player.SampleRate > 0);  // it has begun, and mostly shows nothing yet
            told.Clear();
            player.Open(film, play: false);
            // A few frames give late news of the replaced film the chance to arrive; none may be
            // taken for the waiting one.
            App.RunFrames(3);
            Assert.Empty(told);
        }
    }

    [Fact]
    public void It_pauses_jumps_and_loops() {
        if (!VideoPlayer.Available) return;
        player.Open(new VideoClip(Film(60)));
        player.Pause();                                 // before it has begun
        // The condition never holds, so this just lets 0.7 seconds pass.
        App.RunUntil(() => false, 0.7f);
        Assert.True(player.IsPaused);
        Assert.InRange(player.Time, 0, 0.04);           // no further than its first picture
        // While it is paused, less than a fifth of a second of sound may pile up.
        Assert.True(player.SamplesWaiting < FilmFile.SampleRate / 5);
        player.Play();
        Assert.True(App.RunUntil(() => player.Picture.Alive() && player.Time > 0.2));
        told.Clear();
        player.Open(new VideoClip(Film(60)), play: false);
        // A time set before the film plays is kept as the place to begin from; otherwise the clock
        // would have to run more than two seconds to pass 2.2.
        player.Time = 2;
        player.Play();
        Assert.True(App.RunUntil(() => player.Picture.Alive() && player.Time > 2.2));
        Assert.Equal(6, player.Duration);
        player.Pause();
        App.RunUntil(() => false, 0.3f);
        double held = player.Time;
        App.RunUntil(() => false, 0.4f);
        Assert.Equal((true, held), (player.IsPaused, player.Time));
        Assert.InRange(held, 2.2, 5);
        player.Loops = true;
        // Half a second before the end of 6 the film soon wraps round, which shows as a time below
        // 2. Looping tells neither of an end nor of a new start, so the one "started" is from the
        // film opened above.
        player.Time = 5.5;
        player.Play();
        Assert.True(App.RunUntil(() => player.Time > 5.5));
        Assert.True(App.RunUntil(() => player.Time < 2));
        Assert.Equal(["started"], told);
        // Switching the object off closes the film, and switching it on doesn't open it again.
        player.SceneObject.Active = false;
        player.SceneObject.Active = true;
        Assert.False(player.IsOpen);
    }

    [Fact]
    public void Its_sound_goes_to_the_mixer_or_to_whoever_takes_it() {
        if (!VideoPlayer.Available) return;
        Sound.Open();
        player.Open(new VideoClip(Film(60)));
        Assert.True(App.RunUntil(() => Sound.Figures.PeakLeft > 0.2f));
        Assert.Equal((FilmFile.SampleRate, 1), (player.SampleRate, player.SampleChannels));
        // Once muted, the samples wait in the player for whoever calls TakeSamples.
        player.Muted = true;
        Assert.True(App.RunUntil(() => player.SamplesWaiting > 2000));
        var samples = new float[1000];
        // More is asked for than the array holds, and its length wins. The wait above made sure
        // that there is enough to fill it.
        Assert.Equal(1000, player.TakeSamples(samples, 5000));
        // The tone's amplitude of 12000 is 12000 / 32768, about 0.37, of full loudness.
        Assert.InRange(samples.Max(), 0.3f, 0.4f);
        double from = player.Time;                      // nobody takes more: about a second is kept
        // After 1.4 seconds without a taker, at most 1.1 seconds of sound are waiting: older
        // samples make room, and the film isn't held up.
        Assert.True(App.RunUntil(() => player.Time > from + 1.4 && player.SamplesWaiting is > FilmFile.SampleRate / 2 and < FilmFile.SampleRate * 11 / 10));
        player.Close();
        Assert.Equal(0, player.TakeSamples(samples, 1000));
    }

    /// <summary>As when a film begins in a long frame, and when it was muted for a while.</summary>
    [Fact]
    public unsafe void Sound_that_nobody_took_in_time_does_not_delay_the_rest() {
        const int rate = 48000;
        var samples = new FilmSamples();
        samples.Shape(rate, 1);
        var second = new short[rate];
        // The value is the sample's own time in seconds, from 0 to just below 1, so a played block
        // shows which moment is heard.
        for (int i = 0; i < rate; i++) second[i] = (short)(i * 32768L / rate);         // each says when it is due
        void Write(double secondsAhead) { fixed (short* from = second) samples.Write(from, rate, secondsAhead); }
        var block = new float[rate / 100];
        // The sound was due 0.4 seconds ago, so playing has to begin at a value of 0.4 or later
        // and not at 0.
        Write(-0.4);
        Assert.Equal(block.Length, samples.Play(block));
        Assert.InRange(block[0], 0.4f, 0.7f);
        samples.Clear();
        Write(-0.05);
        samples.Play(block);
        float last = block[^1];
        samples.Play(block);
        // Neighbouring samples differ by 1/48000, about 0.00002. The tolerance of 0.0001 lets that
        // pass but not a gap of more than a few samples.
        Assert.Equal(last, block[0], 1e-4f);            // nothing is missing between them
        samples.Clear();
        Write(-1);                                      // always late: its newest is heard
        Assert.Equal(block.Length, samples.Play(block));
        // All of it is late, but instead of silence its last 20 to 40 milliseconds are played.
        Assert.InRange(block[0], 0.96f, 0.98f);
    }

    [Theory]
    [InlineData("missing", "failed", "no such file")]
    [InlineData("text", "failed", "unknown kind")]
    [InlineData("codec", "failed", "unknown format")]
    [InlineData("cut", "finished", "ends after")]
    public void A_bad_film_gives_one_line_and_any_other_can_follow(string fault, string news, string line) {
        if (!VideoPlayer.Available) return;
        // "missing" falls to the empty array, which is never written, as its path names a file
        // that doesn't exist. The cut film keeps its beginning, so it plays and finishes early
        // instead of failing.
        var film = fault switch { "text" => "no film at all"u8.ToArray(), "codec" => Film(10, "QXZW"), "cut" => Film(40)[..100_000], _ => [] };
        player.Open(fault == "missing" ? Path.Combine(TemporaryFolder, "none.avi") : Save(film));
        Assert.True(Until(news));
        Assert.Contains(line, Assert.Single(warnings));
        Assert.Equal(news == "finished", player.IsOpen);
        player.Open(new VideoClip(Film(20)));
        Assert.True(App.RunUntil(() => player.Picture.Alive()));
    }

    /// <summary>
    /// Must not be inlined: the local references to the films would then live on in the caller's
    /// frame and could keep them from being collected.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static List<WeakReference> OpenAndClose(int count) {
        var films = new List<WeakReference>();
        for (int i = 0; i < count; i++) {
            var film = new Film("film", Film(10), static (_, _, _) => { });
            film.Play(anew: false, 0, 1);
            // Closing waits until the pictures are known, so that a film at work is tested and not
            // one that has hardly begun.
            App.RunUntil(() => film.Pictures.AreKnown);
            film.Close();
            films.Add(new(film));
        }
        return films;
    }

    [Fact]
    public void Closed_films_leave_the_memory() {
        if (!VideoPlayer.Available) return;
        var films = OpenAndClose(6);
        // Collecting is repeated while frames run, because what still holds a film may let go only
        // some time after Close.
        bool areGone = App.RunUntil(() => { GC.Collect(); return !films.Any(static f => f.IsAlive); });
        Assert.True(areGone, $"{films.Count(static f => f.IsAlive)} of 6 films are held");
    }

    [Fact]
    public void Displays_show_what_there_is() {
        var before = new Texture2D(2, 2);
        var raw = new SceneObject("image").Add<RawImage>();
        var display = raw.SceneObject.Add<VideoDisplay>();
        (display.Player, display.Alpha) = (player, 0.5f);
        App.RunFrames(1);
        // Without a film or a picture to go before it, the display gives the image a black texture
        // and passes its alpha on to the image's colour.
        Assert.Equal((Colour.Black, 0.5f), (((Texture2D)raw.Texture!).GetPixel(0, 0), raw.Colour.A));
        display.Before = before;
        App.RunFrames(1);
        Assert.Same(before, raw.Texture);
        if (!VideoPlayer.Available) return;
        player.Open(new VideoClip(Film(20)));
        // The picture set as Before stays until the film has one of its own.
        Assert.True(App.RunUntil(() => raw.Texture != before));
        Assert.Same(player.Picture, raw.Texture);
    }
}
