using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;
using Format;

namespace Vexmoor.CustomScene.Runtime.Jobs;

/// <summary>Walks the tree of each piece, and sets the bits of the renderers that a view sees.</summary>
public unsafe struct MeshRendererCullingJob : IItemJob {
    public NativeArray<CullingInput> CullingInputs;
    public ulong* CullingOutputs;
    public PlanesSideBySide* CullingFrustumPlanes;
    public uint CullingLayerMask;
    public Horizon Horizon;
    /// <summary>Becomes 1 with the first that is seen.</summary>
    public int* SeesAny;

    public void Run(int index) {
        var input = CullingInputs[index];
        new Span<ulong>(CullingOutputs + input.FirstVisibleIndex / 64, (input.NumMeshRenderers + 63) / 64).Clear();
        if (!input.ClearVisibleOnly && input.BvhNodeData.GetLength(input.ByteBuffer) > 0)
            Process(input, *CullingFrustumPlanes, input.BvhNodeData.GetStorageBuffer(input.ByteBuffer), 0);
    }

    void Process(in CullingInput input, in PlanesSideBySide planes, BvhNodeData.Unmanaged* nodes, int index) {
        var node = nodes + index;
        if (IsHidden(input, node->DataIndex)) return;
        switch (planes.Intersect(node->Center, node->Extents)) {
            case FrustumPlanes.IntersectResult.In: Add(input, nodes, index); break;
            case FrustumPlanes.IntersectResult.Partial when node->DataIndex >= 0: Add(input, nodes, index); break;
            case FrustumPlanes.IntersectResult.Partial when !Horizon.Hides(node->Center, node->Extents):
                if (node->LeftNode >= 0) Process(input, planes, nodes, node->LeftNode);
                if (node->RightNode >= 0) Process(input, planes, nodes, node->RightNode);
                break;
        }
    }

    // Everything below a node that neither hills nor occluders hide.
    void Add(in CullingInput input, BvhNodeData.Unmanaged* nodes, int index) {
        while (index >= 0) {
            var node = nodes + index;
            if (Horizon.Hides(node->Center, node->Extents)) return;
            if ((uint)node->DataIndex < (uint)input.NumMeshRenderers) {
                int bit = input.FirstVisibleIndex + node->DataIndex;
                if (IsHidden(input, node->DataIndex)) return;
                CullingOutputs[bit >> 6] |= 1ul << bit;
                if (*SeesAny == 0) *SeesAny = 1;        // only once: other threads read it, too
                return;
            }
            if (node->LeftNode >= 0) Add(input, nodes, node->LeftNode);
            index = node->RightNode;
        }
    }

    // A renderer on a layer that the view doesn't see. Most views see all layers of a piece, and needn't look.
    bool IsHidden(in CullingInput input, int renderer) =>
        (input.LayerMask & ~CullingLayerMask) != 0
        && (uint)renderer < (uint)input.NumMeshRenderers
        && (CullingLayerMask >> input.MeshRenderers[renderer].Layer & 1) == 0;
}
