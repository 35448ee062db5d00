using System.Runtime.InteropServices;
using Engine;
using Engine.Videos;
using static orvel.libvlc.Core.LibVlc;

namespace orvel.libvlc.Core;

/// <summary>
/// Plays a file or an address from the moment it is made, and hands out the newest picture as rows of red, green and blue, the uppermost first.
/// Its sound goes through the mixer. Without a decoder it plays nothing, and says so once.
/// </summary>
public sealed partial class VlcMediaPlayer : IDisposable {
    const string DEFAULT_ARGS = "--ignore-config;--no-xlib;--no-video-title-show;--no-osd";
    const int MostSeconds = 3;                          // how long no picture counts as missing while none has ever come

    readonly Lock handles = new();                      // the reader of tracks uses them beside the main thread
    nint _libvlc, _media, _mediaPlayer;
    FilmSound? sound;
    int switches, starts;                               // rise with each film and each start: what still works for an older one gives up
    volatile bool hasFailed;
    bool isDisposed, isStopped, isStream;
    float beginAt, rate = 1;
    readonly bool _mute;

    /// <summary>As large as the film when width or height are below 1.</summary>
    public VlcMediaPlayer(int width, int height, string mediaUrl, bool mute) : this(width, height, mediaUrl, mute, null) { }

    /// <summary>The same with options for the decoder in place of the usual ones.</summary>
    public VlcMediaPlayer(int width, int height, string mediaUrl, bool mute, string[]? customArgs) {
        (wantedWidth, wantedHeight, _mute) = (width, height, mute);
        _ = EngineMainThreadDispatcher.Instance;        // workers can't make it
        InitializeLibVLC(mediaUrl, customArgs);
        if (_mediaPlayer == 0) return;
        SetupCallbacks();
        StartPlayback();
    }

    /// <summary>Whether it was made as a silent one. The pool tells players apart by it.</summary>
    internal bool IsMute => _mute;

    // ---- opening ----

    void InitializeLibVLC(string mediaUrl, string[]? customArgs) {
        bool hasOwn = customArgs is { Length: > 0 }, isNetwork = IsNetwork(mediaUrl);
        isStream = IsStream(mediaUrl);
        if (hasOwn) Log.Info("使用自定义VLC参数: " + string.Join(", ", customArgs!));
        string[] options = [.. OptionsFor(mediaUrl, customArgs), "--aout=dummy"];       // sound goes through the mixer: no device is looked for
        if (!LibVlc.IsThere) return;                    // the engine has said what to install
        if ((_libvlc = libvlc_new(options.Length, options)) == 0) { Log.Error("初始化LibVLC失败"); return; }
        if ((_media = Open(mediaUrl)) == 0) { Log.Error("创建媒体失败，请检查URL是否正确"); return; }
        if (isNetwork && !hasOwn) Add(_media, ":network-caching=3000", ":clock-jitter=0");
        if ((_mediaPlayer = libvlc_media_player_new(_libvlc)) != 0) libvlc_media_player_set_media(_mediaPlayer, _media);
    }

    /// <summary>What the decoder is started with.</summary>
    internal static string[] OptionsFor(string mediaUrl, string[]? customArgs) =>
        customArgs is { Length: > 0 } ? customArgs
        : IsNetwork(mediaUrl)
            ? [.. DEFAULT_ARGS.Split(';'), "--network-caching=100", "--live-caching=100", "--clock-jitter=0", "--clock-synchro=0"] : DEFAULT_ARGS.Split(';');

    static bool IsNetwork(string location) =>
        IsStream(location) || Array.Exists(["rtmp://", "http://", "https://"], scheme => location.StartsWith(scheme, StringComparison.OrdinalIgnoreCase));
    static bool IsStream(string location) => location.StartsWith("rtsp://", StringComparison.OrdinalIgnoreCase);

    // A path that is taken for an address never opens, and never fails.
    static bool IsParsed(nint media) => libvlc_media_get_parsed_status(media)
        is libvlc_media_parsed_status_t.libvlc_media_parsed_status_done or libvlc_media_parsed_status_t.libvlc_media_parsed_status_failed;

    nint Open(string location) =>
        location.Contains("://", StringComparison.Ordinal) ? libvlc_media_new_location(_libvlc, location) : libvlc_media_new_path(_libvlc, location);

