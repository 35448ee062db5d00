using System.Numerics;
using Client.Base;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor.Base;
using ZkQS.Render;

namespace Client.Stage;

/// <summary>
/// A visual effect: layers that begin together, each with a renderer of its own. A template makes it, a pool keeps it, and
/// <see cref="RD_GfxManager"/> moves it on while it is active. The other files hold its life, its place and its look.
/// </summary>
public sealed partial class RD_Gfx : Component, IPoolObject, IDisplayPart, IRenewed {
    public enum GfxState { GS_INACTIVE, GS_ACTIVE, GS_PAUSE }

    const float Endless = 2147483648f;

    // ---- what its template says ----

    /// <summary>In order. Without a list, all layers below the effect.</summary>
    [Stored] public List<RD_GfxLayerBase> m_kGfxLayers = [];
    [Stored] public Transform[]? m_kLinkDummys;
    /// <summary>An end in two steps: some objects go at once, the rest after <see cref="m_fDelayDuration"/>.</summary>
    [Stored] public bool m_bDelayDeactive;
    [Stored] public float m_fDelayDuration = 1;
    /// <summary>What goes at once.</summary>
    [Stored] public List<Transform> m_kUndelayLayers = [];
    [Stored] public bool m_bEnableDissolve;
    /// <summary>What dissolves.</summary>
    [Stored] public List<Renderer> m_kDissolveList = [];
    /// <summary>The effect that follows this one; empty: none.</summary>
    [Stored] public string m_kDeactiveGfxName = "";
    /// <summary>So many seconds before the end it begins.</summary>
    [Stored] public float m_fDeactiveTime = 0.05f;
    /// <summary>It gets the ends of this one's line.</summary>
    [Stored] public bool m_bEndWithLineGfx;
    /// <summary>It hangs where this one hung.</summary>
    [Stored] public bool m_bUseParentTransform;
    [Stored] public bool m_bKeepRotation = true;
    /// <summary>Its seconds; 0: its own.</summary>
    [Stored] public float m_fEndGfxDuration;
    [Stored] public bool m_bEnableColorPreset;
    [Stored] public int m_iDefualtColorPreset;
    /// <summary>Angles turn its textures twice as far.</summary>
    [Stored] public bool m_bSpecicalMapping;
    /// <summary>How often it covers the picture, as its maker measured it.</summary>
    [Stored] public float m_fOverDrawRate;
    [Stored] public bool m_bDynamicActiveNode;
    /// <summary>Objects that scripts switch by number.</summary>
    [Stored] public List<SceneObject> m_kDynamicActiveNodeList = [];
    /// <summary>A node with an animator layer moves along a path.</summary>
    [Stored] public bool m_bAnimControlNodePos;
    [Stored] public SceneObject? m_kAnimControlNode;
    /// <summary>It fades with the distance from the player. Placed in a scene, it also begins and ends by itself.</summary>
    [Stored] public bool m_bEnableDistanceFade;
    /// <summary>How much is seen, from 0 at the player to 1 at the farthest.</summary>
    [Stored] public Curve? m_kDistanceFadeCurve;
    [Stored] public float m_fDistanceFadeMaxDist = 10;
    /// <summary>An effect over the whole picture that comes and goes with this one.</summary>
    [Stored] public PostEffectType m_kPostEffectType;
    /// <summary>It lies on what is drawn already, and must know how far away that is.</summary>
    [Stored] public bool IsDecal;
    [Stored] public SceneObject? m_kDeactiveGfx;
    [Stored] public RD_Gfx? m_kRD_Gfx;

    // ---- its life ----

