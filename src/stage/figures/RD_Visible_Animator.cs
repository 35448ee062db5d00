/*
 * Holds what a figure can play, its layers and its parameters, and leads it through its life.
 * OnGetFromPool sets up layers and additional data, LoadController brings the states, and
 * Tick_CheckLoaded waits until IsLoaded lets BeginPlaying build its part of the graph and start
 * Idle. From then on Tick_Process drives the active layers, and OnReleaseToPool gives clips and
 * data back. Data from a pool is paired with a held path, empty when nothing is held; Get and
 * ReleaseHeld keep the two in step.
 */
using Engine;
using Engine.Motion;
using Engine.Scenes;
using Vexmoor.Base;
using Vexmoor.DOTSAnimation;

namespace Client.Stage;

/// <summary>
/// A visual that plays named states. Its clips are mixed in one of three graphs of <see cref="RD_Utils"/>, so that most figures move in every
/// second frame. The other files hold how clips come, and how others take their places.
/// </summary>
public partial class RD_Visible_Animator : RD_VisibleBase {
    /// <summary>Played when everything is there.</summary>
    public static string IdleStateName = "Idle";

    /// <summary>States that have one of these in their names go on for ever.</summary>
    public static readonly IReadOnlyList<string> LoopAnimNames = [IdleStateName, "Standby", "Walking", "FMove", "Sitting"];

    [Stored] public string m_kControllerDataPath = "", m_kAnimationStateAdditionalDataPath = "";
    /// <summary>It is animated by jobs.</summary>
    [Stored] public bool m_bUseDOTS;

    public int m_updateFrequency = 1;
    /// <summary>A timeline has its animator.</summary>
    public bool m_bIsTimelineAnimator;
    public DOTSAnimator? m_rootDOTS;
    /// <summary>
    /// OnGetFromPool puts m_kPrimaryLayer under 0; PlayLayerAnimation adds others when they are
    /// first asked for.
    /// </summary>
    public readonly Dictionary<int, RD_AnimationLayer> m_kLayers = [];

    /// <summary>
    /// m_kJobControllerData is null while no profession is loaded, and an empty map after a load
    /// that found nothing; Has answers false for both.
    /// </summary>
    protected Dictionary<string, RD_AnimationStateData?>? m_kControllerData, m_kJobControllerData;
    protected Dictionary<string, RD_AnimationStateAdditionalData?>? m_kAnimationStateAdditionalData;
    protected RD_AnimationLayer m_kPrimaryLayer = new();
    protected bool m_bUseClipPlayable = true;
    /// <summary>The state that was last asked for.</summary>
    protected string m_sCurrentPlayingState = "";
    readonly List<RD_AnimationLayer> m_kActiveLayerList = new(4);
    /// <summary>
    /// Values stay here even without an animator, so that Enter can give its speed to a state that
    /// starts later.
    /// </summary>
    readonly Dictionary<int, float> m_kRunTimeParameterMap = [];
    string m_kJobControllerDataPath = "", heldController = "", heldAdditional = "";
    int m_iPreloadingClipCount;
    bool _bPreviewMode;

    /// <summary>A panel shows it; it isn't in the world.</summary>
    public bool m_bPreviewMode {
        get => _bPreviewMode;
        set {
            if (_bPreviewMode == value) return;
            _bPreviewMode = value;
            OnPreviewModelUpdate();
        }
    }

    /// <summary>
    /// Any part of the name counts, and case matters: Walking_Fast loops, walking_fast doesn't.
    /// </summary>
    internal static bool IsLoopName(string state) {
        foreach (string name in LoopAnimNames) if (state.Contains(name, StringComparison.Ordinal)) return true;
        return false;
    }

    protected virtual bool IsRole => false;

    // ---- its life ----

    public override partial void Renew();

    public override void OnGetFromPool() {
        LoadAdditionalData();
        if (!m_kAnimatorComponent.Alive()) m_kAnimatorComponent = SceneObject.GetBelow<Animator>(true);
        if (!m_kAnimatorComponent.Alive()) FigureLog.Error($"{Name} OnGetFromPool: 缺失Animator组件");
        else m_kAnimatorComponent.Source = null;        // nothing moves it but the graphs
        // Layer 0 has to be in the map before the loop below, or it would miss its Init. A figure
        // that was in the pool before has it already.
        m_kLayers.TryAdd(0, m_kPrimaryLayer);
        foreach (var layer in m_kLayers.Values) layer.Init(Transform, m_bUseDOTS);
        RD_Utils.MakeGraphs();
        m_kPlayableGraph = RD_Utils.GlobalPbNormal;
        base.OnGetFromPool();
    }

