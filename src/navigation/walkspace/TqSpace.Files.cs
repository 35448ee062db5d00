/*
 * Answers whether and where one can stand in a scene that isn't loaded, straight from its grid
 * file. Both public questions open the file by name, let HeadOf read and check the head, and then
 * test cells one at a time, each test reading that cell's record and, where it has several
 * heights, the block's list of them. World places become cells by taking off the head's Corner.
 * Once opened, the file is closed by the same name in a finally block, whichever way the method
 * ends.
 */
using Client.Content;
using TqSceneSpace;

namespace Client.Navigation;

// Questions about scenes that aren't loaded: only a few bytes of their files are read.
public static unsafe partial class TqSpace {
    const int MostHeadBytes = 8192, MostRings = 10;

    /// <summary>Whether one can stand in a cell of another scene.</summary>
    public static bool CheckMapWalkable(string mapName, float x, float z) => _checkMapGridWalkable(mapName, (int)MathF.Floor(x), (int)MathF.Floor(z));

    /// <summary>
    /// Takes world cells, which the caller has rounded down so that -0.5 falls in cell -1 and not
    /// 0. A file that can't be opened or has a bad head counts as not walkable.
    /// </summary>
    static bool _checkMapGridWalkable(string mapName, int gridX, int gridZ) {
        string name = MapFiles.GridNameOf(mapName);
        if (MapFiles.Open(name) is not { } file) {
            SpaceLog.Error("[CheckMapWalkable] filePtr is null! fileName:" + name);
            return false;
        }
        try {
            return HeadOf(file, "[CheckMapWalkable]") is { } head
                && _checkSpaceGridWalkableDirectWithHeightFromFilePtr(head, file, 0, gridX - head.Corner.X, gridZ - head.Corner.Z, out _);
        } finally { MapFiles.Close(name); }
    }

    /// <summary>The cell of another scene that one can stand in, nearest to a place.</summary>
    public static bool SearchMapWalkable(string mapName, float x, float z, out float resultPosX, out float resultPosY, out float resultPosZ) {
        (resultPosX, resultPosY, resultPosZ) = (x, InValidHeight, z);
        // Whenever this returns false, x and z go back as they came and the height is
        // InValidHeight.
        if (string.IsNullOrEmpty(mapName)) {
            SpaceLog.Error("[SearchMapWalkable] mapName is null or empty!");
            return false;
        }
        string name = MapFiles.GridNameOf(mapName);
        if (MapFiles.Open(name) is not { } file) {
            SpaceLog.Error("[SearchMapWalkable] Failed to open file: " + name);
            return false;
        }
        try {
            SpaceLog.Debug($"[SearchMapWalkable] Opened file: {name} for searching walkable position near ({x}, {z})");
            if (HeadOf(file, "[SearchMapWalkable]") is not { } head) return false;
            SpaceLog.Debug($"[SearchMapWalkable] MapHeadInfo: {head}");
            var (gridX, gridZ) = (CellIn(x - head.Corner.X, head.Width), CellIn(z - head.Corner.Z, head.Height));
            // Square rings grow round the start cell, up to 21 by 21 cells. The inner step visits
            // whole columns at the two outer dx and only both ends between them; ring 0 takes the
            // step of 1, since 2 * ring would never move on. Nearest means by ring: in ring 2 the
            // corner (-2, -2) is tried before (0, -2). The result is the cell's low corner, not
            // its middle.
            for (int ring = 0; ring <= MostRings; ring++)
                for (int dx = -ring; dx <= ring; dx++)
                    for (int dz = -ring; dz <= ring; dz += Math.Abs(dx) == ring ? 1 : 2 * ring) {
                        if (!_checkSpaceGridWalkableDirectWithHeightFromFilePtr(head, file, 0, gridX + dx, gridZ + dz, out float height)) continue;
                        (resultPosX, resultPosY, resultPosZ) = (gridX + dx + head.Corner.X, height, gridZ + dz + head.Corner.Z);
                        return true;
                    }
            SpaceLog.Warn($"[SearchMapWalkable] No walkable position found near ({x}, {z}) in map {name}");
            return false;
        } finally { MapFiles.Close(name); }
    }

