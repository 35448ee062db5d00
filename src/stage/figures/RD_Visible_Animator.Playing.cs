/*
 * Takes a wish to see a named state and shows it through a clip mixer, an animation controller or
 * jobs. PlayAnimationNew and PlayLayerAnimation check the wish, and Enter writes it into the
 * config of a layer. With clips, _tryPlayPlayable then looks in m_kPlayables or starts a load
 * noted in m_kLoadingClipContexts; _onClipLoaded ends that load, and Show plays the clip if its
 * state is still the current one. Requests are refused until _initializePlayable has run, and
 * _destroyPlayable shuts that gate before it gives clips back. Callbacks may change the figure in
 * between, so some checks are made again after them.
 */
using Client.Base;
using Engine;
using Engine.Motion;
using Vexmoor.Base;
using Vexmoor.DOTSAnimation;

namespace Client.Stage;

// Plays states: finds their clips, and mixes them.
public partial class RD_Visible_Animator {
    /// <summary>What a clip on its way is for.</summary>
    readonly record struct ClipLoadContext(string state, string clipPath, long key, bool isOverride);

    /// <summary>What somebody wants to see played, and how.</summary>
    readonly record struct PlayRequest(
        string State, int Layer, bool Loop, float Length, string? EndState, float LockTime, float ScaleEnd, Action? FirstEnd, string Speeds, float Start);

    /// <summary>The clip of a state, and its place in the mixer.</summary>
    protected sealed class ClipPlayableWrap {
        public string clipPath = "";
        public ClipPlayer? clipPlayable;
        public int port;
    }

    readonly List<ClipLoadContext> m_kLoadingClipContexts = [];
    /// <summary>
    /// A wrap taken out of here has to go to Release, at once or by way of lastSeen, or its clip
    /// stays held.
    /// </summary>
    readonly Dictionary<string, ClipPlayableWrap> m_kPlayables = [];
    readonly Dictionary<long, List<Action?>> m_kPreloadAnimCallbacks = [];
    protected MotionGraph? m_kPlayableGraph;
    protected bool m_bPlayableInited;
    MotionMixer? m_kMixerPlayable;
    ClipPlayableWrap? lastSeen;                         // its state has another clip by now, which is still on the way

    // ---- its part of the graph ----

    protected void _initializePlayable() {
        if (m_bPlayableInited) return;
        // Jobs need no mixer: m_kMixerPlayable stays null, and the ports of the wraps stay 0.
        if (m_bUseDOTS) {
            m_bPlayableInited = true;
            return;
        }
        // A preview goes into the normal graph even if another one was chosen before.
        if (m_bPreviewMode || m_kPlayableGraph == null) m_kPlayableGraph = RD_Utils.GlobalPbNormal;
        if (!m_kAnimatorComponent.Alive()) {
            FigureLog.Error($"{Name}  _initializePlayable: 缺失Animator组件");
            return;
        }
        m_kAnimatorComponent.Graph = m_kPlayableGraph;
        if (m_bUseClipPlayable) {
            m_kMixerPlayable = new();
            foreach (var playable in m_kPlayables.Values) m_kMixerPlayable.Set(playable.port, playable.clipPlayable);
        }
        // A deactivated figure with clips stays without a source until Activate connects it; one
        // with a controller is connected in either case.
        ConnectOutput(!m_bIsDeactivate || !m_bUseClipPlayable);
        m_bPlayableInited = true;
    }

    // Without a source the animator keeps its pose, and costs nothing.
    void ConnectOutput(bool on) {
        if (!m_kAnimatorComponent.Alive()) return;
        m_kAnimatorComponent.Source = !on ? null : m_bUseClipPlayable ? m_kMixerPlayable : m_kAnimatorComponent.OwnSource;
        if (on && !m_bUseClipPlayable) m_kAnimatorComponent.OwnSource.Speed = m_kPrimaryLayer.speed;
    }

