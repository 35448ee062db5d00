using Engine;
using Engine.Assets;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>One bundle with its users. The same in another language is another one, and both may be in use.</summary>
public sealed class ABInfo(AssetBundleInfo info) {
    internal Operation<Bundle>? Opening;
    internal FileMeta? Meta;                            // its file; none for one that was opened before there was a manifest
    internal int Attempts, Mask;
    internal bool KeepsAssets;                          // what was loaded out of it stays with those who have it

    public AssetBundleInfo Info { get; internal set; } = info;
    public string abName { get; } = info.abName ?? "";
    public int refn { get; private set; }

    public Bundle? ab {
        get;
        internal set {
            field = value;
            if (value != null) value.IsAside = IsDirtyInfo;
        }
    }

    /// <summary>It belongs to a language that is no longer spoken.</summary>
    public bool IsDirtyInfo {
        get;
        internal set {
            field = value;
            if (ab != null) ab.IsAside = value;
        }
    }

    /// <summary>Its file can't be opened.</summary>
    public bool HasFailed { get; internal set; }

    /// <summary>Mapped files are never opened as bundles.</summary>
    public bool Ready => ab != null || Info.loadType == LoadType.MMapFile;

    public void SetRefn(int n) => refn = n;
    public void AddRef() => refn++;

    /// <summary>True when it was the last user.</summary>
    public bool DecRef() {
        if (--refn < 0) GS_Debug.LogError("ABInfo Count Less {0}", abName);
        return refn == 0;
    }

    /// <summary>Closes it, with everything that was loaded out of it.</summary>
    public void UnloadTrue() => Close(true);

    internal void Close(bool destroyAssets) {
        if (Opening is { } opening) opening.Completed += () => opening.Result?.Unload(destroyAssets);
        ab?.Unload(destroyAssets);
        (ab, Opening) = (null, null);
    }

    public override string ToString() => $"ABInfo[{abName}]{refn}";
}
