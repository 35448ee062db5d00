/*
 * Blends the tint and the outline width of a puppet on the material copies that PuppetLook puts in
 * place. OnStartPlay borrows the look, each interpolation step writes to it, and stop, reset,
 * removal and destruction give it back through Restore. PuppetLook counts its users, so the
 * earlier look returns only when the last one has ended.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;

namespace UIAnimation;

/// <summary>Changes the tint and the outline of a puppet. Afterwards it looks as before.</summary>
public sealed partial class UIAnimationSpineMaterial() : UIAnimator(1) {
    static readonly List<int> s_tPassesOutlineOn = [0, 1], s_tPassesOutlineOff = [1];
    static readonly ValueName colourName = "_Color", outlineColourName = "_OutlineColor", outlineWidthName = "_OutlineWidth";

    readonly float[] share = new float[1];
    PuppetLook? look;                                   // while it changes it

    [Stored] public PuppetGraphic? m_pkSkeletonGraphic;
    [Stored] public Colour m_kTintColorFrom = Colour.White, m_kTintColorTo = Colour.White;
    [Stored] public bool m_bOutlineEnabled;
    [Stored] public Colour m_kOutlineColor = Colour.Black;
    [Stored] public float m_fOutlineWidthFrom, m_fOutlineWidthTo = 2;

    protected override void OnStartPlay() {
        // Begin counts a user each time but Restore ends only one, so a second Begin here would
        // keep the copies in place.
        if (!m_pkSkeletonGraphic.Alive() || look != null) return;           // a further round
        look = PuppetLook.Begin(m_pkSkeletonGraphic);
        if (look.Display != null && m_pkSkeletonGraphic.DrawnMaterial.Shader.PassCount > 1)
            look.Display.Passes = m_bOutlineEnabled ? s_tPassesOutlineOn : s_tPassesOutlineOff;
    }

    protected override void InternalInterpolate(float t) {
        share[0] = t;
        Interpolate(share);
    }

    protected override void Interpolate(float[] args) {
        if (look == null) return;
        // The share is clamped, so easing can't overshoot the colours or the width. From 0 to 2, a
        // share of 0.25 gives a width of 0.5; without an outline it is 0.
        float f = Calc.Clamp(args[0], 0, 1), width = m_bOutlineEnabled ? Calc.Lerp(m_fOutlineWidthFrom, m_fOutlineWidthTo, f) : 0;
        var colour = ColorX.LerpUnclamped(m_kTintColorFrom, m_kTintColorTo, f, f, f, f);
        if (look.Display.Alive()) look.Display.Colour = colour;
        foreach (var material in look.Copies) {
            // With a display the tint goes to the display's colour instead, so the copies take it
            // only where there is none.
            if (look.Display is null) material.SetColour(colourName, colour);
            material.SetFloat(outlineWidthName, width);
            material.SetColour(outlineColourName, m_kOutlineColor);
        }
    }

    protected override void OnStop() => Restore();
    protected override void OnReset() => Restore();
    public override void OnRemove() => Restore();

    void Restore() {
        look?.End();
        // Forgotten at once, since a reset after a stop would otherwise end the look twice and
        // take away another user's count.
        look = null;
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        Restore();
    }

    public override void OnTargetChanged() { }
    public override string GetTypeSuffix() => "SpineMaterial";
}
