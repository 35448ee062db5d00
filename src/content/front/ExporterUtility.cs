namespace Vexmoor;

public static class ExporterUtility {
    /// <summary>The name that a stored path is asked for by: its file name in lower case.</summary>
    public static string ConverToAssetPath(string? path) => Path.GetFileName(path ?? "").ToLowerInvariant();
}
