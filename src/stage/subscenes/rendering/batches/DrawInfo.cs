namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>A part of a mesh renderer with its material: one instance of a batch.</summary>
public unsafe struct DrawInfo {
    /// <summary>None while it is in no batch.</summary>
    public BatchInfo* BatchInfo;
    public int IndexInBatch;
    public MeshRendererProxy* MeshRendererProxy;
    public uint BatchMaterialID;
    /// <summary>That of the record.</summary>
    public ulong MaterialID;
    /// <summary>The GPU doesn't have its data yet.</summary>
    public bool Dirty;
    public int SubMeshIndex;
    /// <summary>0 without a material: it is never drawn.</summary>
    public int NumSubMeshes;
}
