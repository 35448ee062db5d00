/*
 * Fills the shared Lua array with the layers of many cells, picked by rectangle or by rays. Both
 * entry methods pass a running count through WriteCell to Write, which appends one record per
 * layer, and put the total into slot 1 at the end. Without a scene that total is 0, so a reader
 * doesn't take old records for new ones.
 */
using System.Numerics;
using Client.Scripts;
using TqSceneSpace;
using Vexmoor;

namespace Client.Navigation;

// Layers of many cells at once.
public static partial class TqSpace {
    /// <summary>
    /// Ints in a record; whoever reads the array must step by the same number.
    /// </summary>
    const int CellFields = 6;

    /// <summary>
    /// Scratch collections shared by all calls, so two calls must not overlap.
    /// </summary>
    static readonly HashSet<int> s_searchedGrids = [];
    static readonly List<float> heights = [];

    /// <summary>Writes the layers of all cells of a rectangle, the last row and column with it.</summary>
    public static void GetAllGridDataByRect(int startX, int startZ, int endX, int endZ) {
        if (m_kSharedGridDataAccess is not { } array) {
            GS_Debug.LogError((object)"GetAllGridDataByRect: m_kSharedGridDataAccess is null! Please call SetSharedGridDataAccess first.");
            return;
        }
        int count = 0;
        if (_sceneSpace == null) GS_Debug.LogError((object)"GetAllGridDataByRect: _sceneSpace is null! Map not initialized.");
        else for (int x = startX; x <= endX; x++) for (int z = startZ; z <= endZ; z++) WriteCell(array, x, z, ref count);
        array.SetInt(1, count);
    }

    /// <summary>
    /// Writes the layers of cells on rays from a centre: one straight ahead, then by turns to both sides. Each has so many steps, the farthest first.
    /// </summary>
    public static void GetTargetNearGridDataByAngle(int iCenterX, int iCenterZ, float fRadius, Vector3 kDir, int iIntervalAngle, int iStepR, int iStepAngle) {
        if (m_kSharedGridDataAccess is not { } array) {
            GS_Debug.LogError((object)"GetTargetNearGridDataByAngle: m_kSharedGridDataAccess is null!");
            return;
        }
        int count = 0;
        if (_sceneSpace == null) GS_Debug.LogError((object)"GetTargetNearGridDataByAngle: _sceneSpace is null!");
        s_searchedGrids.Clear();
        // Too short a direction becomes zero: all rays then end in the centre's cell, which is
        // written once.
        var ahead = kDir.Length() > Nothing ? Vector3.Normalize(kDir) : default;
        for (int i = 0; i <= iStepAngle && _sceneSpace != null; i++) {
            // With an interval of 15 degrees the rays come at 0, -15, 15, -30, 30; a positive
            // angle turns from z towards x.
            var (sin, cos) = MathF.SinCos((i % 2 == 1 ? -1 : 1) * ((i + 1) / 2) * iIntervalAngle * MathF.PI / 180);
            var way = new Vector2(ahead.X * cos + ahead.Z * sin, ahead.Z * cos - ahead.X * sin);
            for (int n = iStepR; n > 0; n--) {
                // A radius of 6 in 3 steps gives 6, 4 and 2; the centre itself is no step.
                float away = fRadius * n / iStepR;
                var (x, z) = (Towards(iCenterX, way.X * away), Towards(iCenterZ, way.Y * away));
                // Near the centre rays share cells, and each is to be written once. Cell (3, 7)
                // has the key 300007, unique while z stays within 0 to 99999. As uint a negative
                // offset becomes huge, so one comparison checks both ends.
                if (s_searchedGrids.Add(z + x * 100000) && (uint)(x - Corner.X) < _sceneSpace.Width && (uint)(z - Corner.Z) < _sceneSpace.Height)
                    WriteCell(array, x, z, ref count);
            }
        }
        array.SetInt(1, count);
        s_searchedGrids.Clear();
    }

    // The cell that is nearer to the centre.
    static int Towards(int centre, float away) => (int)MathF.Floor(centre + away + (centre + away < centre ? 0.5f : 0));

    static void WriteCell(LuaArrAccess array, int x, int z, ref int count) {
        var cell = CellAt(x, z);
        // A cell with walkable heights gives a record for each; any other gives one unwalkable
        // record, or none if its base height lies below HeightBase.
        if (_sceneSpace!.FetchGridAllWalkableHeights(cell.X, cell.Y, heights))
            for (int layer = 0; layer < heights.Count; layer++) Write(array, x, z, heights[layer], layer, 1, ref count);
        else if (_sceneSpace.GetBaseHeight(cell.X, cell.Y) is >= HeightBase and var height) Write(array, x, z, height, 0, 0, ref count);
    }

    static void Write(LuaArrAccess array, int x, int z, float height, int layer, int walkable, ref int count) {
        // Records start at slot 2: the first takes 2 to 7, the second 8 to 13.
        int slot = 2 + CellFields * count++;
        int level = _sceneSpace!.GetBlockLevel(x - Corner.X, z - Corner.Z, height);
        // This order is the record's layout. Heights are stored in thousandths, cut off to an int:
        // 1.25 becomes 1250.
        foreach (int value in (ReadOnlySpan<int>)[x, z, (int)(height * 1000), layer, walkable, level]) array.SetInt(slot++, value);
    }
}
