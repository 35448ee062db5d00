using System.Numerics;
using Client;
using Client.Base;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>The look of a scene; no scene has one yet.</summary>
public class RD_RenderEffectController : Component {
    public static RD_RenderEffectController? Instance => StandIn.Answer<RD_RenderEffectController?>(nameof(RD_RenderEffectController), null);

    public void SetRadialBlurParams(Vector3 kWorldPos, Curve? kIntensityCurve, float fIntensityMax, float m_fDurationTime) { }

    public void SetPostAreaTrigger(int triggerIndex, bool active) { }
}
