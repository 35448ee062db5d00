using System.Numerics;
using System.Runtime.CompilerServices;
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
    public FrustumPlanes _CameraFrustumPlanes;
    public NativeArray<Vector4> MinMaxHeightTexture;
    public NativeArray<uint> FlagList;
    public NativeArray<UInt4> FinalNodeList;
    public NativeArray<RenderPatch> CulledPatchList;
    public NativeArray<sbyte> _LodMap;

    [SkipLocalsInit]
    public void Run(int index) {
        var node = FinalNodeList.Pointer[index];
        int n = Node_Patch_Num, mip = (int)node.z, width = MinMaxHeightTextureWidth >> mip, count = 0;
        float size = GPUDrivenCPUMockUtil.GetNodeSize(_MaxLOD, node.z, WorldLodParams) / n;
        var heights = MinMaxHeightTexture.Pointer + GPUDrivenCPUMockUtil.GetHeightsOffset(MinMaxHeightTextureWidth, mip);
        var beyond = SetLodTrans(node);
        var found = stackalloc RenderPatch[Most];
        for (int oy = 0; oy < n; oy++)
            for (int ox = 0; ox < n; ox++) {
                var position = new Vector2((node.x * n + ox + 0.5f) * size, (node.y * n + oy + 0.5f) * size);
                if (position.X - size / 2 >= _SquareTerrainSize.X || position.Y - size / 2 >= _SquareTerrainSize.Z) continue;
                if (node.w != 1) {
                    var height = heights[(node.y * n + oy) * width + node.x * n + ox];
                    var bounds = GPUDrivenCPUMockUtil.GetBounds(_ObjectToWorldMatrix, position, size, height.X * _SquareTerrainSize.Y - 0.1f, height.Y * _SquareTerrainSize.Y + 0.1f);
                    if (!_CameraFrustumPlanes.Sees(bounds.Center, Vector3.Abs(bounds.Extent), out _)) continue;
                }
                found[count++] = new() { position = position, lod = node.z, lodTrans = new(ox == 0 ? beyond.x : 0, oy == 0 ? beyond.y : 0, ox == n - 1 ? beyond.z : 0, oy == n - 1 ? beyond.w : 0) };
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

    // How much coarser the ground is beyond each edge of the node.
    readonly UInt4 SetLodTrans(UInt4 node) {
        int lod = (int)node.z, left = (int)node.x << lod, low = (int)node.y << lod, side = 1 << lod;
        return new(Coarser(left - 1, low, lod), Coarser(left, low - 1, lod), Coarser(left + side, low, lod), Coarser(left, low + side, lod));
    }

    readonly uint Coarser(int x, int y, int lod) =>
        (uint)x < (uint)LodMapWidth && (uint)y < (uint)LodMapHeight ? (uint)Math.Max(0, _LodMap.Pointer[y * LodMapWidth + x] - lod) : 0;
}
