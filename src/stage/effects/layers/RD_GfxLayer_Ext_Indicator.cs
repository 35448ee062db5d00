using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Shows on the ground where a skill will strike. It is there as long as its effect is.</summary>
public sealed class RD_GfxLayer_Ext_Indicator : RD_GfxLayerBase {
    static readonly ValueName colour = "_Color", scaled = "_ScalColor", highlight = "_HighLightColor", angleOf = "_UV_Angle";

    ShaderValues? Own => RenderComp?.Values;

    public override void Init() { }
    public override void Active(float fAnimationLength) { }
    public override void Deactive() { }
    public override bool Play(float fDeltaTime, bool bAnimationEnd) => true;
    public override bool Pause(float fDeltaTime) => true;

    public override void ChangeColor(Colour color) {
        if (Own is not { } values) return;
        values.SetColour(colour, color);
        values.SetColour(scaled, color);
        values.SetColour(highlight, color);
    }

    public override void ChangeAngle(float angle, bool isActiveSpecialMapping = false) => Own?.SetFloat(angleOf, angle);

    /// <summary>A fan, or a ring with an inner edge. The angle is in degrees.</summary>
    public override void SetFanRing(float outerRadius, float innerRadius, float angle) {
        Own?.SetFloat(m_iSectorInnerRadius, InnerRadiusOf(outerRadius, innerRadius));
        SetOpening(angle);
    }

    internal void SetOpening(float degrees) => Own?.SetFloat(m_iSectorAngle, degrees);
}
