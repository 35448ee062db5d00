using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>
/// What is seen of an entity: a model out of a pool, with its part renderer, bones, shadow, and effects that hang on it. Its owner takes it,
/// calls <see cref="Init"/>, and gives it back. The other files hold its plays, its bones, its look, and how it turns to the camera.
/// </summary>
public partial class RD_VisibleBase : Component, IPoolObject, IRoleShadowObject, IDisplayPart, IRenewed {
    /// <summary>How much detail a model has, and whether its small parts are there.</summary>
    public enum LODLevels { None = -1, LODX, LOD1, LOD2, LOD2WithoutParts }

    /// <summary>Names of the nodes that things hang on.</summary>
    public const string
        DRoot = "DRoot", DRootFixed = "DRootFixed", DBody = "DBody", DBodyFixed = "DBodyFixed", DHeadPoint = "DHeadPoint", DHeadPointFixed = "DHeadPointFixed",
        DGripL = "DGripL", DGripR = "DGripR", DHandL = "DHandL", DHandR = "DHandR",
        DFootL = "DFootL", DFootR = "DFootR",
        DBack = "DBack", DTailEffect = "DTailEffect", DSeat = "DSeat",
        HUDRoot = "HUDRoot", HeadTop = "HeadTop", HUDDamage = "HUDDamage",
        Special1 = "Special1", Special2 = "Special2", Special3 = "Special3", Special4 = "Special4", Special5 = "Special5",
        ShadowName = "Shadow";

    const int STEP_OUT_COUNT = 3;

    /// <summary>It is in the list of those that get ticks.</summary>
    [Kept("the list says so")] internal bool IsTicked;

    [Stored] public RD_Renderer? m_kRenderer;
    [Stored] public Animator? m_kAnimatorComponent;

    // ---- who it is ----

    /// <summary>It is being destroyed: whatever it moved now would be left over.</summary>
    protected bool IsEnding { get; private set; }
    protected bool m_bValid, m_bIsNotInPool, m_bIsDeactivate, m_bLoading, m_bHasParent;
    protected long m_lUuid = -1;
    /// <summary>It shares a graph with others, which moves in every second frame.</summary>
    protected bool isSplitFrame = true;
    protected short animationChoice;
    public RD_VisibleBase? m_kParent;
    /// <summary>What it follows: the node of its unit, or the seat of a mount.</summary>
    public Transform? m_kParentTransform;
    public Vector3 m_kParentPosition;
    public Quaternion m_kParentRotation = Quaternion.Identity;
    protected Vector3 lastRootPos;
    readonly Dictionary<VisibleCom_Type_Enum, RD_BaseCom> m_kVisibleComs = [];
    int m_stepOutCount;
    [Kept("as its template says")] int templateLayer = -1;
    [Kept("it counts the users")] int uses;

    // ---- what it waits for ----

    protected LODLevels m_kLODLevel = LODLevels.None;
    Action? m_kAllLODChangedCallback;
    Action<long>? m_kAllDataLoadedCallback, m_kAllDataLoadedCallback_PartEffectRefresh, m_kAllDataLoadedCallback_MountEffectRefresh;
    long m_kActionHandleId = -1;

    /// <summary>Changes when somebody gets it, or gives it back.</summary>
    protected int Uses => uses;

    /// <summary>It shows somebody, and doesn't wait in a pool.</summary>
    public bool IsValid => m_bValid && m_bIsNotInPool && this.Alive();

    public RD_Renderer? Renderer => m_kRenderer;
    public Animator? AnimatorComponent => m_kAnimatorComponent;
    /// <summary>The camera that it turns to in place of the main one.</summary>
    public Camera? followCamera { get; set; }

    public bool HasParent() => m_bHasParent;
    public bool IsParent(RD_VisibleBase? rd) => m_kParent == rd;
    /// <summary>Another visual has it as a part, and moves it on.</summary>
    public void SetParent(RD_VisibleBase? parent) => (m_kParent, m_bHasParent) = (parent, parent != null);

    public long GetUuid() => m_lUuid;

    /// <summary>The unit that it shows, as the renderer knows it.</summary>
    public virtual void SetUuid(long uuid) {
        m_lUuid = uuid;
        var unit = RD_Utils.GetUnitInfo(uuid);
        isSplitFrame = !unit.bIsLocalPlayer && !unit.bIsImportant;
        if (isSplitFrame) animationChoice = unit.playableChoice;
    }