    static void Add(nint media, params ReadOnlySpan<string> options) { foreach (string option in options) libvlc_media_add_option(media, option); }

    void StartPlayback() {
        sound = new(_mediaPlayer);
        Begin();
    }

    void Begin() {
        hasFailed = isStopped = false;
        ForgetPictures();
        libvlc_media_player_play(_mediaPlayer);
        if (beginAt > 0) libvlc_media_player_set_position(_mediaPlayer, beginAt);
        beginAt = 0;
        int number = ++starts;
        Task.Run(() => TrackReader(number));
    }

    // ---- what it does ----

    /// <summary>What it is doing. A film that is missing or broken is an error, though the decoder calls it ended.</summary>
    public libvlc_state_t State {
        get {
            if (_mediaPlayer == 0) return LibVlc.IsThere ? libvlc_state_t.libvlc_Opening : libvlc_state_t.libvlc_Error;     // who waits for its end hears of it
            if (hasFailed) return libvlc_state_t.libvlc_Error;
            var state = libvlc_media_player_get_state(_mediaPlayer);
            if (isStopped && state == libvlc_state_t.libvlc_NothingSpecial) return libvlc_state_t.libvlc_Stopped;
            return state == libvlc_state_t.libvlc_Ended && !_hasReceivedAnyImage && GetDuration() == 0 ? libvlc_state_t.libvlc_Error : state;
        }
    }

    public bool IsPlaying() => _mediaPlayer != 0 && libvlc_media_player_is_playing(_mediaPlayer) != 0;

    /// <summary>In milliseconds; 0 until it is known.</summary>
    public long GetDuration() => _mediaPlayer == 0 ? 0 : Math.Max(0, libvlc_media_player_get_length(_mediaPlayer));

    /// <summary>Holds a film that plays; else it goes on, or begins anew.</summary>
    public void Pause() {
        if (_mediaPlayer == 0) return;
        if (IsPlaying()) { libvlc_media_player_set_pause(_mediaPlayer, 1); return; }
        var state = State;
        if (state is libvlc_state_t.libvlc_Ended or libvlc_state_t.libvlc_Error) Halt();          // after an end it plays only so
        if (isStopped || state is libvlc_state_t.libvlc_Ended or libvlc_state_t.libvlc_Error) { Begin(); return; }
        CountAnew();
        libvlc_media_player_play(_mediaPlayer);
    }

    /// <summary>Ends playing; what it shows becomes grey.</summary>
    public void Stop() {
        if (_mediaPlayer == 0) return;
        Halt();
        (hasFailed, isStopped, beginAt) = (false, true, 0);
        starts++;
        SetBlankFrame();
    }

    // Whoever stops a stream waits for its server, which may be silent for seconds. So its decoder goes in its own time, and a new one takes the next film.
    void Halt() {
        if (!isStream) {
            libvlc_media_player_stop(_mediaPlayer);
            return;
        }
        libvlc_retain(_libvlc);
        libvlc_media_retain(_media);
        var left = (VlcMediaPlayer)MemberwiseClone();
        HandPictures(left);
        left.Dispose();
        lock (handles) libvlc_media_player_set_media(_mediaPlayer = libvlc_media_player_new(_libvlc), _media);
        SetupCallbacks();
        sound = new(_mediaPlayer) { Volume = sound!.Volume, IsMuted = sound.IsMuted };
        SetRate(rate);
    }

    /// <summary>To a time in milliseconds.</summary>
    public void Seek(long time) {
        if (_mediaPlayer == 0) return;
        CountAnew();
        libvlc_media_player_set_time(_mediaPlayer, time);
    }

    /// <summary>To a part of the whole, 1 for its end. What has ended or was stopped begins there the next time.</summary>
    internal void SeekPart(float part) {
        if (HasEnded) { beginAt = part; return; }
        CountAnew();
        libvlc_media_player_set_position(_mediaPlayer, part);
    }

    internal bool HasEnded => State is libvlc_state_t.libvlc_Ended or libvlc_state_t.libvlc_Stopped;

    /// <summary>1 is as fast as it was made.</summary>
    public void SetRate(float rate) {
        this.rate = rate;
        if (_mediaPlayer != 0) libvlc_media_player_set_rate(_mediaPlayer, rate);
    }

