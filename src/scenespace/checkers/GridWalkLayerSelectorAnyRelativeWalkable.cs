namespace TqSceneSpace;

/// <summary>Takes the first height that a walker can step to from the reference height.</summary>
public sealed class GridWalkLayerSelectorAnyRelativeWalkable : IGridWalkLayerChecker {
    /// <summary>The highest step up or down, in height values.</summary>
    internal const int MAX_STEP = SceneSpaceStatic.WALK_TOLERANCE - 1;

    public static readonly GridWalkLayerSelectorAnyRelativeWalkable ms_Instance = new();

    public int m_iInHeightValue;
    public int OutHeightValue = -1;

    public static GridWalkLayerSelectorAnyRelativeWalkable Get(int heightValue) {
        ms_Instance.m_iInHeightValue = heightValue;
        ms_Instance.OutHeightValue = -1;
        return ms_Instance;
    }

    public EGridWalkLayerCheckResult CheckHeight(int heightValue) {
        if (Math.Abs(heightValue - m_iInHeightValue) > MAX_STEP) return EGridWalkLayerCheckResult.Continue;
        OutHeightValue = heightValue;
        return EGridWalkLayerCheckResult.Found;
    }
}
