/*
 * Connects a film's controls to a MediaPlayer, in both directions. OnStart adds the handlers and
 * hands playUrl to SetMediaUrl, which resets the display, guesses from the address whether the
 * film is live, loads it and starts a later check of that guess. Clicks and slider moves go out to
 * the player; StateChanged, OnUpdate and a half-second routine bring its state, time and
 * resolution back. Shared fields hold the two apart: isDraggingSlider stops the routine from
 * moving the slider under the user's hand, and isShowing marks volume changes made by the code.
 * Disabling pauses the film, enabling resumes it.
 */
using System.Collections;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using Engine.Videos;
using orvel.libvlc.Core;

namespace orvel.libvlc;

/// <summary>The controls below a film: play and pause, stop, a slider for the time and one for the volume. Whatever isn't given is left out.</summary>
public sealed partial class PlayerController : Component, IRenewed {
    /// <summary>
    /// SmallStepBack is a share of the whole film, not seconds: in a film of 60 seconds it is 6
    /// seconds.
    /// </summary>
    const float StartVolume = 0.5f, SmallStepBack = 0.1f;

    static readonly Wait halfASecond = Wait.Seconds(0.5f);

    /// <summary>Plays the film.</summary>
    [Stored] public MediaPlayer? mediaPlayer;
    [Stored] public Label? timeDisplayText, resolutionText;
    [Stored] public Slider? progressSlider, volumeSlider;
    [Stored] public Button? playPauseButton, stopButton;
    [Stored] public Sprite? playSprite, pauseSprite;
    /// <summary>The film begins again at its end.</summary>
    [Stored] public bool enableLooping;
    [Stored] public SceneObject? bufferingIndicator, liveIndicator;
    /// <summary>Played at the start: a file or an address.</summary>
    [Stored] public string playUrl = "";
    /// <summary>How fast the slider follows the film.</summary>
    [Stored] public float animationSpeed = 4;

    /// <summary>
    /// isLoading stays true from ResetUI until a resolution could be shown; isStarted says that the
    /// handlers have been added.
    /// </summary>
    bool isDraggingSlider, isLiveStream, isStarted, isShowing, isLoading;
    /// <summary>
    /// Just the entries added here, so that HoldSlider can remove them without touching those of
    /// others.
    /// </summary>
    PointerTriggerEntry[] sliderHolds = [];
    string currentMediaUrl = "";
    Routine? progressUpdateCoroutine, liveCheck;
    ExtendedVlcPlayer? query;
    VlcMediaPlayer? asked;
    /// <summary>
    /// previousProgress is the last accepted share of the film, 0 to 1. volume outlasts muting,
    /// when the slider shows 0.
    /// </summary>
    float previousProgress, volume = StartVolume;
    double lastStep;

    public bool IsPlaying => mediaPlayer.Alive() && mediaPlayer.IsPlaying;

    // The media component may have another player by now.
    ExtendedVlcPlayer? extendedPlayer {
        // The wrapper is made anew only when the component holds another player. Reading this also
        // sets asked, which is therefore not null whenever the result isn't.
        get {
            var present = mediaPlayer.Alive() ? mediaPlayer.m_Player : null;
            if (asked != present) (asked, query) = (present, present == null ? null : new(present));
            return query;
        }
    }

    // ---- which film ----

    public void SetMediaUrl(string? url, bool autoPlay) {
        if (string.IsNullOrEmpty(url)) { Log.Error("媒体URL不能为空"); return; }
        currentMediaUrl = url;
        // Without this a new film at 0.001 would be held at an old 0.05, since NextProgress
        // ignores small steps back.
        previousProgress = 0;
        ResetUI();
        // Only a guess, as the length isn't known yet; CheckLive corrects it. It must follow
        // ResetUI, which hides the live indicator and shows the slider.
        UpdateLiveStreamUI(IsLikelyLiveStream(url));
        if (!mediaPlayer.Alive()) return;
        mediaPlayer.SetUrl(url, autoPlay);
        CheckLive();
    }

