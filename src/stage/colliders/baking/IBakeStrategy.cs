using Engine.Graphics;

namespace Vexmoor.TerrainColliderBake;

/// <summary>A way to make meshes out of heights, while frames go on.</summary>
public interface IBakeStrategy {
    void StartBake(MeshBakeInfo meshBakeInfo, int slotIndex);
    /// <summary>Hands over the meshes that are ready, and none for slots whose bake has failed.</summary>
    void CheckCompletion(Action<int, Mesh?> onMeshCreated);
    void Cancel(int slotIndex);
    void Clear();
}
