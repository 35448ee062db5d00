using Engine.Scenes;

namespace Client.Tools;

/// <summary>Marks the object of a monitor. It does nothing by itself.</summary>
public sealed class PerforMonitor : Component;

/// <summary>How a monitor calls its files, and where it would send them.</summary>
public static class ConstConfig {
    public const string HeaderFileName = "file", MediaType = "text/plain", Tag = "tag", FuncName = "func_data.bin", PerfName = "perf_data.bin";
    public const string Url = "", FuncUrl = "", PerfFileUrl = "", PerfFileDownloadUrl = "";
}
