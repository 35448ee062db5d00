using Engine;
using Engine.Maths;

namespace Client.Stage;

// Hides single parts, or all, at once or over some frames. The role alone knows its colour and which parts are hidden. A fade only takes from its
// opacity, so whatever is done to the role meanwhile is there when the fade ends.
public sealed partial class RD_Visible_UniversalAnimator {
    const int All = -1;

    readonly HashSet<RoleModelPartType> hiddenParts = new(byPart);
    bool m_bRolePartHide, m_bFinishFade = true, m_bFadeTargetState = true;
    int m_iFadeFrame;
    float m_fCurAlpha = 1, m_fPerFadeAlpha;

    // How the whole figure is seen counts for what comes later too.
    bool IsPartShown(RoleModelPartType type) => IsShown && (m_bFadeTargetState || !hiddenParts.Contains(type));

    Colour ColourOf(RoleModelPartType type) => !m_bRolePartHide || hiddenParts.Contains(type) ? Faded : m_TempColor;
    Colour Faded => m_TempColor with { A = m_TempColor.A * m_fCurAlpha };

    public override Colour GetSelfColor() => m_kParent?.GetSelfColor() ?? (m_bRolePartHide ? m_TempColor : Faded);

    void ShowColours() {
        ForAll(this, static (type, part, role) => part.SetPartColor(role.ColourOf(type)));
        if (!m_bRolePartHide) _setShadowColor(new(1, 1, 1, Faded.A));
    }

    /// <summary>0 shows everything, -1 hides everything, any other mask hides the parts whose bits it has. So many frames it takes.</summary>
    public override void HidePart(int partHideMask, int fadeFrame = 0) {
        bool fadesAll = !m_bFinishFade && !m_bRolePartHide;
        switch (partHideMask) {
            case 0 or All when fadeFrame <= 0:
                if (partHideMask == 0) BeSeen();
                ResetFadeParams();
                ChangeVisible(partHideMask == 0);
                break;
            case 0:
                BeSeen();
                Begin(fadeFrame, true, 0);
                ChangeVisible(true);
                break;
            case All when fadesAll && !m_bFadeTargetState:
                break;
            case All:
                ForgetHiddenParts();
                Begin(fadeFrame, false, fadesAll ? m_fCurAlpha : 1);
                break;
            case var _ when fadeFrame <= 0:
                ForAll((partHideMask, m_kPartRenderers), static (type, part, some) => {
                    if (Has(some.partHideMask, type) && some.m_kPartRenderers.ContainsKey(type)) part.ChangeVisible(false);
                });
                break;
            default:
                ForgetHiddenParts();
                foreach (var type in m_kPartRenderers.Keys) if (Has(partHideMask, type)) hiddenParts.Add(type);
                m_bRolePartHide = true;
                Begin(fadeFrame, false, 1);
                break;
        }
    }

    // Whoever comes out of a pool, or was made unseen by his colour, would fade in to nothing.
    void BeSeen() {
        if (m_TempColor.A > 0) return;
        m_TempColor.A = 1;
        ForgetHiddenParts();
    }

    void Begin(int frames, bool shows, float from) {
        (m_bFinishFade, m_iFadeFrame, m_bFadeTargetState, m_fCurAlpha, m_fPerFadeAlpha) = (false, frames, shows, from, (shows ? 1 - from : from) / frames);
        ShowColours();
    }

    void TickFade() {
        if (m_bFinishFade) return;
        if (m_iFadeFrame-- >= 1) {
            m_fCurAlpha = Math.Clamp(m_fCurAlpha + (m_bFadeTargetState ? m_fPerFadeAlpha : -m_fPerFadeAlpha), 0, 1);
            ShowColours();
            return;
        }
        if (m_bFadeTargetState) {                       // whoever was hidden meanwhile stays so
            ResetFadeParams();
            return;
        }
        (m_bFinishFade, m_fCurAlpha) = (true, 1);
        if (m_bRolePartHide) ForAll(this, static (type, part, role) => { if (role.hiddenParts.Contains(type)) part.ChangeVisible(false); });
        else ChangeVisible(false);
        ShowColours();
    }

    /// <summary>Ends a fade, and forgets which parts were hidden.</summary>
    public void ResetFadeParams() {
        ForgetHiddenParts();
        (m_bFinishFade, m_iFadeFrame, m_fCurAlpha, m_fPerFadeAlpha, m_bFadeTargetState) = (true, 0, 1, 0, true);
        ShowColours();
    }

    void ForgetHiddenParts() {
        m_bRolePartHide = false;
        hiddenParts.Clear();
    }
}
