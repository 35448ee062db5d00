using Engine;

namespace Client.Navigation;

/// <summary>What is fixed about grid maps.</summary>
public static class DynamicMapDataConst {
    public const int DEFAULT_BLOCK_SIZE = 30, MAX_BLOCK_SIZE_BYTES = 1_000_000;
    /// <summary>Layers of one cell that are looked through.</summary>
    public const int MAX_HEIGHT_LAYER = 256;
    /// <summary>The highest step that can be taken, in hundredths of a metre.</summary>
    public const int MAX_MESH_Y_DIFF = 200;
    /// <summary>Hundredths of a metre.</summary>
    public const float MESH_Y_PRECISION = 100;
    /// <summary>No height.</summary>
    public const int INVALID_MESH_Y = -1000;
    public const int INVALID_MAP_BLOCK_INDEX = -1;
    /// <summary>No cell has a record of this number.</summary>
    public const uint INVALID_GRID_INDEX = 0;
    public const byte IS_CLOSE_MASK = 0x40;
    public const int PATH_FIND_DATA_MAX_WAIT_UPDATE_TIMES = 300, MAX_LOAD_MAP_BLOCK_COUNT = 20, MAX_LOAD_MAP_BLOCK_PER_CALL = 1;
    public const bool IS_SHOW_DEBUG = false;

    /// <summary>Take the files out of the two folders below.</summary>
    public static bool IsSingleTestMode;
    public static string DATA_SAVE_DIR => Folders.Persistent + "/Res/";
    public static string WAY_POINT_MAP_SAVE_DIR => DATA_SAVE_DIR;
}