    /// <summary>
    /// Clips go before the mixer, because Release still clears their ports in it. lastSeen is no
    /// longer in m_kPlayables and needs a release of its own. A second call does nothing.
    /// </summary>
    protected void _destroyPlayable() {
        if (!m_bPlayableInited) return;
        m_bPlayableInited = false;
        foreach (var playable in m_kPlayables.Values) Release(playable);
        m_kPlayables.Clear();
        ReleaseLastSeen();
        ForgetRawPlayables();
        ConnectOutput(false);
        m_kMixerPlayable.DestroyNow();
        m_kMixerPlayable = null;
    }

    void Release(ClipPlayableWrap playable) {
        ReleaseClip(playable.clipPath);
        if (m_bUseDOTS) return;
        m_kMixerPlayable!.Set(playable.port, null);
        playable.clipPlayable.DestroyNow();
    }

    void ReleaseClip(string path) {
        if (m_bUseDOTS) DOTSAnimationManager.Instance?.UnloadPersistentResource(path);
        else RD_AnimationClipPool.Instance.Release(path);
    }

    void ReleaseLastSeen() {
        if (lastSeen != null) Release(lastSeen);
        lastSeen = null;
    }

    /// <summary>Lets go of its animator, for a timeline or for good. It plays again once something was loaded.</summary>
    public void DestroyPlayable(bool isTimelineNeed = false) {
        m_bIsTimelineAnimator = isTimelineNeed;
        _destroyPlayable();                             // first: who hears of the end of a play begins no other one
        foreach (var layer in m_kLayers.Values) layer.Stop();
    }

    /// <summary>
    /// Only a mixer is cut off here. The clips and their weights stay, so Activate just has to
    /// connect it again.
    /// </summary>
    public override void Deactivate() {
        base.Deactivate();
        if (m_bPlayableInited && m_bUseClipPlayable && !m_bUseDOTS) ConnectOutput(false);
    }

    public override void Activate() {
        base.Activate();
        if (m_bPlayableInited && m_bUseClipPlayable && !m_bUseDOTS) ConnectOutput(true);
    }

    // Only for states of a controller.
    public void SetNormalizeTime(float normalizeTime, float duration) {
        // A negative time changes nothing. A normalizeTime of 0.25 with a duration of 2 sets Time
        // to 0.5.
        if (normalizeTime >= 0 && m_bPlayableInited && m_kAnimatorComponent.Alive()) m_kAnimatorComponent.OwnSource.Time = normalizeTime * duration;
    }
    public void SetAnimSpeed(float speed) { if (m_bPlayableInited && m_kAnimatorComponent.Alive()) m_kAnimatorComponent.OwnSource.Speed = speed; }

    /// <summary>Only this state is seen from now on.</summary>
    public void RefreshPlayableWeight(string state) {
        // The state gets weight 1 and the others 0. lastSeen has kept the picture until here and
        // isn't in m_kPlayables, so it is let go only now that its successor is visible.
        if (m_bUseDOTS || m_kMixerPlayable == null) return;
        foreach (var (name, playable) in m_kPlayables) m_kMixerPlayable.SetWeight(playable.port, name == state ? 1 : 0);
        ReleaseLastSeen();
    }

    /// <summary>The clip of a state is there.</summary>
    public bool HasPlayable(string? state) => state != null && m_kPlayables.ContainsKey(state);

    // ---- playing ----

    /// <summary>Hears of what can't be played.</summary>
    public virtual void LogAnimationError(string str) { }

    bool CanPlayNow(string state) {
        if (!m_bLoading) return m_bPlayableInited;
        if (!m_bHasParent) FigureLog.Error($"{Name}: Trying to play animation [{state}] when model is loading");
        return false;
    }

