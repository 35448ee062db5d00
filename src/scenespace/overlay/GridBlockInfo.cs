namespace TqSceneSpace;

/// <summary>A blocked range of heights in one cell; something whose pass level reaches the block level passes it.</summary>
public struct GridBlockInfo {
    public IntVector2 GridPos;

    /// <summary>The ends of the range in metres.</summary>
    public float Low;
    public float High;

    public int BlockLevel;

    public override readonly string ToString() => $"{GridPos} {Low}..{High} level {BlockLevel}";
}
