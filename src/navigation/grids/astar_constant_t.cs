namespace Client.Navigation;

/// <summary>What a step costs.</summary>
public static class astar_constant_t {
    public const int astar_grid_dist_strl = 10, astar_grid_dist_oblique = 14;
}