    /// <summary>The last picture stays until the first one of the new film.</summary>
    public void SmoothSwitchUrl(string? url) {
        if (string.IsNullOrEmpty(url)) { Log.Error("媒体URL不能为空"); return; }
        // Without a player there is no picture to keep, so the film is loaded the usual way.
        if (!mediaPlayer.Alive() || mediaPlayer.m_Player is not { } player) { SetMediaUrl(url, true); return; }
        Show(bufferingIndicator, VideoPlayer.Available);        // else nothing would end it
        currentMediaUrl = url;
        // The display still belongs to the old film until this callback, so its progress and live
        // state are reset only there. The controller may be gone by then.
        player.UpdateUrlSmooth(url, () => {
            if (!this.Alive()) return;
            previousProgress = 0;
            UpdateLiveStreamUI(IsLikelyLiveStream(url));
            Show(bufferingIndicator, false);
            CheckLive();
            if (EnabledInTree) StartRoutine(CheckResolution());
        });
    }

    internal static bool IsLikelyLiveStream(string url) {
        url = url.ToLowerInvariant();
        bool Has(string part) => url.Contains(part, StringComparison.Ordinal);
        bool isStream = Has("rtmp://") || Has("rtsp://") || Has("rtp://");
        // "&&" binds before "||": "film.m3u8" isn't taken for live, "stream.m3u8" is, and
        // "channel" is enough by itself.
        return isStream || Has(".m3u8") && (Has("live") || Has("stream")) || Has("/live/") || Has("livestream") || Has("channel");
    }

    // ---- controls ----

    public void TogglePlayPause() {
        if (!mediaPlayer.Alive()) return;
        if (mediaPlayer.IsWaiting && !mediaPlayer.IsPlaying) mediaPlayer.Play(); else mediaPlayer.Pause();
    }

    public void Stop() {
        if (!mediaPlayer.Alive()) return;
        mediaPlayer.Stop();
        previousProgress = 0;
        ShowProgress(0);
        if (!isLiveStream) UpdateTimeDisplay(0, extendedPlayer?.GetLength() ?? 0);
    }

    /// <summary>0 to 1.</summary>
    public void SetVolume(float volume) {
        this.volume = Math.Clamp(volume, 0, 1);
        // The player gets whole hundredths, halves going to the even one: 0.125 becomes 12.5, then
        // 12, then 0.12. The field keeps the unrounded value.
        if (mediaPlayer.Alive()) mediaPlayer.Volume = MathF.Round(this.volume * 100, MidpointRounding.ToEven) / 100;
    }

    /// <summary>The slider goes to 0 meanwhile; the volume is then as before.</summary>
    public void ToggleMute() {
        if (!mediaPlayer.Alive()) return;
        mediaPlayer.IsMuted = !mediaPlayer.IsMuted;
        // Goes through ShowVolume so that the 0 doesn't overwrite the volume needed when the sound
        // comes back.
        if (volumeSlider.Alive()) ShowVolume(mediaPlayer.IsMuted ? 0 : volume);
    }

    // Not a wish of the player's.
    void ShowVolume(float value) {
        // While this is set, OnVolumeSliderValueChanged ignores the change, which would otherwise
        // unmute the player or store the shown value. Callers check first that the slider exists.
        isShowing = true;
        volumeSlider!.Value = value;
        isShowing = false;
    }

    // Whoever makes it louder wants to hear it.
    void OnVolumeSliderValueChanged(float value) {
        if (isShowing) return;
        if (value > 0 && mediaPlayer.Alive()) mediaPlayer.IsMuted = false;
        SetVolume(value);
    }

    public void SetLoopEnabled(bool loopEnabled) => enableLooping = loopEnabled;

