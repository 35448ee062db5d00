using System.Numerics;

namespace Client.Navigation;

/// <summary>A cell with the costs of a search that a script makes by itself.</summary>
public sealed class AStarNode(int x, int z) {
    public int x = x, z = z, g = int.MaxValue, h = int.MaxValue;
    public AStarNode? parent;

    public int f => g + h;
    public Vector3 Pos => new(x, 0, z);
    public Vector2 Pos2D => new(x, z);

    public static bool IsSame(AStarNode a, AStarNode b) => a.x == b.x && a.z == b.z;
    public override int GetHashCode() => x + z + g + h;
    public override string ToString() => $"Node{{x={x}, z={z}, g={g}, h={h}}}";
}
