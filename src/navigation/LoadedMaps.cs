namespace Client.Navigation;

/// <summary>What the path finder has loaded for the present scene; it says so here, and the walk space shares it.</summary>
static class LoadedMaps {
    /// <summary>Names of the files; none while nothing is loaded.</summary>
    public static string? GridName, WayPointName;
    public static MapInfo? Grid;
    public static WayPointMapRuntimeData? WayPoints;
}
