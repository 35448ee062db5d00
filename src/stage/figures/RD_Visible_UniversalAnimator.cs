using Client.Base;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>
/// The visual of a role: a body, and whatever else the game puts on it: head, hair, clothes, tools, a mount. Parts come one by one and are
/// put on all together, and nobody sees the figure before it is whole. The other files hold how parts come, its mount, what it plays, and its look.
/// </summary>
public sealed partial class RD_Visible_UniversalAnimator : RD_Visible_Animator {
    const int waitFrame = 3, waitTimeoutFrame = 300, m_iSplitFrameCount = 3, Parts = (int)RoleModelPartType.Count;

    [Stored] public RD_Visible_RoleAnimatorData? m_kData;

    static readonly EnumEqualityComparer<RoleModelPartType> byPart = EnumEqualityComparer<RoleModelPartType>.Instance;

    // What is worn, by its three forms and all together.
    readonly Dictionary<RoleModelPartType, RD_Visible_Animator> m_kPartVisibles = new(byPart);
    readonly Dictionary<RoleModelPartType, RD_Renderer> m_kPartRenderers = new(byPart);
    readonly Dictionary<RoleModelPartType, (RD_Gfx Gfx, long Handle)> m_kPartGfxs = new(byPart);
    readonly Dictionary<RoleModelPartType, IDisplayPart> m_kAllParts = new(byPart);
    readonly List<RD_Visible_Animator> m_kPartVisibleList = [];
    readonly List<RD_Renderer> m_kPartRenderList = [];  // its own body first

    // Parts that nobody sees yet, and how many frames they have waited.
    readonly Dictionary<RoleModelPartType, int> m_kWaitingAnimTickPreFlags = new(byPart);
    readonly List<RoleModelPartType> m_kTempShowKeys = [];
    // What it wore until now: it is seen until what has taken its place is, and no longer counts as worn.
    readonly Dictionary<RoleModelPartType, (IDisplayPart Part, long Id)> outworn = new(byPart);
    int m_iWaitElapsedFrame, m_iSplitFrame;
    float headTime;
    Action? allSeen;
    bool isLeaving;                                     // nothing is loaded for it any more

    protected override bool IsRole => true;

    // ---- its life ----

    public override partial void Renew();

    public override void OnGetFromPool() {
        base.OnGetFromPool();
        if (!m_kRenderer.Alive()) {
            FigureLog.Error($"{Name} has no renderer for its body");
            return;
        }
        if (m_kAllParts.TryAdd(RoleModelPartType.Body, m_kRenderer)) {
            m_kPartRenderers.Add(RoleModelPartType.Body, m_kRenderer);
            m_kPartRenderList.Add(m_kRenderer);
        }
        m_rootDOTS = m_kRenderer.PreparePartAnimation(isSplitFrame, animationChoice);
        m_kRenderer.UpdateBoneMap(m_kBoneTransMap);
        if (m_kData.Alive()) m_kData.Init();
        m_iSplitFrame = Random.Shared.Next(m_iSplitFrameCount);
        base.SetRenderLayer(UT_Layer.ID_PRERENDER);
        m_kWaitingAnimTickPreFlags[RoleModelPartType.Body] = 0;
    }

    protected override void TakeOffAll() {
        isLeaving = true;
        for (var type = RoleModelPartType.Head; type < RoleModelPartType.Count; type++) {
            Unload(type, false);
            _unloadLoadingPart(type);
        }
        isLeaving = false;
    }

    public override void Deactivate() {
        foreach (var part in m_kPartVisibleList) if (part == m_kCachedMount || part.HasAnimationData()) part.Deactivate();
        ChangeVisible(true);
        base.Deactivate();
    }

    public override void Activate() {
        foreach (var part in m_kPartVisibleList) if (part == m_kCachedMount || part.HasAnimationData()) part.Activate();
        base.Activate();
    }

    /// <summary>The part of a kind that it wears.</summary>
    public IDisplayPart? GetPart(RoleModelPartType eRolePart) {
        DropLostGfxs();
        return m_kAllParts.GetValueOrDefault(eRolePart);
    }
    public override RD_Visible_Animator? GetPartVisible(RoleModelPartType eRolePart) => m_kPartVisibles.GetValueOrDefault(eRolePart);
    public override Transform? GetPartBoneTrans(string name, RoleModelPartType eRolePart) => GetPartVisible(eRolePart)?.GetBoneTrans(name);
    public override Transform? GetRealPartBoneTrans(string name, RoleModelPartType eRolePart) => GetPartVisible(eRolePart)?.GetRealBoneTrans(name);

    // ---- detail ----

    public override void LoadLODAssets(LODLevels LODLevel, Action? callback = null) {
        ExpectLOD(LODLevel, callback);
        foreach (var part in m_kPartRenderList) if (part.LODLevel != LODLevel) part.LoadLODAssets(LODLevel, _onLODLoaded);
        foreach (var part in m_kPartVisibleList) part.LoadLODAssets(LODLevel, _onLODLoaded);
        foreach (var part in m_kLoadingPartRenderers.Values) part.LoadLODAssets(LODLevel, null);
        foreach (var part in m_kLoadingPartVisibles.Values) part.LoadLODAssets(LODLevel);
        foreach (var (type, request) in m_kLoadingPartPrefabs) m_kLoadingPartPrefabs[type] = request with { Level = LODLevel };
    }

