using Format;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Vexmoor.CustomScene.Runtime.Jobs;

/// <summary>One piece of the world, for a view that looks what it sees of it.</summary>
public unsafe struct CullingInput {
    /// <summary>The view sees none of its layers.</summary>
    public bool ClearVisibleOnly;
    public UnmanagedArrayOffset<BvhNodeData.Unmanaged> BvhNodeData;
    public byte* ByteBuffer;
    public MeshRendererProxy* MeshRenderers;
    public int NumMeshRenderers;
    /// <summary>The bit of its first renderer, a multiple of 64; those of the others follow.</summary>
    public int FirstVisibleIndex;
    /// <summary>The layers that its renderers are on.</summary>
    public uint LayerMask;
}
