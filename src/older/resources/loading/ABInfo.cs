using Engine;
using Engine.Assets;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>One bundle with its users. A bundle of another language takes its place when one asks for it after the language has changed.</summary>
public sealed class ABInfo(AssetBundleInfo info) {
    internal Operation<Bundle>? Opening;
    internal int Attempts, Mask;

    public AssetBundleInfo Info { get; private set; } = info;
    public string abName { get; } = info.abName ?? "";
    public Bundle? ab { get; internal set; }
    public int refn { get; private set; }

    /// <summary>It belongs to a language that is no longer spoken.</summary>
    public bool IsDirtyInfo { get; internal set; }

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

    /// <summary>Somebody asks for it out of this slot. What was loaded out of another language stays with its users.</summary>
    internal void SetBundleInfo(AssetBundleInfo other) {
        if (Info.slotKey == null) Info = other;         // opened before there was a manifest
        if (other.slotKey == Info.slotKey) return;
        Close(false);
        (Info, IsDirtyInfo, HasFailed, Attempts) = (other, false, false, 0);
    }

    /// <summary>Closes it, with everything that was loaded out of it.</summary>
    public void UnloadTrue() => Close(true);

    void Close(bool destroyAssets) {
        if (Opening is { } opening) opening.Completed += () => opening.Result?.Unload(destroyAssets);
        ab?.Unload(destroyAssets);
        (ab, Opening) = (null, null);
    }

    public override string ToString() => $"ABInfo[{abName}]{refn}";
}
