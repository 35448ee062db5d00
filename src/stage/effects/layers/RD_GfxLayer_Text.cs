/*
 * Fades a label in by raising its alpha from 0 to 1 after a delay. Init and Active note the start
 * time, from which Play works out the alpha.
 */
using Engine;
using Engine.UI;

namespace Client.Stage;

/// <summary>Words that fade in.</summary>
public sealed partial class RD_GfxLayer_Text : RD_GfxLayerBase {
    /// <summary>Seconds that it takes.</summary>
    [Stored] public float m_fDuration;
    /// <summary>Seconds until it begins.</summary>
    [Stored] public float m_fStartFadeTime;
    [Stored] public float m_fStartLoopTime;
    [Stored] public Label? m_kTMP;

    public override void Init() {
        _ = Length;                                     // before its window moves
        m_fStarTime = Now;
    }

    public override void Active(float fAnimationLength) {
        m_fStarTime = Now;
        Fade(0);
    }

    public override void Deactive() => Fade(0);

    public override bool GetNeedUpdate() => true;

    /// <summary>False once all of it is seen.</summary>
    public override bool Play(float fDeltaTime, bool bAnimationEnd) {
        // Despite its name, fDeltaTime is used as a point in time: start 10, delay 1 and time 12
        // leave 1 second passed.
        float passed = fDeltaTime - m_fStarTime - m_fStartFadeTime;
        // With a duration of 0 the comparison fails, so alpha becomes 1 without a division by
        // zero.
        if (passed > 0) Fade(passed < m_fDuration ? passed / m_fDuration : 1);
        return passed <= m_fDuration;
    }

    protected override void OnEnabled() => m_kTMP ??= SceneObject.Get<Label>();

    void Fade(float alpha) { if (m_kTMP.Alive()) m_kTMP.Colour = m_kTMP.Colour with { A = alpha }; }
}
