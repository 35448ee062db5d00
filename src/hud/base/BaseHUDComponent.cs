using System.Numerics;
using Engine;
using Engine.Scenes;
using HUD.Font;

namespace Client.Hud;

/// <summary>What hovers over one object of the world. It follows its owner, and lays out in each frame what has changed.</summary>
public abstract class BaseHUDComponent {
    protected Transform? m_kOwner;
    protected string m_kCachedOwnerHierarchyPath = "";
    protected Vector3 m_vLocalPos;
    protected float m_fScale = 1;
    protected ERoleType m_eRoleType;
    protected bool m_bIsFinish, m_bUseJobSystem, m_bIsEnemy;

    /// <summary>The place of its bar.</summary>
    protected readonly HUDBaseHelper.CellIndexRecorder m_kBarCellDataIdx = new();

    public ERoleType RoleType => m_eRoleType;
    /// <summary>It has left its owner: what it shows goes with the next picture.</summary>
    public bool IsFinish => m_bIsFinish;
    /// <summary>What it stands over; may be none.</summary>
    public Transform? HeadHUDTransform { get; set; }

    /// <summary>The owner is still there.</summary>
    public virtual bool IsValidate() => m_kOwner.Alive();

    public virtual void Init() => m_bIsFinish = false;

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

    public Vector3 GetOwnerPos() {
        if (m_kOwner.Alive()) return m_kOwner.Position;
        Log.Error($"GetOwnerPos {m_kCachedOwnerHierarchyPath} is null");
        return default;
    }

    public Vector3 GetOwnerHeadHUDPos() => HeadHUDTransform.Alive() ? HeadHUDTransform.Position : default;
    public string GetCachedOwnerHierarchyPath() => m_kCachedOwnerHierarchyPath;
}
