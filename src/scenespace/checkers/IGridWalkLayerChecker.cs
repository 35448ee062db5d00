namespace TqSceneSpace;

/// <summary>Is asked once for each walkable height of a cell, and remembers what it found.</summary>
public interface IGridWalkLayerChecker {
    EGridWalkLayerCheckResult CheckHeight(int heightValue);
}
