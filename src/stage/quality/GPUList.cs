namespace ZkQS;

/// <summary>The known graphics processors; the first whose name fits counts.</summary>
public sealed class GPUList {
    public List<GPUInfo> GPUInfo = [];
}

/// <summary>A family of graphics processors, with the model numbers from which on each grade is reached: -1 for all of them, 0 for none.</summary>
public sealed class GPUInfo {
    public string Name = "";
    public int lowBound, midBound, highBound, maxBound;
}
