/*
 * Plays films with the engine's VideoPlayer and sends their sound through a KinoraWwiseBridge;
 * both sit on the same object and are added if missing. Init hooks the player's events and must
 * come before the first film, or no start, end or failure is noticed. OpenMedia only marks the
 * bridge as pending, and the Started event sets it going. A failure leads to one more opening
 * without the bridge, and only a second one is told to the callbacks.
 */
using Engine;
using Engine.Scenes;
using Engine.UI;
using Engine.Videos;

namespace Vexmoor.Base;

/// <summary>
/// Plays a film with the engine's player, and has its sound mixed with that of the game. What can't be played is tried once more without sound.
/// </summary>
public sealed class KinoraVideoPlayerAdapter : Component, IVideoPlayer {
    VideoPlayer m_pkMediaPlayer = null!;
    KinoraWwiseBridge m_pkAudioBridge = null!;
    Action? m_kOnVideoStartedCallback, m_kOnVideoFinishedCallback, m_kOnVideoErrorCallback;
    /// <summary>
    /// The pending flag lasts from OpenMedia until the first start. m_bLastAutoPlay tells whether
    /// the film has been ordered to play, and the fallback flag allows one retry for each
    /// OpenMedia.
    /// </summary>
    bool m_bPendingAudioBridgeStart, m_bIsApplicationQuitting, m_bAudioFallbackAttempted, m_bLastAutoPlay, isListening;
    /// <summary>
    /// The full path, kept so that OnFailed can open the same film again.
    /// </summary>
    string m_kLastMediaPath = "";

    // ---- life ----

    protected override void OnCreated() {
        m_pkMediaPlayer = SceneObject.Get<VideoPlayer>() ?? SceneObject.Add<VideoPlayer>();
        m_pkAudioBridge = SceneObject.Get<KinoraWwiseBridge>() ?? SceneObject.Add<KinoraWwiseBridge>();
    }

    /// <summary>Before the first film.</summary>
    public void Init() {
        // A second Init would hook the events twice, and each callback would then come twice.
        if (isListening) return;
        isListening = true;
        m_pkMediaPlayer.Started += OnStarted;
        m_pkMediaPlayer.Finished += OnFinished;
        m_pkMediaPlayer.Failed += OnFailed;
        Log.Info("[KinoraAdapter] Kinora MediaPlayer 适配器初始化完成");
    }

    protected override void OnQuit() {
        // From here on Stop leaves the player alone, even if the manager closes its channels
        // during the shutdown.
        m_bIsApplicationQuitting = true;
        Forget();
    }

    protected override void OnDestroyed() => Forget();

    /// <summary>
    /// Can run twice, on quitting and on being destroyed; removing a handler that is already gone
    /// does nothing. isListening stays true, so Init won't hook the events again.
    /// </summary>
    void Forget() {
        StopBridge();
        m_pkMediaPlayer.Started -= OnStarted;
        m_pkMediaPlayer.Finished -= OnFinished;
        m_pkMediaPlayer.Failed -= OnFailed;
        m_kOnVideoStartedCallback = m_kOnVideoFinishedCallback = m_kOnVideoErrorCallback = null;
    }

    void StopBridge() {
        if (m_pkAudioBridge.Alive()) m_pkAudioBridge.StopBridge();
        // Cleared even when no bridge runs, so that a start still to come doesn't set one going.
        m_bPendingAudioBridgeStart = false;
    }

    // ---- what the player tells ----

    public void SetEventCallbacks(Action? onStarted, Action? onFinished) => (m_kOnVideoStartedCallback, m_kOnVideoFinishedCallback) = (onStarted, onFinished);

    /// <summary>For errors and for the end.</summary>
    public void SetErrorCallback(Action? kOnError) => m_kOnVideoErrorCallback = m_kOnVideoFinishedCallback = kOnError;

    void OnStarted() {
        m_kOnVideoStartedCallback.Tell();
        // Looked at after the callback: if that stopped the film, the flag is cleared by now and
        // the bridge stays off.
        if (!m_bPendingAudioBridgeStart) return;
        m_bPendingAudioBridgeStart = false;
        m_pkAudioBridge.StartBridge(m_pkMediaPlayer);
    }

    void OnFinished() => m_kOnVideoFinishedCallback.Tell();