    /// <summary>
    /// Clamps to the grid, so a place outside starts the search at the edge: with 100 cells, -3
    /// gives 0 and 120.5 gives 99.
    /// </summary>
    static int CellIn(float place, int count) => place < 0 ? 0 : place >= count ? count - 1 : (int)place;

    /// <summary>
    /// Reads twice from the start of the file: first the leading int, which is the head's size,
    /// then the whole head with that int included. Null means the reason has been logged.
    /// </summary>
    static MapHeadInfo? HeadOf(FilePtrInfo file, string who) {
        byte* bytes = stackalloc byte[MostHeadBytes];
        if (MapFiles.Read(file, 0, (nint)bytes, sizeof(int)) < sizeof(int)) {
            SpaceLog.Error(who + " Failed to read MapHeadSize!");
            return null;
        }
        int size = *(int*)bytes;
        // Must come before the second read, which would otherwise run past the stack buffer.
        if (size is < 1 or > MostHeadBytes) {
            SpaceLog.Error($"{who} Invalid MapHeadSize:{size}!");
            return null;
        }
        if (MapFiles.Read(file, 0, (nint)bytes, size) < size) {
            SpaceLog.Error(who + " Failed to read MapHeadInfo!");
            return null;
        }
        var head = MapHeadInfo.Read((nint)bytes, size, file.FileSize, out string fault);
        if (head == null) SpaceLog.Error($"{who} {fault}");
        return head;
    }

    /// <summary>The highest place to stand at in a cell of an open file; false when there is none.</summary>
    internal static bool _checkSpaceGridWalkableDirectWithHeightFromFilePtr(
        MapHeadInfo mapHeadInfo, FilePtrInfo filePtr, int headSizeBytes, int gridX, int gridZ, out float height) {
        height = InValidHeight;
        // The cast turns negative cells into huge numbers, so one comparison rejects both sides;
        // the ring search relies on this at the edges.
        if ((uint)gridX >= mapHeadInfo.Width || (uint)gridZ >= mapHeadInfo.Height || mapHeadInfo.BlockHeadInfoList == null) return false;
        // Blocks and the cells in them both lie row by row along x. With a BlockSize of 16, cell
        // (35, 18) is in block column 2, row 1, at index 2 * 16 + 3 = 35.
        int size = mapHeadInfo.BlockSize, index = gridZ % size * size + gridX % size;
        var block = mapHeadInfo.BlockHeadInfoList[gridX / size + gridZ / size * mapHeadInfo.XBlockCount];
        GridNormalData cell;
        if (block.IsNull || index >= block.NormalDataCount) return false;
        if (MapFiles.Read(filePtr, block.NormalDataPos + 4 * index, (nint)(&cell), sizeof(GridNormalData)) < sizeof(GridNormalData)) return false;
        if (cell.Walkable) height = cell.MeshY / DynamicMapDataConst.MESH_Y_PRECISION;
        // The cell's own record may be unwalkable while another layer is not, so the list is read
        // in either case.
        if (cell.HeightCount >= 2 && block.OtherHeightDataCount > 0) height = Math.Max(height, HighestOf(filePtr, block, gridX, gridZ));
        return height > InValidHeight;
    }

    /// <summary>
    /// The list follows the block's cell records and covers the whole block, so it is searched for
    /// the cell. If it can't be read in full, InValidHeight comes back and the caller's Max keeps
    /// the height it had.
    /// </summary>
    static float HighestOf(FilePtrInfo file, BlockHeadInfo block, int x, int z) {
        var layers = new GridHeightData[block.OtherHeightDataCount];
        float highest = InValidHeight;
        int size = sizeof(GridHeightData) * layers.Length;
        fixed (GridHeightData* start = layers)
            if (MapFiles.Read(file, block.NormalDataPos + 4 * block.NormalDataCount, (nint)start, size) < size) return highest;
        foreach (var layer in layers) {
            if (layer.X != x || layer.Z != z || !layer.NormalData.Walkable) continue;
            highest = Math.Max(highest, layer.NormalData.MeshY / DynamicMapDataConst.MESH_Y_PRECISION);
        }
        return highest;
    }
}