    public override void OnReleaseToPool() {
        if (!m_bIsNotInPool) return;
        // Who still waits is collected first and told while the figure is whole.
        var waits = TakeRequest() + DropWaitingClips();
        foreach (var layer in m_kLayers.Values) waits += layer.TakeFirstEnd();
        TellReplaced(waits);                            // first: whatever they do to it is undone with the rest
        // One of those callbacks may have released the figure already, and the rest must not run
        // twice.
        if (!m_bIsNotInPool) return;
        TakeOffAll();
        ReleaseJobController();
        ForgetOverrides();
        foreach (var layer in m_kLayers.Values) layer.Release();
        _destroyPlayable();
        // What was told above may have begun new loads. They are called off here, and who waits
        // for them is told at the very end, after the release.
        waits = DropWaitingClips();
        ReleaseController();
        ReleaseHeld(RD_AnimationStateAdditionalDataPool.Instance, ref heldAdditional);
        base.OnReleaseToPool();
        waits.Tell();
    }

    /// <summary>It lets go of its parts, if it has any.</summary>
    protected virtual void TakeOffAll() { }

    void LoadAdditionalData() {
        m_kAnimationStateAdditionalData = null;
        if (m_kAnimationStateAdditionalDataPath.Length == 0) {
            FigureLog.Warning($"{Name} 缺失附加动作数据，请检查是否正确导入，@美术");
            return;
        }
        var additional = Get(RD_AnimationStateAdditionalDataPool.Instance, m_kAnimationStateAdditionalDataPath, IsRole, true, ref heldAdditional);
        m_kAnimationStateAdditionalData = additional?.m_kMap;
        if (m_kAnimationStateAdditionalData == null) FigureLog.Warning($"{Name} 附加动作数据错误，请检查是否正确导入，@美术");
    }

    // A file that can't be read counts as missing here: the figure stands, and the log says why.
    TData? Get<T, TData, TWrap>(RD_AnimationBasePool<T, TData, TWrap> pool, string path, bool isRole, bool showLog, ref string held)
        where T : RD_AnimationBasePool<T, TData, TWrap>, new() where TData : class where TWrap : RD_AnimationDataBasePoolWrapData<TData>, new() {
        // held is set only after the pool answered, so a file that fails leaves it empty and
        // ReleaseHeld doesn't give back what wasn't taken. A null answer still counts as held.
        ReleaseHeld(pool, ref held);
        try {
            var data = pool.Get(path, isRole, showLog);
            held = path;
            return data;
        } catch (Exception e) when (e is MemoryPack.MemoryPackSerializationException or ArgumentException) {
            FigureLog.Error($"{Name}: {path} can't be read: {e.Message}");
            return null;
        }
    }

    static void ReleaseHeld<T, TData, TWrap>(RD_AnimationBasePool<T, TData, TWrap> pool, ref string held)
        where T : RD_AnimationBasePool<T, TData, TWrap>, new() where TData : class where TWrap : RD_AnimationDataBasePoolWrapData<TData>, new() {
        if (held.Length > 0) pool.Release(held);
        held = "";
    }

    public override void SetUuid(long uuid) {
        base.SetUuid(uuid);
        isSplitFrame &= !m_bPreviewMode;
        if (RD_Utils.GetUnitInfo(uuid).bIsLocalPlayer) m_bCanShearMatrix = true;
        // Unsplit figures go to the normal graph, split ones to GlobalPbSplit1 for choice 0 and
        // else to GlobalPbSplit2. Only the field changes here: the animator gets the graph in
        // _initializePlayable.
        m_kPlayableGraph = !isSplitFrame ? RD_Utils.GlobalPbNormal : animationChoice != 0 ? RD_Utils.GlobalPbSplit2 : RD_Utils.GlobalPbSplit1;
        if (!m_bUseDOTS || m_rootDOTS == null) return;
        m_kRenderer?.PreparePartAnimation(isSplitFrame, animationChoice);
        m_rootDOTS.SetProxyUpdateFrequency(isSplitFrame ? 2 : 1, animationChoice, true);
    }

    public virtual void OnPreviewModelUpdate() {
        // Turning the preview off changes nothing here: the split settings stay as the preview
        // left them.
        if (!m_bPreviewMode) return;
        (isSplitFrame, animationChoice) = (false, 0);
        m_rootDOTS = m_kRenderer.Alive() ? m_kRenderer.PreparePartAnimation(false, 0) : null;
        m_rootDOTS?.SetProxyUpdateFrequency(1, 0, true);
    }

