using System.Diagnostics;
using System.Numerics;
using TqSceneSpace;
using Vexmoor;

namespace Client.Navigation;

// What the player can reach on foot: the cells round her, and pieces of ground that hang together.
public static partial class TqSpace {
    const float MostStep = 2;

    static readonly (int X, int Z)[] s_eightDirs = [(-1, -1), (0, -1), (1, -1), (-1, 0), (1, 0), (-1, 1), (0, 1), (1, 1)];
    static readonly Queue<(int X, int Z)> reached = new(500);
    static int s_maxCntPerRow, s_curCntPerRow, s_gridRadius;
    static (int X, int Z) s_centerGrid, s_playerPos;

    /// <summary>Finds the cells round a place that can be reached from there, up to a radius. Rows are as long as the largest radius needs.</summary>
    public static void UpdateReachableArea(int iCurRadius, int iMaxRadius, float fPosX, float fPosY, float fPosZ) {
        if (m_kSharedReachableAreaAccess?.IsValid() != true) {      // one of scripts that have ended takes nothing
            GS_Debug.LogError((object)"UpdateReachableArea: m_kSharedReachableAreaAccess is null! Please call SetSharedReachableAreaAccess first.");
            return;
        }
        if (_sceneSpace == null) {
            GS_Debug.LogError((object)"UpdateReachableArea: _sceneSpace is null!");
            return;
        }
        (s_gridRadius, s_centerGrid, s_maxCntPerRow, s_curCntPerRow) = (iCurRadius, (iCurRadius, iCurRadius), 2 * iMaxRadius + 1, 2 * iCurRadius + 1);
        s_playerPos = ((int)MathF.Floor(fPosX), (int)MathF.Floor(fPosZ));
        for (int i = 0; i < s_curCntPerRow; i++) for (int j = 0; j < s_curCntPerRow; j++) m_kSharedReachableAreaAccess.SetInt(SlotOf(i, j), 0);
        m_kSharedReachableAreaAccess.SetInt(SlotOf(iCurRadius, iCurRadius), 1);
        reached.Clear();
        foreach (var (x, z) in s_eightDirs) Examine(s_centerGrid, (iCurRadius + x, iCurRadius + z));
        _reachableAreaBFS();
    }

    static int SlotOf(int i, int j) => 1 + i + j * s_maxCntPerRow;

    static void _reachableAreaBFS() {
        int most = (s_gridRadius + 1) * (s_gridRadius + 1);
        while (reached.TryDequeue(out var at))
            foreach (var (dx, dz) in s_eightDirs) {
                var (x, z) = (at.X + dx, at.Z + dz);
                var (awayX, awayZ) = (x - s_gridRadius, z - s_gridRadius);
                if ((uint)x >= s_curCntPerRow || (uint)z >= s_curCntPerRow || awayX * awayX + awayZ * awayZ > most) continue;
                if (m_kSharedReachableAreaAccess!.GetInt(SlotOf(x, z)) == 0) Examine(at, (x, z));
            }
    }

    static void Examine((int X, int Z) from, (int X, int Z) to) {
        bool isReachable = _isGridReachable(from, to);
        m_kSharedReachableAreaAccess!.SetInt(SlotOf(to.X, to.Z), isReachable ? 1 : -1);
        if (isReachable) reached.Enqueue(to);
    }

    static bool _isGridReachable((int X, int Z) fromGrid, (int X, int Z) toGrid) =>
        HighestAt(toGrid, out float to) && HighestAt(fromGrid, out float from) && Math.Abs(to - from) <= MostStep;

    static bool HighestAt((int X, int Z) grid, out float height) =>
        _sceneSpace!.GetHighestWalkHeight(null, CellAt(s_playerPos.X + grid.X - s_centerGrid.X, s_playerPos.Z + grid.Z - s_centerGrid.Z), out height);

    /// <summary>Notes for the whole map which ground hangs together, so that <see cref="CanArriveTo"/> needs no search.</summary>
    public static void BuildRegionData(Vector3 centerPos, bool bDebugLog) {
        if (_sceneSpace == null) return;
        var time = Stopwatch.StartNew();
        var centre = centerPos.ToSpacePos();
        _sceneSpace.BuildRegionData((int)centre.X, (int)centre.Y, null, 0, 0, 0, 0, bDebugLog);
        SpaceLog.Debug($"[BuildRegionData] Built region data for center position {centerPos} in {time.ElapsedMilliseconds} ms");
    }

    public static void ClearRegionData() => _sceneSpace?.ClearRegionData();

    /// <summary>
    /// The place nearest to another one, no farther from it than that, to which one can walk from here: found without a search for a way. False when there is
    /// none, and where nobody can stand here.
    /// </summary>
    public static bool FindReachable(Vector3 from, Vector3 to, float farthest, out float reachableX, out float reachableY, out float reachableZ) {
        (reachableX, reachableY, reachableZ) = (0, 0, 0);
        int piece = _sceneSpace == null ? 0 : PieceAt(from);
        if (piece == 0) return false;
        var (wanted, nearest) = (to.ToSpacePos(), farthest * farthest);
        var (middleX, middleZ) = ((int)MathF.Floor(wanted.X), (int)MathF.Floor(wanted.Y));
        Vector3? found = null;
        for (int ring = 0; ring <= farthest && (ring - 1) * (ring - 1) <= nearest; ring++)
            for (int dz = -ring; dz <= ring; dz++)
                for (int dx = -ring; dx <= ring; dx += Math.Abs(dz) == ring ? 1 : 2 * ring) Look(middleX + dx, middleZ + dz);
        if (found is not { } place) return false;
        Give(place, out reachableX, out reachableY, out reachableZ);
        return true;

        void Look(int x, int z) {
            for (int layer = StaticGrid.GetLayerCount(x, z) - 1; layer >= 0; layer--) {
                if (StaticGrid.PieceOf(x, z, layer) != piece) continue;
                // As far into the cell as one wanted to go.
                float height = HeightOf(x, z, layer);
                var at = new SpacePosition(Math.Clamp(wanted.X, x + Beside, x + 1 - Beside), Math.Clamp(wanted.Y, z + Beside, z + 1 - Beside), height);
                float away = at.DistanceSquare2D(wanted) + MathF.Pow(Math.Max(0, Math.Abs(at.Z - wanted.Z) - MostStep), 2);
                if (away < nearest && _sceneSpace!.IsWalkable(null, at, out _)) (nearest, found) = (away, at.ToClientPos());
            }
        }
    }

    static float HeightOf(int x, int z, int layer) => SpaceCommon.NormalizeValueToHeight(StaticGrid.GetHeightNormalizeValue(x, z, layer));
    static SceneSpaceStatic StaticGrid => _sceneSpace!.BaseSpace;

    // Of several levels the one where she stands.
    static int PieceAt(Vector3 place) {
        var at = place.ToSpacePos();
        var (x, z) = ((int)MathF.Floor(at.X), (int)MathF.Floor(at.Y));
        var (piece, least) = (0, MostStep);
        for (int layer = 0; layer < StaticGrid.GetLayerCount(x, z); layer++)
            if (Math.Abs(HeightOf(x, z, layer) - at.Z) is var away && away <= least) (piece, least) = (StaticGrid.PieceOf(x, z, layer), away);
        return piece;
    }
}