    void OnFailed(string why) {
        // Also clears the pending flag, which is what keeps the bridge out of the second try.
        StopBridge();
        // Without an available player a retry is pointless, so the failure goes straight to the
        // callbacks, and no error is logged.
        if (!m_bAudioFallbackAttempted && VideoPlayer.Available) {
            m_bAudioFallbackAttempted = true;
            Log.Info($"[KinoraAdapter] 视频加载失败，禁音重试 Path: {m_kLastMediaPath}");
            // Uses the latest order to play, so a film opened on hold and started since then plays
            // on its second try.
            m_pkMediaPlayer.Open(m_kLastMediaPath, m_bLastAutoPlay);
            return;
        }
        if (VideoPlayer.Available) Log.Error($"[KinoraAdapter] MediaPlayer 错误! Path: {m_kLastMediaPath}, Error: {why}");
        // Both are read first, because the error callback may set new ones, and the end must be
        // told to the caller of the film that failed.
        var (error, finished) = (m_kOnVideoErrorCallback, m_kOnVideoFinishedCallback);
        error.Tell();
        finished.Tell();
    }

    // ---- playing ----

    public void OpenMedia(string path, bool autoPlay, bool loop, PlayerPathType pathType) {
        StopBridge();                                   // else this film is muted, and heard at the rate of the last one
        (m_kLastMediaPath, m_bLastAutoPlay, m_bAudioFallbackAttempted) = (PlayerPaths.Full(path, pathType), autoPlay, false);
        (m_pkMediaPlayer.Loops, m_pkMediaPlayer.Speed) = (loop, 1);
        // Set before Open, so that it holds however soon Started comes.
        m_bPendingAudioBridgeStart = autoPlay;
        m_pkMediaPlayer.Open(m_kLastMediaPath, autoPlay);
    }

    public void Play() {
        m_bLastAutoPlay = true;                         // also when it has to be opened once more
        m_pkMediaPlayer.Play();
    }

    public void Pause() => m_pkMediaPlayer.Pause();
    /// <summary>
    /// The same order as the first start, so it also sets going a film that was opened without
    /// autoPlay.
    /// </summary>
    public void Resume() => Play();

    public void Stop() {
        StopBridge();
        if (!m_bIsApplicationQuitting) m_pkMediaPlayer.Close();
    }

    public void CloseMedia() => Stop();

    public void Seek(double seconds) {
        // Without an open film there is no time to jump to.
        if (!m_pkMediaPlayer.IsOpen) return;
        m_pkMediaPlayer.Time = seconds;
        // After the new time is set, so that sound waiting from the old place isn't heard; without
        // a running bridge it does nothing.
        m_pkAudioBridge.FlushBuffer();
    }

    /// <summary>
    /// Ignored while nothing is open, and OpenMedia goes back to 1, so a rate never carries over to
    /// the next film.
    /// </summary>
    public void SetPlaybackRate(float fSpeed) { if (m_pkMediaPlayer.IsOpen) m_pkMediaPlayer.Speed = fSpeed; }
    public bool IsPlaying() => m_pkMediaPlayer.IsPlaying;
    // Also while it waits for its first order to play, which is given by going on.
    public bool IsPaused() => m_pkMediaPlayer.IsPaused || m_pkMediaPlayer.IsOpen && !m_bLastAutoPlay;
    public double GetDuration() => m_pkMediaPlayer.Duration;

    // ---- where it is seen ----

    public void SetDisplayTarget(Transform? targetDisplayTransform) {
        // A missing target ends here as well. Unlike a mesh, an element must already have its
        // VideoDisplay; none is added.
        if (targetDisplayTransform?.SceneObject.Get<VideoDisplay>() is not { } display) {
            Log.Error($"[KinoraAdapter] 在 '{targetDisplayTransform?.Name}' 上未找到 VideoDisplay 组件，无法设置视频目标。");
            return;
        }
        Show(display);
    }

    public void SetDisplayTargetToMesh(Transform? targetDisplayTransform) {
        if (!targetDisplayTransform.Alive()) {
            Log.Error("[KinoraAdapter] SetDisplayTargetToMesh 失败：目标 Transform 为空。");
            return;
        }
        Show(targetDisplayTransform.SceneObject.Get<VideoDisplay>() ?? targetDisplayTransform.SceneObject.Add<VideoDisplay>());
    }

    void Show(VideoDisplay display) {
        // The display points at the player, which stays the same from film to film, so one link
        // serves them all.
        display.Player = m_pkMediaPlayer;
        Log.Info($"[KinoraAdapter] {display.Name} 已与 MediaPlayer 关联");
    }
}
