using System.Collections;

namespace TqSceneSpace;

// Labels of connected cells, which refuse an unreachable target without a search. They know one level only:
// neighbouring cells belong together whatever their heights, and later changes of groups do not touch them.
public sealed partial class SceneSpaceDynamic {
    private const int REGION_INITIAL_CAPACITY = 1024;

    /// <summary>The labels of all cells but those connected with the centre of the build; they, and all others, read as 0.</summary>
    private Dictionary<int, byte>? m_kRegionDict;

    public bool IsRegionDataValid => m_kRegionDict != null;

    /// <summary>
    /// Labels the cells anew, those connected with the centre first. Regions are looked for from start up to but not including end,
    /// and followed across the whole grid; an end below 1 means the grid's own.
    /// </summary>
    public void BuildRegionData(int centerX, int centerY, object? walkObj, int startX, int startY, int endX, int endY, bool bDebugLog) {
        Dictionary<int, byte> regions = new(REGION_INITIAL_CAPACITY);
        m_kRegionDict = regions;
        Queue<int> queue = new(REGION_INITIAL_CAPACITY);
        BitArray visited = new(Width * Height);
        endX = endX < 1 ? Width : Math.Min(endX, Width);
        endY = endY < 1 ? Height : Math.Min(endY, Height);

        byte region = 0;
        if (_isInside(centerX, centerY)) Label(centerX, centerY);
        for (int x = Math.Max(startX, 0); x < endX; x++) {
            for (int y = Math.Max(startY, 0); y < endY; y++) Label(x, y);
        }

        // A region of a single cell shares its label with the next one; after 255 the labels begin again.
        void Label(int x, int y) {
            if (!Visit(x, y)) return;
            if (bDebugLog) SpaceLog.Debug($"[Region BFS] Start BFS for region {region} from ({x}, {y})");
            bool grown = false;
            while (queue.TryDequeue(out int cell)) {
                _getRegionKeyInfo(cell, out int cellX, out int cellY);
                foreach (IntVector2 direction in SpaceConstants.FourDirs) {
                    int nextX = cellX + direction.X;
                    int nextY = cellY + direction.Y;
                    if ((uint)nextX >= (uint)Width || (uint)nextY >= (uint)Height || !Visit(nextX, nextY)) continue;
                    grown = true;
                    if (bDebugLog) SpaceLog.Debug($"[Region BFS] Region {region} - Found walkable at ({nextX}, {nextY}), adding to region");
                }
            }
            if (grown) region++;
        }

        bool Visit(int x, int y) {
            int index = x + Width * y;
            if (visited[index]) return false;
            visited[index] = true;
            if (!GetHighestWalkHeight(walkObj, (x, y), out _)) return false;
            int key = _buildRegionIndexKey(x, y);
            queue.Enqueue(key);
            if (region != 0) regions[key] = region;
            return true;
        }
    }

    public void ClearRegionData() => m_kRegionDict = null;

    public byte GetRegion(int x, int y) => m_kRegionDict?.GetValueOrDefault(_buildRegionIndexKey(x, y)) ?? 0;

    /// <summary>Whether two cells carry the same label; without labels every cell can be reached.</summary>
    public bool CanArriveTo(int startX, int startY, int endX, int endY) => GetRegion(startX, startY) == GetRegion(endX, endY);

    public bool IsWalkableAndCanArriveTo(object? walkObj, int startX, int startY, int endX, int endY) =>
        GetHighestWalkHeight(walkObj, (endX, endY), out _) && CanArriveTo(startX, startY, endX, endY);

    /// <summary>Finds the point farthest towards end, in parts of the whole way, that one can stand at in the start's region.</summary>
    public bool FindMaxReachEnd(
        object? walkObj, SpacePosition start, SpacePosition end, out SpacePosition reachableEnd, float step, bool bStatic = false) {
        reachableEnd = start;
        if (!_isInside(start.X, start.Y) || !GetNearlyWalkHeight(walkObj, start, out float startHeight, bStatic)) return false;

        SpacePosition from = new(start.Pos2D, startHeight);
        float before = 1 - step;
        // A step that no longer moves the point on would never end.
        for (float last = 1; before >= 0 && before < last; before -= step) {
            last = before;
            SpacePosition pos = SpacePosition.Lerp(from, end, before + step);
            if (!_isInside(pos.X, pos.Y) || !GetNearlyWalkHeight(walkObj, pos, out float walkHeight, bStatic)) continue;
            if (!CanArriveTo((int)start.X, (int)start.Y, (int)pos.X, (int)pos.Y)) continue;
            reachableEnd = new SpacePosition(pos.Pos2D, walkHeight);
            return true;
        }
        return false;
    }

    private static int _buildRegionIndexKey(int x, int y) => x << 16 | (ushort)y;

    private static void _getRegionKeyInfo(int key, out int x, out int y) {
        x = key >>> 16;
        y = (ushort)key;
    }
}