    public virtual void SetSelfScale(float val) => Transform.LocalScale = new(val);

    /// <summary>The visual of one of its parts; a plain one has no parts.</summary>
    public virtual RD_Visible_Animator? GetPartVisible(RoleModelPartType eRolePart) => null;

    // ---- its life ----

    public virtual partial void Renew();

    /// <summary>Its pool hands it out.</summary>
    public virtual void OnGetFromPool() {
        FindBones();
        (m_kParentTransform, m_bIsNotInPool) = (Transform.Parent, true);
        uses++;
        SceneObject.Active = true;
        if (templateLayer < 0) templateLayer = m_iDefaultLayer < 0 ? SceneObject.Layer : m_iDefaultLayer;
        m_iDefaultLayer = templateLayer;
        Enabled = true;
        (m_bCanShearMatrix, m_bCurEnable2DSimulation) = (false, m_bEnable2DSimulation);
        EnableShearMatrix(false, true);
        if (m_kRenderer.Alive()) m_kRenderer.OnGetFromPool();
        Transform.ResetLocal();
        _initShadow();
        SetRenderColor(1, 1, 1, 0);
        m_stepOutCount = Random.Shared.Next(STEP_OUT_COUNT);
        InitAngles();
        RD_Utils.RegisterVisibleAnimator(this);
    }

    /// <summary>Its owner has it ready.</summary>
    public virtual void Init() => m_bValid = true;

    /// <summary>Its owner is about to give it back.</summary>
    public virtual void Release() => m_bValid = false;

    /// <summary>Its pool has it again. It lets go of all that others have; the next user gets it as new.</summary>
    public virtual void OnReleaseToPool() {
        if (!m_bIsNotInPool) return;
        (m_kParentTransform, m_bIsNotInPool) = (null, false);
        uses++;
        ForgetRequests();
        ReleaseAttachedGfxs();
        if (!IsEnding) RD_GfxManager.Instance.EndLeftBelow(SceneObject);
        SetShadowActive(false);
        foreach (var com in m_kVisibleComs.Values) com.DeActive(true);
        if (m_kRenderer.Alive()) m_kRenderer.Release();
        SetParent(null);
        m_lUuid = -1;                                   // the unit has no figure any more
        if (!IsEnding) {
            Enabled = false;
            Transform.Position = UT_PooledSceneNode.hidePosition;
        }
        if (m_kRenderer.Alive()) m_kRenderer.OnReleaseToPool();
        if (!IsEnding) _restoreFixedBonesOriginalParent();
        RD_Utils.UnRegisterVisibleAnimator(this);
    }

    void ForgetRequests() {
        (m_bLoading, m_bIsAnimDirty, m_kActionHandleId, m_funcOnAnimFirstEnd, m_kAllLODChangedCallback) = (false, false, -1, null, null);
        m_kAllDataLoadedCallback = m_kAllDataLoadedCallback_PartEffectRefresh = m_kAllDataLoadedCallback_MountEffectRefresh = null;
    }

    /// <summary>It stays as it is, and costs next to nothing, until it is activated again.</summary>
    public virtual void Deactivate() {
        m_bIsDeactivate = true;
        foreach (var com in m_kVisibleComs.Values) com.Release();       // nobody would let its ghosts fade
        SetShadowActive(false);
    }

    public virtual void Activate() {
        m_bIsDeactivate = false;
        RefreshShadowActive();
    }

    protected override void OnEnabled() => FindBones();

    protected override void OnDestroyed() {
        (m_bValid, IsEnding) = (false, true);
        if (m_bIsNotInPool) OnReleaseToPool();
        else SetShadowActive(false);
    }

    // ---- each frame ----

    /// <summary>In each late frame, after the camera has moved.</summary>
    public virtual void Tick(float deltaTime) {
        if (m_bLoading) Tick_CheckLoaded();
        PlayRequested();
        if (!m_bHasParent) Tick_Process(deltaTime);
    }

    public virtual void Tick_CheckLoaded() {
        if (!IsLoaded()) return;
        EnableShearMatrix(m_bCanShearMatrix && curEnable2DSimulation, true);
        m_bLoading = false;
        AllDataLoadedInvoke();
    }

