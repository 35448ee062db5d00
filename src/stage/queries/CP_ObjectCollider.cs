using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Game.Collider;

using Engine.Collisions;

/// <summary>
/// Somebody whom scripts move, and who bumps into things: while the detection is open he has a body that only contacts push,
/// and tells which way is left.
/// </summary>
public sealed partial class CP_ObjectCollider : CP_ColliderBase, IContactReceiver, IRoleShadowObject {
    const int Rough = 20;                               // frames in a row after which a push counts half

    static readonly List<CP_ObjectCollider> open = [];

    int m_iTargetLayer;
    bool m_bIsOpenPhysics;
    [Stored] public float m_fMaxCastDistance = 10;
    [Stored] public float m_fDefaultPlayerHeight = 1;
    /// <summary>What counts as a full push.</summary>
    [Stored] public float m_fCollisionImpulseThreshold = 100;
    readonly Dictionary<Collider, Vector3> m_kActiveCollisions = [], m_kActiveNormals = [];
    readonly List<Vector3> m_kActiveNormalsList = [];
    Vector3 m_kAfterCollisionTargetDir;
    int m_iContinuousCollisionFrames;
    [Stored] public bool m_bUseRoleShadow;
    /// <summary>What its shadow follows.</summary>
    [Stored] public Transform? m_kShadowTrans;

    /// <summary>
    /// Bodies of the whole world move by themselves while it is open. Closing it for one stops them for all, and everybody
    /// forgets what he touched: no contact would ever end.
    /// </summary>
    public void OpenPhysicDetect(bool isOpen) {
        m_bIsOpenPhysics = isOpen;
        Forget();
        Physics.AutoStep = isOpen;
        var body = SceneObject.Get<RigidBody>();
        if (!isOpen) {
            open.Remove(this);
            foreach (var other in open) other.Forget();
            body?.Destroy();
            return;
        }
        if (!open.Contains(this)) open.Add(this);
        if (m_iTargetLayer == 0) m_iTargetLayer = Layers.Mask("DynamicObstruct");
        body ??= SceneObject.Add<RigidBody>();
        (body.Mass, body.LinearDrag, body.AngularDrag, body.UseGravity) = (70, 0, 0.05f, false);
        body.Frozen = BodyAxes.MoveY | BodyAxes.Turns;
    }

    public void SetDetectLayer(List<string> sLayerNames) => m_iTargetLayer = MaskOf(sLayerNames);

    /// <summary>The nearest thing on the way to a place, from one step behind; none while the detection is closed.</summary>
    public Collider? DetectTargetCollider(float nextX, float nextY, float nextZ, List<string>? targetLayerName) {
        if (!m_bIsOpenPhysics) return null;
        var way = (new Vector3(nextX, nextY, nextZ) - Transform.Position).Normalized();
        int layers = targetLayerName == null ? m_iTargetLayer : MaskOf(targetLayerName);
        Physics.RayCast(new(Transform.Position - way, way), out var hit, m_fMaxCastDistance, layers);
        return hit.Collider;
    }

    // ---- what it touches ----

    /// <summary>It touches something.</summary>
    public bool CheckCollision() => m_kActiveNormals.Count > 0 || GetTotalImpulse().Length() > 0.01f;

    /// <summary>All that pushes it, together.</summary>
    public Vector3 GetTotalImpulse() {
        var sum = Vector3.Zero;
        foreach (var impulse in m_kActiveCollisions.Values) sum += impulse;
        return sum;
    }

    /// <summary>Which way is left of a direction: along a wall, away from a push, none in a corner.</summary>
    public Vector3 GetAfterCollisionDir(Vector3 MoveDir) {
        m_kAfterCollisionTargetDir = MoveDir;
        if (IsInCorner(MoveDir)) return Vector3.Zero;
        var impulse = GetTotalImpulse();
        if (impulse.Length() > 0.01f) {
            float push = Calc.Clamp(impulse.Length() / m_fCollisionImpulseThreshold, 0, 1);
            return m_kAfterCollisionTargetDir = Vector3.Lerp(MoveDir, impulse.Normalized(), push).Normalized();
        }
        foreach (var normal in m_kActiveNormals.Values)
            if (Vector3.Dot(normal, m_kAfterCollisionTargetDir) < 0) m_kAfterCollisionTargetDir = Along(m_kAfterCollisionTargetDir, normal);
        return m_kAfterCollisionTargetDir;
    }

    bool IsInCorner(Vector3 way) {
        m_kActiveNormalsList.Clear();
        if (m_kActiveNormals.Count < 2) return false;
        foreach (var normal in m_kActiveNormals.Values) {
            if (Vector3.Dot(normal, way) >= 0) continue;
            foreach (var other in m_kActiveNormalsList) if (MathF.Abs(Vector3.Dot(normal, other)) < 0.99f) return true;
            m_kActiveNormalsList.Add(normal);
        }
        return false;
    }

