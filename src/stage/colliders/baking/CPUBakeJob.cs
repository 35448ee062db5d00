using System.Numerics;
using Engine.Jobs;
using Engine.Native;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Places the vertices of a region: one for each of its pixels, and one more along each side. Beyond the map, its last heights go on.</summary>
public struct CPUBakeJob : IJob {
    public NativeArray<ushort> heightMapPixels;
    public int heightMapWidth, heightMapHeight;
    public int pixelRectX, pixelRectY, pixelRectWidth, pixelRectHeight;
    public int vertexSpacing;
    public int gridWidth, gridHeight;
    public Vector3 scale;
    public NativeArray<Vector3> positions;

    public readonly void Run() {
        for (int row = 0, at = 0; row < gridHeight; row++) {
            int y = Math.Clamp(pixelRectY + row, 0, heightMapHeight - 1) * heightMapWidth;
            for (int column = 0; column < gridWidth; column++, at++) {
                int x = Math.Clamp(pixelRectX + column, 0, heightMapWidth - 1);
                positions[at] = scale * new Vector3(column, heightMapPixels[y + x] * HeightmapDataViewer.Step, row);
            }
        }
    }
}