    public virtual void AllDataLoadedInvoke() {
        var all = m_kAllDataLoadedCallback;
        var parts = m_kAllDataLoadedCallback_PartEffectRefresh;
        var mount = m_kAllDataLoadedCallback_MountEffectRefresh;
        long handle = m_kActionHandleId;
        m_kAllDataLoadedCallback = m_kAllDataLoadedCallback_PartEffectRefresh = m_kAllDataLoadedCallback_MountEffectRefresh = null;
        m_kActionHandleId = -1;
        int use = uses;
        all.Tell(handle);
        if (use == uses) parts.Tell(handle);            // else whoever heard first has given it back
        if (use == uses) mount.Tell(handle);
    }

    /// <summary>It is there, and something of it can be seen.</summary>
    protected bool CanProcess => IsValid && !m_bIsDeactivate;

    public virtual void Tick_Process(float deltaTime) {
        if (!CanProcess) return;
        if (m_kParentTransform.Alive()) (m_kParentPosition, m_kParentRotation) = (m_kParentTransform.Position, m_kParentTransform.Rotation);
        TickRender();
        _tickSimulate2D();
        foreach (var com in m_kVisibleComs.Values) com.Tick();
    }

    public virtual void TickRender() {
        if (--m_stepOutCount <= 0 && m_kRenderer.Alive()) {
            m_stepOutCount = STEP_OUT_COUNT;
            _setRootPos();
        }
        if (m_bDissolveOpen) RefreshDissolveStrength(m_fDissolveTime > 0 ? (float)(Time.Game - fStartDissolveTime) * (2 / m_fDissolveTime) : 2);
        if (m_bEnableFlash && Time.Game >= m_fEndFlashTime) StopFlash();
    }

    protected virtual void _setRootPos() {
        if (Engine.Maths.Calc.Same(m_kParentPosition, lastRootPos)) return;
        lastRootPos = m_kParentPosition;
        m_kRenderer!.SetRootPos(lastRootPos);
    }

    /// <summary>Later in the same frame, when all animation has been worked out.</summary>
    public virtual void PostTick(float deltaTime) {
        if (!CanProcess) return;
        if (m_bFixedOffsetDirty) _refreshFixedBoneOffsets();
        if (curEnable2DSimulation) _refreshShadowTransform();
    }

    // ---- loading ----

    /// <summary>What it can play; a plain visual plays nothing.</summary>
    public virtual void LoadController(string? path = null) { }

    public virtual void LoadLODAssets(LODLevels LODLevel, Action? callback = null) {
        (m_kLODLevel, m_kAllLODChangedCallback) = (LODLevel, callback);
        if (m_kRenderer.Alive()) m_kRenderer.LoadLODAssets(LODLevel, _onLODLoaded);
        else _onLODLoaded();
    }

    protected void ExpectLOD(LODLevels level, Action? callback) => (m_kLODLevel, m_kAllLODChangedCallback) = (level, callback);

    protected virtual void _onLODLoaded() {
        if (!_isAllLODAssetsLoaded()) return;
        var done = m_kAllLODChangedCallback;
        m_kAllLODChangedCallback = null;
        done.Tell();
    }

    protected virtual bool _isAllLODAssetsLoaded() => !m_kRenderer.Alive() || !m_kRenderer.IsLoading();

    /// <summary>All of it is there.</summary>
    public virtual bool IsLoaded() => _isAllLODAssetsLoaded();

    /// <summary>Calls once everything is there, which is asked in each frame from now on.</summary>
    public void RegisterAllAssetsLoadedCallback(Action<long>? callback, long handleId = -1) =>
        (m_kAllDataLoadedCallback, m_kActionHandleId, m_bLoading) = (callback, handleId, true);
    public void RegisterAllAssetsLoadedCallback_PartEffect(Action<long>? callback, long handleId = -1) =>
        (m_kAllDataLoadedCallback_PartEffectRefresh, m_kActionHandleId, m_bLoading) = (callback, handleId, true);
    public void RegisterAllAssetsLoadedCallback_MountEffect(Action<long>? callback, long handleId = -1) =>
        (m_kAllDataLoadedCallback_MountEffectRefresh, m_kActionHandleId, m_bLoading) = (callback, handleId, true);
}
