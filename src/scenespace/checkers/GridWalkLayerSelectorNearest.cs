namespace TqSceneSpace;

/// <summary>Takes the first height within a step of the reference height, else the nearest one.</summary>
public sealed class GridWalkLayerSelectorNearest : IGridWalkLayerChecker {
    public static readonly GridWalkLayerSelectorNearest ms_Instance = new();

    public int m_iInHeightValue;

    /// <summary>−1 when there was no height at all; holds a result even when the walk found none within a step.</summary>
    public int OutHeightValue = -1;

    public static GridWalkLayerSelectorNearest Get(int heightValue) {
        ms_Instance.m_iInHeightValue = heightValue;
        ms_Instance.OutHeightValue = -1;
        return ms_Instance;
    }

    public EGridWalkLayerCheckResult CheckHeight(int heightValue) {
        int distance = Math.Abs(heightValue - m_iInHeightValue);
        if (distance <= GridWalkLayerSelectorAnyRelativeWalkable.MAX_STEP) {
            OutHeightValue = heightValue;
            return EGridWalkLayerCheckResult.Found;
        }
        if (OutHeightValue == -1 || distance < Math.Abs(OutHeightValue - m_iInHeightValue)) OutHeightValue = heightValue;
        return EGridWalkLayerCheckResult.Continue;
    }
}
