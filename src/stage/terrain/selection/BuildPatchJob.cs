using System.Numerics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>The patches of a final node: those in view join the list of those that are drawn.</summary>
unsafe struct BuildPatchJob : IItemJob {
    const int Most = 16;

    public Vector4 WorldLodParams;
    public uint _MaxLOD;
    public int Node_Patch_Num, MinMaxHeightTextureWidth, LodMapWidth, LodMapHeight;
    public Vector3 _SquareTerrainSize;
    public Matrix4 _ObjectToWorldMatrix;
    public NativeArray<Vector4> _CameraFrustumPlanes, MinMaxHeightTexture;
    public NativeArray<uint> FlagList;
    public NativeArray<UInt4> FinalNodeList;
    public NativeArray<RenderPatch> CulledPatchList;
    public NativeArray<sbyte> _LodMap;

    public void Run(int index) {
        var node = FinalNodeList.Pointer[index];
        int n = Node_Patch_Num, mip = (int)node.z, width = MinMaxHeightTextureWidth >> mip, count = 0;
        float size = GPUDrivenCPUMockUtil.GetNodeSize(_MaxLOD, node.z, WorldLodParams) / n;
        var heights = MinMaxHeightTexture.Pointer + GPUDrivenCPUMockUtil.GetHeightsOffset(MinMaxHeightTextureWidth, mip);
        var found = stackalloc RenderPatch[Most];
        for (int oy = 0; oy < n; oy++)
            for (int ox = 0; ox < n; ox++) {
                var position = new Vector2((node.x * n + ox + 0.5f) * size, (node.y * n + oy + 0.5f) * size);
                if (position.X - size / 2 >= _SquareTerrainSize.X || position.Y - size / 2 >= _SquareTerrainSize.Z) continue;
                if (node.w != 1) {
                    var height = heights[(node.y * n + oy) * width + node.x * n + ox];
                    var bounds = GPUDrivenCPUMockUtil.GetBounds(_ObjectToWorldMatrix, position, size, height.X * _SquareTerrainSize.Y - 0.1f, height.Y * _SquareTerrainSize.Y + 0.1f);
                    uint isCompleteInside = 0;
                    if (GPUDrivenCPUMockUtil.FrustumCull(bounds, _CameraFrustumPlanes, ref isCompleteInside)) continue;
                }
                found[count++] = new() { position = position, lod = node.z, lodTrans = SetLodTrans(node, ox, oy) };
                if (count == Most) Add(found, ref count);
            }
        Add(found, ref count);
    }

    // Several at once, so that threads seldom meet at the counter.
    readonly void Add(RenderPatch* found, ref int count) {
        if (count == 0) return;
        uint slot = Interlocked.Add(ref FlagList.Pointer[3], (uint)count) - (uint)count;
        for (int i = 0; i < count && slot + i < CulledPatchList.Length; i++) CulledPatchList.Pointer[slot + i] = found[i];
        count = 0;
    }

    readonly UInt4 SetLodTrans(UInt4 node, int ox, int oy) {
        int last = Node_Patch_Num - 1, lod = (int)node.z, left = (int)node.x << lod, low = (int)node.y << lod, right = left + (1 << lod) - 1, top = low + (1 << lod) - 1;
        return new(ox == 0 ? Coarser(left - 1, low, lod) : 0, oy == 0 ? Coarser(left, low - 1, lod) : 0, ox == last ? Coarser(right + 1, low, lod) : 0, oy == last ? Coarser(left, top + 1, lod) : 0);
    }

    readonly uint Coarser(int x, int y, int lod) =>
        (uint)x < (uint)LodMapWidth && (uint)y < (uint)LodMapHeight ? (uint)Math.Max(0, _LodMap.Pointer[y * LodMapWidth + x] - lod) : 0;
}
