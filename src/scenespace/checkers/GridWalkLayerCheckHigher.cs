/*
 * Compares heights with a bound held in one shared instance, so a new Get replaces the bound for
 * whoever still holds an earlier result.
 */
namespace TqSceneSpace;

/// <summary>Finds a height above the given one.</summary>
public sealed class GridWalkLayerCheckHigher : IGridWalkLayerChecker {
    public static readonly GridWalkLayerCheckHigher ms_Instance = new();

    public int m_iInHeightValue;

    public static GridWalkLayerCheckHigher Get(int heightValue) {
        ms_Instance.m_iInHeightValue = heightValue;
        return ms_Instance;
    }

    /// <summary>
    /// A height equal to the bound gives Continue.
    /// </summary>
    public EGridWalkLayerCheckResult CheckHeight(int heightValue) =>
        heightValue > m_iInHeightValue ? EGridWalkLayerCheckResult.Found : EGridWalkLayerCheckResult.Continue;
}
