using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;

namespace UIAnimation;

/// <summary>Changes the tint and the outline of a puppet. Afterwards it looks as before.</summary>
public sealed partial class UIAnimationSpineMaterial() : UIAnimator(1) {
    static readonly MaterialPool s_tMaterialPool = new();
    static readonly List<int> s_tPassesOutlineOn = [0, 1], s_tPassesOutlineOff = [1];
    static readonly ValueName colourName = "_Color", outlineColourName = "_OutlineColor", outlineWidthName = "_OutlineWidth";

    readonly float[] share = new float[1];
    readonly DisplayLoan loan = new(s_tMaterialPool);
    PuppetGraphic? changed;                             // whose own material a copy stands for
    Material? m_pkInstanceMaterial, m_pkOriginalMaterial;

    [Stored] public PuppetGraphic? m_pkSkeletonGraphic;
    [Stored] public Colour m_kTintColorFrom = Colour.White, m_kTintColorTo = Colour.White;
    [Stored] public bool m_bOutlineEnabled;
    [Stored] public Colour m_kOutlineColor = Colour.Black;
    [Stored] public float m_fOutlineWidthFrom, m_fOutlineWidthTo = 2;

    protected override void OnStartPlay() {
        if (!m_pkSkeletonGraphic.Alive() || loan.Display != null || changed != null) return;        // a further round
        if (m_pkSkeletonGraphic.SceneObject.Get<PuppetDisplay>() is { } display) {
            loan.Begin(display);
            if (m_pkSkeletonGraphic.DrawnMaterial.Shader.PassCount > 1) display.Passes = m_bOutlineEnabled ? s_tPassesOutlineOn : s_tPassesOutlineOff;
            return;
        }
        changed = m_pkSkeletonGraphic;
        m_pkOriginalMaterial = changed.Material;
        changed.Material = m_pkInstanceMaterial = s_tMaterialPool.Take(changed.DrawnMaterial);
    }

    protected override void InternalInterpolate(float t) {
        share[0] = t;
        Interpolate(share);
    }

    protected override void Interpolate(float[] args) {
        float f = Calc.Clamp(args[0], 0, 1), width = m_bOutlineEnabled ? Calc.Lerp(m_fOutlineWidthFrom, m_fOutlineWidthTo, f) : 0;
        var colour = ColorX.LerpUnclamped(m_kTintColorFrom, m_kTintColorTo, f, f, f, f);
        if (loan.Display.Alive()) {
            loan.Display.Colour = colour;
            foreach (var material in loan.Copies) SetOutline(material, width);
        }
        if (!m_pkInstanceMaterial.Alive()) return;
        m_pkInstanceMaterial.SetColour(colourName, colour);
        SetOutline(m_pkInstanceMaterial, width);
    }

    void SetOutline(Material material, float width) {
        material.SetFloat(outlineWidthName, width);
        material.SetColour(outlineColourName, m_kOutlineColor);
    }

    protected override void OnStop() => Restore();
    protected override void OnReset() => Restore();
    public override void OnRemove() => Restore();

    void Restore() {
        loan.End();
        if (changed == null) return;
        if (changed.Alive()) changed.Material = m_pkOriginalMaterial;
        s_tMaterialPool.GiveBack(m_pkInstanceMaterial);
        (changed, m_pkInstanceMaterial, m_pkOriginalMaterial) = (null, null, null);
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        Restore();
    }

    public override void OnTargetChanged() { }
    public override string GetTypeSuffix() => "SpineMaterial";
}
