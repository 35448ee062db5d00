using System.Numerics;

namespace Client.Stage;

/// <summary>Heights on a square grid, from 0 to 1 of the size along y.</summary>
public sealed class TerrainData(int heightmapResolution, Vector3 size) {
    readonly float[,] heights = new float[heightmapResolution, heightmapResolution];

    public Vector3 size { get; set; } = size;
    /// <summary>Heights along each side.</summary>
    public int heightmapResolution => heights.GetLength(0);

    /// <summary>A block of them, row by row along z.</summary>
    public float[,] GetHeights(int x, int z, int width, int depth) {
        var block = new float[depth, width];
        for (int i = 0; i < depth; i++) for (int j = 0; j < width; j++) block[i, j] = heights[z + i, x + j];
        return block;
    }

    public void SetHeights(int x, int z, float[,] block) {
        for (int i = 0; i < block.GetLength(0); i++) for (int j = 0; j < block.GetLength(1); j++) heights[z + i, x + j] = block[i, j];
    }
}
