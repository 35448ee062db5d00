using Vexmoor.CustomScene.Runtime.Rendering;

namespace Vexmoor.CustomScene.Runtime.Jobs;

/// <summary>A window of a batch, and where the list of its visible instances begins.</summary>
public unsafe struct DrawSource {
    public PointerWrap<BatchInfo> BatchInfo;
    public int Window, FirstInstance, Count, FirstVisible;
}
