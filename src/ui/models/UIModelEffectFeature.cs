/*
 * Turns global fog off and sets a global depth value to 0 for one view: AddPasses keeps the old
 * values in two fields and Finish puts them back, so the two calls must alternate.
 */
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Before the models of panels are drawn: clears the air round them, and works out where each may be seen.</summary>
[Stored]
public sealed partial class UIModelEffectFeature : RenderFeature {
    const string fog = "ENABLE_FOG";
    static readonly ValueName openLDepth = "_OpenLDepth";

    bool hadFog;
    float previousDepth;

    public UIModelEffectFeature() => (Name, Position) = ("UIModelEffect", PassPosition.BeforeOpaque);

    protected override void AddPasses(RenderView view) {
        base.AddPasses(view);
        view.LeaveOutFog();
        (hadFog, previousDepth) = (ShaderValues.Global.HasKeyword(fog), ShaderValues.Global.GetFloat(openLDepth));
        // Only after both old values are read, or Finish would restore false and 0.
        ShaderValues.Global.SetKeyword(fog, false);
        ShaderValues.Global.SetFloat(openLDepth, 0);
        // The test counts bindings, so one on a hidden panel passes too; sorting then leaves its
        // model out.
        if (Scene.Find<UIModelRenderManager>() is { } models && models.ModelCameraNeedShow()) models.ExcuteCanvasLayerRender();
    }

    protected override void Finish(RenderView view) {
        ShaderValues.Global.SetKeyword(fog, hadFog);
        ShaderValues.Global.SetFloat(openLDepth, previousDepth);
    }
}
