using Client.Content;
using Vexmoor;

namespace Client.Navigation;

/// <summary>
/// Open map files. The loader keeps one handle for each name, which all readers of that map share, and the last one closes it.
/// </summary>
static class MapFiles {
    static readonly Dictionary<string, int> users = [];

    /// <summary>The grid map of a scene: "town_data.bytes" means "town__dynamicmapdata.bytes".</summary>
    public static string GridNameOf(string fileName) =>
        fileName.Contains("_dynamicmapdata.bytes", StringComparison.Ordinal)
            ? fileName : fileName.Replace("data.bytes", "_dynamicmapdata.bytes", StringComparison.Ordinal);

    /// <summary>The waypoints of a scene.</summary>
    public static string WayPointNameOf(string fileName) =>
        fileName.Contains("_waypointruntimedata.bytes", StringComparison.Ordinal) ? fileName
        : fileName.Contains("_waypointmap", StringComparison.Ordinal)
            ? fileName.Replace("_waypointmap.bytes", "_waypointruntimedata.bytes", StringComparison.Ordinal)
        : fileName.Replace("data.bytes", "_waypointruntimedata.bytes", StringComparison.Ordinal);

    public static FilePtrInfo? Open(string name) {
        var file = NewResourceManager.Instance.OpenFile(name);
        if (file != null) users[name] = users.GetValueOrDefault(name) + 1;
        return file;
    }

    /// <summary>Bytes from a place of the file on; answers how many came. Any thread.</summary>
    public static int Read(FilePtrInfo file, int place, nint to, int size) =>
        Math.Max(0, FileStreamNI.ReadFileAt(file.FilePtr, to, size, (long)file.StartOffset + place));

    /// <summary>Once for each time that it was opened.</summary>
    public static void Close(string name) {
        int left = users.GetValueOrDefault(name) - 1;
        if (left > 0) users[name] = left;
        else if (users.Remove(name)) NewResourceManager.Instance.CloseFile(name);
    }
}
