using Engine;

namespace Client.Base;

/// <summary>An interval that its owner asks about. Missed intervals are not caught up.</summary>
public sealed class UT_Timer {
    float m_fExpireTime = 0.2f;
    double m_fLastExpireTime;
    bool m_bIgnoreTimeScale;

    double Now => m_bIgnoreTimeScale ? Time.Real : Time.Game;

    /// <summary>Sets the interval in seconds and starts it now.</summary>
    public void Init(float fExpireTime, bool bIgnoreTimeScale) {
        m_fExpireTime = fExpireTime;
        m_bIgnoreTimeScale = bIgnoreTimeScale;
        Reset();
    }

    public void Reset() => m_fLastExpireTime = Now;

    /// <summary>True when the interval has passed, which starts the next one.</summary>
    public bool IsExpire() {
        double now = Now;
        if (now < m_fLastExpireTime + m_fExpireTime) return false;
        m_fLastExpireTime = now;
        return true;
    }

    /// <summary>How much of the interval has passed, 0 to 1.</summary>
    public float GetUnExpirePercent() =>
        m_fExpireTime > 0 ? (float)Math.Clamp((Now - m_fLastExpireTime) / m_fExpireTime, 0, 1) : 1;
}
