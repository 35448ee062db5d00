using System.Collections;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using orvel.libvlc.Core;

namespace orvel.libvlc;

/// <summary>Shows a film in the raw image of its object.</summary>
public partial class MediaPlayer : Component, IRenewed {
    static readonly Wait halfASecond = Wait.Seconds(0.5f);

    /// <summary>A file or an address.</summary>
    [Stored] public string m_Url = "";
    /// <summary>How large the film is drawn; 0 for its own size.</summary>
    [Stored] public int m_Width = 1280, m_Height = 720;
    /// <summary>The image keeps its width and takes the shape of the film.</summary>
    [Stored] public bool m_AutoscaleRawImage = true;
    /// <summary>Players of the pool are told apart by it.</summary>
    [Stored] public bool m_Mute = true;
    /// <summary>Begins by itself.</summary>
    [Stored] public bool m_PlayOnAwake;
    /// <summary>Shares players with others that are as large.</summary>
    [Stored] public bool m_UseObjectPool = true;

    /// <summary>What it does now, and that in words.</summary>
    public Action<libvlc_state_t, string>? OnMediaPlayerStateEvent;
    /// <summary>Why a film can't be played.</summary>
    public Action<string>? OnMediaPlayerErrorEvent;
    /// <summary>The same for its controls: scripts put something of their own there.</summary>
    internal event Action<libvlc_state_t, string>? StateChanged;
    internal event Action<string>? Failed;
    /// <summary>Not after a pause.</summary>
    [Stored] public UIEvent OnPlayEvent { get; } = new();
    /// <summary>At the end, when it was stopped, and when it can't be played.</summary>
    [Stored] public UIEvent OnStopEvent { get; } = new();

    Texture2D? m_Texture;
    RawImage? m_RawImage;
    libvlc_state_t m_CurrentMediaState, m_PreviousMediaState;
    Routine? m_StateMonitorCoroutine;
    float rate = 1;
    bool m_IsReleased, m_IsDestroyed, hasNext;          // next: another film was set, but not played yet

    /// <summary>None before the first film, and after the pool has disposed of it.</summary>
    internal VlcMediaPlayer? m_Player { get => field is { IsDisposed: false } ? field : null; private set; }

    public string Url => m_Url;
    public libvlc_state_t CurrentMediaState => m_Player?.State ?? m_CurrentMediaState;
    public bool IsPlaying => m_Player?.IsPlaying() ?? false;
    /// <summary>It shows something of the film that was set last.</summary>
    internal bool IsSeen { get; private set; }

    // ---- playing ----

    /// <summary>Takes another file or address. While nobody can see the film it doesn't begin.</summary>
    public void SetUrl(string? url, bool autoPlay) {
        if (string.IsNullOrEmpty(url)) return;
        hasNext |= url != m_Url;
        m_Url = url;
        if (!autoPlay) return;
        if (EnabledInTree && m_Player is { } player) Begin(player); else Play();
    }

    /// <summary>Goes on after a pause, else begins at the start.</summary>
    public void Play() {
        if (!EnabledInTree || string.IsNullOrEmpty(m_Url)) return;
        m_IsReleased = false;
        if (m_Player is not { } player) CreatePlayer();
        else if (player.State == libvlc_state_t.libvlc_Paused && !hasNext) player.Pause();
        else Begin(player);
    }

    // Whatever became of the last film, what becomes of this one is told.
    void Begin(VlcMediaPlayer player) {
        player.UpdateUrl(m_Url);
        (m_CurrentMediaState, hasNext, IsSeen) = (libvlc_state_t.libvlc_NothingSpecial, false, false);
    }

    /// <summary>The film that was set isn't the one that the player has.</summary>
    internal bool IsWaiting => m_Url.Length > 0 && (hasNext || m_Player == null);

    public void Stop() {
        if (m_Player is not { } player) return;
        bool wasPlaying = IsUnderWay(player.State) || IsUnderWay(m_CurrentMediaState);
        player.Stop();
        Note(player.State);
        if (wasPlaying) OnStopEvent.Raise();
    }

    /// <summary>Holds the film, or goes on.</summary>
    public void Pause() { if (EnabledInTree) m_Player?.Pause(); }
    /// <summary>To a time in milliseconds.</summary>
    public void Seek(long time) => m_Player?.Seek(time);
    /// <summary>1 is as fast as the film was made.</summary>
    public void SetRate(float rate) {
        if (m_Player is not { } player) return;
        this.rate = rate;
        player.SetRate(rate);
    }

    /// <summary>0 to 1.</summary>
    internal float Volume { get; set { field = value; TakeSound(); } } = 1;
    /// <summary>Keeps the volume.</summary>
    internal bool IsMuted { get; set { field = value; TakeSound(); } }

    void TakeSound() { if (m_Player?.Sound is { } sound) (sound.Volume, sound.IsMuted) = (Volume, IsMuted); }

    /// <summary>In seconds; 0 until it is known.</summary>
    public double GetDuration() => (m_Player?.GetDuration() ?? 0) / 1000.0;
    /// <summary>Begins anew.</summary>
    public void Refresh() => SetUrl(m_Url, true);

    void CreatePlayer() {
        m_Player = NewPlayer();
        (m_CurrentMediaState, hasNext, IsSeen) = (libvlc_state_t.libvlc_NothingSpecial, false, false);
        TakeSound();                                    // players of the pool come back as if they were new
        if (rate != 1) m_Player.SetRate(rate);
        if (m_Texture == null) CreateTexture();
        Watch();
    }

