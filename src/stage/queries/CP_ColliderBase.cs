using Client.Stage;
using Engine;
using Engine.Scenes;

namespace Game.Collider;

using Engine.Collisions;

/// <summary>Ties what is seen of an entity to its colliders, so that whoever hits one knows whom.</summary>
public partial class CP_ColliderBase : Component, IRenewed {
    /// <summary>The entity's number; 0 while it has none.</summary>
    public long m_iUUID;
    /// <summary>Its kind, as the scripts count them.</summary>
    public int m_iType;
    /// <summary>Its own capsule, where it has one.</summary>
    [Stored] public CapsuleCollider? m_kSelfCollider;
    public bool m_bIsLocalPlayer, m_bIsImportant;

    readonly List<Collider> m_kColliders = [];          // those below its object
    int m_iDisableMask;                                 // layers whose colliders are off
    bool m_bDisableAllChildCollider;

    /// <summary>Gives it an entity.</summary>
    public virtual void Build(long iUuid, int iType, bool isLocalPlayer, bool isImportant, int disableMask) {
        if (m_iUUID != iUuid) RemoveUnit();
        (m_iUUID, m_iType, m_iDisableMask) = (iUuid, iType, disableMask);
        m_bIsLocalPlayer = m_bIsImportant = false;
        RD_Utils.UpdateUnitInfo(iUuid, Transform, isLocalPlayer, isImportant);
        prepareCollider();
    }

    /// <summary>Takes the entity away. Its colliders stay as they are.</summary>
    public void Release() {
        m_bDisableAllChildCollider = false;
        RemoveUnit();
        m_kColliders.Clear();
    }

    /// <summary>Whom a collider belongs to; none when it is nobody's.</summary>
    public static CP_ColliderBase? GetColliderBase(Collider collider) {
        var (own, parent) = (collider.Transform, collider.Transform.Parent);
        // Somebody who sits on a mount.
        if (parent?.Name.Contains(RD_VisibleBase.DSeat) == true) return parent.Parent?.Parent?.SceneObject.Get<CP_ColliderBase>();
        return (own.Name.Contains("Unit_Simple") ? null : parent?.SceneObject.Get<CP_ColliderBase>()) ?? own.SceneObject.Get<CP_ColliderBase>();
    }

    /// <summary>Only the own capsule counts from now on. In centimetres.</summary>
    public void SetSelfColliderSize(float height, float radius) {
        if (!m_kSelfCollider.Alive()) return;
        m_bDisableAllChildCollider = true;
        (m_kSelfCollider.Height, m_kSelfCollider.Radius, m_kSelfCollider.Centre) = (height / 100, radius / 100, new(0, height / 200, 0));
        foreach (var collider in SceneObject.GetAll<Collider>()) collider.Enabled = true;
        prepareCollider();
    }

    /// <summary>Switches the colliders below it on some layers.</summary>
    public void SetColliderEnable(int mask, bool enable) {
        m_iDisableMask = enable ? m_iDisableMask & ~mask : m_iDisableMask | mask;
        Apply();
    }

    void IRenewed.Renew() => LeaveUser();

    /// <summary>It will be somebody else's.</summary>
    private protected virtual void LeaveUser() {
        Release();
        (m_iType, m_iDisableMask) = (0, 0);
        prepareCollider();
    }

    protected override void OnCreated() => prepareCollider();

    protected override void OnEnabled() => Apply();

    protected override void OnDisabled() { foreach (var collider in m_kColliders) if (collider.Alive()) collider.Enabled = false; }

    protected override void OnDestroyed() => RemoveUnit();

    void prepareCollider() {
        SceneObject.GetAllBelow(includeInactive: true, m_kColliders);
        m_kColliders.RemoveAll(IsOwn);
        Apply();
    }

    bool IsOwn(Collider collider) => collider.SceneObject == SceneObject;

    void Apply() {
        foreach (var collider in m_kColliders)
            if (collider.Alive()) collider.Enabled = !m_bDisableAllChildCollider && (m_iDisableMask >> collider.SceneObject.Layer & 1) == 0;
    }

    void RemoveUnit() {
        if (m_iUUID != 0 && RD_Utils.GetUnitInfo(m_iUUID).kTransform == Transform) RD_Utils.RemoveUnitInfo(m_iUUID);        // else another object has it by now
        m_iUUID = 0;
    }
}
