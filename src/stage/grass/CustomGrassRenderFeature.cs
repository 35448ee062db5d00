/*
 * Adds two passes to a view that sees the world: one starts the culling jobs, the other draws what
 * they found. They share no data of their own; both go through GrassRendererManager, whose
 * renderers keep the lists. Culling has to come first, as Render draws from the lists of the
 * latest Culling.
 */
using Client.Stage;
using Engine;
using Engine.Graphics;
using Vexmoor.CustomScene.Runtime.Grass;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>Brings the grass into the picture of each camera that sees the layer of usual things.</summary>
[Stored]
public sealed partial class CustomGrassRenderFeature : RenderFeature {
    readonly CustomGrassCullingPass _grassCullingPass = new() { Position = PassPosition.First };
    readonly CustomGrassRenderPass _grassRenderingPass = new();

    protected override void AddPasses(RenderView view) {
        if (!view.SeesWorld()) return;
        // Set again for each view, so a changed Position of the feature holds from the next view
        // on.
        _grassRenderingPass.Position = Position;
        view.Add(_grassCullingPass);
        view.Add(_grassRenderingPass);
    }

    sealed class CustomGrassCullingPass : RenderPass {
        protected override void Draw(RenderView view, CommandList commands) {
            // Who walks through the grass bends it.
            if (WorldViews.PlayerPlace is { } player) ShaderValues.Global.SetVector(GrassShaderPropertyId.Walker, new(player(), 1));
            ShaderValues.Global.SetFloat(GrassShaderPropertyId.Reach, GrassRenderer.Reach);
            GrassRendererManager.Instance.Culling(view.Camera);
        }
    }

    sealed class CustomGrassRenderPass : RenderPass {
        protected override void Draw(RenderView view, CommandList commands) => GrassRendererManager.Instance.Render(commands);
    }
}
