using System.Numerics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>One patch of a final node: if it is in view, it joins the list of those that are drawn.</summary>
unsafe struct BuildPatchJob : IItemJob {
    public Vector4 WorldLodParams;
    public uint _MaxLOD;
    public int Node_Patch_Num, MinMaxHeightTextureWidth, LodMapWidth, LodMapHeight;
    public Vector3 _SquareTerrainSize;
    public Matrix4 _ObjectToWorldMatrix;
    public NativeArray<Vector4> _CameraFrustumPlanes, MinMaxHeightTexture;
    public NativeArray<uint> FlagList;
    public NativeArray<UInt4> FinalNodeList;
    public NativeArray<RenderPatch> CulledPatchList;
    public NativeArray<int> _LodMap;

    public void Run(int index) {
        int n = Node_Patch_Num, r = index % (n * n), ox = r % n, oy = r / n;
        var node = FinalNodeList.Pointer[index / (n * n)];
        float nodeSize = GPUDrivenCPUMockUtil.GetNodeSize(_MaxLOD, node.z, WorldLodParams), size = nodeSize / n;
        var position = new Vector2((node.x * n + ox + 0.5f) * size, (node.y * n + oy + 0.5f) * size);
        if (position.X - size / 2 >= _SquareTerrainSize.X || position.Y - size / 2 >= _SquareTerrainSize.Z) return;
        if (node.w != 1) {
            int mip = (int)node.z, width = MinMaxHeightTextureWidth >> mip;
            var height = MinMaxHeightTexture.Pointer[GPUDrivenCPUMockUtil.GetHeightsOffset(MinMaxHeightTextureWidth, mip) + (node.y * n + oy) * width + node.x * n + ox];
            var bounds = GPUDrivenCPUMockUtil.GetBounds(_ObjectToWorldMatrix, position, size, height.X * _SquareTerrainSize.Y - 0.1f, height.Y * _SquareTerrainSize.Y + 0.1f);
            uint isCompleteInside = 0;
            if (GPUDrivenCPUMockUtil.FrustumCull(bounds, _CameraFrustumPlanes, ref isCompleteInside)) return;
        }
        uint slot = Interlocked.Increment(ref FlagList.Pointer[3]) - 1;
        if (slot < CulledPatchList.Length) CulledPatchList.Pointer[slot] = new() { position = position, lod = node.z, lodTrans = SetLodTrans(node, ox, oy) };
    }

    readonly UInt4 SetLodTrans(UInt4 node, int ox, int oy) {
        int last = Node_Patch_Num - 1, lod = (int)node.z, left = (int)node.x << lod, low = (int)node.y << lod, right = left + (1 << lod) - 1, top = low + (1 << lod) - 1;
        return new(ox == 0 ? Coarser(left - 1, low, lod) : 0, oy == 0 ? Coarser(left, low - 1, lod) : 0, ox == last ? Coarser(right + 1, low, lod) : 0, oy == last ? Coarser(left, top + 1, lod) : 0);
    }

    readonly uint Coarser(int x, int y, int lod) =>
        (uint)x < (uint)LodMapWidth && (uint)y < (uint)LodMapHeight ? (uint)Math.Max(0, _LodMap.Pointer[y * LodMapWidth + x] - lod) : 0;
}