    private protected virtual VlcMediaPlayer NewPlayer() =>
        m_UseObjectPool ? MediaPlayerPool.Instance.GetPlayer(m_Width, m_Height, m_Url, m_Mute) : new(m_Width, m_Height, m_Url, m_Mute);

    private protected virtual bool IsPooled => m_UseObjectPool;

    // ---- the picture ----

    void CreateTexture() {
        if (m_Player is not { Width: > 0, Height: > 0 } player) return;         // until the film is known
        DropTexture();
        m_Texture = PlayerPictures.Make(player.Width, player.Height, TextureWrap.Clamp);
        if (!m_RawImage.Alive()) return;
        (m_RawImage.Texture, m_RawImage.UV) = (m_Texture, new(0, 1, 1, -1));
        if (m_AutoscaleRawImage) m_RawImage.Rect.Size = m_RawImage.Rect.Size with { Y = m_RawImage.Rect.Size.X * player.Height / player.Width };
    }

    void DropTexture() {
        if (m_Texture.Alive()) m_Texture.DestroyNow();
        m_Texture = null;
        if (m_RawImage.Alive()) m_RawImage.Texture = null;
    }

    protected override void OnUpdate() {
        if (m_Player is not { } player || !player.CheckForImageUpdate(out var image)) return;
        if (m_Texture == null || m_Texture.Width != player.Width || m_Texture.Height != player.Height) CreateTexture();
        if (m_Texture == null) return;
        PlayerPictures.Put(image!, m_Texture, turn: false);
        IsSeen = true;
    }

    // ---- what becomes of it ----

    void Watch() {
        m_StateMonitorCoroutine?.Stop();
        m_StateMonitorCoroutine = StartRoutine(MonitorState());
    }

    IEnumerator MonitorState() {
        while (m_Player is { } player && !m_IsDestroyed) {
            var state = player.State;
            if (state != m_CurrentMediaState) {
                Note(state);
                Tell(player);
            }
            yield return halfASecond;
        }
        m_StateMonitorCoroutine = null;
        if (m_IsDestroyed || !IsUnderWay(m_CurrentMediaState)) yield break;
        Note(libvlc_state_t.libvlc_Stopped);            // the pool was cleared meanwhile
        OnStopEvent.Raise();
    }

    static bool IsUnderWay(libvlc_state_t state) => state is libvlc_state_t.libvlc_Buffering or libvlc_state_t.libvlc_Playing or libvlc_state_t.libvlc_Paused;

    void Note(libvlc_state_t state) {
        (m_PreviousMediaState, m_CurrentMediaState) = (m_CurrentMediaState, state);
        string words = PlayerPictures.StateToString(state);
        StateChanged.Tell(state, words);
        OnMediaPlayerStateEvent.Tell(state, words);
    }

    void Tell(VlcMediaPlayer player) {
        var before = m_PreviousMediaState;
        switch (m_CurrentMediaState) {
            case libvlc_state_t.libvlc_Stopped or libvlc_state_t.libvlc_Ended:
                if (IsUnderWay(before)) OnStopEvent.Raise();
                break;
            case libvlc_state_t.libvlc_Playing:
                if (before != libvlc_state_t.libvlc_Paused) OnPlayEvent.Raise();
                break;
            case libvlc_state_t.libvlc_Error:
                string fault = $"播放 {m_Url} 时发生错误: {player.GetErrorMessage()}";
                Failed.Tell(fault);
                OnMediaPlayerErrorEvent.Tell(fault);
                OnStopEvent.Raise();
                break;
        }
    }

    // ---- life ----

    protected override void OnCreated() {
        m_RawImage = SceneObject.Get<RawImage>();
        if (m_PlayOnAwake) Play();
    }

    protected override void OnEnabled() {
        if (m_IsReleased || m_Player is not { } player) {
            m_IsReleased = false;
            Play();
            return;
        }
        switch (player.State) {
            case libvlc_state_t.libvlc_Paused when !hasNext: player.Pause(); break;
            case libvlc_state_t.libvlc_Paused or libvlc_state_t.libvlc_Stopped or libvlc_state_t.libvlc_Ended or libvlc_state_t.libvlc_Error:
                Begin(player);
                break;
        }
        if (m_StateMonitorCoroutine is not { IsRunning: true }) Watch();
    }

    protected override void OnDisabled() {
        if (m_Player is not { } player) return;
        if (m_UseObjectPool && !m_IsDestroyed) CleanUp(); else if (player.IsPlaying()) player.Pause();
    }

    protected override void OnDestroyed() {
        m_IsDestroyed = true;
        CleanUp();
    }

    void IRenewed.Renew() {
        if (SceneObject.ActiveInTree) return;           // a new one may play already
        CleanUp();
        (rate, Volume, IsMuted) = (1, 1, false);
        (m_CurrentMediaState, m_IsReleased, hasNext) = (libvlc_state_t.libvlc_NothingSpecial, false, false);
    }

    void CleanUp() {
        StopRoutines();
        m_StateMonitorCoroutine = null;
        if (m_Player is { } player) {
            if (IsPooled) {
                MediaPlayerPool.Instance.ReleasePlayer(player, m_Width, m_Height, m_Mute);
                m_IsReleased = true;
            } else player.Dispose();
            m_Player = null;
        }
        DropTexture();
    }
}
