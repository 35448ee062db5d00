using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Brings its object smoothly to the places that it is given, instead of letting it jump.</summary>
public sealed class AutoSmoothPosition : Component, ITickable, IRenewed {
    Vector3 m_kSmoothStart, m_kSmoothTarget;
    double m_fSmoothStartTime, m_fSmoothTime, m_fSmoothEndTime;     // game time; the middle one is that of the last step, 0 while it rests
    bool m_bIsEnable = true, m_bIsRegistered;
    readonly WalkMode m_kWalkModeData = new();

    public bool IsSmoothing => m_kWalkModeData.isValid || m_fSmoothTime > 0;

    public bool NeedsTick => IsSmoothing;

    /// <summary>Goes there in so many seconds; 0 jumps.</summary>
    public void Set(float x, float y, float z, float smoothTime) {
        StopWalkMode();
        SetOnly(x, y, z, smoothTime);
    }

    /// <summary>Goes there in so many seconds, while it goes on walking; 0 jumps.</summary>
    public void SetOnly(float x, float y, float z, float smoothTime) {
        m_kSmoothTarget = new(x, y, z);
        if (!(smoothTime > 0)) {
            Transform.Position = m_kSmoothTarget;
            Rest();
            return;
        }
        m_kSmoothStart = Transform.Position;
        if (m_fSmoothTime == 0) m_fSmoothTime = Math.Max(Time.Game, 1e-9);        // the first frame is at 0
        m_fSmoothStartTime = m_fSmoothTime;             // from the last step on, so that a new target costs no frame of standing
        m_fSmoothEndTime = Time.Game + smoothTime;
        if (!m_bIsEnable || m_bIsRegistered) return;
        m_bIsRegistered = true;
        AutoSmoothPositionManager.Instance.Register(this);
    }

    /// <summary>Where it goes.</summary>
    public void Get(out float x, out float y, out float z) => (x, y, z) = (m_kSmoothTarget.X, m_kSmoothTarget.Y, m_kSmoothTarget.Z);

    /// <summary>Stays where it is.</summary>
    public void Reset() {
        m_kSmoothTarget = m_kSmoothStart = Transform.Position;
        Rest();
        StopWalkMode();
        Leave();
    }

    /// <summary>Moves the target.</summary>
    public void ApplyDelta(float dx, float dy, float dz, float smoothTime) {
        if (m_bIsEnable) Set(m_kSmoothTarget.X + dx, m_kSmoothTarget.Y + dy, m_kSmoothTarget.Z + dz, smoothTime);
    }

    /// <summary>Goes from where it is to the end, for as long as the way and the smoothing take together.</summary>
    public void StartWalkMode(float startX, float startY, float startZ, float endX, float endY, float endZ, float duration, float smoothTime) {
        if (m_bIsEnable) Set(endX, endY, endZ, duration + smoothTime);
    }

    public void StopWalkMode() => m_kWalkModeData.Stop();

    public void Tick() {
        m_kWalkModeData.TickPosition(this);
        if (m_fSmoothTime == 0) return;
        double now = Time.Game;
        if (now >= m_fSmoothEndTime) {
            Transform.Position = m_kSmoothTarget;
            Rest();
        } else if (m_fSmoothEndTime > m_fSmoothStartTime) {
            m_fSmoothTime = now;
            float t = (float)((now - m_fSmoothStartTime) / (m_fSmoothEndTime - m_fSmoothStartTime));
            Transform.Position = Vector3.Lerp(m_kSmoothStart, m_kSmoothTarget, Calc.Clamp(t, 0, 1));
        }
    }

    public void OnRemovedFromManager() => m_bIsRegistered = false;

    void IRenewed.Renew() => StartAgain();              // where its next user puts it

    protected override void OnEnabled() {
        m_bIsEnable = true;
        Reset();
    }

    protected override void OnStart() { if (m_fSmoothTime == 0) Reset(); }

    protected override void OnDisabled() {
        m_bIsEnable = false;
        Leave();
    }

    void Rest() => m_fSmoothStartTime = m_fSmoothTime = m_fSmoothEndTime = 0;

    void Leave() {
        if (!m_bIsRegistered) return;
        m_bIsRegistered = false;
        AutoSmoothPositionManager.Instance.Unregister(this);
    }
}
