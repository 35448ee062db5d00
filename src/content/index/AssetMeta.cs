using ZkAsset;

namespace Client.Content;

/// <summary>Where a resource is stored, and for whom.</summary>
public abstract class AssetMeta {
    public ulong AssetHash;
    public LoadType LoadType = LoadType.Asset;
    public ushort DynamicResId = 1000;

    /// <summary>The file in the content folder: the pack, if it lies in one.</summary>
    public abstract string VFSFileName { get; }

    /// <summary>The file as it is when it lies alone. Patches have this name.</summary>
    public abstract string FileName { get; }

    public string VFSFullPath => RuntimeUtils.CombinationFullVFSPath(VFSFileName);
    public abstract bool IsBundle { get; }

    /// <summary>It lies in a pack.</summary>
    public abstract bool CombineVfs { get; }
}