    public override void PlayAnimationNew(
        string state, bool bForce, bool bLoop = false, float desireAnimeLength = -1, string? endState = "Idle",
        float fLockTime = -1, float fScaleEndTime = -1, Action? onAnimFirstEnd = null, string sMultiStepSpeed = "", float fStartTime = -1) {
        if (IsReplaced(onAnimFirstEnd)) return;
        // && binds before ||: this stops when jobs are enabled without EnableCustom2, and
        // otherwise when CanPlayNow refuses.
        if (DOTSPathResolver.EnableDOTS && !DOTSAnimationManagerSettings.Instance.EnableCustom2 || !CanPlayNow(state)) return;
        var wanted = new PlayRequest(
            state, 0, bLoop, desireAnimeLength, endState, fLockTime, fScaleEndTime, onAnimFirstEnd, sMultiStepSpeed, fStartTime);
        // The override clip of this state is still loading: the whole request is kept, in place of
        // an older one, and what plays now goes on.
        if (HasLoadingOverrideState(state)) {
            m_kOverrideWaitingStateConfig = wanted;
            return;
        }
        var config = m_kPrimaryLayer.m_kConfig;
        if (config.m_kStateName == state && !bForce || m_kControllerData == null) {
            DropWaiting(0);
            return;
        }
        // A clip path alone is enough, so a state that only an override brings can play here.
        // PlayLayerAnimation insists on data.
        if (DataOf(state) == null && string.IsNullOrEmpty(_getClipPath(state))) {
            TellUnknown(state);
            return;
        }
        if (!Enter(m_kPrimaryLayer, wanted)) return;
        // With clips the play starts in Show, at once or when the load ends; a controller starts
        // right away.
        if (m_bUseClipPlayable) _tryPlayPlayable(state);
        else m_kPrimaryLayer.Play();
        KeepActive(m_kPrimaryLayer);
    }

    /// <summary>Plays a state on another layer, where a controller has layers.</summary>
    public override void PlayLayerAnimation(
        string state, int layer, bool bForce, bool bLoop = false, float desireAnimeLength = -1, string? endState = "Idle",
        float fLockTime = -1, float fScaleEndTime = -1, Action? onAnimFirstEnd = null, string sMultiStepSpeed = "", float fStartTime = -1) {
        // While loading this stays quiet, since m_bUseClipPlayable is true by default until a
        // controller was read; CanPlayNow refuses then.
        if (!m_bLoading && m_bUseClipPlayable) {
            FigureLog.Error($"{Name} {state} {layer}: layer animation is not supported by clip playable");
            return;
        }
        if (!CanPlayNow(state)) return;
        var wanted = new PlayRequest(
            state, layer, bLoop, desireAnimeLength, endState, fLockTime, fScaleEndTime, onAnimFirstEnd, sMultiStepSpeed, fStartTime);
        if (HasLoadingOverrideState(state)) {
            m_kOverrideWaitingStateConfig = wanted;
            return;
        }
        if (!m_kLayers.TryGetValue(layer, out var on)) {
            m_kLayers.Add(layer, on = new());
            on.Init(Transform, m_bUseDOTS);
        }
        if (on.m_kConfig.m_kStateName == state && !bForce) {
            DropWaiting(layer);
            return;
        }
        if (DataOf(state) == null) {
            TellUnknown(state);
            return;
        }
        if (!Enter(on, wanted)) return;
        on.m_kConfig.m_fSpeedMultiplier = 1;            // parameters count for what is played by its state alone
        on.Play();
        KeepActive(on);
    }

    /// <summary>What comes without anybody's wish: a request that waits for its clip still gets its turn.</summary>
    protected void PlayByItself(string state, bool bForce) {
        // PlayAnimationNew may change the waiting request, so it is remembered and put back. If
        // none waited, one that this very call left waiting stays.
        var waits = m_kOverrideWaitingStateConfig;
        PlayAnimationNew(state, bForce, true, endState: null);
        m_kOverrideWaitingStateConfig = waits ?? m_kOverrideWaitingStateConfig;
    }

    /// <summary>
    /// Only a figure without a parent moves on to its end state by itself; a null or empty name
    /// leaves it where it ended. Without force, an end state that is already current isn't
    /// restarted.
    /// </summary>
    public override void OnAnimEnd(RD_AnimationPlayConfig config) {
        if (!string.IsNullOrEmpty(config.m_kEndStateName) && !m_bHasParent && !m_bLoading) PlayByItself(config.m_kEndStateName, false);
    }

