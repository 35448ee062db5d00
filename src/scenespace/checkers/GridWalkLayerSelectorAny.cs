namespace TqSceneSpace;

/// <summary>Takes the first height, so the order of the walk decides which one that is.</summary>
public sealed class GridWalkLayerSelectorAny : IGridWalkLayerChecker {
    public static readonly GridWalkLayerSelectorAny ms_Instance = new();

    public int OutHeightValue = -1;

    public static GridWalkLayerSelectorAny Get() {
        ms_Instance.OutHeightValue = -1;
        return ms_Instance;
    }

    public EGridWalkLayerCheckResult CheckHeight(int heightValue) {
        OutHeightValue = heightValue;
        return EGridWalkLayerCheckResult.Found;
    }
}
