using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>All layers with the same mesh and material.</summary>
public struct GrassBatch {
    public int MeshIndex, MaterialIndex;
    public NativeList<GrassBatchElement> Elements;
    /// <summary>Of all layers together.</summary>
    public int NumGrasses;
}