    // Parts that are on their way belong to it.
    protected override void _onLODLoaded() { if (!m_bLoading || IsLoaded()) base._onLODLoaded(); }

    protected override bool _isAllLODAssetsLoaded() {
        foreach (var part in m_kPartRenderList) if (part.IsLoading()) return false;
        foreach (var part in m_kPartVisibleList) if (!part.IsLoaded()) return false;
        return true;
    }

    // ---- each frame ----

    public override void Tick_Process(float deltaTime) {
        if (!CanProcess) return;
        foreach (var part in m_kPartVisibleList) {
            if (!part.m_kParentTransform.Alive()) continue;
            part.m_kParentPosition = part.m_kParentTransform.Position;
            part.m_kParentRotation = part.m_kParentTransform.Rotation;
        }
        base.Tick_Process(deltaTime);
        if (!CanProcess) return;                        // somebody who heard of an end has given it back
        TickFade();
        TickHead(deltaTime);
        if (m_bUseClipPlayable && !m_kPrimaryLayer.IsPlayed()) _playPlayable();
        foreach (var part in m_kPartVisibleList) part.TickPrimary(deltaTime);
        if (!m_bFresnelDirty) return;
        if (m_bFresnelOpen) _ApplyFresnel(m_iFresnelID, m_eFresnelType);
        else _CancleFresnel();
    }

    void TickHead(float deltaTime) {
        headTime += deltaTime;
        if (m_iSplitFrame++ < m_iSplitFrameCount) return;
        m_iSplitFrame = 0;
        if (m_kPartRenderers.TryGetValue(RoleModelPartType.Head, out var head) && head.Alive()) head.Tick(headTime);
        headTime = 0;
    }

    protected override void _setRootPos() {
        var place = m_kCachedMount?.m_kParentPosition ?? m_kParentPosition;
        if (Calc.Same(place, lastRootPos)) return;
        lastRootPos = place;
        foreach (var part in m_kPartVisibleList) part.GiveRootPos(place);
        GiveRootPos(place);
    }

    internal override void GiveRootPos(System.Numerics.Vector3 place) { foreach (var part in m_kPartRenderList) part.SetRootPos(place); }

    public override void PostTick(float deltaTime) {
        if (!CanProcess) return;
        if (m_bFixedOffsetDirty) _refreshFixedBoneOffsets();
        if (curEnable2DSimulation || m_kCachedMount is { curEnable2DSimulation: true }) _refreshShadowTransform();
        ShowWhatWaits();
        if (allSeen is not { } done || m_bLoading || m_kWaitingAnimTickPreFlags.Count > 0) return;
        allSeen = null;
        done.Tell();
    }

    /// <summary>Calls once all that it wears is there and seen, some frames after it was loaded. What was worn before is gone in the same frame.</summary>
    public void RegisterAllSeenCallback(Action? callback) => allSeen = callback;

    void ShowWhatWaits() {
        if (m_kWaitingAnimTickPreFlags.Count == 0 || !IsLoaded()) return;
        if (++m_iWaitElapsedFrame == waitTimeoutFrame)
            FigureLog.Error($"{Name}: PostTick visibility wait timeout ({waitTimeoutFrame} frames), animState={m_sCurrentPlayingState}, useDOTS={m_bUseDOTS}");
        if (m_bHasParent) {                             // its owner shows it
            foreach (var type in outworn.Keys) DropOutworn(type);
            m_kWaitingAnimTickPreFlags.Clear();
            m_iWaitElapsedFrame = 0;
            return;
        }
        if (!IsPosed() || StillWaits()) return;
        m_kTempShowKeys.AddRange(m_kWaitingAnimTickPreFlags.Keys);
        foreach (var type in m_kTempShowKeys) {
            ShowPart(type);
            DropOutworn(type);
            m_kWaitingAnimTickPreFlags.Remove(type);
        }
        m_kTempShowKeys.Clear();
        m_iWaitElapsedFrame = 0;
    }

    // Jobs pose it some frames after they were told what to play.
    bool IsPosed() =>
        !m_bUseDOTS || m_sCurrentPlayingState.Length == 0
        || HasPlayable(m_sCurrentPlayingState) && !HasLoadingOverrideState(m_sCurrentPlayingState) && m_rootDOTS?.CheckLoaded(null) != false;

    bool StillWaits() {
        bool waits = false;
        for (var type = RoleModelPartType.Body; type < RoleModelPartType.Count; type++) {
            if (!m_kWaitingAnimTickPreFlags.TryGetValue(type, out int waited) || waited >= waitFrame) continue;
            m_kWaitingAnimTickPreFlags[type] = waited + 1;
            waits = true;
        }
        return waits;
    }

    void ShowPart(RoleModelPartType type) {
        if (type == RoleModelPartType.Body) {
            base.ResetRenderLayer();
            return;
        }
        if (m_kPartVisibles.TryGetValue(type, out var visual)) {
            if (type == RoleModelPartType.Mount) TakeSeat();
            visual.SetDefaultRenderLayer(GetDefaultLayer());
            visual.ResetRenderLayer();
        }
        if (!m_kPartRenderers.TryGetValue(type, out var part) || !part.Alive()) return;
        part.SetDefaultRenderLayer(GetDefaultLayer());
        part.ResetRenderLayer();
    }
}
