using Format;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>A layer of the grass of a piece: a run of its grasses, and the tree over their chunks.</summary>
public unsafe struct GrassBatchElement {
    public GrassProxy* Proxy;
    public int GrassLayerIndex, GrassOffset, GrassCount, NodeCount;
    public BvhNodeData.Unmanaged* Nodes;
    public GrassChunkData.Unmanaged* Chunks;
}