    // ---- what it can play ----

    public override void LoadController(string? path = null) {
        if (m_kControllerDataPath.Length > 0) TakeController(m_kControllerDataPath, true);
        else if (Name.Contains("body", StringComparison.OrdinalIgnoreCase))
            FigureLog.Warning($"RD_Visible_Animator.LoadController: m_kControllerDataPath为空，跳过加载。SceneNode: {Name}");
    }

    /// <summary>The data of a path in place of those that it has. False when there are none.</summary>
    protected bool TakeController(string path, bool showLog) {
        // The old hold is set aside, or Get would release it before the new data is known. If A is
        // held and B has no data, the hold on B goes, heldController is A again, and the old
        // states stay usable.
        string before = heldController;
        heldController = "";
        if (Get(RD_AnimationControllerDataPool.Instance, path, false, showLog, ref heldController) is not { } data) {
            ReleaseHeld(RD_AnimationControllerDataPool.Instance, ref heldController);
            heldController = before;
            return false;
        }
        ReleaseHeld(RD_AnimationControllerDataPool.Instance, ref before);
        (m_kControllerData, m_bUseClipPlayable) = (data.m_kStateDataMap, data.m_bUseClipPlayable);
        if (!m_bUseClipPlayable && !IsRole) TakeOverrideController();
        _preloadClips();
        // The current state may have another clip in the new data. While loading this is left out,
        // since BeginPlaying starts Idle later.
        if (!m_bLoading && m_kPrimaryLayer.m_kConfig.m_kStateName is { Length: > 0 } state) GoOnWithClip(state);
        return true;
    }

    void ReleaseController() {
        m_kControllerData = null;
        ReleaseHeld(RD_AnimationControllerDataPool.Instance, ref heldController);
    }

    /// <summary>Where the states of a profession are; none for numbers below 1.</summary>
    public static string? GetJobControllerPath(int unitDisplayID) => unitDisplayID < 1 ? null : $"model_body_{unitDisplayID}_controllerdata.bytes";

    /// <summary>What people of a profession can do beside what everybody can.</summary>
    public void LoadJobController(int unitDisplayID) {
        // The former profession goes first, so a number below 1 leaves no job data at all. 12 asks
        // for model_body_12_controllerdata.bytes.
        ReleaseJobController();
        if (GetJobControllerPath(unitDisplayID) is not { } path) {
            Log.Info($"NPC {Name} 无需加载职业动画 (unitDisplayID={unitDisplayID})");
            return;
        }
        m_kJobControllerData = Get(RD_AnimationControllerDataPool.Instance, path, true, false, ref m_kJobControllerDataPath)?.m_kStateDataMap;
        Log.Info(m_kJobControllerData != null ? $"NPC {Name} 成功加载专用动画: {path} (共{m_kJobControllerData.Count}个状态)" : $"NPC {Name} 专用动画文件不存在或加载失败，使用空字典: {path}");
        // Comes after the log, which needs null to tell a failed load from a file without states.
        m_kJobControllerData ??= [];
    }

    void ReleaseJobController() {
        m_kJobControllerData = null;
        ReleaseHeld(RD_AnimationControllerDataPool.Instance, ref m_kJobControllerDataPath);
    }

    /// <summary>Whether it knows a state; without a name, any.</summary>
    public virtual bool HasAnimationData(string? state = null) => Has(m_kControllerData, state);
    public virtual bool HasAnimationData(int stateIndex) => HasAnimationData(StateName(stateIndex));
    public virtual bool HasJobAnimationData(string? state = null) => Has(m_kJobControllerData, state);
    public virtual bool HasJobAnimationData(int stateIndex) => HasJobAnimationData(StateName(stateIndex));

    static bool Has(Dictionary<string, RD_AnimationStateData?>? data, string? state) =>
        data != null && (state == null ? data.Count > 0 : data.ContainsKey(state));

    public virtual RD_AnimationStateAdditionalData? GetAnimationAdditionalData(string state) {
        // A state missing from the map gives null without a word; a missing map is logged at each
        // call.
        if (m_kAnimationStateAdditionalData != null) return m_kAnimationStateAdditionalData.GetValueOrDefault(state);
        FigureLog.Error($"{Name} 动作数据错误，@美术");
        return null;
    }

    /// <summary>
    /// A name can be in the map with null as its data: Has says yes then, while DataOf gives null.
    /// </summary>
    protected RD_AnimationStateData? DataOf(string state) => m_kControllerData?.GetValueOrDefault(state);

