using Engine;
using Engine.Maths;

namespace Client.Stage;

// Hides single parts, or all, at once or over some frames.
public sealed partial class RD_Visible_UniversalAnimator {
    const int All = -1;

    readonly Dictionary<RoleModelPartType, Colour> m_kChangePartColorPair = new(byPart);        // what a hide of parts has hidden, as it was
    bool m_bRolePartHide, m_bFinishFade = true, m_bFadeTargetState = true;
    int m_iFadeFrame;
    float m_fCurAlpha = 1, m_fPerFadeAlpha, fullAlpha = 1;

    // How the whole figure is seen counts for what comes later too.
    bool IsPartShown(RoleModelPartType type) => IsShown && !(m_bRolePartHide && m_kChangePartColorPair.ContainsKey(type));

    /// <summary>0 shows everything, -1 hides everything, any other mask hides the parts whose bits it has. So many frames it takes.</summary>
    public override void HidePart(int partHideMask, int fadeFrame = 0) {
        bool hidesAll = !m_bFinishFade && !m_bRolePartHide && !m_bFadeTargetState;
        if (partHideMask == All && fadeFrame > 0 && hidesAll) return;
        float alpha = m_bFinishFade ? 1 : Math.Clamp(m_fCurAlpha, 0, 1);
        if (m_bFinishFade) RestoreFadeColours();
        switch (partHideMask) {
            case 0 when fadeFrame > 0:
                ChangeVisible(true);
                Begin(fadeFrame, true, 0);
                break;
            case 0 or All when fadeFrame <= 0:
                RestoreFadeColours();
                ResetFadeParams();
                ChangeVisible(partHideMask == 0);
                break;
            case All:
                if (m_bRolePartHide) {
                    RestoreFadeColours();
                    (m_bRolePartHide, alpha) = (false, 1);
                    m_kChangePartColorPair.Clear();
                }
                Begin(fadeFrame, false, alpha);
                break;
            default:
                HideSome(partHideMask, fadeFrame);
                break;
        }
    }

    void HideSome(int mask, int frames) {
        if (frames <= 0) {
            RestoreFadeColours();
            ForAll((mask, m_kPartRenderers), static (type, part, some) => {
                if (Has(some.mask, type) && some.m_kPartRenderers.ContainsKey(type)) part.ChangeVisible(false);
            });
            return;
        }
        RestoreFadeColours();
        m_kChangePartColorPair.Clear();
        foreach (var (type, part) in m_kPartRenderers) if (Has(mask, type)) m_kChangePartColorPair.Add(type, part.Colour);
        m_bRolePartHide = true;
        Begin(frames, false, 1);
    }

    void Begin(int frames, bool shows, float from) {
        if (m_bFinishFade) fullAlpha = m_TempColor.A;
        (m_bFinishFade, m_iFadeFrame, m_bFadeTargetState, m_fCurAlpha, m_fPerFadeAlpha) = (false, frames, shows, from, (shows ? 1 - from : from) / frames);
    }

    void TickFade() {
        if (m_bFinishFade) return;
        if (m_iFadeFrame >= 1) {
            m_iFadeFrame--;
            m_fCurAlpha += m_bFadeTargetState ? m_fPerFadeAlpha : -m_fPerFadeAlpha;
            if (!m_bRolePartHide) SetRenderColor(m_TempColor.R, m_TempColor.G, m_TempColor.B, m_fCurAlpha * fullAlpha);
            else foreach (var (type, colour) in m_kChangePartColorPair) GetPart(type)?.SetPartColor(colour with { A = m_fCurAlpha * colour.A });
            return;
        }
        m_bFinishFade = true;
        if (!m_bRolePartHide) ChangeVisible(m_bFadeTargetState);
        else foreach (var type in m_kChangePartColorPair.Keys) GetPart(type)?.ChangeVisible(m_bFadeTargetState);
        RestoreFadeColours();
        if (m_bFadeTargetState) ResetFadeParams();
    }

    // As they were before the fade.
    void RestoreFadeColours() {
        if (m_bRolePartHide) foreach (var (type, colour) in m_kChangePartColorPair) GetPart(type)?.SetPartColor(colour);
        else if (m_fCurAlpha != 1) SetRenderColor(m_TempColor.R, m_TempColor.G, m_TempColor.B, fullAlpha);
        m_fCurAlpha = 1;
    }

    /// <summary>Ends a fade, and forgets which parts were hidden.</summary>
    public void ResetFadeParams() {
        (m_bRolePartHide, m_bFinishFade, m_iFadeFrame, m_fCurAlpha, m_fPerFadeAlpha, m_bFadeTargetState) = (false, true, 0, 1, 0, true);
        m_kChangePartColorPair.Clear();
    }
}
