using System.Numerics;

namespace TqSceneSpace;

/// <summary>The host's own obstacles, asked before the grid's.</summary>
public interface ISpaceCollisionChecker {
    bool CheckDynamicCollision(object? obj, SpacePosition pos, int passLevel);
    bool CheckDynamicCollision(object? obj, Vector2 pos2D, float heightLow, float heightHigh, int passLevel);
}
