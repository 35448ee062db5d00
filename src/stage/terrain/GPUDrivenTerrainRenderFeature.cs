/*
 * Hands the kernels to the terrain manager and puts three passes into each view: baking ground,
 * choosing patches and drawing. The bake pass decides whether the view gets terrains at all, and
 * the other two go by its answer, so it has to run first. The terrains themselves belong to the
 * manager; the passes only call it.
 */
using Client.Stage;
using Engine;
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Brings the terrains into the picture of the main camera: bakes ground, chooses patches, draws them.</summary>
[Stored]
public sealed partial class GPUDrivenTerrainRenderFeature : RenderFeature, ITerrainDrawing {
    /// <summary>
    /// The bake pass sets it anew for each view it draws; static, so that the nested passes reach
    /// it without a feature.
    /// </summary>
    static bool b_RenderTerrain;

    /// <summary>The kernels that choose what is drawn.</summary>
    public ComputeProgram? terrainBuildCS;

    readonly GPUDrivenTerrainRuntimeBake m_RuntimeBakePass = new() { Position = PassPosition.BeforeDepth };
    readonly GPUDrivenTerrainBuildPatchJob m_BuildPatchJob = new() { Position = PassPosition.BeforeOpaque };
    readonly GPUDrivenTerrainRenderPass m_GPUDrivenRenderPass = new() { Position = PassPosition.AfterOpaque };

    /// <summary>Moves the drawing; not before the choice of patches.</summary>
    public void SetRenderPassEvent(int position) { if (position >= m_BuildPatchJob.Position) m_GPUDrivenRenderPass.Position = position; }

    /// <summary>
    /// Asking for Instance makes the manager if there is none. It gets the kernels as they are now:
    /// a later change of terrainBuildCS doesn't reach it.
    /// </summary>
    protected override void OnCreated() { if (GPUDrivenTerrainManager.Instance is { } manager) manager.TerrainBuildCS = terrainBuildCS; }
    /// <summary>
    /// Drops all terrains, but the singleton keeps its instance: HasInstance stays true, and the
    /// passes then loop over nothing.
    /// </summary>
    protected override void OnDestroyed() => GPUDrivenTerrainManager.Instance?.Dispose();

    protected override void AddPasses(RenderView view) {
        view.Add(m_RuntimeBakePass);
        view.Add(m_BuildPatchJob);
        view.Add(m_GPUDrivenRenderPass);
    }

    sealed class GPUDrivenTerrainRuntimeBake : RenderPass {
        protected override void Draw(RenderView view, CommandList commands) {
            // HasInstance, unlike Instance, makes no manager just because a view is drawn.
            b_RenderTerrain = GPUDrivenTerrainManager.HasInstance() && view.Camera == Camera.Main;
            if (b_RenderTerrain) GPUDrivenTerrainManager.Instance!.RuntimeBake(view);
        }
    }

    sealed class GPUDrivenTerrainBuildPatchJob : RenderPass {
        protected override void Draw(RenderView view, CommandList commands) { if (b_RenderTerrain) GPUDrivenTerrainManager.Instance!.ScheduleBuildPatchJob(); }
    }

    sealed class GPUDrivenTerrainRenderPass : RenderPass {
        protected override void Draw(RenderView view, CommandList commands) { if (b_RenderTerrain) GPUDrivenTerrainManager.Instance!.Render(view, commands); }
    }
}
