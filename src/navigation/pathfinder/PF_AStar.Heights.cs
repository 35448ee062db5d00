/*
 * Answers how high the ground is at a place, in metres. The GetOriginal methods read the map
 * alone; the others go through GetGridDynamicData and so count what covers a cell.
 * GetLerpMeshHeightByXZFloat blends the heights of up to four cells, and falls back on
 * GetMeshHeightByXZFloat, which takes a single cell, when one of the four can't be used. Failure
 * is told by special heights, so callers have to check for -1000 and -100 before they use a
 * result.
 */
using System.Numerics;

namespace Client.Navigation;

// How high the ground is, with all that covers it, or as the map has it.
public sealed unsafe partial class PF_AStar {
    /// <summary>
    /// NoCell is given only with "ignoreWalkable", for a cell without data. Middle is how far from
    /// the centre still counts as the centre.
    /// </summary>
    const float NoHeight = -1000, NoCell = -100, Middle = 0.000001f;

    /// <summary>
    /// Searched in this order, and the first walkable cell wins, so (-1, -1) goes before the direct
    /// neighbours.
    /// </summary>
    static readonly (int X, int Z)[] around = [(-1, -1), (-1, 0), (-1, 1), (0, -1), (0, 1), (1, -1), (1, 0), (1, 1)];

    /// <summary>As the map has it; -1 when there is no such cell.</summary>
    public static float GetOriginalMeshY(float x, float y, float z) => GetOriginalGridMeshY(x, y, z, out float meshY) ? meshY : -1;

    public static bool GetOriginalGridMeshY(float x, float y, float z, out float meshY) {
        var cell = Instance.GetGridNormalData(new(x, y, z));
        meshY = cell == null ? 0 : cell->MeshY / DynamicMapDataConst.MESH_Y_PRECISION;
        return cell != null;
    }

    /// <summary>The height of a layer of a cell.</summary>
    public bool GetMeshYByXZ(float x, float z, int heightLayer, out float y) {
        var cell = GetGridDynamicData(CellOf(x), CellOf(z), heightLayer);
        // A missing layer comes back with all 0. The map's own cell (0, 0) looks the same, but
        // IsPosInValid counts it as outside anyway.
        bool isFound = cell.column != 0 || cell.row != 0;
        y = isFound ? Metres(cell) : 0;
        return isFound;
    }

    /// <summary>The height of the cell, or of one beside it that can be walked on; -1000 when there is none.</summary>
    public float GetMeshHeightByXZFloat(float posX, float posY, float posZ, bool ignoreWalkable) {
        if (!TryGetGridDynamicDataByPos(new(posX, posY, posZ), out var cell)) return NoHeight;
        if (ignoreWalkable) return cell.m_bUsing ? Metres(cell) : NoCell;
        if (cell.Walkable) return Metres(cell);
        foreach (var (dx, dz) in around)
            if (GetGridDynamicData(CellOf(posX) + dx, CellOf(posZ) + dz, 0) is { m_bUsing: true, Walkable: true } beside) return Metres(beside);
        return NoHeight;
    }

    public float GetMeshHeightByXZ(Vector3 pos, bool ignoreWalkable) => GetLerpMeshHeightByXZFloat(pos.X, pos.Y, pos.Z, ignoreWalkable);

    /// <summary>The height to stand at, without steps from cell to cell; -1000 where nobody can.</summary>
    public static float GetMeshHeightLua(float posX, float posY, float posZ, bool ignoreWalkable) =>
        posX == 0 && posY == 0 && posZ == 0 ? 0 : Instance.GetLerpMeshHeightByXZFloat(posX, posY, posZ, ignoreWalkable);

    public float GetLerpMeshHeightByXZFloat(float posX, float posY, float posZ, bool ignoreWalkable) {
        if (!TryGetCanMoveNodeByPos(new(posX, posY, posZ), out var here, ignoreWalkable)) return NoHeight;
        var (x, z, y0) = (CellOf(posX), CellOf(posZ), Metres(here));
        var (fx, fz) = (posX - x, posZ - z);
        if (Math.Abs(fx - 0.5f) < Middle && Math.Abs(fz - 0.5f) < Middle) return here.m_bUsing ? y0 : NoCell;
        // Only reached with "ignoreWalkable", as the check above turns blocked cells away
        // otherwise.
        if (here is { m_bUsing: true, Walkable: false })
            foreach (var (dx, dz) in around) if (TryBeside(dx, dz, out var beside) && beside is { m_bUsing: true, Walkable: true }) return Metres(beside);

        var (stepX, stepZ) = (fx < 0.5f ? -1 : 1, fz < 0.5f ? -1 : 1);
        TryBeside(stepX, 0, out var a);
        TryBeside(0, stepZ, out var b);
        TryBeside(stepX, stepZ, out var d);
        // Without "ignoreWalkable", a walkable neighbour more than a step away has lost its
        // m_bUsing too, so it also ends the blending here.
        if (!here.m_bUsing || !a.m_bUsing || !b.m_bUsing || !d.m_bUsing) return GetMeshHeightByXZFloat(posX, y0, posZ, ignoreWalkable);
        bool isA = IsStep(a), isB = IsStep(b);
        if (!isA && !isB) return y0;
        var (yA, yB) = (isA ? Metres(a) : y0, isB ? Metres(b) : y0);
        // With one side closed, the corner takes the height of the open side, so the blend runs
        // along that axis only.
        float yD = !isA ? yB : !isB ? yA : IsStep(d) ? Metres(d) : (yA + yB) / 2;
        // The weight is 1 in the middle of the cell and 0.5 at its edge, where the neighbour
        // weighs as much. For fx = 0.2 and fz = 0.9 they are 0.7 and 0.6, which gives shares of
        // 0.42, 0.18, 0.28 and 0.12.
        float wx = fx < 0.5f ? fx + 0.5f : 1.5f - fx, wz = fz < 0.5f ? fz + 0.5f : 1.5f - fz;
        return wx * wz * y0 + (1 - wx) * wz * yA + wx * (1 - wz) * yB + (1 - wx) * (1 - wz) * yD;

        // Asks at the height of this cell, so a neighbour with several layers answers with the one
        // nearest to it.
        bool TryBeside(int dx, int dz, out GridDynamicData beside) => TryGetCanMoveNodeByPos(new(x + dx, y0, z + dz), out beside, ignoreWalkable);
        bool IsStep(in GridDynamicData beside) => beside.Walkable && DynamicMapDataUtil.IsMeshYCanMove((int)beside.MeshY, (int)here.MeshY);
    }

    static float Metres(in GridDynamicData cell) => cell.MeshY / DynamicMapDataConst.MESH_Y_PRECISION;
}
