using System.Numerics;
using TqSceneSpace;

namespace Client.Navigation;

/// <summary>Between places of the world, whose height is y, and those of the walk space, whose height is z.</summary>
public static class TqSpaceExtends {
    public static SpacePosition ToSpacePos(this Vector3 v) => new(v.X - TqSpace.Corner.X, v.Z - TqSpace.Corner.Z, v.Y);
    public static Vector3 ToClientPos(this SpacePosition p) => new(p.X + TqSpace.Corner.X, p.Z, p.Y + TqSpace.Corner.Z);
}
