using Client.Base;
using Engine;

namespace Vexmoor.Base;

/// <summary>Where the path of a film begins.</summary>
public enum PlayerPathType { AbsolutePathOrURL, RelativeToStreamingAssetsFolder, RelativeToPersistentDataFolder, RelativeToResourcesFolder }

static class PlayerPaths {
    /// <summary>The whole path or address. What is whole already stays: files of the delivery network may lie outside of both folders.</summary>
    public static string Full(string path, PlayerPathType type) =>
        path.Contains("://", StringComparison.Ordinal) || Path.IsPathRooted(path) ? path : type switch {
        PlayerPathType.RelativeToStreamingAssetsFolder => Path.Join(AppConst.StreamAssetsPath, path),
        PlayerPathType.RelativeToPersistentDataFolder => Path.Join(Folders.Persistent, path),
        _ => path
    };
}
