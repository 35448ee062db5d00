using System.Numerics;
using Client.Base;
using Client.Scripts;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>
/// Leads a small companion: it follows a bone of somebody, and flies performances. Numbers come through an array that is
/// shared with the scripts, whose elements count from 1.
/// </summary>
public sealed partial class PendantFollowDriver : ITickable, IRenewed {
    /// <summary>What it does.</summary>
    public enum DriverState { Idle, Following, Performing }

    const int MostIdle = 64;
    const float kRotSpeed = 5, kMinDistSqr = 0.04f, kRotDeadzoneDot = 0.866f;

    static readonly Pool<PendantFollowDriver> s_kPool = new(static () => new(), most: MostIdle);
    static LuaArrAccess? m_kShareValue;

    float m_StartSpeed, m_FastSpeed, m_MaxSpeedDist, m_AccelPerSec, m_CurrentSpeed;
    RD_VisibleBase? m_VisibleSource;
    int m_BoneId;
    Transform? m_Transform;
    Vector3 m_LocalOffset, m_ManualTargetPos;
    bool m_UseManualTarget, m_HasMount, m_Registered, m_Activated;
    [Kept("it says whether anybody has it")] bool isPooled;
    DriverState m_State;

    /// <summary>The array that the numbers are read from.</summary>
    public static void SetShareValue(LuaArrAccess? v) => m_kShareValue = v;

    // ---- its life ----

    public static PendantFollowDriver Acquire() {
        var driver = s_kPool.Take();
        driver.isPooled = false;
        return driver;
    }

    /// <summary>Gives it back. It forgets whom it led and whom it followed.</summary>
    public void Release() {
        if (isPooled) throw new InvalidOperationException("The driver was given back already");
        Leave();
        isPooled = true;
        s_kPool.GiveBack(this);
    }

    public partial void Renew();

    /// <summary>Reads 4 numbers: the speeds at the companion's place and far from it, how far that is, and how fast it gains speed.</summary>
    public void InitDriver() {
        (m_StartSpeed, m_FastSpeed, m_MaxSpeedDist, m_AccelPerSec) = (Shared(1), Shared(2), Shared(3), Shared(4));
        (m_State, m_Activated) = (DriverState.Idle, false);
    }

    /// <summary>Gives it the companion, which begins where it belongs.</summary>
    public void Activate(Transform pendantTransform) {
        if (m_Activated) return;
        (m_Activated, m_Transform, m_CurrentSpeed) = (true, pendantTransform, 0);
        if (_resolveBone() is { } bone) pendantTransform.Position = bone.ToWorld(m_LocalOffset);
        Join();
    }

    // ---- whom it follows ----

    /// <summary>Follows a bone. Reads 3 numbers: the place beside it.</summary>
    public void SetFollowSource(RD_VisibleBase? visible, int boneId) {
        StopPerform();
        (m_VisibleSource, m_BoneId, m_UseManualTarget) = (visible, boneId, false);
        m_LocalOffset = SharedPoint(1);
        m_State = DriverState.Following;
        Join();
    }

    /// <summary>Goes to a place instead.</summary>
    public void SetManualTarget(float x, float y, float z) {
        (m_UseManualTarget, m_ManualTargetPos) = (true, new(x, y, z));
        if (m_State == DriverState.Idle) m_State = DriverState.Following;
        Join();
    }

    public void ClearFollowSource() {
        StopPerform();
        (m_VisibleSource, m_UseManualTarget, m_State) = (null, false, DriverState.Idle);
        Leave();
    }

    /// <summary>Who rides has his bones on the mount.</summary>
    public void SetMounted(bool hasMount) => m_HasMount = hasMount;

    // ---- its steps ----

    public bool NeedsTick => m_Activated && m_State != DriverState.Idle;

    public void Tick() => Tick(Time.Delta, Time.Game);

    public void Tick(float deltaTime, double curTime) {
        if (!m_Activated || !m_Transform.Alive()) return;
        if (m_State == DriverState.Performing) _tickPerform(curTime);
        else if (m_State == DriverState.Following) _tickNormal(deltaTime);
    }

    public void OnRemovedFromManager() => m_Registered = false;

    void _tickNormal(float deltaTime) {
        var bone = m_UseManualTarget ? null : _resolveBone();
        if (bone == null && !m_UseManualTarget) return;
        var way = (bone?.ToWorld(m_LocalOffset) ?? m_ManualTargetPos) - m_Transform!.Position;
        float away = way.Length();
        if (!float.IsFinite(away)) return;              // there is no such place, and no way back from there
        bool isThere = away * away <= kMinDistSqr;
        Turn(isThere ? (bone != null ? m_VisibleSource!.Transform : m_Transform).Forward : way.Normalized(), isThere && bone != null, deltaTime);
        if (isThere) return;
        float wanted = away > m_MaxSpeedDist ? m_FastSpeed : m_StartSpeed + away / m_MaxSpeedDist * (m_FastSpeed - m_StartSpeed);
        m_CurrentSpeed = MathF.Min(wanted, m_CurrentSpeed + m_AccelPerSec * deltaTime);
        m_Transform.Position += away > m_MaxSpeedDist ? way : way.Normalized() * (m_CurrentSpeed * deltaTime);
    }

    // Who rests beside somebody looks about where he looks.
    void Turn(Vector3 direction, bool isResting, float deltaTime) {
        var flat = direction with { Y = 0 };
        if (flat.LengthSquared() <= 1e-4f) return;
        flat = flat.Normalized();
        if (isResting && Vector3.Dot(m_Transform!.Forward, flat) >= kRotDeadzoneDot) return;
        m_Transform!.Rotation = Quaternion.Slerp(m_Transform.Rotation, Quaternion.Look(flat, Vector3.UnitY), 1 - MathF.Exp(-kRotSpeed * deltaTime));
    }

    // Looked up for each step: another mount has other bones, and the old ones may serve somebody else.
    Transform? _resolveBone() =>
        m_VisibleSource is not { IsValid: true } source ? null
        : m_HasMount ? source.GetRealPartBoneTrans(m_BoneId, RoleModelPartType.Mount) : source.GetRealBoneTrans(m_BoneId);

    void Join() {
        if (m_Registered || !m_Activated) return;
        m_Registered = true;
        AutoSmoothPositionManager.Instance.Register(this);
    }

    void Leave() {
        if (!m_Registered) return;
        m_Registered = false;
        AutoSmoothPositionManager.Instance.Unregister(this);
    }

    static float Shared(int element) => (float)(m_kShareValue ?? throw new InvalidOperationException("Call SetShareValue first")).GetDouble(element);

    static Vector3 SharedPoint(int first) => new(Shared(first), Shared(first + 1), Shared(first + 2));
}
