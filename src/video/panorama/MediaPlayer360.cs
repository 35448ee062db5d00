using System.Collections;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Videos;
using orvel.libvlc.Core;

namespace orvel.libvlc;

/// <summary>
/// Plays a film that was taken all round, on the mesh of its object: what is seen there follows from the direction. A film that fails, or whose
/// pictures stop coming, is begun anew, three times in a row at most.
/// </summary>
public sealed partial class MediaPlayer360 : Component, IRenewed {
    const int MAX_RECOVERY_ATTEMPTS = 3, MostWidth = 4096, MostHeight = 2048;

    static readonly ValueName picture = "_MainTex", place = "_MainTex_ST", mapping = "_Mapping", layout = "_Layout";

    /// <summary>A file or an address.</summary>
    [Stored] public string m_Url = "";
    /// <summary>How large the film is drawn.</summary>
    [Stored] public int m_Width = 1920, m_Height = 960;
    [Stored] public bool m_Mute = true;
    [Stored] public bool m_PlayOnStart = true;
    /// <summary>Films begin with their uppermost row, meshes mostly show the lowest one first.</summary>
    [Stored] public bool m_FlipY = true;
    /// <summary>Seconds without pictures until the film is begun anew; 0 for never.</summary>
    [Stored] public float m_MaxNoDataWaitTime = 5;
    /// <summary>In seconds.</summary>
    [Stored] public float m_StatusCheckInterval = 0.5f;

    /// <summary>What it does now, in words.</summary>
    public Action<string>? OnMediaPlayerStateEvent;
    /// <summary>Why the film can't be played.</summary>
    public Action<string>? OnMediaPlayerErrorEvent;
    /// <summary>The film is begun anew.</summary>
    public Action? OnMediaPlayerRecoveryEvent;

    Texture2D? m_Texture;
    VlcMediaPlayer? m_Player;
    MeshRenderer? m_MeshRenderer;
    Material? m_Material;
    libvlc_state_t m_CurrentMediaState;
    int m_FailedRecoveryAttempts, orders;
    bool isHeld;                                        // only because the program was put away
    Routine? recovery;

    public string Url => m_Url;
    public libvlc_state_t CurrentMediaState => m_CurrentMediaState;
    public bool IsPlaying => m_Player?.IsPlaying() ?? false;

    // ---- playing ----

    /// <summary>Takes another file or address.</summary>
    public void SetUrl(string? url, bool autoPlay) {
        if (string.IsNullOrEmpty(url)) { Log.Error("媒体URL不能为空"); return; }
        m_Url = url;
        EndRecovery();
        m_FailedRecoveryAttempts = 0;
        if (!autoPlay) return;
        if (m_Player == null) { Play(); return; }
        m_Player.UpdateUrl(url);
        m_CurrentMediaState = libvlc_state_t.libvlc_NothingSpecial;         // an error is told again
    }

    /// <summary>From the start.</summary>
    public void Play() {
        if (string.IsNullOrEmpty(m_Url)) { Log.Error("未设置URL，无法播放"); return; }
        CleanUp();
        CreatePlayer();
    }

    public void Stop() {
        EndRecovery();
        m_Player?.Stop();
    }

    // Whoever gives an order doesn't want the film that failed any more.
    void EndRecovery() {
        orders++;
        recovery?.Stop();
        recovery = null;
    }

    /// <summary>Holds the film, or goes on.</summary>
    public void Pause() => m_Player?.Pause();

    /// <summary>Begins anew, and may fail three times again.</summary>
    public void Refresh() => SetUrl(m_Url, true);

    void CreatePlayer() {
        if (m_Width > MostWidth || m_Height > MostWidth) {
            Log.Warning($"全景视频分辨率过高({m_Width}x{m_Height})，可能导致性能问题，已调整为合理值");
            (m_Width, m_Height) = (Math.Min(m_Width, MostWidth), m_Height > MostWidth ? MostHeight : m_Height);
        }
        Log.Info($"正在创建360度视频播放器，分辨率: {m_Width}x{m_Height}");
        m_Player = new(m_Width, m_Height, m_Url, m_Mute);
        Watch();
    }

    // ---- the picture ----

    void SetUpRenderer() {
        m_MeshRenderer = SceneObject.Get<MeshRenderer>();
        if (m_MeshRenderer == null) { Log.Error("无法获取MeshRenderer组件"); return; }
        if (m_MeshRenderer.Material.Alive()) m_Material = m_MeshRenderer.Material.Copy();
        else {
            Log.Warning("球体对象没有设置材质，将创建默认全景材质");
            m_Material = new(Shader.Find("Skybox/Panoramic")) { Name = "Default360Material", Queue = 3000 };       // after the sky
        }
        m_MeshRenderer.Material = m_Material;
    }

    void CreateTexture(int width, int height) {
        if (m_Texture.Alive() && m_Texture.Width == width && m_Texture.Height == height) return;
        if (m_Texture.Alive()) m_Texture.DestroyNow();
        Log.Info($"创建360°视频纹理 ({width}x{height})");
        m_Texture = PlayerPictures.Make(width, height, TextureWrap.Repeat);
        if (!m_Material.Alive()) return;
        m_Material.SetTexture(picture, m_Texture);
        m_Material.SetVector(place, new(1, 1, 0, 0));
        if (m_Material.Has(mapping)) m_Material.SetFloat(mapping, 1);
        if (m_Material.Has(layout)) m_Material.SetFloat(layout, 0);
    }

