using System.Numerics;
using Engine;
using Engine.Scenes;
using HUD.Font;

namespace Client.Hud;

/// <summary>What hovers over one object of the world. It follows its owner, and lays out in each frame what has changed.</summary>
public abstract partial class BaseHUDComponent : IGivesWay, IRenewed {
    protected Transform? m_kOwner;
    protected string m_kCachedOwnerHierarchyPath = "";
    protected Vector3 m_vLocalPos;
    protected float m_fScale = 1;
    protected ERoleType m_eRoleType;
    protected bool m_bIsFinish, m_bUseJobSystem, m_bIsEnemy;
    int seenBy;                                         // the picture that the next four are of
    Vector3 ownerAt, headAt;
    bool isOwnerSeen, isHeadSeen, isToldLost;

    /// <summary>The place of its bar.</summary>
    [Kept("DropCells empties it")] protected readonly HUDBaseHelper.CellIndexRecorder m_kBarCellDataIdx = new();

    public ERoleType RoleType => m_eRoleType;
    /// <summary>It has left its owner: what it shows goes with the next picture.</summary>
    public bool IsFinish => m_bIsFinish;
    /// <summary>What it stands over; may be none.</summary>
    public Transform? HeadHUDTransform { get; set; }

    /// <summary>Draws all bars, and what is made of the same sprites.</summary>
    protected static HUDSpriteHelper m_kBarHelper => HUD_DisplayMgr.singleton.m_kBarHelper;

    /// <summary>The owner is still there.</summary>
    public virtual bool IsValidate() => m_kOwner.Alive();

    public virtual void Init() => Renew();

    public virtual partial void Renew();

    public virtual void OnAttachToTarget(Transform kOwner) {
        (m_kOwner, m_kCachedOwnerHierarchyPath, m_fScale, m_vLocalPos) = (kOwner, HUD_Utils.GetHierarchyPath(kOwner), 1, default);
        HUD_DisplayMgr.FontRebuiltEvent -= OnFontTextureRebuilt;
        HUD_DisplayMgr.FontRebuiltEvent += OnFontTextureRebuilt;
    }

    public virtual void OnDetachFromHost() {
        (m_kOwner, m_kCachedOwnerHierarchyPath, m_bIsFinish) = (null, "", true);
        HUD_DisplayMgr.FontRebuiltEvent -= OnFontTextureRebuilt;
    }

    /// <summary>Letters have moved in the texture of this font.</summary>
    public virtual void OnFontTextureRebuilt(BaseFont font) { }

    /// <summary>Before the picture, for those that ask for it.</summary>
    public virtual void PostLateUpdate() { }

    public virtual void LateUpdate(float fDeltaT) => OnUpdateContext(true);

    /// <summary>Lays out what has changed.</summary>
    public abstract void OnUpdateContext(bool isVisible);

    // ---- among many others ----

    /// <summary>By which scripts know it, for its whole life.</summary>
    internal int Number { get; set; }
    /// <summary>False while there are so many that it isn't shown. It keeps its values.</summary>
    internal bool HasSeat { get; private set; } = true;
    /// <summary>How much is seen of it now, and soon: less than 1 where it would cover somebody.</summary>
    internal float Shown = 1, Wanted = 1;
    /// <summary>Seconds that there must still be room for it before it comes back.</summary>
    internal float Rest;
    /// <summary>The same of its bars and marks: they give way to the interface and to what is solid, not to other plates.</summary>
    internal float BarsShown = 1, BarsWanted = 1;
    /// <summary>How much is seen of one of its elements.</summary>
    internal virtual float ShownOf(HUDBaseHelper.CellIndexRecorder? cell) => Shown;
    float IGivesWay.Wanted { get => Wanted; set => Wanted = value; }
    float IGivesWay.Shown => Shown;
    float IGivesWay.Rest { get => Rest; set => Rest = value; }
    internal bool IsBehindWall;
    bool IGivesWay.IsBehindWall { get => IsBehindWall; set => IsBehindWall = value; }
    internal CanvasWay Way;
    CanvasWay IGivesWay.Way { get => Way; set => Way = value; }
    /// <summary>On the canvas: what somebody says stays in the picture, and a small picture steps over signs.</summary>
    internal Vector2 Shift;

    /// <summary>How far away it is, in rings around the eye.</summary>
    internal int Ring;
    /// <summary>It keeps its place, whoever else is there.</summary>
    internal virtual bool ComesFirst => false;
    internal float DistanceSquared(Vector3 eye) => m_kOwner.Alive() ? Vector3.DistanceSquared(m_kOwner.Position, eye) : float.MaxValue;

    /// <summary>Lets it show all that it has, or nothing.</summary>
    internal void Seat(bool hasSeat) {
        if (hasSeat == HasSeat) return;
        HasSeat = hasSeat;
        if (hasSeat) LayOut(); else DropCells();
    }

    /// <summary>Shows all that it has anew: its data have come, or its letters lie elsewhere.</summary>
    internal abstract void LayOut();
    protected abstract void DropCells();

    /// <summary>Where its elements hang, and whether the picture has that place. Over an owner that is switched off nothing is seen.</summary>
    internal (Vector3 At, bool IsSeen) Anchor(bool isOverHead, in DrawView view) {
        if (seenBy != view.Number) See(view);
        return isOverHead ? (headAt, isHeadSeen) : (ownerAt, isOwnerSeen);
    }

    void See(in DrawView view) {
        seenBy = view.Number;
        if (!m_kOwner.Alive() || !m_kOwner.SceneObject.ActiveInTree) { (isOwnerSeen, isHeadSeen) = (false, false); return; }
        ownerAt = m_kOwner.Position;
        isOwnerSeen = view.Sees(ownerAt);
        if (HeadHUDTransform == m_kOwner && m_vLocalPos == default) { (headAt, isHeadSeen) = (ownerAt, isOwnerSeen); return; }
        isHeadSeen = HeadHUDTransform.Alive() && view.Sees(headAt = HeadHUDTransform.Position + m_vLocalPos);
    }

    /// <summary>Says once that the owner ended before its plate.</summary>
    internal void TellLost() {
        if (!isToldLost) MDebug.singleton.AddErrorLog("对象被删除 ", m_kCachedOwnerHierarchyPath);
        isToldLost = true;
    }

    // ---- its places ----

    public Vector3 GetOwnerPos() {
        if (m_kOwner.Alive()) return m_kOwner.Position;
        Log.Error($"GetOwnerPos {m_kCachedOwnerHierarchyPath} is null");
        return default;
    }

    public Vector3 GetOwnerHeadHUDPos() => HeadHUDTransform.Alive() ? HeadHUDTransform.Position : default;
    public string GetCachedOwnerHierarchyPath() => m_kCachedOwnerHierarchyPath;
}
