using Client.Content;

namespace Vexmoor.ZkAsset;

/// <summary>Names in manifests and lists of the network become paths here, so none may lead out of its folder.</summary>
static class FileNames {
    /// <summary>The name itself; throws when it is rooted or climbs.</summary>
    public static string Check(string? name) {
        if (string.IsNullOrEmpty(name)) return "";
        if (name[0] is '/' or '\\' || name.Contains('\0') || RecoveryPathRules.PathLooksRooted(name.Replace('\\', '/'))
            || name.Contains("..") && name.Split('/', '\\').Contains(".."))
            throw new InvalidDataException($"The name \"{name}\" leaves its folder");
        return name;
    }

    /// <summary>The file of this name in a folder.</summary>
    public static string Below(string folder, string name) => Path.Combine(folder, Check(name));
}
