/*
 * Replaces the clip of single animation states and puts the first one back. OverrideAnimation
 * applies a clip at once when it is at hand; else Expect notes the load, and the loader gets
 * _onClipLoaded to call. Applying takes one of three ways: with m_bUseDOTS only path and length
 * are noted, with m_bUseClipPlayable the player on the mixer port is exchanged, and otherwise the
 * figure's override controller gets the clip. Applying and resetting both end in PlayWaiting,
 * which starts a play that was held back for the state.
 */
using Engine;
using Engine.Motion;
using Vexmoor.DOTSAnimation;

namespace Client.Stage;

// Other clips for single states, and back again.
public partial class RD_Visible_Animator {
    /// <summary>
    /// A state can be in both: its present override stays in place while the next one loads.
    /// </summary>
    protected readonly Dictionary<string, string> m_kOverrideClipsPath = [], m_kLoadingOverrideClipsPath = [];
    protected readonly Dictionary<string, float> m_kOverrideAnimationLength = [];
    /// <summary>
    /// What the state had before its override, kept here or in the players below until it is put
    /// back.
    /// </summary>
    readonly Dictionary<string, MotionClip?> m_kRawClips = [];
    readonly Dictionary<string, ClipPlayer?> m_kRawClipPlayables = [];
    PlayRequest? m_kOverrideWaitingStateConfig;         // the one that waits for another clip
    MotionController? m_kOverrideController, ownController;       // the second stays with the figure, whoever uses it

    public bool HasLoadingOverrideState(string? state) => state != null && m_kLoadingOverrideClipsPath.ContainsKey(state);

    /// <summary>Gives a state another clip as soon as that is there. Plays of the state wait for it.</summary>
    public override void OverrideAnimation(string state, string clipPath, int partType = 0) {
        if (!m_bIsNotInPool) return;
        if (m_bUseDOTS) clipPath = ForJobs(clipPath);
        // The same clip is already on its way, so that load goes on.
        if (m_kLoadingOverrideClipsPath.GetValueOrDefault(state) == clipPath) return;
        // Otherwise the earlier load could finish later and replace the newer choice.
        _cancelLoadingOverrideAnim(state);
        // A noted length of 0 doesn't count as applied, so such a clip is asked for again.
        if (m_kOverrideClipsPath.GetValueOrDefault(state) == clipPath && m_kOverrideAnimationLength.GetValueOrDefault(state) > 0) {
            PlayWaiting(state);                         // for one that isn't wanted any more
            return;
        }
        if (m_bUseDOTS) {
            if (DOTSAnimationManager.Instance is not { } manager) return;
            // Only a positive number is a load to wait for; else it applies now, with a key of 0
            // that this way doesn't read.
            if (manager.PreLoadAnimation(clipPath, _onClipLoaded) is > 0 and var load) Expect(state, clipPath, load);
            else ApplyOverride(state, clipPath, 0);
        } else if (RD_AnimationClipPool.Instance.GetCache(clipPath, out long handler)) ApplyOverride(state, clipPath, handler);
        else Expect(state, clipPath, RD_AnimationClipPool.Instance.Get(clipPath, false, _onClipLoaded));
    }

    public override void ResetOverrideAnimation(string state, int partType = 0) {
        _cancelLoadingOverrideAnim(state);
        if (_resetOverrideAnim(state)) GoOnWithClip(state);
        // Also when nothing was reset, since a play may have waited for the load just cancelled.
        PlayWaiting(state);
    }

    /// <summary>For tools, which have nothing to do here.</summary>
    public virtual void EditorOverrideAnimation(string state, string clipPath, int partType = 0) { }

    void Expect(string state, string clipPath, long load) {
        // The two notes belong together: cancelling looks for the path first, then finds the load
        // to call off here.
        m_kLoadingClipContexts.Add(new(state, clipPath, load, true));
        m_kLoadingOverrideClipsPath[state] = clipPath;
    }

    void _cancelLoadingOverrideAnim(string state) {
        if (!m_kLoadingOverrideClipsPath.Remove(state)) return;
        int at = m_kLoadingClipContexts.FindIndex(c => c.state == state && c.isOverride);
        if (at < 0) return;
        CallOff(m_kLoadingClipContexts[at]);
        m_kLoadingClipContexts.RemoveAt(at);
    }

    void ApplyOverride(string state, string clipPath, long key) {
        if (!m_bUseDOTS) _overrideAnimation(state, clipPath, key);
        else {
            _resetOverrideAnim(state);
            (m_kOverrideClipsPath[state], m_kOverrideAnimationLength[state]) = (clipPath, DOTSAnimationManager.Instance?.GetClipLength(clipPath) ?? 0);
        }
        GoOnWithClip(state);
        PlayWaiting(state);
    }