    /// <summary>Corrects a step over the ground by what it touches; false when that is nothing. The longer it is stuck, the harder it pushes out.</summary>
    public bool GetCollisionOffset2D(float inOffsetX, float inOffsetZ, float impulseRate, out float outOffsetX, out float outOffsetZ) {
        (outOffsetX, outOffsetZ) = (inOffsetX, inOffsetZ);
        if (!CheckCollision()) {
            m_iContinuousCollisionFrames = 0;
            return false;
        }
        int frames = ++m_iContinuousCollisionFrames;
        float escape = (MathF.Min(0.1f * frames, 10) + 1) * 0.1f;
        var step = new Vector3(inOffsetX, 0, inOffsetZ);
        if (step.Length() > 0.1f && GoesInto(step)) step = step.Normalized() * 0.1f;

        var out_ = Vector3.Zero;
        int into = 0, away = 0;
        foreach (var normal in m_kActiveNormals.Values) {
            float along = Vector3.Dot(step, normal);
            if (along < -0.001f) {
                out_ += normal;
                into++;
                step = Along(step, normal) with { Y = 0 };
            } else if (along > 0.01f) away++;
        }
        if (away > 0) step *= step.Length() is >= 1 and var length ? (length + 0.3f) / length : 1.3f;
        if (into > 0) {
            out_ = (out_ / into).Normalized();
            float share = 1 / MathF.Sqrt(into);
            step += out_ * escape * share * (into >= 2 && frames > Rough ? 0.5f : 1);
            if (step.LengthSquared() < 1e-4f) step = out_ * escape * share;
        }
        step = Pushed(step, impulseRate, (into < 2 ? 1 : 0.1f) * (frames > Rough ? 0.5f : 1));
        if (away == 0 && into > 0) step *= MathF.Max(0.9f - 0.1f * frames, 0.2f);
        if (step.Length() > 0.5f) step = step / step.Length() * 0.5f;
        (outOffsetX, outOffsetZ) = (step.X, step.Z);
        return true;
    }

    bool GoesInto(Vector3 step) {
        foreach (var normal in m_kActiveNormals.Values) if (Vector3.Dot(normal, step) < -0.001f) return true;
        return false;
    }

    Vector3 Pushed(Vector3 step, float impulseRate, float share) {
        var impulse = GetTotalImpulse() with { Y = 0 };
        float force = impulse.Length();
        if (force <= 0.01f) return step;
        var way = impulse / force;
        return Vector3.Dot(step, way) >= 0 ? step + way * share * MathF.Min(force / m_fCollisionImpulseThreshold, 1) * impulseRate : Along(step, way);
    }

    // What is left of a way that must not go against a normal.
    static Vector3 Along(Vector3 way, Vector3 normal) =>
        normal.LengthSquared() is > 0 and var length ? way - normal * (Vector3.Dot(way, normal) / length) : way;

    void IContactReceiver.OnContact(Contact contact) {
        if (!m_bIsOpenPhysics) return;
        if (contact.Phase != ContactPhase.End) {
            m_kActiveCollisions[contact.Other] = contact.Impulse;
            m_kActiveNormals[contact.Other] = contact.Normal;
            return;
        }
        m_kActiveCollisions.Remove(contact.Other);
        m_kActiveNormals.Remove(contact.Other);
        if (m_kActiveCollisions.Count == 0) m_iContinuousCollisionFrames = 0;
        if (SceneObject.Get<RigidBody>() is { } body) body.Velocity = Vector3.Zero;
    }

    void Forget() {
        m_kActiveCollisions.Clear();
        m_kActiveNormals.Clear();
        m_iContinuousCollisionFrames = 0;
        m_kAfterCollisionTargetDir = Vector3.Zero;
    }

    private protected override void LeaveUser() {
        if (m_bIsOpenPhysics) SceneObject.Get<RigidBody>()?.Destroy();
        (m_bIsOpenPhysics, m_iTargetLayer) = (false, 0);
        LeaveOpen();
        Forget();
        HideShadow();
        base.LeaveUser();
    }

    // Nobody is left for whom bodies would move.
    void LeaveOpen() { if (open.Remove(this) && open.Count == 0) Physics.AutoStep = false; }

    protected override void OnDestroyed() {
        LeaveOpen();
        HideShadow();
        base.OnDestroyed();
    }

    static int MaskOf(List<string> names) {
        int mask = 0;
        foreach (string name in names) if (Layers.Number(name) is >= 0 and var layer) mask |= 1 << layer;
        return mask;
    }

    // ---- its shadow ----

    bool hasShadow;                                     // also while it is hidden itself

    public void ShowShadow() {
        if (!m_bUseRoleShadow) return;
        hasShadow = true;
        if (EnabledInTree) RoleShadowManager.AddTransform(this);
    }

    public void HideShadow() {
        hasShadow = false;
        RoleShadowManager.RemoveTransform(this);
    }

    protected override void OnEnabled() {
        base.OnEnabled();
        if (hasShadow) RoleShadowManager.AddTransform(this);
    }

    protected override void OnDisabled() {
        base.OnDisabled();
        RoleShadowManager.RemoveTransform(this);
    }

    public Vector3 ShadowPosition() => m_kShadowTrans.Alive() ? m_kShadowTrans.Position : Vector3.Zero;

    /// <summary>As deep as half of its width at least.</summary>
    public Vector3 ShadowScale() {
        if (!m_kShadowTrans.Alive()) return Vector3.Zero;
        var scale = m_kShadowTrans.WorldScale;
        float widest = MathF.Max(scale.X, scale.Y);
        return scale.Z < widest ? scale with { Z = widest / 2 } : scale;
    }

    public Vector3 ShadowEularAngles() => m_kShadowTrans.Alive() ? m_kShadowTrans.EulerAngles : Vector3.Zero;

    public Quaternion ShadowRotation() => m_kShadowTrans.Alive() ? m_kShadowTrans.Rotation : Quaternion.Identity;

    public float ShadowAlpha() => 1;

    public Transform? GetShadowTransform() => m_kShadowTrans;

    public void SetShadowIndex(int index) { }
}
