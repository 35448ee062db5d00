namespace Vexmoor;

/// <summary>This build keeps no statistics of what data loaders ask for.</summary>
public static class VexaResStatistics {
    public static int Add(string path) => 0;
    public static int Remove(string path) => 0;
    public static void DumpResourceReferences() { }
}
