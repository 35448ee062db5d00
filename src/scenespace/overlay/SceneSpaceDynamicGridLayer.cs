namespace TqSceneSpace;

/// <summary>A height to walk on that a group adds to a cell.</summary>
internal sealed class SceneSpaceDynamicGridLayer(SceneSpaceDynamicGroup group, int heightValue) {
    private readonly int m_iHeightValue = heightValue;

    public SceneSpaceDynamicGroup Group { get; } = group;

    public int HeightValue => m_iHeightValue + Group.HeightOffsetValue;

    public bool IsHeightValueWalkable(object? checkObj, int heightValue) =>
        Group.CheckEnabledForObject(checkObj) && Math.Abs(heightValue - HeightValue) <= SceneSpaceStatic.WALK_TOLERANCE;
}
