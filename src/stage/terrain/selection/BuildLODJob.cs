using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Format;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>
/// Goes down from the top: each node is out of view, split into four, or final. Then neighbours are made to differ by one level at most.
/// One job for all of it, since each step is shorter than the way to another thread.
/// </summary>
unsafe struct BuildLODJob : IJob {
    public uint TopLOD, _MaxLOD, LastLOD;               // where the walk begins, and the coarsest and finest that may be drawn
    public Vector3 _CameraPositionWS;
    public Vector4 _NodeEvaluationC;
    public float TerrainHeight;
    public Matrix4 _ObjectToWorldMatrix;
    public EvaluateNodeMode _EvaluateNodeMode;
    public float m_CachedkC, m_CachedSqrSplatDistance;
    public BoxesInView Boxes;
    public LodMap _LodMap;
    public NativeArray<TerrainLevel> Levels;
    public NativeArray<uint> FlagList;
    public NativeArray<UInt4> AppendFinalNodeList;

    Vector4 corner, right, up, forward, wideSide, wideUp;           // the terrain as seen from the camera's place
    uint finals;

    public void Run() {
        if (LastLOD > _MaxLOD) return;
        var toWorld = _ObjectToWorldMatrix;
        (right, up, forward) = (new(toWorld.Direction(Vector3.UnitX), 0), new(toWorld.Direction(Vector3.UnitY), 0), new(toWorld.Direction(Vector3.UnitZ), 0));
        (corner, wideSide, wideUp) = (new(toWorld.Point(default) - _CameraPositionWS, 0), Vector4.Abs(right + forward), Vector4.Abs(up));
        for (int lod = 0; lod <= _MaxLOD; lod++) Levels.Pointer[lod].ParentCount = 0;
        ref readonly var top = ref Levels.Pointer[TopLOD];
        for (uint x = 0; x * 2 < top.NodesX; x++) for (uint y = 0; y * 2 < top.NodesZ; y++) Choose(x, y, TopLOD, false);
        if (LastLOD == 0 && _EvaluateNodeMode == EvaluateNodeMode.DistanceToCamera && EnforceLodTransitions()) RebuildLodNodes();
        FlagList[2] = finals;
    }

    // The quarters of a node. What lies in one that is wholly in view is so too.
    void Choose(uint parentX, uint parentY, uint lod, bool isParentInside) {
        ref readonly var level = ref Levels.Pointer[lod];
        float side = level.NodeSize, half = side / 2;
        bool hasFinal = false;
        for (uint quarter = 0; quarter < 4; quarter++) {
            uint x = parentX * 2 + (quarter & 1), y = parentY * 2 + (quarter >> 1);
            if (x >= level.NodesX || y >= level.NodesZ) continue;
            bool isInside = true;
            if (!isParentInside || lod != LastLOD) {
                var height = level.NodeHeights[y * (uint)level.NodeRow + x];
                float lowest = height.X * TerrainHeight, highest = height.Y * TerrainHeight, middleX = x * side + half, middleZ = y * side + half;
                if (!isParentInside && !Boxes.Sees(middleX, middleZ, half, lowest, highest, out isInside)) continue;
                if (lod > _MaxLOD || lod != LastLOD && IsTooCoarse(middleX, middleZ, half, lowest, highest, height)) {
                    Choose(x, y, lod - 1, isInside);
                    continue;
                }
            }
            AppendFinalNodeList.Pointer[finals++] = new(x, y, lod, isInside ? 1u : 0);             // there is a place for each of the finest nodes
            _LodMap.Mark(x, y, lod);
            hasFinal = true;
        }
        if (hasFinal) Levels.Pointer[lod + 1].AddParent(parentX, parentY);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly bool IsTooCoarse(float x, float z, float half, float lowest, float highest, Vector4 height) {
        var ground = corner + right * x + forward * z;
        if (_EvaluateNodeMode == EvaluateNodeMode.ScreenPercentage) return (ground + up * highest).Length() < _NodeEvaluationC.X * half * 2;
        float error = height.Z * TerrainHeight + height.W * 0.00390625f;
        if (m_CachedSqrSplatDistance != 0) return m_CachedSqrSplatDistance * error > m_CachedkC;
        var away = Vector4.Max(Vector4.Abs(ground + up * ((lowest + highest) / 2)) - (wideSide * half + wideUp * ((highest - lowest) / 2)), default);
        float far = m_CachedkC * error;
        return away.LengthSquared() < far * far;
    }

    // From fine to coarse. What is finer than a node of this level may only have neighbours of this level or finer. Every final node, and
    // every one that has become finer, makes its parent such a place. False when all was well.
    readonly bool EnforceLodTransitions() {
        bool isChanged = false;
        for (uint lod = 1; lod < _MaxLOD; lod++) {
            ref readonly var level = ref Levels.Pointer[lod];
            for (uint i = 0; i < level.ParentCount; i++) {
                var (x, y) = level.Parents[i];
                uint coarser = Vector128.GreaterThan(_LodMap.Coarser(x, y, lod), Vector128<int>.Zero).ExtractMostSignificantBits();
                if (coarser == 0) continue;
                isChanged = true;
                if ((coarser & 1) != 0) Split(x - 1, y, lod);
                if ((coarser & 2) != 0) Split(x, y - 1, lod);
                if ((coarser & 4) != 0) Split(x + 1, y, lod);
                if ((coarser & 8) != 0) Split(x, y + 1, lod);
            }
        }
        return isChanged;
    }

    // Each quarter of its parent is all of one level, or already fine enough.
    readonly void Split(uint x, uint y, uint lod) {
        if (_LodMap[x, y, lod] <= lod) return;          // by the neighbour before
        for (uint quarter = 0; quarter < 4; quarter++) {
            uint qx = (x & ~1u) + (quarter & 1), qy = (y & ~1u) + (quarter >> 1);
            if (_LodMap[qx, qy, lod] > lod) _LodMap.Mark(qx, qy, lod);
        }
        Levels.Pointer[lod + 1].AddParent(x >> 1, y >> 1);
    }

    // Nodes that had to become finer are replaced by the smaller ones that the map shows now.
    void RebuildLodNodes() {
        uint before = finals;
        for (uint i = 0; i < before; i++) {
            ref readonly var node = ref AppendFinalNodeList.Pointer[i];
            if (_LodMap[node.x, node.y, node.z] == node.z) continue;
            uint at = i;
            Collect(node, ref at);
        }
    }

    // The first takes the place of the old node, the others come last.
    void Collect(UInt4 node, ref uint at) {
        if (_LodMap[node.x, node.y, node.z] != node.z) {
            for (uint child = 0; child < 4; child++) Collect(new(node.x * 2 + (child & 1), node.y * 2 + (child >> 1), node.z - 1, node.w), ref at);
            return;
        }
        if (at == uint.MaxValue) at = finals++;
        AppendFinalNodeList.Pointer[at] = node;
        at = uint.MaxValue;
    }
}
