namespace Client.Net;

/// <summary>A message that waits for the scripts.</summary>
public struct MessageInfoCache {
    public PrioritySetting m_ePrioritySetting;

    /// <summary>Which block of memory has its body; none for -1.</summary>
    public int m_kCacheRefIndex;

    /// <summary>Length of its body.</summary>
    public int m_iCount;

    public uint m_uMessageId;

    /// <summary>When it came, in seconds of <see cref="NW_VUVNetworkManager.GetCurTime"/>.</summary>
    public double m_fReciveTime;

    /// <summary>Where its body begins.</summary>
    public long m_kAddress;

    internal int Batch;
}
