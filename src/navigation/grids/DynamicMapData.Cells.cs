namespace Client.Navigation;

// Cells as the file has them.
public sealed unsafe partial class DynamicMapData {
    // The block of a cell, which a streamed map reads now.
    MapBlock? BlockOf(int x, int z, out int offset) {
        offset = 0;
        if ((uint)x >= MapHeadInfo.Width || (uint)z >= MapHeadInfo.Height) return null;
        CalcBlockCoordinateNormal(x, z, out int blockIndex, out offset);
        return MapBlockDict.TryGetValue(blockIndex, out var block) ? block : m_bIsLoadAll ? null : DoLoadMapBlock(blockIndex);
    }

    /// <summary>Whether the map has no block for a cell.</summary>
    internal bool IsAbsent(int x, int z) {
        CalcBlockCoordinateNormal(x, z, out int blockIndex, out _);
        return IsAbsent(blockIndex);
    }

    /// <summary>A cell's own record; none outside the map.</summary>
    public GridNormalData* GetGridNormalData(int x, int z) {
        var block = BlockOf(x, z, out int offset);
        return block == null ? null : block.GetGridNormalData(offset);
    }

    public GridHeightData* GetGridHeightData(int x, int z, int heightLayer) {
        var block = BlockOf(x, z, out _);
        return block == null ? null : block.GetGridHeightData(x, z, heightLayer, false);
    }

    public GridNormalData* GetGridNormalData(int x, int z, int height) =>
        height == MapHeadInfo.BaseHeight ? GetGridNormalData(x, z) : (GridNormalData*)GetGridHeightData(x, z, height);

    /// <summary>The layer of a cell that is nearest to a height, in hundredths of a metre. Its block must be there.</summary>
    public bool TryFindNearestMeshYData(int x, int z, int curMeshY, out int height, out int findMeshY) {
        height = findMeshY = 0;
        var block = LoadedBlockOf(x, z, out int offset);
        var data = block == null ? null : block.GetGridNormalData(offset);
        if (data == null) return false;
        if (data->HeightCountOrHeightLayer != GridNormalData.SingleLayer && data->MeshY != (short)curMeshY)
            return block!.TryFindNearestMeshYDataInHeightList(x, z, curMeshY, out height, out findMeshY);
        findMeshY = data->MeshY;
        return true;
    }

    public GridHeightData* FindGridHeightDataNearestMeshY(int x, int z, int curMeshY) {
        var block = LoadedBlockOf(x, z, out _);
        return block == null ? null : block.FindNearest(x, z, curMeshY);
    }

    MapBlock? LoadedBlockOf(int x, int z, out int offset) {
        offset = 0;
        if ((uint)x >= MapHeadInfo.Width || (uint)z >= MapHeadInfo.Height) return null;
        CalcBlockCoordinateNormal(x, z, out int blockIndex, out offset);
        return GetMapBlock(blockIndex);
    }

    /// <summary>Notes for each walkable cell which sides of it are blocked; those at the border keep what the file says.</summary>
    public void CalcGridCorner() {
        for (int z = 1; z < MapHeadInfo.Height - 1; z++)
            for (int x = 1; x < MapHeadInfo.Width - 1; x++) {
                var cell = GetGridNormalData(x, z);
                if (cell == null || !cell->Walkable) continue;
                GridNormalData* top = GetGridNormalData(x, z + 1), left = GetGridNormalData(x - 1, z);
                GridNormalData* right = GetGridNormalData(x + 1, z), bottom = GetGridNormalData(x, z - 1);
                if (top != null && left != null && right != null && bottom != null)
                    cell->SetCornerType(CornerOf(!top->Walkable, !left->Walkable, !right->Walkable, !bottom->Walkable));
            }
    }

    static GridCornerType CornerOf(bool top, bool left, bool right, bool bottom) => (top, left, right, bottom) switch {
        (false, false, false, false) => GridCornerType.None,
        (true, true, false, false) => GridCornerType.TopLeft,
        (true, false, true, false) => GridCornerType.TopRight,
        (false, false, true, true) => GridCornerType.BottomRight,
        (false, true, false, true) => GridCornerType.BottomLeft,
        _ => GridCornerType.AdjacentToWall
    };
}
