using Engine;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>What the older manifest says about a bundle.</summary>
public static class AssetBundleInfoExtensions {
    /// <summary>None when its slot doesn't have it.</summary>
    public static FileMeta? GetFileMeta(this AssetBundleInfo info) =>
        info.GetAssetManifestSlot() is { } slot && slot.TryGetFileMeta(info.abName ?? "", out var meta) ? meta : null;

    /// <summary>None, and a line in the log, when there is no such slot of files.</summary>
    public static AssetManifestSlot? GetAssetManifestSlot(this AssetBundleInfo info) {
        if (ResourceManager.Instance.GetSlotBySlotKey(info.slotKey) is AssetManifestSlot slot) return slot;
        Log.Error(string.IsNullOrEmpty(info.slotKey)
            ? "slotKey is null or empty for " + info.abName : $"slot {info.slotKey} is not AssetManifestSlot for {info.abName}");
        return null;
    }

    /// <summary>The name of its file; empty when there is none.</summary>
    public static string GetBundleLongName(this AssetBundleInfo info) => info.GetFileMeta()?.GetLongName() ?? "";
}
