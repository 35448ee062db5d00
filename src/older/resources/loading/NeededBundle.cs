using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>A bundle with its file as the manifest had it when somebody began to need it: an update may come before it is open.</summary>
readonly struct NeededBundle(AssetBundleInfo info) {
    public AssetBundleInfo Info => info;

    /// <summary>None when no slot has it.</summary>
    public FileMeta? Meta { get; } = info.GetFileMeta();

    public string File => Meta?.GetLongName() ?? info.abName ?? "";
}
