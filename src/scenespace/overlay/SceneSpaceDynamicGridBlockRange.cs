/*
 * Tests heights against one blocked range, reading the group's offset and switch at each call, so
 * moving or switching the group takes effect without touching the cell.
 */
namespace TqSceneSpace;

/// <summary>A range of heights, ends included, that a group blocks in a cell.</summary>
internal sealed class SceneSpaceDynamicGridBlockRange(
    SceneSpaceDynamicGroup group, int heightValueLow, int heightValueHigh, int blockLevel) {
    /// <summary>
    /// Stored without the group's offset; a value must lie within 0 to 65535 to survive the cast.
    /// </summary>
    private readonly ushort m_heightValueLow = (ushort)heightValueLow;
    private readonly ushort m_heightValueHigh = (ushort)heightValueHigh;

    public SceneSpaceDynamicGroup Group { get; } = group;
    public int BlockLevel { get; } = blockLevel;

    public int HeightValueLow => m_heightValueLow + Group.HeightOffsetValue;
    public int HeightValueHigh => m_heightValueHigh + Group.HeightOffsetValue;
    public float BlockHeightLow => SpaceCommon.NormalizeValueToHeight(HeightValueLow);
    public float BlockHeightHigh => SpaceCommon.NormalizeValueToHeight(HeightValueHigh);

    public bool CheckEnabledForObject(object? checkObj) => Group.CheckEnabledForObject(checkObj);

    public bool IsHeightValueBlocked(object? checkObj, int heightValue, int passLevel) =>
        IsHeightValueRangeBlocked(checkObj, heightValue, heightValue, passLevel);

    /// <summary>
    /// With 100 to 200 blocked, 200 to 250 is stopped but 201 to 250 is not. A pass level equal to
    /// the block level gets through.
    /// </summary>
    public bool IsHeightValueRangeBlocked(object? checkObj, int low, int high, int passLevel) =>
        passLevel < BlockLevel && high >= HeightValueLow && low <= HeightValueHigh && CheckEnabledForObject(checkObj);
}
