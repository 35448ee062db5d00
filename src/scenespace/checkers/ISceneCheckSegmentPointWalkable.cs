using System.Numerics;

namespace TqSceneSpace;

/// <summary>Tells whether a walker that arrives at a height can stand at a point, and on which height it then stands.</summary>
public interface ISceneCheckSegmentPointWalkable {
    bool CheckSegmentPointWalkable(object? walkObj, Vector2 pos, ref int inOutHeightValue, int needWalkSize, bool bStatic = false);
}