    /// <summary>The last error of the decoder in this thread.</summary>
    public string GetErrorMessage() {
        if (_libvlc == 0) return "LibVLC实例为空";
        return Marshal.PtrToStringUTF8(libvlc_errmsg()) switch { null => "无错误信息", "" => "未知错误", var text => text };
    }

    // ---- another film ----

    /// <summary>Plays another file or address; in between the picture is grey.</summary>
    public void UpdateUrl(string newUrl) {
        if (!CanSwitch(newUrl)) return;
        Stop();
        nint media = Open(newUrl);
        if (media == 0) { Log.Error("无法创建新的媒体对象"); return; }
        SwitchTo(media, newUrl);
    }

    /// <summary>
    /// The same, but the last picture stays until the first one of the new film. Calls back on the main thread. When it is stopped before that, the new
    /// film waits for <see cref="Pause"/>.
    /// </summary>
    public void UpdateUrlSmooth(string newUrl, Action? transitionCallback = null) {
        if (!CanSwitch(newUrl)) return;
        nint media = Open(newUrl);
        if (media == 0) { Log.Error("无法创建新的媒体对象"); return; }
        if (IsNetwork(newUrl)) Add(media, ":network-caching=100", ":clock-jitter=0", ":live-caching=50", ":file-caching=50");
        libvlc_media_parse_async(media);
        isStopped = false;
        int number = ++switches;
        nint decoder = _libvlc;
        libvlc_retain(decoder);                         // a media must not outlive it
        var dispatcher = EngineMainThreadDispatcher.Instance;
        Task.Run(async () => {
            for (int i = 0; i < 50 && !IsParsed(media); i++) await Task.Delay(10);
            dispatcher.Enqueue(() => {
                if (number != switches) {               // a newer one is on its way, or the player is gone
                    VideoPlayer.CloseOnWorker(() => { libvlc_media_release(media); libvlc_release(decoder); });
                    return;
                }
                libvlc_release(decoder);
                Halt();
                SwitchTo(media, newUrl, !isStopped);
                transitionCallback.Tell();
            });
        });
    }

    bool CanSwitch(string? newUrl) {
        if (!LibVlc.IsThere) return false;
        if (!string.IsNullOrEmpty(newUrl) && _libvlc != 0 && _mediaPlayer != 0) return true;
        Log.Error("无效的URL或LibVLC实例未初始化");
        return false;
    }

    void SwitchTo(nint media, string location, bool play = true) {
        switches++;
        (isStream, beginAt) = (IsStream(location), 0);
        lock (handles) {
            libvlc_media_player_set_media(_mediaPlayer, media);
            if (_media != 0) libvlc_media_release(_media);
            (_media, _videoTrack) = (media, null);
        }
        if (play) Begin();
    }

    // ---- for the pool and for those who ask for more ----

    /// <summary>As if it were new: speed and volume stay from film to film.</summary>
    internal void Reset() {
        if (_mediaPlayer == 0) return;
        SetRate(1);
        (sound!.Volume, sound.IsMuted) = (1, false);
    }

    /// <summary>To be asked anew for each call: they change, and are 0 in the end.</summary>
    internal nint PlayerHandle => _mediaPlayer;
    internal nint MediaHandle => _media;

    /// <summary>None without a film.</summary>
    internal FilmSound? Sound => _mediaPlayer == 0 ? null : sound;

    internal bool IsDisposed => isDisposed;

    // ---- the end ----

    /// <summary>Ends playing. The decoder lets go of the film on a worker.</summary>
    public void Dispose() {
        if (isDisposed) return;
        isDisposed = true;
        switches++;
        nint instance, media, player;
        lock (handles) {
            (instance, media, player) = (_libvlc, _media, _mediaPlayer);
            (_libvlc, _media, _mediaPlayer) = (0, 0, 0);
        }
        sound?.Silence();
        if (instance == 0) return;
        VideoPlayer.CloseOnWorker(() => {
            try {
                if (player != 0) {
                    libvlc_media_player_stop(player);   // from here on nothing calls back
                    libvlc_media_player_release(player);
                }
                if (media != 0) libvlc_media_release(media);
                libvlc_release(instance);
            } catch (Exception e) { Log.Error("释放VLC资源时发生错误: " + e.Message); }
            Unregister();
            sound?.Dispose();
        });
    }
}
