using Vexmoor;
using Vexmoor.ZkAsset;

namespace Builder;

/// <summary>Reads the manifests of the older resource manager for people to look at.</summary>
static class OlderManifests {
    public const string Ending = AppConst.BundleManifest;

    const string Index = AppConst.BundleManifestIndex + AppConst.BundleManifestExt;

    /// <summary>The file with everything, or a slot by either of its two files, which lie beside each other. None when it is damaged.</summary>
    public static ResourceManifest? Read(string file) {
        if (!file.EndsWith(AppConst.BundleManifestExt, StringComparison.Ordinal))
            return AssetManifestTools.DeserializeFormBinary(File.ReadAllBytes(file), out _);
        string slot = file.EndsWith(Index, StringComparison.Ordinal) ? file[..^Index.Length] : file[..^AppConst.BundleManifestExt.Length];
        return AssetManifestTools.ReadSlotFiles(Path.GetFileName(slot), File.ReadAllBytes(slot + Index), File.ReadAllBytes(slot + AppConst.BundleManifestExt));
    }
}
