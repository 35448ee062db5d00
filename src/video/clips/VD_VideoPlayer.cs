using System.Collections;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Videos;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Video;

/// <summary>
/// Plays a film over the whole picture: it fades in, and at its end out. Meanwhile the camera of its player takes the place of the world's. The
/// callback comes once in any case, also when the film is missing, broken or stuck.
/// </summary>
public sealed partial class VD_VideoPlayer : Component {
    /// <summary>The world's camera; set by the world.</summary>
    public static Func<Camera?> WorldCamera { get; set; } = static () => Camera.Main;

    /// <summary>Its object also has a camera and a <see cref="VideoDisplay"/>.</summary>
    [Stored] public VideoPlayer? m_kVideoPlayer;
    /// <summary>In seconds.</summary>
    [Stored] public float m_fPlayFadeIn = 2, m_fPlayFadeOut = 2;

    Action? m_kOverCallBack;
    Routine? m_kWatchdog;
    Camera? worldCamera;                                // while it is switched off
    float fNowFadeInValue, fNowFadeOutValue;
    long clipId;                                        // of the film in memory
    int plays;                                          // only the newest one counts
    bool bHasOver, bCameraSwitched;

    VideoDisplay? Display => m_kVideoPlayer?.SceneObject.Get<VideoDisplay>();
    Camera? Eye => m_kVideoPlayer?.SceneObject.Get<Camera>();

    /// <summary>Plays the film of this name, such as "harbour.mp4".</summary>
    public void Play(string kClipName, Action? kOverCallBack) {
        Enabled = true;                                 // a scene may keep it off until it is needed
        (m_kOverCallBack, bHasOver) = (kOverCallBack, false);
        (fNowFadeInValue, fNowFadeOutValue) = (0, m_fPlayFadeOut);
        int play = ++plays;
        if (m_kVideoPlayer.Alive()) m_kVideoPlayer.Close();             // the end of the last one is none of this one
        m_kWatchdog?.Stop();
        m_kWatchdog = StartRoutine(Watch());
        Release();
        if (CoreSetting.m_kResourceLoader is not { } loader) { OnLoaded(play, kClipName, null); return; }
        long id = loader.LoadUObjectAsync(kClipName, loaded => OnLoaded(play, kClipName, loaded as VideoClip));
        if (play == plays) clipId = id;
        else if (id != 0) loader.UnLoadUObjectByID(id);                 // it was over at once, and the next one may have begun
    }

    void Release() {
        if (clipId != 0) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(clipId);
        clipId = 0;
    }

    void OnLoaded(int play, string name, VideoClip? clip) {
        if (play != plays || !this.Alive()) return;
        if (m_kVideoPlayer.Alive()) (m_kVideoPlayer.Enabled, m_kVideoPlayer.Loops) = (true, false);
        if (!EnabledInTree || m_kVideoPlayer is not { EnabledInTree: true } || !clip.Alive()) {
            GS_Debug.LogFormat(LogKind.Error, true, "[VD_VideoPlayer] clip load failed, skipping video: {0}", name);
            Finish("clip load failed");
            return;
        }
        SwitchCameras(true);
        fNowFadeInValue = 0;                            // it has run on while the film before was still there
        if (Display is { } display) display.Alpha = m_fPlayFadeIn > 0 ? 0 : 1;
        m_kVideoPlayer.Open(clip);
    }

    // ---- the end ----

    void OnEnd() {
        StopWatchdog();
        bHasOver = true;
    }

    void OnFailed(string why) {
        if (VideoPlayer.Available) GS_Debug.LogFormat(LogKind.Error, true, "[VD_VideoPlayer] errorReceived: {0}", why);
        Finish("decode error");
    }

    void Finish(string reason) {
        StopWatchdog();
        bool isPending = !bHasOver;
        bHasOver = true;
        if (!isPending) return;
        if (VideoPlayer.Available) GS_Debug.LogFormat(LogKind.Warning, true, "[VD_VideoPlayer] ending early: {0}", reason);
        if (!bCameraSwitched) Over();
    }

    void Over() {
        plays++;                                        // a film that is still loading comes too late
        StopWatchdog();
        if (m_kVideoPlayer.Alive()) m_kVideoPlayer.Close();
        Release();
        SwitchCameras(false);
        var callback = m_kOverCallBack;
        m_kOverCallBack = null;
        callback.Tell();
    }

    void SwitchCameras(bool toFilm) {
        if (toFilm == bCameraSwitched) return;
        bCameraSwitched = toFilm;
        if (toFilm) worldCamera = WorldCamera();
        if (Eye is { } eye) eye.Enabled = toFilm;
        if (worldCamera.Alive()) worldCamera.Enabled = !toFilm;
    }

    // ---- a film that is stuck ----

    IEnumerator Watch() {
        var second = Wait.RealSeconds(1);
        double at = -1, since = Time.Real;
        while (Time.Real - since < VD_VideoDefine.VIDEO_MAX_WAIT_SECONDS) {
            yield return second;
            double now = m_kVideoPlayer.Alive() ? m_kVideoPlayer.Time : 0;
            if (now != at) (at, since) = (now, Time.Real);
        }
        m_kWatchdog = null;
        Finish("timed out waiting for the video to finish");
    }

    void StopWatchdog() {
        m_kWatchdog?.Stop();
        m_kWatchdog = null;
    }

    // ---- every frame ----

    protected override void OnUpdate() {
        if (!bCameraSwitched) return;
        var display = Display;
        if (bHasOver) {
            fNowFadeOutValue -= Time.Delta;
            float alpha = m_fPlayFadeOut > 0 ? Math.Clamp(fNowFadeOutValue / m_fPlayFadeOut, 0, 1) : 0;
            if (display != null) display.Alpha = alpha;
            if (alpha <= 0) Over();
        } else if (display is { Alpha: < 1 }) {
            fNowFadeInValue += Time.Delta;
            display.Alpha = Math.Min(1, fNowFadeInValue / m_fPlayFadeIn);
        }
    }

    // ---- life ----

    protected override void OnCreated() {
        if (!m_kVideoPlayer.Alive()) return;
        m_kVideoPlayer.Finished += OnEnd;
        m_kVideoPlayer.Failed += OnFailed;
    }

    /// <summary>The world is seen again, also when its object goes while a film plays.</summary>
    protected override void OnDisabled() {
        plays++;
        m_kOverCallBack = null;
        StopWatchdog();
        if (m_kVideoPlayer.Alive()) m_kVideoPlayer.Close();
        Release();
        SwitchCameras(false);
    }

    protected override void OnDestroyed() {
        if (!m_kVideoPlayer.Alive()) return;
        m_kVideoPlayer.Finished -= OnEnd;
        m_kVideoPlayer.Failed -= OnFailed;
    }
}
