using System.Numerics;
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

public partial class GPUDrivenTerrainBase {
    protected internal bool refreshBakeOnce;
    protected internal Vector3 centerPosition;

    public void RuntimeBake(RenderView view) => ScheduleBuildLODJob(view);
}
