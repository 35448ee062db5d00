namespace ZkAsset;

/// <summary>A bundle in a load queue, with the priority of the most urgent group that wants it. Smaller is more urgent.</summary>
public struct LoadGroupProperty : IComparable<LoadGroupProperty> {
    const int Lowest = 8192;

    public int mask;
    public string loadInfo;
    AssetBundleInfo m_loadMetaInfo;

    public LoadGroupProperty(LoadGroupTag[]? tags) {
        loadInfo = "";
        mask = tags is { Length: > 0 } ? int.MaxValue : Lowest;
        foreach (var tag in tags ?? []) mask = Math.Min(mask, GetPriority(tag));
    }

    static ReadOnlySpan<int> Priorities => [16, 512, 1024, 2048, 4096, Lowest];

    public static int GetPriority(LoadGroupTag tag) => (uint)tag < (uint)Priorities.Length ? Priorities[(int)tag] : Lowest;

    public readonly int CompareTo(LoadGroupProperty other) => mask.CompareTo(other.mask);

    public void SetLoadBundleInfo(AssetBundleInfo info) => m_loadMetaInfo = info;
    public readonly AssetBundleInfo GetLoadBundleInfo() => m_loadMetaInfo;
}
