/*
 * Sets a byte to 1 for each grass that a view may see. An item is one layer: Run starts at node 0
 * of its tree, and Walk goes down, dropping branches too far off or outside the view, until leaves
 * lead to chunks. It writes only ones, never zeros.
 */
using System.Numerics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Format;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>Walks the tree of each layer, and marks the places of the grass that a view sees.</summary>
public unsafe struct GrassCullingJob : IItemJob {
    public GrassCullingMode CullingMode;
    public NativeArray<GrassCullingJobInput> Inputs;
    public NativeArray<Vector4> FrustumPlanes;
    public Vector3 Eye;
    public byte* CullingOutput;

    public void Run(int index) { if (Inputs[index].Layer.Nodes != null) Walk(Inputs[index], 0, false); }

    void Walk(in GrassCullingJobInput input, int index, bool isInside) {
        if (index < 0) return;
        var node = input.Layer.Nodes + index;
        // Measures to the nearest point of the box: 10 from the centre with an extent of 4 gives
        // 6, and an eye inside gives 0. A Far of 0 or less means no limit.
        if (input.Far > 0 && Vector3.Max(Vector3.Abs(Eye - node->Center) - node->Extents, default).Length() > input.Far) return;
        // A box wholly in view has only children in view, so they skip the planes, though not the
        // distance.
        if (!isInside)
            switch (Runtime.FrustumPlanes.Intersect(FrustumPlanes, new AABB(node->Center, node->Extents))) {
                case Runtime.FrustumPlanes.IntersectResult.Out: return;
                case Runtime.FrustumPlanes.IntersectResult.In: isInside = true; break;
            }
        if (node->DataIndex < 0) {
            Walk(input, node->LeftNode, isInside);
            Walk(input, node->RightNode, isInside);
            return;
        }
        var chunk = input.Layer.Chunks[node->DataIndex];
        if (chunk.GrassCount < 1) return;
        // A chunk counts from the start of its piece: a block at 1000 and an offset of 20 with 8
        // grasses give bytes 1020 to 1027.
        var marks = new Span<byte>(CullingOutput + input.GrassDataOffset + chunk.GrassOffset, chunk.GrassCount);
        if (isInside || CullingMode == GrassCullingMode.Chunk) marks.Fill(1);
        else for (int i = 0; i < marks.Length; i++) if (IsSeen(input, input.Layer.Proxy->Grasses[chunk.GrassOffset + i].Matrix.C3.AsVector3())) marks[i] = 1;
    }

    /// <summary>
    /// Tests a ball whose radius is half the diagonal of the mesh's box.
    /// </summary>
    bool IsSeen(in GrassCullingJobInput input, Vector3 place) =>
        Runtime.FrustumPlanes.Intersect(FrustumPlanes, place + input.GrassBoundsCenter, input.GrassBoundsExtent.Length())
            != Runtime.FrustumPlanes.IntersectResult.Out;
}