    void _overrideAnimation(string state, string clipPath, long key) {
        var clip = RD_AnimationClipPool.Find(key);
        // Must come before the saving below, or an earlier override would be kept as the state's
        // first clip.
        _resetOverrideAnim(state);
        if (!m_bUseClipPlayable && m_kOverrideController == null) {
            // Given back here, because without an entry in m_kOverrideClipsPath no reset would
            // release it.
            RD_AnimationClipPool.Instance.Release(clipPath);
            FigureLog.Error($"{Name}: the clip of {state} can't be replaced: its animator has no controller");
            return;
        }
        (m_kOverrideClipsPath[state], m_kOverrideAnimationLength[state]) = (clipPath, clip?.Duration ?? 0);
        if (!m_bUseClipPlayable) {
            m_kRawClips[state] = m_kOverrideController!.GetClip(state);
            m_kOverrideController.SetClip(state, clip);
        } else if (m_kPlayables.TryGetValue(state, out var playable)) {
            // Taken off the mixer but not destroyed, as the reset puts this same player back.
            m_kRawClipPlayables[state] = playable.clipPlayable;
            Exchange(playable, new(clip));
        }
    }

    void Exchange(ClipPlayableWrap playable, ClipPlayer? next) {
        // Read before the port changes and set again after, so the new player has the old one's
        // share of the blend. The caller decides what becomes of the player that leaves.
        float weight = m_kMixerPlayable!.GetWeight(playable.port);
        m_kMixerPlayable.Set(playable.port, next);
        m_kMixerPlayable.SetWeight(playable.port, weight);
        playable.clipPlayable = next;
    }

    // False when the state had no other clip.
    bool _resetOverrideAnim(string state) {
        m_kOverrideAnimationLength.Remove(state);
        // The path entry tells whether there is an override; removing it first means its clip is
        // released once.
        if (!m_kOverrideClipsPath.Remove(state, out string? path)) return false;
        if (m_kRawClips.Remove(state, out var raw)) m_kOverrideController?.SetClip(state, raw);
        if (m_kRawClipPlayables.Remove(state, out var own) && m_kPlayables.TryGetValue(state, out var playable)) {
            var other = playable.clipPlayable;
            Exchange(playable, own);
            // Only after the exchange, when the mixer no longer holds it.
            other.DestroyNow();
        }
        ReleaseClip(path);
        return true;
    }

    // The graph is torn down: with it go the clips that others have replaced.
    void ForgetRawPlayables() {
        // These sit on no mixer port, so they are destroyed one by one. With the list empty, a
        // later reset skips the exchange but still releases the clip.
        foreach (var player in m_kRawClipPlayables.Values) player.DestroyNow();
        m_kRawClipPlayables.Clear();
    }

    void ForgetOverrides() {
        foreach (string state in m_kLoadingOverrideClipsPath.Keys.ToArray()) _cancelLoadingOverrideAnim(state);
        m_kOverrideWaitingStateConfig = null;
        m_kPrimaryLayer.m_kConfig.m_kStateName = "";    // nothing begins to play on the way
        foreach (string state in m_kOverrideClipsPath.Keys.ToArray()) _resetOverrideAnim(state);
        m_kOverrideController = null;
    }

    // A controller of its own, over that of the template, which others use too.
    void TakeOverrideController() {
        m_kOverrideController = null;
        if (!m_kAnimatorComponent.Alive() || !m_kAnimatorComponent.Controller.Alive()) return;
        var shared = m_kAnimatorComponent.Controller;
        // A controller met again from an earlier use is kept as it is; wrapping it anew would
        // stack one on another with each use.
        m_kAnimatorComponent.Controller = m_kOverrideController = shared == ownController ? shared : ownController = new() { Name = Name, Basis = shared };
    }

    // Of two requests for a layer the later one counts, also when the first still waits.
    void DropWaiting(int layer) { if (m_kOverrideWaitingStateConfig?.Layer == layer) m_kOverrideWaitingStateConfig = null; }

    void PlayWaiting(string state) {
        if (m_kOverrideWaitingStateConfig is not { } waits || waits.State != state) return;
        // Emptied before playing, so that a request stored during the call isn't wiped out.
        m_kOverrideWaitingStateConfig = null;
        if (waits.Layer != 0)
            PlayLayerAnimation(
                state, waits.Layer, true, waits.Loop, waits.Length, waits.EndState, waits.LockTime, waits.ScaleEnd, null, waits.Speeds, waits.Start);
        else PlayAnimationNew(state, true, waits.Loop, waits.Length, waits.EndState, waits.LockTime, waits.ScaleEnd, null, waits.Speeds, waits.Start);
    }
}