    // Who waits for the end of what played until now hears of it first. He may give the figure back: then it is false.
    bool Enter(RD_AnimationLayer layer, in PlayRequest wanted) {
        // The action is taken off the layer before the config gets a new one, so it isn't told for
        // the wrong play. It may tear the graph part down, hence the second look at
        // m_bPlayableInited.
        if (layer == m_kPrimaryLayer) TellReplaced(layer.TakeFirstEnd()); else layer.TakeFirstEnd().Tell();
        if (!m_bPlayableInited) return false;
        DropWaiting(wanted.Layer);
        // m_bCurAnimPlayed becomes false below, so that Show starts the state instead of going on
        // with it, and m_kClipPlayable stays null until Show has a clip.
        var config = layer.m_kConfig;
        (config.m_kStateName, config.m_kLayer, config.m_bPlayLoop) = (wanted.State, wanted.Layer, wanted.Loop);
        (config.m_kDesireAnimeLength, config.m_kEndStateName, config.m_kOnAnimFirstEnd) = (wanted.Length, wanted.EndState, wanted.FirstEnd);
        (config.m_fLockTime, config.m_fScaleEndTime, config.m_fStartTime) = (wanted.LockTime, wanted.ScaleEnd, wanted.Start);
        config.SetSpeeds(wanted.Speeds);
        (config.m_bCurAnimPlayed, config.m_bUsePlayable, config.m_kClipPlayable) = (false, m_bUseClipPlayable, null);
        config.m_fRealAnimLength = GetAnimationLength(wanted.State);
        config.m_kStateData = DataOf(wanted.State);
        config.m_kStateAdditionalData = GetAnimationAdditionalData(wanted.State);
        // A parameter set earlier counts at once: if SetParameter_Float stored 1.5 under the id in
        // the data, the play begins with 1.5. Without data or a stored value it is 1.
        config.m_fSpeedMultiplier = config.m_kStateData is { } data && m_kRunTimeParameterMap.TryGetValue(data.m_iSpeedMultiplier, out float speed) ? speed : 1;
        return true;
    }

    void TellUnknown(string state) {
        LogAnimationError($"[{Transform.Parent?.Name ?? "Null"}] 模型 {Name} 中动作数据 {m_kControllerDataPath} 未找到动作状态 {state}，@美术");
        if (m_kControllerData is { } known && (unknown.Value ??= []).Add((m_kControllerDataPath, state)))
            FigureLog.Warning($"{m_kControllerDataPath} has no state \"{state}\"{Spelling.Hint(state, known.Keys)}");
    }

    /// <summary>States that somebody wanted to see, told once for all figures of a kind.</summary>
    static readonly PerRun<HashSet<(string Data, string State)>?> unknown = new();

    // ---- clips ----

    protected virtual string? _getClipPath(string state) => m_kOverrideClipsPath.GetValueOrDefault(state) ?? DataOf(state)?.m_kClipPath;

    static string ForJobs(string path) => path.Replace(".anim", DOTSAnimatorConst.Ext.AnimationClip);

    // As whatever moves the figure knows it.
    string? ClipOf(string state) {
        // Wraps and load contexts keep paths in this form, so they must be compared with ClipOf
        // and not with _getClipPath.
        string? path = _getClipPath(state);
        return m_bUseDOTS && path != null ? ForJobs(path) : path;
    }

    void _tryPlayPlayable(string state) {
        string? path = ClipOf(state);
        m_sCurrentPlayingState = state;
        if (m_kPlayables.TryGetValue(state, out var playable)) {
            // && binds before ||: a wrap is used again if its path still fits and, outside jobs,
            // its clip is alive. A state in m_kRawClipPlayables is used again whatever its path.
            if (playable.clipPath == path && (m_bUseDOTS || playable.clipPlayable!.Clip.Alive()) || m_kRawClipPlayables.ContainsKey(state)) {
                Show(state, playable);
                return;
            }
            m_kPlayables.Remove(state);                 // its clip couldn't come then, or it has another one now
            // A wrap that is still visible isn't released yet, or there would be nothing to show
            // while the new clip loads.
            if (m_kMixerPlayable?.GetWeight(playable.port) > 0) lastSeen = playable; else Release(playable);
        }
        // One ordinary load for a state is enough, even for an outdated path: _onClipLoaded then
        // releases that clip and asks again. An override load doesn't count.
        if (string.IsNullOrEmpty(path) || m_kLoadingClipContexts.Exists(c => c.state == state && !c.isOverride)) return;
        if (m_bUseDOTS) {
            if (DOTSAnimationManager.Instance is not { } manager) return;
            // A key above 0 means that the load is still under way; any other result is taken as a
            // clip that is there already.
            if (manager.PreLoadAnimation(path, _onClipLoaded) is > 0 and var load) m_kLoadingClipContexts.Add(new(state, path, load, false));
            else _createPlayable(state, path, 0);
        } else if (RD_AnimationClipPool.Instance.GetCache(path, out long handler)) _createPlayable(state, path, handler);
        else m_kLoadingClipContexts.Add(new(state, path, RD_AnimationClipPool.Instance.Get(path, IsRole, _onClipLoaded), false));
    }