    /// <summary>0 is the start, 1 the end.</summary>
    public void SeekToPosition(float position) {
        // A film that has ended may not be seekable but still takes a position, from which it
        // begins the next time.
        if (isLiveStream || extendedPlayer is not { } player || !player.IsSeekable() && !asked!.HasEnded) return;
        // Set directly, or a jump from 0.50 to 0.45 would count as a small step back and the
        // slider would stay at 0.50.
        previousProgress = position;
        player.SetPosition(position);
    }

    public void OnProgressSliderBeginDrag() => isDraggingSlider = true;

    public void OnProgressSliderEndDrag() {
        // The film jumps once, on release; during the drag only the time text follows.
        if (progressSlider.Alive()) SeekToPosition(progressSlider.Value);
        isDraggingSlider = false;
    }

    /// <summary>While it is dragged, the time it stands for is shown.</summary>
    public void OnProgressSliderValueChanged() {
        // An unknown length, null or 0, leaves the text alone. At 0.25 of 120000 ms it reads
        // "00:30 / 02:00".
        if (isDraggingSlider && !isLiveStream && progressSlider.Alive() && extendedPlayer?.GetLength() is > 0 and var length)
            UpdateTimeDisplay((long)(progressSlider.Value * length), length);
    }

    void OnSliderPressed(PointerEvent e) {
        if (isLiveStream || !progressSlider.Alive()) return;
        if (progressSlider.Transform is not UIRect rect || rect.FromScreen(e.Position, e.PressCamera) is not { } at) return;
        // Share of the slider's width left of the pointer: with the area starting at -100 and 200
        // wide, a press at 50 gives 150 / 200 = 0.75.
        float position = Math.Clamp((at.X - rect.Area.X) / rect.Area.Width, 0, 1);
        SeekToPosition(position);
        if (extendedPlayer?.GetLength() is > 0 and var length) UpdateTimeDisplay((long)(position * length), length);
        ShowProgress(position);
    }

    // ---- what is shown ----

    void ResetUI() {
        ShowProgress(0);
        if (progressSlider.Alive()) (progressSlider.Interactable, progressSlider.SceneObject.Active) = (true, true);
        if (timeDisplayText.Alive()) (timeDisplayText.Text, timeDisplayText.SceneObject.Active) = ("00:00 / 00:00", true);
        isLoading = resolutionText.Alive();
        if (isLoading) resolutionText!.Text = "Loading...";
        Show(bufferingIndicator, false);
        Show(liveIndicator, false);
    }

    void UpdateLiveStreamUI(bool isLive) {
        isLiveStream = isLive;
        Show(liveIndicator, isLive);
        if (progressSlider.Alive()) (progressSlider.Interactable, progressSlider.SceneObject.Active) = (!isLive, !isLive);
        if (timeDisplayText.Alive()) (timeDisplayText.Text, timeDisplayText.SceneObject.Active) = (isLive ? "直播中" : "00:00 / 00:00", !isLive);
    }

    // The film begins and holds some frames after it was told to.
    protected override void OnUpdate() {
        UpdatePlayPauseButton();
        // Asks again each frame once a picture is seen, until ShowResolution has a text to replace
        // "Loading...".
        if (isLoading && mediaPlayer is { IsSeen: true }) isLoading = !ShowResolution();
    }

    void UpdatePlayPauseButton() {
        if (!playPauseButton.Alive() || playPauseButton.SceneObject.Get<Image>() is not { } image) return;
        if ((IsPlaying ? pauseSprite : playSprite) is { } sprite) image.Sprite = sprite;
    }

    static void Show(SceneObject? indicator, bool on) { if (indicator.Alive()) indicator.Active = on; }

    void ShowProgress(float value) { if (progressSlider.Alive()) progressSlider.Value = value; }

    void UpdateTimeDisplay(long currentTime, long duration) {
        if (timeDisplayText.Alive()) timeDisplayText.Text = Format(currentTime) + " / " + (duration > 0 ? Format(duration) : isLiveStream ? "直播" : "00:00");
    }