    protected override void OnUpdate() {
        if (m_Player == null || !m_Player.CheckForImageUpdate(out var image)) return;
        CreateTexture(m_Player.Width, m_Player.Height);
        if (!PlayerPictures.Put(image!, m_Texture!, m_FlipY)) Log.Warning($"图像数据大小不匹配：期望{m_Texture!.Width * m_Texture.Height * 3}字节，实际{image!.Length}字节");
    }

    // ---- films that fail ----

    void Watch() { if (EnabledInTree) StartRoutine(Supervise()); }

    IEnumerator Supervise() {
        var interval = Wait.Seconds(m_StatusCheckInterval);
        while (m_Player is { } player) {
            var state = player.State;
            if (state != m_CurrentMediaState) {
                m_CurrentMediaState = state;
                OnMediaPlayerStateEvent.Tell(PlayerPictures.StateToString(state));
                if (state == libvlc_state_t.libvlc_Playing) m_FailedRecoveryAttempts = 0;
                if (state == libvlc_state_t.libvlc_Error) OnError(player);
            } else if (m_MaxNoDataWaitTime > 0 && player.IsPlaying()
                && player.NoImageDataReceivedTime is var missing && missing > m_MaxNoDataWaitTime && m_FailedRecoveryAttempts < MAX_RECOVERY_ATTEMPTS) {
                Log.Warning($"已有 {missing:F1} 秒没有接收到视频数据，尝试恢复播放");
                Recover();
            }
            yield return interval;
        }
    }

    void OnError(VlcMediaPlayer player) {
        string text = $"播放全景视频 {m_Url} 时发生错误: {player.GetErrorMessage()}";
        if (VideoPlayer.Available) Log.Error(text);
        int before = orders;
        OnMediaPlayerErrorEvent.Tell(text);
        if (!VideoPlayer.Available || before != orders) return;         // another try helps nothing, or nobody wants it
        if (m_FailedRecoveryAttempts < MAX_RECOVERY_ATTEMPTS) {
            Log.Info($"尝试恢复播放 (尝试 {m_FailedRecoveryAttempts + 1}/{MAX_RECOVERY_ATTEMPTS})");
            Recover();
        } else Log.Warning($"已达到最大恢复尝试次数 ({MAX_RECOVERY_ATTEMPTS})，不再自动恢复");
    }

    void Recover() {
        if (recovery is not { IsRunning: true }) recovery = StartRoutine(PlayAnew());
    }

    IEnumerator PlayAnew() {
        m_FailedRecoveryAttempts++;
        int before = orders;
        OnMediaPlayerRecoveryEvent.Tell();
        if (before != orders) yield break;
        m_Player?.Stop();
        yield return Wait.Seconds(0.5f);
        m_Player?.Dispose();
        m_Player = null;
        m_CurrentMediaState = libvlc_state_t.libvlc_NothingSpecial;
        yield return null;                              // the supervision of the old one ends
        CreatePlayer();
    }

    // ---- life ----

    protected override void OnStart() {
        SetUpRenderer();
        if (m_PlayOnStart && m_Url.Length > 0) Play();
    }

    protected override void OnEnabled() {
        if (m_Player == null) {                         // it went in the middle of a new try; at the start it comes later
            if (m_MeshRenderer != null && m_Url.Length > 0) Play();
            return;
        }
        if (!m_Player.IsPlaying()) {
            Log.Info("360°播放器界面重新启用，恢复播放");
            if (m_Player.State == libvlc_state_t.libvlc_Paused) m_Player.Pause(); else m_Player.UpdateUrl(m_Url);
        }
        Watch();
    }

    protected override void OnDisabled() {
        StopRoutines();
        if (!IsPlaying) return;
        Log.Info("360°播放器界面被禁用，暂停播放");
        m_Player!.Pause();
    }

    protected override void OnPaused(bool paused) {
        if (!paused) GoOn();
        else if (IsPlaying) {
            Log.Info("应用程序暂停，暂停播放");
            m_Player!.Pause();
            isHeld = true;
        }
    }

    protected override void OnFocused(bool focused) { if (focused) GoOn(); }

    void GoOn() {
        if (!isHeld) return;
        isHeld = false;
        if (m_Player is not { State: libvlc_state_t.libvlc_Paused }) return;
        Log.Info("应用程序重新获得焦点，尝试恢复播放");
        m_Player.Pause();
    }

    void CleanUp() {
        StopRoutines();
        isHeld = false;
        m_Player?.Dispose();
        m_Player = null;
        m_CurrentMediaState = libvlc_state_t.libvlc_NothingSpecial;
    }

    void IRenewed.Renew() {
        if (SceneObject.ActiveInTree) return;           // a new one may play already
        Forget();
        (m_MeshRenderer, m_FailedRecoveryAttempts) = (null, 0);
        StartAgain();
    }

    protected override void OnDestroyed() => Forget();

    void Forget() {
        CleanUp();
        if (m_Texture.Alive()) m_Texture.DestroyNow();
        if (m_Material.Alive()) m_Material.DestroyNow();
    }
}