    /// <summary>How fast its own clock runs.</summary>
    public float m_fPlaySpeed = 1;
    /// <summary>Seconds; 0: it has no end.</summary>
    public float m_fTotalLiftTime;
    float livesFrom;                                    // when it got that: it may have run for long by then
    public float m_fProcessTime, m_fStartTime, m_fLastUpdateTime, m_fUpdateDeltaTime;
    public bool m_bHasDelay, m_bHasPlayedEndEff;
    /// <summary>Of its layers.</summary>
    public float m_fSimulationSpeedMultiplier = 1;
    /// <summary>At least one layer wants a step in each frame.</summary>
    public bool bNeedUpdateLayer = true;
    /// <summary>The number that scripts know it by; -1 while it isn't registered.</summary>
    [Kept("the manager takes it back")] public int gfxHandleId = -1;
    /// <summary>Its number in the pool; none for an effect that was placed in a scene.</summary>
    public long m_kResHandle;
    /// <summary>The highest level of its layers.</summary>
    public int m_iGfxLevel = 1;

    // ---- how it is shown ----

    public Curve? m_kScaleCurve;
    public bool m_bStartScale;
    public float m_fScaleTime, m_fTotalScaleTime;
    public Vector3 m_kBindScale;
    /// <summary>The skill of a boss: its inner ring grows until it strikes.</summary>
    public bool m_bBossIndicator;
    public Material? m_kInner;
    public Vector3 m_kFollowOffset;
    public Transform? m_kFollowTarge, m_kFacingTarget;
    public bool m_bOnlyFollowPos, m_bKeepFacingTarget;
    public float m_fEndGfxAngle, m_fEndGfxVexIntencity;
    public int m_iCurColorPreset;
    public int m_iDefaultLayer = -1;
    /// <summary>The bone that it hangs on, if it hangs on one.</summary>
    public Transform? m_cachedTrans;

    // ---- what it costs ----

    [Kept("what was the player's own once is never hidden again")] public GfxImportance gfxImportance = GfxImportance.Medium;
    [Kept(foundOnce)] public GfxEffectType gfxEffectType;
    public GfxCasterTag gfxCasterTag;
    [Kept(foundOnce)] public int gfxPriorityBonus, gfxCachedParticleCount = 5;
    public int gfxDistanceModifier, gfxFinalScore;
    [Kept(foundOnce)] public ParticleEmitter[]? gfxParticleSystems;
    [Kept(foundOnce)] public int[]? gfxParticleSystemMaxCounts;
    [Kept(foundOnce)] public bool isLoop, gfxLodInitialized;
    public bool gfxIsHidden;

    GfxState m_eGfxState;
    List<(RD_Gfx Gfx, int Handle)>? m_kAttachedGfxList; // with the number that each had then
    Dictionary<string, Transform>? m_kDummyNode;
    RD_GfxLayer_Animator? m_kAnimControlNodeAnim;
    SortingGroup? m_kSortingGroup;
    long m_lOwnerUuid = -1;
    Matrix4 m_kOwnerShearMatrix = Matrix4.Identity;
    [Kept(foundOnce)] List<Renderer>? pictures;         // also those on objects below its layers
    const string foundOnce = "found out once, from its template";
    bool isPrepared, hasStarted, isPooled, isHiddenByUser;
    [Kept("it is counted")] bool hasPostEffect;

    public GfxState State => m_eGfxState;

    /// <summary>Its lifetime at the speed that it has now, whatever scripts set.</summary>
    public float m_fTotalLiftTimeAfterSpeed {
        get => UT_Math.Approximately(m_fSimulationSpeedMultiplier, 0) ? Endless : m_fTotalLiftTime / m_fSimulationSpeedMultiplier;
        set { }
    }

    public bool IsGfx2D() => false;

    public partial void Renew();

    // Once for each user.
    void Prepare() {
        if (isPrepared) return;
        isPrepared = true;
        if (m_kGfxLayers.Count == 0) SceneObject.GetAllBelow(true, m_kGfxLayers);
        if (pictures == null) FindPictures();
        if (!m_bAnimControlNodePos || !m_kAnimControlNode.Alive()) return;
        m_kAnimControlNodeAnim = m_kAnimControlNode.Get<RD_GfxLayer_Animator>();
        if (m_kAnimControlNodeAnim != null) return;
        m_bAnimControlNodePos = false;
        Log.Error($"特效 {Name} 开启了动画控制节点位置变化，但未找到Animator组件", this);
    }
}
