using LibVLCSharp.Shared;

namespace Engine.Videos;

/// <summary>What a film reports to its player, on the main thread.</summary>
enum FilmNews { Started, Ended, Failed }

/// <summary>One opened film. Orders go to a worker, one after the other, since the decoder may take its time.</summary>
sealed unsafe class Film {
    const uint Rgba = 'R' | 'G' << 8 | 'B' << 16 | 'A' << 24;
    const string Strange = "its pictures have an unknown format";
    const string Broken = "it is broken or of an unknown kind";
    const int MostChannels = 8;
    const double BlindSeconds = 2;                      // a film without pictures after these can't be decoded

    static readonly List<Task> closing = [];

    readonly string location;
    readonly byte[]? file;
    readonly Action<Film, FilmNews, string> report;
    readonly List<Delegate> held = [];                  // the decoder calls them: they must stay
    Task work;
    MediaPlayer? player;
    Media? media;
    StreamMediaInput? input;
    volatile bool hasVideo, hasFailed;
    long length;
    double from;                                        // where it began or jumped to

    public readonly FilmPictures Pictures = new();
    public readonly FilmSamples Samples = new();
    readonly FilmClock clock = new();

    /// <summary>A file or an address, or the bytes of a film.</summary>
    public Film(string location, byte[]? file, Action<Film, FilmNews, string> report) {
        (this.location, this.file, this.report) = (location, file, report);
        work = Task.Run(Open);
    }

    /// <summary>Seconds, 0 until known.</summary>
    public double Duration => Volatile.Read(ref length) / 1000.0;

    /// <summary>It isn't only heard; known when it has started.</summary>
    public bool HasPictures => hasVideo;

    /// <summary>Seconds.</summary>
    public double Time => Duration > 0 ? Math.Min(clock.Seconds, Duration) : clock.Seconds;

    /// <summary>Now and then: tells of a film that is only heard though it has pictures.</summary>
    public void Check() { if (hasVideo && !Pictures.AreKnown && clock.Seconds > from + BlindSeconds) Fail(Strange); }

    // ---- orders ----

    public void Play(bool anew, double from, float speed) {
        (this.from, clock.Seconds, clock.Speed, clock.IsPaused) = (from, from, speed, false);
        clock.Run(false);                               // until there are data
        Do(p => {
            if (anew) p.Stop();                         // after its end it plays only so
            p.Play();
            p.SetRate(speed);
            if (from > 0) p.Time = (long)(from * 1000);
        });
    }

    public void Pause(bool on) {
        clock.IsPaused = on;
        Do(p => p.SetPause(on));
    }

    public void Seek(double seconds) {
        clock.Seconds = from = seconds;
        Samples.Clear();
        Do(p => p.Time = (long)(seconds * 1000));
    }

    public void SetSpeed(float speed) {
        clock.Speed = speed;
        Do(p => p.SetRate(speed));
    }

    /// <summary>Nothing is reported any more.</summary>
    public void Close() => WaitFor(work = work.ContinueWith(_ => {
        if (player != null) {
            Listen(player, false);                      // or its events hold the film for ever
            player.Stop();
            player.Dispose();
        }
        media?.Dispose();
        input?.Dispose();
    }, TaskScheduler.Default));

    /// <summary>The program doesn't end before this work is done.</summary>
    public static void WaitFor(Task work) {
        closing.RemoveAll(static t => t.IsCompleted);
        closing.Add(work);
    }

    /// <summary>At the end of the program.</summary>
    public static void WaitForAll() {
        if (!Task.WaitAll([.. closing], TimeSpan.FromSeconds(5))) Log.Warning("A film doesn't close");
        closing.Clear();
    }

    void Do(Action<MediaPlayer> order) => work = work.ContinueWith(_ => {
        if (player == null || hasFailed) return;
        try { order(player); } catch (Exception e) { Log.Exception(e); }
    }, TaskScheduler.Default);

    // ---- on the worker ----

    void Open() {
        try {
            if (!Decoder.IsThere) { Fail(Decoder.Missing); return; }
            bool isAddress = location.Contains("://", StringComparison.Ordinal);
            if (file == null && !isAddress && !File.Exists(location)) { Fail("there is no such file"); return; }
            var decoder = Decoder.Instance;
            media = file != null ? new(decoder, input = new(new MemoryStream(file, writable: false)))
                : new Media(decoder, location, isAddress ? FromType.FromLocation : FromType.FromPath);
            player = new(media) { EnableKeyInput = false, EnableMouseInput = false };
            SetCallbacks(player, decoder);
            Listen(player, true);
        } catch (Exception e) when (e is VLCException or DllNotFoundException or EntryPointNotFoundException) {
            Fail($"the decoder doesn't work: {e.Message}");
        }
    }