    // One load serves every state that waits for it, overrides too. What nobody wants any more was given back when it was called off.
    void _onClipLoaded(long key) {
        // The search starts over each time, and an entry is removed before it is handled, because
        // showing a clip can change the list.
        while (m_kLoadingClipContexts.FindIndex(c => c.key == key) is >= 0 and var at) {
            var context = m_kLoadingClipContexts[at];
            m_kLoadingClipContexts.RemoveAt(at);
            if (context.isOverride) {
                m_kLoadingOverrideClipsPath.Remove(context.state);
                ApplyOverride(context.state, context.clipPath, key);
                continue;
            }
            // The clip must still be the one of its state, and the state must have no wrap, since
            // _createPlayable can't add a second one.
            if (ClipOf(context.state) == context.clipPath && m_bPlayableInited && !m_kPlayables.ContainsKey(context.state)) {
                _createPlayable(context.state, context.clipPath, key);
                continue;
            }
            ReleaseClip(context.clipPath);              // the state has another clip by now
            // If the state is still wanted it starts over: when Walking waited for a.anim but has
            // b.anim by now, a.anim is released and b.anim looked up.
            if (m_kPrimaryLayer.m_kConfig.m_kStateName == context.state && m_bPlayableInited) _tryPlayPlayable(context.state);
        }
    }

    // A clip of the pool that is still loading can't be released yet: it is when it arrives.
    void CallOff(in ClipLoadContext context) {
        // Copied out because a lambda can't capture an in parameter.
        string path = context.clipPath;
        if (m_bUseDOTS) {
            DOTSAnimationManager.Instance?.UnloadPersistentResource(path);
            return;
        }
        RD_AnimationClipPool.Instance.Preload(path, false, _ => RD_AnimationClipPool.Instance.Release(path), out _);
    }

    void _createPlayable(string state, string clipPath, long key) {
        // The state must not have a wrap yet, since Add throws on a second one. The port is the
        // mixer's Count, so the clip goes behind those already there. With jobs the key isn't
        // used.
        var playable = new ClipPlayableWrap { clipPath = clipPath };
        if (!m_bUseDOTS) {
            (playable.clipPlayable, playable.port) = (new(RD_AnimationClipPool.Find(key)), m_kMixerPlayable!.Count);
            m_kMixerPlayable.Set(playable.port, playable.clipPlayable);
        }
        m_kPlayables.Add(state, playable);
        Show(state, playable);
    }

    // A state has another clip, or its own one again: what plays now goes on with it.
    void GoOnWithClip(string state) {
        // Other states need nothing now: _tryPlayPlayable compares paths when they are next
        // played.
        if (m_bUseClipPlayable && m_kPrimaryLayer.m_kConfig.m_kStateName == state) _tryPlayPlayable(state);
    }

    void Show(string state, ClipPlayableWrap playable) {
        var config = m_kPrimaryLayer.m_kConfig;
        // A clip may arrive after its state was left. It stays in m_kPlayables for the next time,
        // without a weight.
        if (config.m_kStateName != state) return;
        (config.m_kClipPlayable, config.m_kClipPath, config.m_kDOTSAnimator) = (playable.clipPlayable, playable.clipPath, m_rootDOTS);
        if (!config.m_bCurAnimPlayed) {
            _playPlayable();
            return;
        }
        // The state already runs, so it isn't started again: its length is read anew, the weight
        // goes to the new clip, and the layer goes on.
        config.m_fRealAnimLength = GetAnimationLength(state);
        RefreshPlayableWeight(state);
        m_kPrimaryLayer.GoOn();
    }

