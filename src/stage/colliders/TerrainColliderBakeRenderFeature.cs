using Engine;
using Engine.Graphics;
using Vexmoor.TerrainColliderBake;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Brings the program that works out the heights of colliders. It draws nothing.</summary>
[Stored]
public sealed partial class TerrainColliderBakeRenderFeature : RenderFeature {
    public ComputeProgram? colliderBakeCS;

    protected override void OnCreated() => ColliderBakeContext.Delegates.ComputeShader = () => colliderBakeCS;
    protected override void AddPasses(RenderView view) { }
}