    void SetCallbacks(MediaPlayer of, LibVLC decoder) {
        of.SetVideoFormatCallbacks(Hold<MediaPlayer.LibVLCVideoFormatCb>(Shape), null);
        nint Lock(nint planes) {
            *(nint*)planes = Pictures.Place;
            return 0;
        }
        of.SetVideoCallbacks(
            Hold<MediaPlayer.LibVLCVideoLockCb>((_, planes) => Lock(planes)), null, Hold<MediaPlayer.LibVLCVideoDisplayCb>((_, _) => Pictures.Show()));
        of.SetAudioFormatCallback(Hold<MediaPlayer.LibVLCAudioSetupCb>((ref nint _, ref nint _, ref uint rate, ref uint channels) => {
            channels = Math.Min(channels, MostChannels);
            Samples.Shape((int)rate, (int)channels);
            return 0;
        }), null!);
        of.SetAudioCallbacks(
            Hold<MediaPlayer.LibVLCAudioPlayCb>((_, samples, count, due) => Samples.Write((short*)samples, (int)count, (due - decoder.Clock) / 1e6)),
            Hold<MediaPlayer.LibVLCAudioPauseCb>((_, _) => Samples.Pause()), Hold<MediaPlayer.LibVLCAudioResumeCb>((_, _) => Samples.Resume()),
                Hold<MediaPlayer.LibVLCAudioFlushCb>((_, _) => Samples.Clear()), null!);
    }

    void Listen(MediaPlayer to, bool on) {
        if (on) {
            to.ESAdded += OnTrack;
            to.LengthChanged += OnLength;
            to.Buffering += OnBuffering;
            to.Playing += OnPlaying;
            to.EncounteredError += OnError;
            to.EndReached += OnEnd;
        } else {
            to.ESAdded -= OnTrack;
            to.LengthChanged -= OnLength;
            to.Buffering -= OnBuffering;
            to.Playing -= OnPlaying;
            to.EncounteredError -= OnError;
            to.EndReached -= OnEnd;
        }
    }

    void OnTrack(object? _, MediaPlayerESAddedEventArgs e) => hasVideo |= e.Type == TrackType.Video;
    void OnLength(object? _, MediaPlayerLengthChangedEventArgs e) => Volatile.Write(ref length, Math.Max(0, e.Length));
    void OnBuffering(object? _, MediaPlayerBufferingEventArgs e) => clock.Run(e.Cache >= 100);
    void OnPlaying(object? _, EventArgs e) => Tell(FilmNews.Started);
    void OnError(object? _, EventArgs e) => Fail(Broken);
    void OnEnd(object? _, EventArgs e) => End();

    T Hold<T>(T call) where T : Delegate { held.Add(call); return call; }

    // What it is told are whole blocks of the codec; the media knows what is to be seen.
    uint Shape(ref nint _, nint format, ref uint width, ref uint height, ref uint pitches, ref uint lines) {
        *(uint*)format = Rgba;
        foreach (var track in media!.Tracks)
            if (track.TrackType == TrackType.Video && track.Data.Video is { Width: > 0, Height: > 0 } seen
                && width - seen.Width < 64 && height - seen.Height < 64) (width, height) = (seen.Width, seen.Height);
        Pictures.Shape((int)width, (int)height, out int pitch, out int rows);
        (pitches, lines) = ((uint)pitch, (uint)rows);
        return 1;
    }

    void End() {
        clock.Run(false);
        double at = Time;
        bool isSkipped = Duration > 0 && Volatile.Read(ref from) >= Duration - 0.1;          // perhaps before its first picture
        if (!isSkipped && !Pictures.AreKnown && (hasVideo || Samples.Rate == 0)) { Fail(hasVideo ? Strange : Broken); return; }
        bool isCut = at < Duration - 1.5 * Math.Max(1, clock.Speed);
        if (!isCut && Duration > 0) clock.Seconds = Duration;
        Tell(FilmNews.Ended, isCut ? $"ends after {at:0.0} of {Duration:0.0} seconds" : "");
    }

    void Fail(string why) {
        if (hasFailed) return;
        hasFailed = true;
        Tell(FilmNews.Failed, why);
    }

    void Tell(FilmNews news, string text = "") => MainThread.Post(() => report(this, news, text));
}
