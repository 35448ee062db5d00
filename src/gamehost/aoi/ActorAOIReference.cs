namespace Kestrix.GameHost.AOI.Internal;

/// <summary>What one actor knows of another, a bit for each area of interest of the one who looks.</summary>
struct ActorAOIReference {
    /// <summary>The areas that hold the one who is looked at.</summary>
    public uint AOISets;

    /// <summary>Those of them whose filter lets it be seen.</summary>
    public uint VisibleSets;

    public void IncludeAOIMask(uint mask) => AOISets |= mask;
    public void IncludeVisibleMask(uint mask) => VisibleSets |= mask;
    public void ExcludeAOIMask(uint mask) => AOISets &= ~mask;
    public void ExcludeVisibleMask(uint mask) => VisibleSets &= ~mask;
}
