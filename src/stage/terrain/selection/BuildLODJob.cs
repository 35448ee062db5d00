using System.Numerics;
using System.Runtime.CompilerServices;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Format;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>
/// Goes down from the coarsest nodes: each is out of view, split into four, or final. Then neighbours are made to differ by one level at most.
/// One job for all of it, since each step is shorter than the way to another thread.
/// </summary>
unsafe struct BuildLODJob : IJob {
    const int MostLevels = 16;

    public Vector4 WorldLodParams;
    public uint _MaxLOD, LastLOD;
    public int lodMapWidth, lodMapHeight, MinMaxHeightTextureWidth;
    public Vector3 _CameraPositionWS;
    public Vector4 _NodeEvaluationC;
    public uint Node_Patch_Num;
    public Vector3 _SquareTerrainSize;
    public Matrix4 _ObjectToWorldMatrix;
    public EvaluateNodeMode _EvaluateNodeMode;
    public float m_CachedkC, m_CachedSqrSplatDistance;
    public FrustumPlanes _CameraFrustumPlanes;
    public NativeArray<Vector4> MinMaxHeightTexture;
    public NativeArray<uint> FlagList;
    public NativeArray<UInt2> nodeListA, nodeListB;     // those that have become finer, by turns
    public NativeArray<UInt4> AppendFinalNodeList;
    public NativeArray<sbyte> _LodMap;

    // What all nodes of a level share.
    struct Level {
        public Vector4* Heights;
        public int Width;
        public float Side;
        public Vector3 HalfSide;                        // in the world, without the height
    }

    Level* levels;
    Vector3 right, up, forward, corner;
    uint finals;

    public void Run() {
        _LodMap.Span.Fill(-1);
        if (LastLOD > _MaxLOD) return;
        var places = stackalloc Level[MostLevels];
        levels = places;
        var toWorld = _ObjectToWorldMatrix;
        (right, up, forward, corner) = (toWorld.Direction(Vector3.UnitX), toWorld.Direction(Vector3.UnitY), toWorld.Direction(Vector3.UnitZ), toWorld.Point(default));
        for (uint lod = 0; lod <= _MaxLOD; lod++) {
            int mip = (int)lod + BitOperations.Log2(Node_Patch_Num);
            float side = GPUDrivenCPUMockUtil.GetNodeSize(_MaxLOD, lod, WorldLodParams);
            levels[lod] = new() { Heights = MinMaxHeightTexture.Pointer + GPUDrivenCPUMockUtil.GetHeightsOffset(MinMaxHeightTextureWidth, mip), Width = MinMaxHeightTextureWidth >> mip, Side = side, HalfSide = (right + forward) * (side / 2) };
        }
        for (uint x = 0; x < lodMapWidth >> (int)_MaxLOD; x++) for (uint y = 0; y < lodMapHeight >> (int)_MaxLOD; y++) Choose(x, y, _MaxLOD, false);
        if (LastLOD == 0 && _EvaluateNodeMode == EvaluateNodeMode.DistanceToCamera && EnforceLodTransitions()) RebuildLodNodes();
        FlagList[2] = finals;
    }

