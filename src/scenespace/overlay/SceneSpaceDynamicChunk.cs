/*
 * Keeps one square's cells in a flat array, row after row, where a null slot means that no group
 * has a change there.
 */
namespace TqSceneSpace;

/// <summary>A square of cells; a cell takes room only once a group touches it.</summary>
internal sealed class SceneSpaceDynamicChunk(int startX, int startY) {
    private readonly SceneSpaceDynamicGrid?[] m_kGrids = new SceneSpaceDynamicGrid?[SceneSpaceDynamic.CHUNK_SIZE * SceneSpaceDynamic.CHUNK_SIZE];

    public int StartX { get; } = startX;
    public int StartY { get; } = startY;
    public int Width => SceneSpaceDynamic.CHUNK_SIZE;
    public int Height => SceneSpaceDynamic.CHUNK_SIZE;

    public SceneSpaceDynamicGrid? GetOrCreateGrid(int x, int y, bool bCreate) {
        int column = x - StartX;
        int row = y - StartY;
        // A negative offset becomes a huge unsigned number, so one comparison per axis refuses
        // cells on either side of the square.
        if ((uint)column >= (uint)Width || (uint)row >= (uint)Height) return null;
        ref SceneSpaceDynamicGrid? grid = ref m_kGrids[column + row * Width];
        if (bCreate) grid ??= new SceneSpaceDynamicGrid();
        return grid;
    }

    public void CheckAndRemoveEmptyGrid(int x, int y) {
        // No bounds check here: the cell must lie in this square.
        ref SceneSpaceDynamicGrid? grid = ref m_kGrids[x - StartX + (y - StartY) * Width];
        if (grid != null && grid.IsEmpty()) grid = null;
    }
}