    /// <summary>Milliseconds as a clock shows them.</summary>
    internal static string Format(long milliseconds) {
        var time = TimeSpan.FromMilliseconds(milliseconds);
        // 65000 gives "01:05", 3725000 gives "01:02:05"; parts of a second are dropped.
        return time.Hours == 0 ? $"{time.Minutes:D2}:{time.Seconds:D2}" : $"{time.Hours:D2}:{time.Minutes:D2}:{time.Seconds:D2}";
    }

    IEnumerator UpdateProgress() {
        lastStep = Time.Game;
        while (true) {
            yield return halfASecond;
            float step = (float)(Time.Game - lastStep);
            // Moved on even while paused or dragging, so that the next step doesn't count that
            // time too.
            lastStep = Time.Game;
            if (IsPlaying && !isDraggingSlider) StepProgress(step);
        }
    }

    void StepProgress(float seconds) {
        if (isLiveStream) { ShowProgress(1); return; }
        if (extendedPlayer is not { } player || player.GetLength() is not (> 0 and var duration)) return;
        long now = player.GetTime();
        // From 0.50, a reading of 0.45 keeps 0.50, while 0.30 is believed and taken over.
        float progress = NextProgress(previousProgress, now / (float)duration);
        // Covers part of the remaining way: half a second at speed 1 goes half of it, at speed 4
        // the product 2 is cut to 1 and the slider arrives at once.
        if (progressSlider.Alive()) progressSlider.Value += (progress - progressSlider.Value) * Math.Clamp(seconds * animationSpeed, 0, 1);
        UpdateTimeDisplay(now, duration);
        previousProgress = progress;
    }

    /// <summary>Small steps back are the decoder's, not the film's.</summary>
    internal static float NextProgress(float before, float now) => now < before && before - now < SmallStepBack ? before : now;

    // ---- what the film tells ----

    void OnState(libvlc_state_t state, string text) {
        Show(bufferingIndicator, state == libvlc_state_t.libvlc_Buffering);
        UpdatePlayPauseButton();
        if (state == libvlc_state_t.libvlc_Playing && EnabledInTree) StartRoutine(CheckResolution());
        if (state != libvlc_state_t.libvlc_Ended) return;
        Log.Info($"媒体播放结束，循环状态: {enableLooping}，媒体URL: {currentMediaUrl}");
        // The last half-second step may have left the slider short of the end.
        ShowProgress(1);
        if (!enableLooping || currentMediaUrl.Length == 0 || isLiveStream || !EnabledInTree) return;
        Log.Info("开始循环播放");
        StartRoutine(PlayAgain());
    }

    IEnumerator PlayAgain() {
        yield return Wait.Seconds(0.1f);
        // Looping may have been switched off, or the player destroyed, during the wait.
        if (!mediaPlayer.Alive() || !enableLooping) yield break;
        previousProgress = 0;
        mediaPlayer.SetUrl(currentMediaUrl, true);
        Log.Info("循环播放已重新开始");
    }

    // Without a decoder the engine has said what to install.
    static void OnError(string text) { if (VideoPlayer.Available) Log.Error("媒体播放错误: " + text); }

    void CheckLive() {
        if (!EnabledInTree) return;
        // A check still running for the previous film would otherwise judge the new one.
        liveCheck?.Stop();
        liveCheck = StartRoutine(CheckLiveStream());
    }

    // A film that opens slowly has no length either, so it counts only once it has played for a while.
    IEnumerator CheckLiveStream() {
        // Only rounds in which the film plays count. After the first, a known length ends the
        // wait; without one it takes four, about two seconds of playing.
        for (int played = 0; played < 4 && (played == 0 || extendedPlayer?.GetLength() is null or 0);) {
            yield return halfASecond;
            if (IsPlaying) played++;
        }
        // Nothing is redrawn when the guess was right, because UpdateLiveStreamUI would set the
        // running time back to zero.
        if (extendedPlayer is not { } player || player.IsLiveStream() is var isLive && isLive == isLiveStream) yield break;
        Log.Info($"直播流状态更新：初步判断={isLiveStream}，实际检测={isLive}");
        UpdateLiveStreamUI(isLive);
    }

