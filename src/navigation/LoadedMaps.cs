namespace Client.Navigation;

/// <summary>What the path finder has loaded for the present scene; it says so here, and the walk space shares it.</summary>
static class LoadedMaps {
    /// <summary>Names of the files; none while nothing is loaded.</summary>
    public static string? GridName, WayPointName;
    public static MapInfo? Grid;
    public static WayPointMapRuntimeData? WayPoints;

    /// <summary>The cell of the world where the map of the scene begins.</summary>
    public static (int X, int Z) Corner => TqSpace.Space != null ? TqSpace.Corner : Grid?.DynamicMapData?.MapHeadInfo.Corner ?? default;
}
