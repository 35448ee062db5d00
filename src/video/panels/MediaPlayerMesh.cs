using Engine;
using Engine.Graphics;
using Engine.Scenes;
using orvel.libvlc.Core;

namespace orvel.libvlc;

/// <summary>Shows a film on the mesh of its object.</summary>
public sealed partial class MediaPlayerMesh : Component, IRenewed {
    static readonly ValueName picture = "_MainTex", place = "_MainTex_ST";

    /// <summary>A file or an address.</summary>
    [Stored] public string m_Url = "";
    /// <summary>How large the film is drawn.</summary>
    [Stored] public int m_Width = 1280, m_Height = 720;
    [Stored] public bool m_Mute = true;
    /// <summary>Begins by itself.</summary>
    [Stored] public bool m_PlayOnAwake;
    /// <summary>Begins again at its end, without telling.</summary>
    [Stored] public bool m_Loop;

    /// <summary>Once for each start.</summary>
    [Stored] public UIEvent OnPlayEvent { get; } = new();
    /// <summary>Once for each start: at the end, when it was stopped, or when it can't be played.</summary>
    [Stored] public UIEvent OnStopEvent { get; } = new();

    Texture2D? m_Texture;
    VlcMediaPlayer? m_Player;
    MeshRenderer? m_MeshRenderer;
    Material? m_RuntimeMaterial;
    libvlc_state_t m_CurrentMediaState, m_PreviousMediaState;
    bool m_PlayEventRaisedThisCycle, m_StopEventRaisedThisCycle;

    public libvlc_state_t CurrentMediaState => m_Player?.State ?? m_CurrentMediaState;
    public bool IsPlaying => m_Player?.IsPlaying() ?? false;

    public void SetLoop(bool loop) => m_Loop = loop;

    /// <summary>Takes another file or address.</summary>
    public void SetUrl(string? url, bool autoPlay) {
        if (string.IsNullOrEmpty(url)) return;
        m_Url = url;
        if (autoPlay) Play();
    }

    /// <summary>From the start.</summary>
    public void Play() {
        if (!this.Alive() || string.IsNullOrEmpty(m_Url)) return;
        m_PlayEventRaisedThisCycle = m_StopEventRaisedThisCycle = false;
        m_PreviousMediaState = libvlc_state_t.libvlc_NothingSpecial;        // whatever became of the last film, what becomes of this one is told
        if (m_Player != null) { m_Player.UpdateUrl(m_Url); return; }
        int width = m_Width < 1 ? 1280 : m_Width, height = m_Height < 1 ? 720 : m_Height;
        MakeTexture(width, height);
        m_Player = new(width, height, m_Url, m_Mute);
    }

    public void Stop() => m_Player?.Stop();
    /// <summary>Holds the film, or goes on.</summary>
    public void Pause() => m_Player?.Pause();
    /// <summary>To a time in milliseconds.</summary>
    public void Seek(long timeMs) => m_Player?.Seek(timeMs);
    /// <summary>1 is as fast as the film was made.</summary>
    public void SetRate(float rate) => m_Player?.SetRate(rate);
    /// <summary>In seconds; 0 until it is known.</summary>
    public double GetDuration() => (m_Player?.GetDuration() ?? 0) / 1000.0;

    // ---- every frame ----

    protected override void OnUpdate() {
        if (m_Player == null) return;
        if (m_Player.CheckForImageUpdate(out var image) && m_Texture.Alive()) PlayerPictures.Put(image!, m_Texture, turn: false);
        m_CurrentMediaState = m_Player.State;
        if (m_CurrentMediaState == m_PreviousMediaState) return;
        if (m_CurrentMediaState == libvlc_state_t.libvlc_Ended && m_Loop) {
            m_PlayEventRaisedThisCycle = m_StopEventRaisedThisCycle = false;
            m_CurrentMediaState = m_PreviousMediaState = libvlc_state_t.libvlc_NothingSpecial;
            m_Player.UpdateUrl(m_Url);
            return;
        }
        m_PreviousMediaState = m_CurrentMediaState;
        if (m_CurrentMediaState == libvlc_state_t.libvlc_Playing && !m_PlayEventRaisedThisCycle) {       // also after a pause that came before anybody looked
            (m_PlayEventRaisedThisCycle, m_StopEventRaisedThisCycle) = (true, false);
            OnPlayEvent.Raise();
        } else if (m_CurrentMediaState is libvlc_state_t.libvlc_Stopped or libvlc_state_t.libvlc_Error or libvlc_state_t.libvlc_Ended
            && !m_StopEventRaisedThisCycle) {
            (m_PlayEventRaisedThisCycle, m_StopEventRaisedThisCycle) = (false, true);
            OnStopEvent.Raise();
        }
    }

    // ---- life ----

    protected override void OnCreated() {
        m_MeshRenderer = SceneObject.Get<MeshRenderer>();
        if (m_MeshRenderer != null) {
            var before = m_MeshRenderer.Material;
            m_RuntimeMaterial = before.Alive() ? before.Copy() : new(Shader.Find("Unlit/Texture") ?? Shader.Find("Standard"));
            m_MeshRenderer.Material = m_RuntimeMaterial;
        }
        if (m_PlayOnAwake) Play();
    }

    // For one that is used again.
    protected override void OnStart() { if (m_PlayOnAwake && m_Player == null) Play(); }

    void IRenewed.Renew() {
        if (SceneObject.ActiveInTree) return;           // a new one may play already
        Forget();
        m_CurrentMediaState = libvlc_state_t.libvlc_NothingSpecial;
        StartAgain();
    }

    void MakeTexture(int width, int height) {
        if (m_Texture.Alive() && m_Texture.Width == width && m_Texture.Height == height) return;
        if (m_Texture.Alive()) m_Texture.DestroyNow();
        m_Texture = PlayerPictures.Make(width, height, TextureWrap.Clamp);
        m_RuntimeMaterial?.SetTexture(picture, m_Texture);
        m_RuntimeMaterial?.SetVector(place, new(1, -1, 0, 1));      // films begin with their uppermost row
    }

    void Forget() {
        m_Player?.Dispose();
        m_Player = null;
        if (m_Texture.Alive()) m_Texture.DestroyNow();
    }

    protected override void OnDestroyed() {
        Forget();
        if (m_RuntimeMaterial.Alive()) m_RuntimeMaterial.DestroyNow();
    }
}
