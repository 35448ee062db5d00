namespace TqSceneSpace;

/// <summary>Collects every height in metres.</summary>
public sealed class GridWalkLayerSelectorGetAllHeights : IGridWalkLayerChecker {
    public static readonly GridWalkLayerSelectorGetAllHeights ms_Instance = new();

    public List<float> OutHeights = [];

    /// <summary>The heights go behind what the list already holds.</summary>
    public static GridWalkLayerSelectorGetAllHeights Get(List<float> outList) {
        ms_Instance.OutHeights = outList;
        return ms_Instance;
    }

    public EGridWalkLayerCheckResult CheckHeight(int heightValue) {
        OutHeights.Add(SpaceCommon.NormalizeValueToHeight(heightValue));
        return EGridWalkLayerCheckResult.Continue;
    }
}
