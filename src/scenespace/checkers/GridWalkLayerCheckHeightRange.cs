/*
 * Tests each height that a walk offers against two exclusive bounds, which Get sets on one shared
 * instance, so a second Get also changes the checker that the first returned.
 */
namespace TqSceneSpace;

/// <summary>Finds a height strictly between two bounds.</summary>
public sealed class GridWalkLayerCheckHeightRange : IGridWalkLayerChecker {
    public static readonly GridWalkLayerCheckHeightRange ms_Instance = new();

    public int m_iInHeightValueLow;
    public int m_iInHeightValueHigh;

    public static GridWalkLayerCheckHeightRange Get(int heightValueLow, int heightValueHigh) {
        ms_Instance.m_iInHeightValueLow = heightValueLow;
        ms_Instance.m_iInHeightValueHigh = heightValueHigh;
        return ms_Instance;
    }

    /// <summary>
    /// With bounds 10 and 20 a height of 11 gives Found, while 10 and 20 themselves give Continue.
    /// </summary>
    public EGridWalkLayerCheckResult CheckHeight(int heightValue) =>
        heightValue > m_iInHeightValueLow && heightValue < m_iInHeightValueHigh
            ? EGridWalkLayerCheckResult.Found
            : EGridWalkLayerCheckResult.Continue;
}
