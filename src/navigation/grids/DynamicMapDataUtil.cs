using Engine;
using Engine.Assets;
using Engine.Scenes;
using SceneEditor.Data;
using Vexmoor;

namespace Client.Navigation;

/// <summary>Small sums about grid maps.</summary>
public static class DynamicMapDataUtil {
    static readonly List<SceneObject> cubes = [];

    public static int CalcBlockCount(int gridCount, int blockSize) =>
        gridCount == 0 || blockSize <= 0 ? 0 : gridCount < blockSize ? 1 : (int)(((long)gridCount + blockSize - 1) / blockSize);

    public static int CalcTotalBlockCount(int width, int height, int blockSize) => CalcBlockCount(width, blockSize) * CalcBlockCount(height, blockSize);

    /// <summary>How long the file of such a map is.</summary>
    public static long CalcClientMapDataLen(int width, int height, int blockSize, int otherHeightCount) {
        int blocks = CalcTotalBlockCount(width, height, blockSize);
        return MapHeadInfo.GetSizeBytes(blocks) + 4L * blockSize * blockSize * blocks + 8L * otherHeightCount;
    }

    /// <summary>The cell of a record.</summary>
    public static void CalcXZByBlockIndexAndOffset(int blockIndex, int offsetIndex, int xBlockCount, int blockSize, out int x, out int z) =>
        (x, z) = (offsetIndex % blockSize + blockSize * (blockIndex % xBlockCount), offsetIndex / blockSize + blockIndex / xBlockCount * blockSize);

    /// <summary>A height of the world as maps store it. One that is too high or too low is held at the end.</summary>
    public static short ConvertMeshY(float worldY) {
        float hundredths = MathF.Truncate(worldY * DynamicMapDataConst.MESH_Y_PRECISION);
        if (hundredths is >= short.MinValue and <= short.MaxValue) return (short)hundredths;
        GS_Debug.LogError("ConvertMeshY Invalid posY ! posY:{0}", worldY);
        return hundredths > 0 ? short.MaxValue : short.MinValue;
    }

    /// <summary>Whether one can step from one height to the other.</summary>
    public static bool IsMeshYCanMove(int meshY1, int meshY2) => Math.Abs(meshY1 - meshY2) <= DynamicMapDataConst.MAX_MESH_Y_DIFF;
    public static bool IsMeshYCanMove(float meshY1, float meshY2) => Math.Abs(meshY1 - meshY2) <= DynamicMapDataConst.MAX_MESH_Y_DIFF;

    /// <summary>The waypoint that serves a cell on each layer, as an editor has it.</summary>
    public static GridLayerData GetGridLayerData(WayPointMap wayPointMap, int x, int z) => wayPointMap.MKMapGridRefs[z + x * (int)wayPointMap.MIHeight];

    public static void LogByteArr(string prefix, byte[] bytes, int length) => GS_Debug.Log(prefix + string.Join(", ", bytes.Take(length)));

    // ---- a cube for each cell that a search has seen ----

    /// <summary>Shows where searches go.</summary>
    public static bool IsDebug;

    public static void CreateCube(GridData gridData) {
        if (IsDebug) Place($"pos:{gridData.column}_{gridData.heightLayer}_{gridData.row} walkable:{gridData.Walkable}", gridData);
    }

    public static void ClearAllCube() {
        foreach (var cube in cubes) cube.Destroy();
        cubes.Clear();
    }

    internal static void Place(string name, GridData gridData) {
        var cube = Asset.BuiltIn<ObjectTemplate>("Cube")!.Instantiate();
        cube.Name = name;
        cube.Transform.Position = new(gridData.column + 0.5f, gridData.GetMeshY() / DynamicMapDataConst.MESH_Y_PRECISION, gridData.row + 0.5f);
        cubes.Add(cube);
    }
}
