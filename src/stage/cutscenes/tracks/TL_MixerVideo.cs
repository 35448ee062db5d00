/*
 * Plays the films of a track in turn on one shared video channel, and holds the director while the
 * film that is due is still opening. OnStart opens the first one early; after that OnFrame
 * compares the weighted clip with active and changes over through StopActive and ActivateClip. The
 * channel answers later by Started or Finished, which act on the same film, active and
 * m_kRenderers. Since others may take the channel, OnPause, OnPlay and StopActive ask HasChannel
 * before they touch it.
 */
using Client.Scripts;
using Engine;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>One film after the other on the main channel. The first is opened when the cutscene begins, and waits at its first picture.</summary>
sealed class TL_MixerVideo : TimelineBehaviour {
    /// <summary>
    /// None also covers a film that ended or failed. preloadedClip can still name its clip then, so
    /// ActivateClip doesn't open it again and the cutscene goes on without it.
    /// </summary>
    enum Film { None, Starting, Ready }

    const int kChannel = (int)VideoChannel.Main;

    List<Renderer> m_kRenderers = [];
    TL_ClipVideo? preloadedClip, active;
    int m_iPreloadRequestId;                            // rises with each start and stop: what an older film tells counts no more
    Film film;
    Action? started;                                    // given to the channel with the film: by it one knows whose film is there
    bool isHalted;                                      // scripts hold the cutscene

    static VideoManager Videos => VideoManager.Instance;

    bool HasChannel => started != null && Videos.HasFilmOf(kChannel, started);

    protected override void OnStart() {
        foreach (var input in Inputs) if (input.Clip is TL_ClipVideo first) { StartPreload(first); return; }
    }

    protected override void OnFrame(float delta, EngineObject? target) {
        if (film != Film.None && !HasChannel) {         // others have taken it, or stopped the film, and nobody will tell
            Finished();
            // A clip still to come will thus open its film anew; for one already active nothing
            // restarts, as now equals active.
            preloadedClip = null;
        }
        TL_ClipVideo? now = null;
        foreach (var input in Inputs) if (input.Weight > 0 && input.Clip is TL_ClipVideo clip) { now = clip; break; }
        if (now == active) return;
        if (active != null) StopActive();
        active = now;
        if (now != null) ActivateClip(now, target as SceneObject);
    }

    protected override void OnPause() {
        // Remembered for a film that is still opening: Started then pauses it at once.
        isHalted = true;
        if (active != null && film == Film.Ready && HasChannel) Videos.PauseByChannel(kChannel);
    }

    protected override void OnPlay() {
        isHalted = false;
        if (active != null && film == Film.Ready && HasChannel) Videos.ResumeByChannel(kChannel);
    }

    protected override void OnDestroyed() {
        if (active != null || preloadedClip != null) StopActive();
        active = null;
    }

    // ---- steps ----

    void StartPreload(TL_ClipVideo clip) {
        if (!TryResolveVideoRes(clip.m_iVideoId, out string file, out string md5)) {
            Log.Error($"[TL_MixerVideo] 视频 id {clip.m_iVideoId} 解析失败");
            return;
        }
        // Each answer carries its own number: if film 1 is still opening when StopActive raises
        // the count to 2, its late answer is dropped.
        int request = ++m_iPreloadRequestId;
        (preloadedClip, film) = (clip, Film.Starting);
        started = () => { if (request == m_iPreloadRequestId) Started(); };
        // film is already Starting here, so an answer given during this call isn't overwritten.
        Videos.PlayByChannel(kChannel, file, md5, started, () => { if (request == m_iPreloadRequestId) Finished(); }, false, true);
    }

    void Started() {
        film = Film.Ready;
        if (active == null || isHalted) Videos.PauseByChannel(kChannel);
        if (active == null) return;
        SetRenderersEnabled(m_kRenderers, true);
        Director.IsHeld = false;
    }

    // Also when it could not be shown.
    void Finished() {
        // Letting go of the director matters most after a failure, as it would otherwise wait for
        // a film that never comes.
        film = Film.None;
        SetRenderersEnabled(m_kRenderers, false);
        Director.IsHeld = false;
    }

    void ActivateClip(TL_ClipVideo clip, SceneObject? mesh) {
        if (mesh.Alive()) {
            Videos.SetDisplayTargetToMeshByChannel(kChannel, mesh.Transform);
            m_kRenderers = mesh.GetAllBelow<Renderer>(true);
            SetRenderersEnabled(m_kRenderers, false);
        } else {
            Log.Error("[TL_MixerVideo] Track binding (3D 面片 SceneNode) 未设置");
            m_kRenderers = [];
        }
        if (clip != preloadedClip) StartPreload(clip);
        if (film == Film.Ready) {
            SetRenderersEnabled(m_kRenderers, true);
            Videos.ResumeByChannel(kChannel);
        } else if (film == Film.Starting) Director.IsHeld = true;
    }

    void StopActive() {
        // Raised before the stop, so that an answer caused by the stop itself is dropped too.
        m_iPreloadRequestId++;
        if (HasChannel) Videos.StopByChannel(kChannel);
        SetRenderersEnabled(m_kRenderers, false);
        m_kRenderers = [];
        (preloadedClip, film, started, Director.IsHeld) = (null, Film.None, null, false);
    }

    static void SetRenderersEnabled(List<Renderer> renderers, bool isOn) { foreach (var one in renderers) if (one.Alive()) one.Enabled = isOn; }

    /// <summary>The cell of a film holds "file;md5", and may go on behind a "|".</summary>
    internal static bool TryResolveVideoRes(int iVideoId, out string kFileName, out string kMd5) {
        (kFileName, kMd5) = ("", "");
        using var row = LA_LuaBridge.Instance.GetConfigEntry.Ask(one => one("m_kCFG_VideoConfig", iVideoId), null);
        if (row == null) return false;
        // The column of the current language comes first, and an empty one falls back to the
        // common column. "a;b|c" gives file a and md5 b; "a" alone gives an empty md5, and an
        // empty cell fails.
        string? cell = row.Get<string>("_kVideo" + LanguageMain.GetCurrentLanguageSimplifyCode());
        if (string.IsNullOrEmpty(cell)) cell = row.Get<string>("_kVideo") ?? "";
        string[] parts = cell.Split('|')[0].Split(';');
        (kFileName, kMd5) = (parts[0], parts.Length > 1 ? parts[1] : "");
        return kFileName.Length > 0;
    }
}