    /// <summary>Shows the state that layer 0 shall play. What is a part is told when by the figure that it belongs to.</summary>
    protected virtual void _playPlayable() { if (!m_bHasParent) ShowAndPlay(m_kPrimaryLayer.m_kConfig.m_kStateName!); }

    /// <summary>
    /// KeepActive is called here too, because Tick_Process may have dropped the layer while its
    /// clip was still loading.
    /// </summary>
    internal void ShowAndPlay(string state) {
        RefreshPlayableWeight(state);
        m_kPrimaryLayer.Play();
        KeepActive(m_kPrimaryLayer);
    }

    // ---- clips that may be wanted soon ----

    public override bool CanPreloadAnimation() => true;

    protected virtual void _preloadClips() {
        if (!m_bUseClipPlayable || m_bUseDOTS || m_kControllerData == null) return;
        foreach (var (state, data) in m_kControllerData) {
            if (data is not { m_bPreloadClip: true } || _getClipPath(state) is not { Length: > 0 } path) continue;
            // Counted before the call, so that a callback that comes at once finds its own count.
            // IsLoaded stays false while this is above 0.
            m_iPreloadingClipCount++;
            // The callback keeps the present value. If DropWaitingClips raises stays from 3 to 4
            // meanwhile, a late callback still has 3 and leaves the new count alone.
            int stay = stays;
            RD_AnimationClipPool.Instance.Preload(path, false, _ => {
                if (stay == stays && --m_iPreloadingClipCount < 0) FigureLog.Error($"{Name} preload clip count error {m_iPreloadingClipCount}");
            }, out bool _);
        }
    }

    [Kept("loads that an earlier one began don't count")] int stays;

    public virtual void PreloadAnimationByState(int state, Action? callback) => Preload(_getClipPath(StateName(state)), callback);

    public virtual void PreloadAnimationByPath(string clipPath, Action? callback) {
        if (clipPath.Length == 0) FigureLog.Error($"[PreloadAnimation] 预加载的动作路径为空 {clipPath}");
        Preload(clipPath, callback);
    }

    void Preload(string? path, Action? callback) {
        if (string.IsNullOrEmpty(path)) {
            callback.Answer();
            return;
        }
        // A clip that is there answers at once. Otherwise those who wait for the same load meet in
        // one list under its key; a null callback just starts the load.
        long key = RD_AnimationClipPool.Instance.Preload(path, false, _onPreloadAnimClipLoaded, out bool exist);
        if (exist) callback.Answer();
        else if (callback != null) {
            if (!m_kPreloadAnimCallbacks.TryGetValue(key, out var waiting)) m_kPreloadAnimCallbacks.Add(key, waiting = ListPool<Action?>.Pop());
            waiting.Add(callback);
        }
    }

    void _onPreloadAnimClipLoaded(long key) {
        // The list leaves the map before anyone is told, so a callback that preloads again starts
        // a new list. Another call for the same key finds nothing and ends.
        if (!m_kPreloadAnimCallbacks.Remove(key, out var waiting)) return;
        foreach (var callback in waiting) callback.Tell();
        ListPool<Action?>.Push(waiting);
    }

    // Gives those who wait for one, to be told by the caller.
    Action? DropWaitingClips() {
        stays++;
        m_iPreloadingClipCount = 0;
        foreach (var context in m_kLoadingClipContexts) CallOff(context);
        m_kLoadingClipContexts.Clear();
        Action? waits = null;
        foreach (var callbacks in m_kPreloadAnimCallbacks.Values) {
            // Adding joins the callbacks into one delegate, in which null adds nothing, so the
            // lists can go back to their pool before anybody is told.
            foreach (var callback in callbacks) waits += callback;
            ListPool<Action?>.Push(callbacks);
        }
        m_kPreloadAnimCallbacks.Clear();
        return waits;
    }
}
