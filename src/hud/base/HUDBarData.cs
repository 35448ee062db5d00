using System.Numerics;

namespace Client.Hud;

/// <summary>A bar over somebody's head, such as a health bar: how full it is, and what it is drawn with.</summary>
public sealed class HUDBarData {
    public ESpriteName m_eBgSpriteName, m_eBarSpriteName, m_eBarFadeName, m_eBarShieldName, m_eSplitLineName, m_eRoleIcon;
    public Vector3 m_kBgPosition, m_kBarPosition;
    public Vector2 m_kSize, m_kBgSize;
    float m_fValue, m_fFadeValue, m_fSheildValue;

    /// <summary>From 0 to 1, like the others.</summary>
    public float BarValue { get => m_fValue; set => m_fValue = Math.Clamp(value, 0, 1); }
    /// <summary>What was just lost, and fades.</summary>
    public float FadeValue { get => m_fFadeValue; set => m_fFadeValue = Math.Clamp(value, 0, 1); }
    public float SheildValue { get => m_fSheildValue; set => m_fSheildValue = Math.Clamp(value, 0, 1); }

    /// <summary>Empties it; places and sizes stay.</summary>
    public void Reset() {
        (m_fValue, m_fFadeValue, m_fSheildValue) = (0, 0, 0);
        m_eBgSpriteName = m_eBarSpriteName = m_eBarFadeName = m_eBarShieldName = m_eSplitLineName = m_eRoleIcon = ESpriteName.None;
    }
}
