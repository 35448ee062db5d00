/*
 * Fills a dictionary, keyed by asset hash, with the launcher's short asset list. Load picks the
 * patched copy if there is one, else the shipped file; either comes as a view of unmanaged memory,
 * which Read turns into records and then releases. A null view leaves the dictionary empty.
 */
using Vexmoor.Base;
using Vexmoor.Runtime.NewRuntimeSystem;
using ZkAsset;

namespace Client.Content;

/// <summary>The short list of assets that the launcher needs before the resource runtime has started.</summary>
public sealed class LauncherAssetInfo {
    public const string FileName = "launcher.asset";

    bool _inited;

    /// <summary>By the key of the asset.</summary>
    public Dictionary<ulong, BundleFileMeta> BundleMetas { get; } = [];

    /// <summary>Reads the list, the patched one first; with force also when it was read already.</summary>
    public void Load(bool force) {
        if (_inited && !force) return;
        BundleMetas.Clear();
        var data = PatchedCache.Instance.IsFilePatched(FileName) ? ReadPatched() : ReadShipped();
        if (!data.IsNull()) Read(data);
        // Set even when nothing could be read, so a missing file is looked for again only with
        // force.
        _inited = true;
    }

    static UnmanagedDataView ReadShipped() {
        string path = RuntimeUtils.CombinationFullVFSPath(FileName);
        if (File.Exists(path)) return LoadBytesUtils.LoadDataFromFilePath(path, false);
        AssetLogger.ReleaseLogWarning($"The launcher has no assets of its own: {path} is missing");
        return UnmanagedDataView.NullValue;
    }

    static UnmanagedDataView ReadPatched() {
        var data = LoadBytesUtils.LoadDataFromFilePath(LauncherUtils.GetPatchedFilePath(FileName), false);
        // A view that passes goes on to Read, which releases it. A refused one must be released
        // here, because the caller gets only the null view.
        if (data.IsNull() || PatchManifestRuntime.CheckLoadedMemory(FileName, data.pointer, data.length)) return data;
        LoadBytesUtils.ReleaseUnmanagedView(ref data);
        return UnmanagedDataView.NullValue;
    }

    void Read(UnmanagedDataView data) {
        try {
            using var reader = new PtrBufferReader(data);
            // The count is read first, so the offset already lies behind it. A record takes 8 + 1
            // + 2 + 8 + 8 = 27 bytes: a file of 60 has room for (60 - 4) / 27 = 2, whatever its
            // count says.
            uint count = reader.ReadUInt32(), most = (uint)(data.length - reader.GetPtrOffset()) / StoredFileMeta.RecordBytes;
            if (count > most) AssetLogger.ReleaseLogError($"{FileName} ends after {most} of {count} records");
            for (uint left = Math.Min(count, most); left > 0; left--)
                AddMeta(new() {
                    AssetHash = reader.ReadUInt64(), LoadType = (LoadType)reader.ReadByte(), DynamicResId = reader.ReadUInt16(),
                    FileNameHash = reader.ReadUInt64(), VFSNameHash = reader.ReadUInt64()
                });
        } finally { LoadBytesUtils.ReleaseUnmanagedView(ref data); }
    }

    /// <summary>The first record of an asset counts.</summary>
    public void AddMeta(BundleFileMeta meta) => BundleMetas.TryAdd(meta.AssetHash, meta);

    public void Unload() => BundleMetas.Clear();
}