    /// <summary>
    /// An override length of 1.2 wins over 0.9 in the data; -1 means that neither is known.
    /// </summary>
    public override float GetAnimationLength(string state) =>
        m_kOverrideAnimationLength.TryGetValue(state, out float length) ? length : DataOf(state)?.m_kClipLength ?? -1;

    // ---- parameters ----

    public override int GetLayerCount() => !m_kAnimatorComponent.Alive() ? 0 : m_bUseClipPlayable ? 1 : m_kAnimatorComponent.LayerCount;

    /// <summary>
    /// Unlike a float, a bool isn't remembered here: without an animator it is lost.
    /// </summary>
    public override void SetParameter_Bool(int kParameter, bool bValue) { if (m_kAnimatorComponent.Alive()) m_kAnimatorComponent.SetBool(kParameter, bValue); }

    public override void SetParameter_Float(int kParameter, float fValue) {
        // Layers whose present state uses this parameter change speed at once; the map serves
        // states that start later, and is written even when the animator can't take the value.
        foreach (var layer in m_kLayers.Values) if (layer.m_kConfig.m_kStateData?.m_iSpeedMultiplier == kParameter) layer.SetSpeedMultiplier(fValue);
        m_kRunTimeParameterMap[kParameter] = fValue;
        if (m_kAnimatorComponent.Alive() && m_kAnimatorComponent.Controller.Alive() && !m_bIsDeactivate) m_kAnimatorComponent.SetFloat(kParameter, fValue);
    }

    /// <summary>
    /// Gives 0 for a parameter that wasn't set, though Enter takes 1 as the speed in that case.
    /// </summary>
    public override float GetParameter_Float(int kParameter) => m_kRunTimeParameterMap.GetValueOrDefault(kParameter);

    // ---- each frame ----

    public override bool IsLoaded() => base.IsLoaded() && m_iPreloadingClipCount <= 0;

    public override void Tick_CheckLoaded() {
        if (IsLoaded()) BeginPlaying();
    }

    /// <summary>Everything is there: its part of the graph is made anew.</summary>
    protected void BeginPlaying() {
        // Ends are taken off before Stop and told after Idle has started, so a listener that plays
        // something else replaces Idle instead of being replaced by it.
        Action? waits = null;                           // for the end of what played until now
        foreach (var layer in m_kLayers.Values) {
            waits += layer.TakeFirstEnd();
            layer.Stop();
        }
        _destroyPlayable();
        _initializePlayable();
        EnableShearMatrix(m_bCanShearMatrix && curEnable2DSimulation, true);
        // Has to come before playing, since CanPlayNow refuses while this is true.
        m_bLoading = false;
        // Forced, because Idle may still be the current name although its clip went with the old
        // mixer.
        if (HasAnimationData(IdleStateName)) PlayByItself(IdleStateName, true);
        TellEnd(waits);
        // A listener may have begun another load, and then the figure isn't ready to be announced.
        if (!m_bLoading) AllDataLoadedInvoke();
    }

    public override void Tick_Process(float deltaTime) {
        if (!CanProcess) return;
        base.Tick_Process(deltaTime);
        // Tick can run callbacks that change this list, so both ends are checked, and the layer is
        // removed by reference and not by index. If the list shrinks to i entries or fewer, the
        // rest waits for the next frame.
        for (int i = m_kActiveLayerList.Count - 1; i >= 0 && i < m_kActiveLayerList.Count; i--) {
            var layer = m_kActiveLayerList[i];
            layer.Tick(deltaTime);
            if (!layer.IsPlaying) m_kActiveLayerList.Remove(layer);
        }
    }

    // ---- for the figure that it is a part of ----

    internal void TickPrimary(float deltaTime) { if (CanProcess) m_kPrimaryLayer.Tick(deltaTime); }

    internal virtual void GiveRootPos(System.Numerics.Vector3 place) { if (m_kRenderer.Alive()) m_kRenderer.SetRootPos(place); }

    /// <summary>It moves by itself in this state.</summary>
    internal bool Moves(string state) => m_bPlayableInited && HasAnimationData(state) && !string.IsNullOrEmpty(_getClipPath(state));

    /// <summary>
    /// With an override on the way the present clip would soon be replaced, so the state doesn't
    /// count as ready.
    /// </summary>
    internal bool IsReady(string state) => HasPlayable(state) && !HasLoadingOverrideState(state);

    /// <summary>
    /// A layer that was in the list twice would be ticked twice in a frame.
    /// </summary>
    protected void KeepActive(RD_AnimationLayer layer) { if (!m_kActiveLayerList.Contains(layer)) m_kActiveLayerList.Add(layer); }
}
