using System.Numerics;

namespace TqSceneSpace;

/// <summary>Is asked for each piece of a segment walk; true lets the walk go on.</summary>
public interface ISegmentPointChecker {
    bool CheckSegmentPoint(Vector2 posMiddle, float t1, float t2);
}
