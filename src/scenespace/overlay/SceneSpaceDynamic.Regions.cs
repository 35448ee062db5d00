namespace TqSceneSpace;

// Labels of connected cells, which refuse an unreachable target without a search. They know one level only:
// neighbouring cells belong together whatever their heights, and later changes of groups do not touch them.
public sealed partial class SceneSpaceDynamic {
    /// <summary>A label for each cell, row by row. Those connected with the centre of the build have 0, as have all that nobody can stand at.</summary>
    private CellLabels? labels;

    /// <summary>Finds them beside all else.</summary>
    private Task<CellLabels>? regionWork;

    private CellLabels? Regions {
        get {
            if (regionWork != null) (labels, regionWork) = (regionWork.GetAwaiter().GetResult(), null);
            return labels;
        }
    }

    public bool IsRegionDataValid => Regions != null;

    /// <summary>Labels all cells of the grid as it was loaded, beside whatever else is done. Only who asks for a label before that is over waits.</summary>
    public void BeginRegionData(int centerX, int centerY) {
        SceneSpaceStatic grid = m_kBaseSpace;
        regionWork = Task.Run(() => FindRegions(WalkableCells(grid), centerX, centerY, 0, 0, Width, Height, false));
    }

    /// <summary>
    /// Labels the cells anew, those connected with the centre first. Regions are looked for from start up to but not including end,
    /// and followed across the whole grid; an end below 1 means the grid's own.
    /// </summary>
    public void BuildRegionData(int centerX, int centerY, object? walkObj, int startX, int startY, int endX, int endY, bool bDebugLog) {
        regionWork = null;
        bool[] walkable = m_kChunks == null ? WalkableCells(m_kBaseSpace) : WalkableCells(walkObj);
        int rightX = endX < 1 ? Width : Math.Min(endX, Width), topY = endY < 1 ? Height : Math.Min(endY, Height);
        labels = FindRegions(walkable, centerX, centerY, startX, startY, rightX, topY, bDebugLog);
    }

    private CellLabels FindRegions(bool[] isLeft, int centerX, int centerY, int startX, int startY, int endX, int endY, bool bDebugLog) {
        ushort[] regions = new ushort[isLeft.Length];
        Queue<int> found = new();                       // the first found goes on first: so only the edge of what is known waits, not half the map

        byte region = 0;
        if (IsInside(centerX, centerY)) Label(centerX + Width * centerY);
        for (int x = Math.Max(startX, 0); x < endX; x++) {
            for (int y = Math.Max(startY, 0); y < endY; y++) {
                if (isLeft[x + Width * y]) Label(x + Width * y);
            }
        }
        return new CellLabels(regions);

        // A region of a single cell shares its label with the next one; after 255 the labels begin again.
        void Label(int start) {
            if (!Visit(start)) return;
            if (bDebugLog) SpaceLog.Debug($"[Region BFS] Start BFS for region {region} from ({start % Width}, {start / Width})");
            bool grown = false;
            while (found.TryDequeue(out int cell)) {
                int x = cell % Width;
                if (x > 0) grown |= Join(cell - 1);
                if (x + 1 < Width) grown |= Join(cell + 1);
                if (cell >= Width) grown |= Join(cell - Width);
                if (cell + Width < isLeft.Length) grown |= Join(cell + Width);
            }
            if (grown) region++;
        }

        bool Join(int cell) {
            if (!Visit(cell)) return false;
            if (bDebugLog) SpaceLog.Debug($"[Region BFS] Region {region} - Found walkable at ({cell % Width}, {cell / Width}), adding to region");
            return true;
        }

        bool Visit(int cell) {
            if (!isLeft[cell]) return false;
            isLeft[cell] = false;
            regions[cell] = region;
            found.Enqueue(cell);
            return true;
        }
    }

    /// <summary>Where somebody can stand at any height, row by row.</summary>
    private bool[] WalkableCells(object? walkObj) {
        bool[] cells = new bool[Width * Height];
        for (int y = 0, cell = 0; y < Height; y++) {
            for (int x = 0; x < Width; x++, cell++) {
                cells[cell] = GetHighestWalkHeight(walkObj, (x, y), out _);
            }
        }
        return cells;
    }

    private static bool[] WalkableCells(SceneSpaceStatic grid) {
        bool[] cells = new bool[grid.Width * grid.Height];
        for (int y = 0, cell = 0; y < grid.Height; y++) {
            for (int x = 0; x < grid.Width; x++, cell++) cells[cell] = grid.HasAnyWalkable(x, y);
        }
        return cells;
    }

    public void ClearRegionData() => (labels, regionWork) = (null, null);

    public byte GetRegion(int x, int y) =>
        Regions is { } regions && (uint)x < (uint)Width && (uint)y < (uint)Height ? (byte)regions[x + Width * y] : (byte)0;

    /// <summary>Whether two cells carry the same label; without labels every cell can be reached.</summary>
    public bool CanArriveTo(int startX, int startY, int endX, int endY) => GetRegion(startX, startY) == GetRegion(endX, endY);

    public bool IsWalkableAndCanArriveTo(object? walkObj, int startX, int startY, int endX, int endY) =>
        GetHighestWalkHeight(walkObj, (endX, endY), out _) && CanArriveTo(startX, startY, endX, endY);

    /// <summary>Finds the point farthest towards end, in parts of the whole way, that one can stand at in the start's region.</summary>
    public bool FindMaxReachEnd(
        object? walkObj, SpacePosition start, SpacePosition end, out SpacePosition reachableEnd, float step, bool bStatic = false) {
        reachableEnd = start;
        if (!IsInside(start.X, start.Y) || !GetNearlyWalkHeight(walkObj, start, out float startHeight, bStatic)) return false;

        SpacePosition from = new(start.Pos2D, startHeight);
        float before = 1 - step;
        // A step that no longer moves the point on would never end.
        for (float last = 1; before >= 0 && before < last; before -= step) {
            last = before;
            SpacePosition pos = SpacePosition.Lerp(from, end, before + step);
            if (!IsInside(pos.X, pos.Y) || !GetNearlyWalkHeight(walkObj, pos, out float walkHeight, bStatic)) continue;
            if (!CanArriveTo((int)start.X, (int)start.Y, (int)pos.X, (int)pos.Y)) continue;
            reachableEnd = new SpacePosition(pos.Pos2D, walkHeight);
            return true;
        }
        return false;
    }
}