    IEnumerator CheckResolution() {
        // A smooth switch doesn't set isLoading, so this later look is what brings the new film's
        // resolution.
        yield return Wait.Seconds(2);
        ShowResolution();
    }

    // Whether there is anything to tell.
    bool ShowResolution() {
        if (!resolutionText.Alive() || extendedPlayer is not { } player) return false;
        resolutionText.Text = player.GetResolutionDescription();
        return resolutionText.Text.Length > 0;
    }

    // ---- life ----

    protected override void OnStart() {
        if (!mediaPlayer.Alive()) { Log.Error("媒体播放器组件未指定"); return; }
        // A second round of handlers would make one click toggle twice.
        if (!isStarted) Listen(mediaPlayer);
        isStarted = true;
        HoldSlider();
        ResetUI();
        if (playUrl.Length > 0) SetMediaUrl(playUrl, true);
        if (!volumeSlider.Alive()) return;              // nobody could make it louder
        ShowVolume(StartVolume);
        // Needed besides ShowVolume, whose change doesn't reach the player.
        SetVolume(StartVolume);
    }

    void Listen(MediaPlayer film) {
        playPauseButton?.Clicked.Add(TogglePlayPause);
        stopButton?.Clicked.Add(Stop);
        progressSlider?.Changed.Add(_ => OnProgressSliderValueChanged());
        volumeSlider?.Changed.Add(OnVolumeSliderValueChanged);
        film.StateChanged += OnState;
        film.Failed += OnError;
    }

    // What was added to the slider goes with each user.
    void HoldSlider() {
        if (!progressSlider.Alive()) return;
        var trigger = progressSlider.SceneObject.Get<PointerTrigger>() ?? progressSlider.SceneObject.Add<PointerTrigger>();
        // Removing the earlier entries first keeps a repeated call from seeking twice per press.
        foreach (var entry in sliderHolds) trigger.Entries.Remove(entry);
        trigger.Entries.AddRange(sliderHolds = [
            Entry(PointerEventKind.BeginDrag, _ => OnProgressSliderBeginDrag()), Entry(PointerEventKind.EndDrag, _ => OnProgressSliderEndDrag()),
            Entry(PointerEventKind.Down, OnSliderPressed)]);

        static PointerTriggerEntry Entry(PointerEventKind kind, Action<PointerEvent> call) {
            var entry = new PointerTriggerEntry { Kind = kind };
            entry.Event.Add(call);
            return entry;
        }
    }

    void IRenewed.Renew() {
        (currentMediaUrl, previousProgress, isLiveStream) = ("", 0, false);
        StartAgain();
    }

    protected override void OnEnabled() {
        progressUpdateCoroutine = StartRoutine(UpdateProgress());
        // Before OnStart there is nothing to resume; it loads the first film itself.
        if (!isStarted || currentMediaUrl.Length == 0 || !mediaPlayer.Alive() || mediaPlayer.IsPlaying) return;
        Log.Info("播放器控制器重新启用，自动开始播放");
        // A paused film goes on where it was; in any other state it is loaded again from the
        // address.
        if (mediaPlayer.CurrentMediaState == libvlc_state_t.libvlc_Paused) mediaPlayer.Play(); else SetMediaUrl(currentMediaUrl, true);
    }

    protected override void OnDisabled() {
        progressUpdateCoroutine?.Stop();
        isDraggingSlider = false;                       // its end may not be told any more
        if (!IsPlaying) return;
        Log.Info("播放器控制器被禁用，暂停播放");
        // Leaves the film paused, the state from which OnEnabled can continue it. IsPlaying has
        // already shown that the player exists.
        mediaPlayer!.Pause();
    }

    protected override void OnDestroyed() {
        if (!mediaPlayer.Alive()) return;
        // The player can outlive this controller and would go on calling it.
        mediaPlayer.StateChanged -= OnState;
        mediaPlayer.Failed -= OnError;
    }
}
