using System.Numerics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Format;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>
/// Goes through the nodes of each level from the coarsest on: each is out of view, split into four for the next pass, or final. Then
/// neighbours are made to differ by one level at most. One job for all passes, since each is shorter than the way to another thread.
/// </summary>
struct BuildLODJob : IJob {
    public Vector4 WorldLodParams;
    public uint _MaxLOD, PassLOD, LastLOD;
    public int lodMapWidth, lodMapHeight, MinMaxHeightTextureWidth;
    public Vector3 _CameraPositionWS;
    public Vector4 _NodeEvaluationC;
    public uint Node_Patch_Num;
    public Vector3 _SquareTerrainSize;
    public Matrix4 _ObjectToWorldMatrix;
    public EvaluateNodeMode _EvaluateNodeMode;
    public float m_CachedkC, m_CachedSqrSplatDistance;
    public NativeArray<Vector4> _CameraFrustumPlanes, MinMaxHeightTexture;
    public NativeArray<uint> FlagList;
    public NativeArray<UInt2> ConsumeNodeListA, AppendNodeList, SpareNodeList;
    public NativeArray<UInt4> AppendFinalNodeList;
    public NativeArray<sbyte> _LodMap;

    public void Run() {
        if (LastLOD > _MaxLOD) return;
        for (PassLOD = _MaxLOD; ; PassLOD--) {
            ChooseNodes();
            if (PassLOD <= LastLOD) break;
            (FlagList[0], FlagList[1]) = (FlagList[1], 0);
            (ConsumeNodeListA, AppendNodeList, SpareNodeList) = (AppendNodeList, SpareNodeList, AppendNodeList);       // by turns
        }
        if (PassLOD != 0 || _EvaluateNodeMode != EvaluateNodeMode.DistanceToCamera) return;
        EnforceLodTransitions();
        RebuildLodNodes();
    }

    readonly unsafe void ChooseNodes() {
        int mip = (int)PassLOD + BitOperations.Log2(Node_Patch_Num), width = MinMaxHeightTextureWidth >> mip;
        var heights = MinMaxHeightTexture.Pointer + GPUDrivenCPUMockUtil.GetHeightsOffset(MinMaxHeightTextureWidth, mip);
        float size = GPUDrivenCPUMockUtil.GetNodeSize(_MaxLOD, PassLOD, WorldLodParams), half = size / 2;
        uint count = PassLOD == _MaxLOD ? (uint)ConsumeNodeListA.Length : FlagList[0] * 4, split = 0, final = FlagList[2];
        for (int k = 0; k < count; k++) {
            var node = ConsumeNodeListA.Pointer[k];
            var centre = new Vector2(node.x + 0.5f, node.y + 0.5f) * size;
            if (centre.X - half >= _SquareTerrainSize.X || centre.Y - half >= _SquareTerrainSize.Z) continue;       // beyond the edge
            var height = heights[node.y * width + node.x];
            var bounds = GPUDrivenCPUMockUtil.GetBounds(_ObjectToWorldMatrix, centre, half, height.X * _SquareTerrainSize.Y, height.Y * _SquareTerrainSize.Y);
            uint isCompleteInside = 1;
            if (GPUDrivenCPUMockUtil.FrustumCull(bounds, _CameraFrustumPlanes, ref isCompleteInside)) continue;
            if (PassLOD != LastLOD && IsTooCoarse(bounds, centre, size, height)) {
                uint at = split++ * 4;
                if (at + 3 >= AppendNodeList.Length) continue;
                var to = AppendNodeList.Pointer + at;
                var (x, y) = (node.x * 2, node.y * 2);
                (to[0], to[1], to[2], to[3]) = (new(x, y), new(x + 1, y), new(x, y + 1), new(x + 1, y + 1));
            } else {
                if (final < AppendFinalNodeList.Length) AppendFinalNodeList.Pointer[final++] = new(node.x, node.y, PassLOD, isCompleteInside);
                Mark(node.x, node.y, PassLOD, (int)PassLOD);
            }
        }
        (FlagList.Pointer[1], FlagList.Pointer[2]) = (split, final);
    }

