/*
 * Switches on a keyword in the quad material of the puppet's display and moves a progress value
 * there from step to step. It makes no copy of that material, so Restore has to switch the keyword
 * off and set the progress to 0 again. Stop, reset, removal and destruction all lead there.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;

namespace UIAnimation;

/// <summary>Lets a colour run over a puppet that is drawn into a texture; the shader of its quad says from where.</summary>
public sealed partial class UIAnimationSpineTint() : UIAnimator(1) {
    const string keyword = "ENABLE_DIRECTIONAL_TINT";
    static readonly ValueName colourName = "_TintColor", progressName = "_TintProgress";

    readonly float[] share = new float[1];
    Material? m_pkQuadMaterial;

    [Stored] public PuppetGraphic? m_pkSkeletonGraphic;
    [Stored] public Colour m_kTintColor = new(1, 0, 0, 1);

    protected override void OnStartPlay() {
        // Without a display or a living quad material nothing is switched on.
        if (!m_pkSkeletonGraphic.Alive() || m_pkSkeletonGraphic.SceneObject.Get<PuppetDisplay>()?.QuadMaterial is not { } material || !material.Alive()) return;
        m_pkQuadMaterial = material;
        material.SetKeyword(keyword, true);
        material.SetColour(colourName, m_kTintColor);
        material.SetFloat(progressName, 0);
    }

    protected override void InternalInterpolate(float t) {
        share[0] = t;
        Interpolate(share);
    }

    /// <summary>
    /// The share isn't clamped: an eased value of 1.1 reaches the shader as 1.1.
    /// </summary>
    protected override void Interpolate(float[] args) { if (m_pkQuadMaterial.Alive()) m_pkQuadMaterial.SetFloat(progressName, args[0]); }

    protected override void OnStop() => Restore();
    protected override void OnReset() => Restore();
    public override void OnRemove() => Restore();

    void Restore() {
        if (m_pkQuadMaterial.Alive()) {
            m_pkQuadMaterial.SetKeyword(keyword, false);
            m_pkQuadMaterial.SetFloat(progressName, 0);
        }
        // Once forgotten, late steps and further restores do nothing until the next start finds
        // the material again.
        m_pkQuadMaterial = null;
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        Restore();
    }

    public override void OnTargetChanged() { }
    public override string GetTypeSuffix() => "SpineTint";
}
