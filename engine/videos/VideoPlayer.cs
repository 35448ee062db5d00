using System.Reflection;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Sounds;

namespace Engine.Videos;

/// <summary>Turns a film into a texture and samples. A <see cref="VideoDisplay"/> shows the texture; the sound goes into the bus Master.</summary>
public sealed class VideoPlayer : Component, IRenewed {
    enum State { Ready, Playing, Paused, Ended }

    static readonly List<VideoPlayer> open = [];

    volatile Film? film;
    FilmFeed? feed;
    Texture2D? picture;
    bool isHeld;
    int seenAt = int.MinValue / 2, unseenAt = int.MinValue / 2;
    State state;
    double beginAt;                                     // where the next start begins
    bool hasBegun, tellsStart, isRunning;               // isRunning: the decoder has started

    // ---- the film ----

    /// <summary>The decoder was found on this computer.</summary>
    public static bool Available => Decoder.IsThere;

    /// <summary>Imports of "libvlc" in this assembly find the same library.</summary>
    public static void ShareDecoder(Assembly user) => Decoder.Share(user);

    /// <summary>
    /// Ends a film that somebody plays with the decoder's own functions, on a worker: it may take its time. The program waits for it at its end.
    /// </summary>
    public static void CloseOnWorker(Action close) {
        MainThread.Check();
        Film.WaitFor(Task.Run(close));
    }

    /// <summary>Opens a file by its full path, or an address. Returns at once; what goes wrong is told by <see cref="Failed"/>.</summary>
    public void Open(string location, bool play = true) =>
        Open(location.Length == 0 || location.Contains("://", StringComparison.Ordinal) ? location : Path.GetFullPath(location), null, play);

    /// <summary>Opens a film out of a bundle; none closes.</summary>
    public void Open(VideoClip? clip, bool play = true) {
        if (clip.Alive()) Open(clip.Name, clip.File, play); else Close();
    }

    /// <summary>Ends playing; the picture is gone.</summary>
    public void Close() {
        MainThread.Check();
        if (film == null) return;
        if (feed != null) feed.IsOver = true;
        film.Close();
        open.Remove(this);
        if (picture.Alive()) picture.DestroyNow();
        (film, feed, picture, state, beginAt, Location) = (null, null, null, State.Ready, 0, "");
        hasBegun = tellsStart = isRunning = false;
    }

    /// <summary>The full path, the address, or the name of the clip; empty when nothing is open.</summary>
    public string Location { get; private set; } = "";

    /// <summary>From <see cref="Open(string, bool)"/> to <see cref="Close"/> or a failure.</summary>
    public bool IsOpen => film != null;

    void Open(string location, byte[]? file, bool play) {
        Close();
        if (!EnabledInTree) { Log.Warning($"The film \"{location}\" stays closed: its player \"{Name}\" is disabled", this); return; }
        Location = location;
        film = new(location, file, Hear);
        open.Add(this);
        if (play) Play();
    }

    // ---- playing ----

    /// <summary>Begins, goes on after a pause, or begins anew after the end.</summary>
    public void Play() {
        MainThread.Check();
        if (film == null || state == State.Playing) return;
        if (state == State.Paused) film.Pause(false);
        else {
            tellsStart = true;
            Begin();
        }
        state = State.Playing;
    }

    /// <summary>Holds the picture.</summary>
    public void Pause() {
        MainThread.Check();
        if (film == null || state != State.Playing) return;
        state = State.Paused;
        film.Pause(true);
    }

    /// <summary>From the order to play up to the end, but not while paused.</summary>
    public bool IsPlaying => film != null && state == State.Playing;
    /// <summary>Goes on with <see cref="Play"/>.</summary>
    public bool IsPaused => film != null && state == State.Paused;

    /// <summary>Seconds. Setting them is a jump.</summary>
    public double Time {
        get => film == null ? 0 : state is State.Ready || state == State.Ended && beginAt > 0 ? beginAt : film.Time;
        set {
            MainThread.Check();
            if (film == null || double.IsNaN(value)) return;
            value = Math.Clamp(value, 0, Duration > 0 ? Duration : double.MaxValue);
            if (state is State.Ready or State.Ended) beginAt = value; else film.Seek(value);
        }
    }

    /// <summary>Seconds, 0 until known.</summary>
    public double Duration => film?.Duration ?? 0;

