/*
 * Sends the value of a curve to the directional light at each step, under an id that is asked for
 * once and then kept. Active enables the component and Deactive disables it, which leads to
 * OnDisabled, where the light is given 0.
 */
using Engine;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Lets the light of the scene flicker, as lightning does.</summary>
public sealed partial class RD_GfxLayer_Flicker : RD_GfxLayerBase {
    /// <summary>How much brighter it is, by the seconds since the effect began.</summary>
    [Stored] public Curve? m_kFlickerCurve;

    [Kept("each layer has its own")] int? m_iModifierId;

    public override partial void Renew();

    public override void Active(float fAnimationLength) {
        base.Active(fAnimationLength);
        Enabled = true;
    }

    public override bool GetNeedUpdate() => true;

    public override bool Play(float fDeltaTime, bool bAnimationEnd) {
        if (m_kFlickerCurve != null && EnabledInTree) Shine(m_kFlickerCurve.At(fDeltaTime - m_fStarTime));
        // Stays true after the window has ended, so the end isn't told from here.
        return true;
    }

    public override void Deactive() {
        Enabled = false;
        base.Deactive();
    }

    /// <summary>
    /// Sending 0 takes back this layer's share, also when its object is switched off without
    /// Deactive. Without an id nothing was sent, and none is asked for just to send 0.
    /// </summary>
    protected override void OnDisabled() { if (m_iModifierId != null) Shine(0); }

    void Shine(float strength) {
        m_iModifierId ??= RD_RenderEffectController.GetDirectionLightControlId();
        RD_RenderEffectController.Instance?.ModifyDirectionLightStrength(m_iModifierId.Value, strength);
    }
}
