namespace MemoryAnalyzer;

/// <summary>What the objects of a class take, one by one.</summary>
public sealed class TypeMemorySummary {
    public string TypeName = "";
    /// <summary>Also those that are gone.</summary>
    public int InstanceCount;
    public long TotalSize;
    public List<InstanceMemoryInfo> Instances = [];
}

/// <summary>An object with all that it reaches.</summary>
public sealed class InstanceMemoryInfo {
    public string Name = "";
    public long Size;
    public int ObjectCount;
}