    readonly bool IsTooCoarse(in Bounds bounds, Vector2 centre, float size, Vector4 height) {
        if (_EvaluateNodeMode == EvaluateNodeMode.ScreenPercentage)
            return Vector3.Distance(_CameraPositionWS, _ObjectToWorldMatrix.Point(new(centre.X, height.Y * _SquareTerrainSize.Y, centre.Y))) < _NodeEvaluationC.X * size;
        float error = height.Z * _SquareTerrainSize.Y + height.W * 0.00390625f;
        if (m_CachedSqrSplatDistance != 0) return m_CachedSqrSplatDistance * error > m_CachedkC;
        var away = Vector3.Max(Vector3.Abs(_CameraPositionWS - bounds.Center) - Vector3.Abs(bounds.Extent), default);
        return away.LengthSquared() < m_CachedkC * m_CachedkC * error * error;
    }

    // A node writes its level, or a finer one that it must have, to all of its places in the map.
    readonly unsafe void Mark(uint x, uint y, uint lod, int value) {
        int side = 1 << (int)lod, left = (int)x << (int)lod, low = (int)y << (int)lod;
        for (int row = low; row < low + side; row++) new Span<sbyte>(_LodMap.Pointer + row * lodMapWidth + left, side).Fill((sbyte)value);
    }

    // From fine to coarse. What is finer than a node of this level may only have neighbours of this level or finer. Every final node, and
    // every one that has become finer, makes its parent such a place; the lists of the passes are free by now and hold them.
    readonly unsafe void EnforceLodTransitions() {
        uint finals = FlagList[2], finer = 0;
        for (uint lod = 1; lod < _MaxLOD; lod++) {
            uint before = finer;
            finer = 0;
            var (from, to) = (lod & 1) != 0 ? (ConsumeNodeListA, AppendNodeList) : (AppendNodeList, ConsumeNodeListA);
            for (uint i = 0; i < before; i++) Refine(from.Pointer[i], lod, to, ref finer);
            for (uint i = 0; i < finals; i++) {
                var node = AppendFinalNodeList.Pointer[i];
                if (node.z == lod - 1) Refine(new(node.x >> 1, node.y >> 1), lod, to, ref finer);
            }
        }
    }

    readonly void Refine(UInt2 node, uint lod, NativeArray<UInt2> refined, ref uint count) {
        Neighbour(node.x - 1, node.y, lod, refined, ref count);
        Neighbour(node.x + 1, node.y, lod, refined, ref count);
        Neighbour(node.x, node.y - 1, lod, refined, ref count);
        Neighbour(node.x, node.y + 1, lod, refined, ref count);
    }

    // Each quarter of the neighbour's parent is all of one level, or already fine enough.
    readonly unsafe void Neighbour(uint x, uint y, uint lod, NativeArray<UInt2> refined, ref uint count) {
        if (x > int.MaxValue || y > int.MaxValue || x << (int)lod >= lodMapWidth || y << (int)lod >= lodMapHeight) return;
        bool isRefined = false;
        for (uint quarter = 0; quarter < 4; quarter++) {
            uint qx = (x & ~1u) + (quarter & 1), qy = (y & ~1u) + (quarter >> 1);
            if (_LodMap.Pointer[(qy << (int)lod) * lodMapWidth + (qx << (int)lod)] <= lod) continue;
            Mark(qx, qy, lod, (int)lod);
            isRefined = true;
        }
        if (isRefined && count < refined.Length) refined.Pointer[count++] = new(x >> 1, y >> 1);
    }

    // Nodes that had to become finer are replaced by the smaller ones that the map shows now.
    readonly unsafe void RebuildLodNodes() {
        uint finals = FlagList[2], end = finals;
        for (uint i = 0; i < finals; i++) {
            var node = AppendFinalNodeList.Pointer[i];
            if (_LodMap.Pointer[(node.y << (int)node.z) * lodMapWidth + (node.x << (int)node.z)] == node.z) continue;
            uint at = i;
            Collect(node, ref at, ref end);
        }
        FlagList[2] = Math.Min(end, (uint)AppendFinalNodeList.Length);
    }

    // The first takes the place of the old node, the others come last.
    readonly unsafe void Collect(UInt4 node, ref uint at, ref uint end) {
        if (node.z > 0 && _LodMap.Pointer[(node.y << (int)node.z) * lodMapWidth + (node.x << (int)node.z)] != node.z) {
            for (uint child = 0; child < 4; child++) Collect(new(node.x * 2 + (child & 1), node.y * 2 + (child >> 1), node.z - 1, node.w), ref at, ref end);
            return;
        }
        if (at == uint.MaxValue) at = end++;
        if (at < AppendFinalNodeList.Length) AppendFinalNodeList.Pointer[at] = node;
        at = uint.MaxValue;
    }
}