    /// <summary>How fast it plays, with its sound.</summary>
    public float Speed {
        get;
        set {
            field = float.IsNaN(value) ? 1 : Math.Clamp(value, 0.05f, 16);
            if (state is State.Playing or State.Paused) film?.SetSpeed(field);
        }
    } = 1;

    /// <summary>Begins again at its end, without telling.</summary>
    public bool Loops { get; set; }

    /// <summary>None before the first one. Another size makes another texture.</summary>
    public Texture? Picture {
        get {
            isHeld = true;
            return Shown;
        }
    }

    /// <summary>The same for displays, which tell in each frame whether anybody sees it. What others hold is always kept up to date.</summary>
    internal Texture? Shown => picture.Alive() ? picture : null;
    internal void Tell(bool isSeen) { if (isSeen) seenAt = Engine.Time.Frame; else unseenAt = Engine.Time.Frame; }

    /// <summary>Somebody sees it again: the picture that is due comes before the frame is drawn.</summary>
    internal void CatchUp() {
        seenAt = Engine.Time.Frame;
        film?.Pictures.Take(ref picture);
    }

    /// <summary>Playing has begun, and the first picture is there; not told after a pause.</summary>
    public event Action? Started;
    /// <summary>It is at its end, and stays open.</summary>
    public event Action? Finished;
    /// <summary>It can't be played, and was closed. The text says why.</summary>
    public event Action<string>? Failed;

    void Begin() {
        film!.Play(anew: hasBegun, beginAt, Speed);
        (hasBegun, beginAt, isRunning) = (true, 0, false);
    }

    // ---- sound; any thread ----

    /// <summary>The samples wait for <see cref="TakeSamples"/> instead of being heard.</summary>
    public bool Muted { get; set; }
    /// <summary>That of the film, 0 until known.</summary>
    public int SampleRate => film?.Samples.Rate ?? 0;
    /// <summary>Those of the film, 0 until known.</summary>
    public int SampleChannels => film?.Samples.Channels ?? 0;
    /// <summary>Those of all channels. A second is kept at most.</summary>
    public int SamplesWaiting => film?.Samples.Waiting ?? 0;

    /// <summary>Takes up to so many that are due, the channels by turns; gives their count. Who lets them wait takes them as many seconds ahead.</summary>
    public int TakeSamples(float[] into, int count, float ahead = 0) => film?.Samples.Take(into.AsSpan(0, Math.Clamp(count, 0, into.Length)), ahead) ?? 0;

    /// <summary>For those who play the samples at their rate: lets go of what is overdue, so that the rest is heard with its picture.</summary>
    public void CatchUp(bool begins) => film?.Samples.CatchUp(begins);

    // ---- every frame ----

    internal static void StepAll() { for (int i = 0; i < open.Count; i++) open[i].Step(); }

    internal static void Forget() { while (open.Count > 0) open[^1].Close(); }

    void Step() {
        if (isHeld || !picture.Alive() || Engine.Time.Frame - unseenAt > 1 || Engine.Time.Frame - seenAt <= 1) film!.Pictures.Take(ref picture);
        film!.Check();
        if (feed is not { IsOver: false } && film.Samples.Rate > 0 && Sound.Playback is { } sounds) sounds.Play(feed = new(film.Samples));
        if (feed != null) feed.IsMuted = Muted;
        if (isRunning && (picture.Alive() || !film.HasPictures)) TellStart();
    }

    void TellStart() {
        if (!tellsStart) return;                        // it goes on after a pause, or loops
        tellsStart = false;
        Started.Tell();
    }

    void Hear(Film from, FilmNews news, string text) {
        if (from != film) return;                       // closed in the meantime
        switch (news) {
            case FilmNews.Started:
                isRunning = true;
                break;
            case FilmNews.Ended:
                TellStart();                            // on a busy computer a short one may never have shown anything
                if (from != film) return;
                if (text.Length > 0) Log.Warning($"The film \"{Location}\" {text}", this);
                if (Loops) { Begin(); break; }
                state = State.Ended;
                Finished.Tell();
                break;
            default:
                if (Available) Log.Warning($"The film \"{Location}\" can't be shown: {text}", this);
                Close();
                Failed.Tell(text);
                break;
        }
    }

    void IRenewed.Renew() => (Speed, Loops, Muted) = (1, false, false);

    /// <inheritdoc/>
    protected override void OnDisabled() => Close();
}
