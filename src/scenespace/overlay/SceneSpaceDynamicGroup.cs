namespace TqSceneSpace;

/// <summary>Changes to the walk space that are switched, moved up and down, and removed together.</summary>
public sealed class SceneSpaceDynamicGroup {
    public const float MAX_HEIGHT_OFFSET = 500;

    private ISpaceGroupEnableChecker? m_kGroupEnableChecker;
    private float m_fHeightOffset;

    internal SceneSpaceDynamicGroup(SceneSpaceDynamic dynamicScene, uint groupId, ISpaceGroupEnableChecker? groupEnableChecker) {
        DynamicScene = dynamicScene;
        GroupID = groupId;
        m_kGroupEnableChecker = groupEnableChecker;
    }

    public SceneSpaceDynamic DynamicScene { get; }
    public uint GroupID { get; }
    public bool IsEnabled { get; internal set; }

    /// <summary>The box around the cells that the group touched.</summary>
    public int MinX { get; private set; } = int.MaxValue;
    public int MinY { get; private set; } = int.MaxValue;
    public int MaxX { get; private set; }
    public int MaxY { get; private set; }

    /// <summary>How far the group is moved up, in height values.</summary>
    public int HeightOffsetValue { get; private set; }

    public bool CheckEnabledForObject(object? checkObj) =>
        IsEnabled && (m_kGroupEnableChecker?.CheckGroupEnable(checkObj, this) ?? true);

    public void SetGroupEnableChecker(ISpaceGroupEnableChecker? checker) => m_kGroupEnableChecker = checker;
    public ISpaceGroupEnableChecker? GetGroupEnanbleChecker() => m_kGroupEnableChecker;

    /// <summary>Moves all heights of the group at once, by metres.</summary>
    public void AddHeightOffset(float heightOffset) {
        m_fHeightOffset += heightOffset;
        if (m_fHeightOffset > MAX_HEIGHT_OFFSET) {
            m_fHeightOffset = MAX_HEIGHT_OFFSET;
            SpaceLog.Warn("Height offset exceeds maximum value");
        } else if (m_fHeightOffset < -MAX_HEIGHT_OFFSET) {
            m_fHeightOffset = -MAX_HEIGHT_OFFSET;
            SpaceLog.Warn("Height offset exceeds minimum value");
        }
        HeightOffsetValue = SpaceCommon.HeightOffsetToNormalizeValue(m_fHeightOffset);
    }

    internal void AddLayerHeightValue(int x, int y, int heightValue) => Touch(x, y).AddLayerHeightValue(heightValue, this);

    internal void AddBlockRangeValue(int x, int y, int heightValueLow, int heightValueHigh, int blockLevel) =>
        Touch(x, y).AddBlockRangeValue(heightValueLow, heightValueHigh, blockLevel, this);

    /// <summary>Takes everything of the group out of the cells.</summary>
    internal void Clear() {
        for (int x = MinX; x <= MaxX; x++) {
            for (int y = MinY; y <= MaxY; y++) DynamicScene.RemoveGroupFromGrid(x, y, this);
        }
    }

    private SceneSpaceDynamicGrid Touch(int x, int y) {
        MinX = Math.Min(MinX, x);
        MinY = Math.Min(MinY, y);
        MaxX = Math.Max(MaxX, x);
        MaxY = Math.Max(MaxY, y);
        return DynamicScene.CreateGrid(x, y);
    }
}