    // What lies in a node that is wholly in view is so too.
    void Choose(uint x, uint y, uint lod, bool isInside) {
        ref readonly var level = ref levels[lod];
        float side = level.Side, left = x * side, low = y * side;
        if (left >= _SquareTerrainSize.X || low >= _SquareTerrainSize.Z) return;                    // beyond the edge
        var height = level.Heights[y * level.Width + x];
        float lowest = height.X * _SquareTerrainSize.Y, highest = height.Y * _SquareTerrainSize.Y;
        var centre = corner + right * (left + side / 2) + forward * (low + side / 2) + up * ((lowest + highest) / 2);
        var extent = Vector3.Abs(level.HalfSide + up * ((highest - lowest) / 2));
        if (!isInside && !_CameraFrustumPlanes.Sees(centre, extent, out isInside)) return;
        if (lod != LastLOD && IsTooCoarse(centre, extent, side, height, highest - (lowest + highest) / 2)) {
            Choose(x * 2, y * 2, lod - 1, isInside);
            Choose(x * 2 + 1, y * 2, lod - 1, isInside);
            Choose(x * 2, y * 2 + 1, lod - 1, isInside);
            Choose(x * 2 + 1, y * 2 + 1, lod - 1, isInside);
            return;
        }
        AppendFinalNodeList.Pointer[finals++] = new(x, y, lod, isInside ? 1u : 0);                 // there is a place for each of the finest nodes
        Mark(x, y, lod, (sbyte)lod);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly bool IsTooCoarse(Vector3 centre, Vector3 extent, float size, Vector4 height, float toTop) {
        if (_EvaluateNodeMode == EvaluateNodeMode.ScreenPercentage) return Vector3.Distance(_CameraPositionWS, centre + up * toTop) < _NodeEvaluationC.X * size;
        float error = height.Z * _SquareTerrainSize.Y + height.W * 0.00390625f;
        if (m_CachedSqrSplatDistance != 0) return m_CachedSqrSplatDistance * error > m_CachedkC;
        var away = Vector3.Max(Vector3.Abs(_CameraPositionWS - centre) - extent, default);
        return away.LengthSquared() < m_CachedkC * m_CachedkC * error * error;
    }

    // A node writes its level, or a finer one that it must have, to all of its places in the map.
    readonly void Mark(uint x, uint y, uint lod, sbyte value) {
        int side = 1 << (int)lod;
        var row = _LodMap.Pointer + (y << (int)lod) * lodMapWidth + (x << (int)lod);
        if (side == 1) *row = value;
        else for (int i = 0; i < side; i++, row += lodMapWidth)
            if (side == 2) Unsafe.WriteUnaligned(row, (ushort)(value * 0x0101));
            else if (side == 4) Unsafe.WriteUnaligned(row, (uint)value * 0x01010101u);
            else new Span<sbyte>(row, side).Fill(value);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly sbyte LevelAt(uint x, uint y, uint lod) => _LodMap.Pointer[(y << (int)lod) * lodMapWidth + (x << (int)lod)];

    // From fine to coarse. What is finer than a node of this level may only have neighbours of this level or finer. Every final node, and
    // every one that has become finer, makes its parent such a place. False when all was well.
    readonly bool EnforceLodTransitions() {
        uint finer = 0;
        bool isChanged = false;
        for (uint lod = 1; lod < _MaxLOD; lod++) {
            uint before = finer;
            finer = 0;
            var (from, to) = (lod & 1) != 0 ? (nodeListA, nodeListB) : (nodeListB, nodeListA);
            for (uint i = 0; i < before; i++) Refine(from.Pointer[i], lod, to, ref finer);
            for (uint i = 0; i < finals; i++) {
                ref readonly var node = ref AppendFinalNodeList.Pointer[i];
                if (node.z == lod - 1) Refine(new(node.x >> 1, node.y >> 1), lod, to, ref finer);
            }
            isChanged |= finer > 0;
        }
        return isChanged;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly void Refine(UInt2 node, uint lod, NativeArray<UInt2> refined, ref uint count) {
        if (node.x > 0 && LevelAt(node.x - 1, node.y, lod) > lod) Split(node.x - 1, node.y, lod, refined, ref count);
        if (node.x + 1 << (int)lod < lodMapWidth && LevelAt(node.x + 1, node.y, lod) > lod) Split(node.x + 1, node.y, lod, refined, ref count);
        if (node.y > 0 && LevelAt(node.x, node.y - 1, lod) > lod) Split(node.x, node.y - 1, lod, refined, ref count);
        if (node.y + 1 << (int)lod < lodMapHeight && LevelAt(node.x, node.y + 1, lod) > lod) Split(node.x, node.y + 1, lod, refined, ref count);
    }

    // Each quarter of its parent is all of one level, or already fine enough.
    readonly void Split(uint x, uint y, uint lod, NativeArray<UInt2> refined, ref uint count) {
        for (uint quarter = 0; quarter < 4; quarter++) {
            uint qx = (x & ~1u) + (quarter & 1), qy = (y & ~1u) + (quarter >> 1);
            if (LevelAt(qx, qy, lod) > lod) Mark(qx, qy, lod, (sbyte)lod);
        }
        if (count < refined.Length) refined.Pointer[count++] = new(x >> 1, y >> 1);
    }

    // Nodes that had to become finer are replaced by the smaller ones that the map shows now.
    void RebuildLodNodes() {
        uint before = finals;
        for (uint i = 0; i < before; i++) {
            var node = AppendFinalNodeList.Pointer[i];
            if (LevelAt(node.x, node.y, node.z) == node.z) continue;
            uint at = i;
            Collect(node, ref at);
        }
    }

    // The first takes the place of the old node, the others come last.
    void Collect(UInt4 node, ref uint at) {
        if (node.z > 0 && LevelAt(node.x, node.y, node.z) != node.z) {
            for (uint child = 0; child < 4; child++) Collect(new(node.x * 2 + (child & 1), node.y * 2 + (child >> 1), node.z - 1, node.w), ref at);
            return;
        }
        if (at == uint.MaxValue) at = finals++;
        AppendFinalNodeList.Pointer[at] = node;
        at = uint.MaxValue;
    }
}
