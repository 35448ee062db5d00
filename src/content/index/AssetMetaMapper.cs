using System.Globalization;
using System.Runtime.CompilerServices;
using System.Text;
using Engine;
using Vexmoor;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Content;

/// <summary>
/// Says for each path where the resource is stored, in the variant that fits the present language and quality.
/// The file of the index is read in place; a record becomes an object when it is first asked for. Main thread.
/// </summary>
public unsafe class AssetMetaMapper : Singleton<AssetMetaMapper> {
    public const string FileName = "assetmeta.data";
    const int RecordBytes = StoredFileMeta.RecordBytes, FileKeyOffset = 11, PackKeyOffset = 19;

    /// <summary>Asked before each lookup by path; a quality package, or none.</summary>
    public delegate ushort? CustomQualityProvider();

    public static ushort LanguageId, QualityId, Multiverse;
    public static CustomQualityProvider? CustomQualityResolver { get; set; }
    internal static ushort? CustomQuality => CustomQualityResolver.Ask(static one => one(), null);

    /// <summary>Who looks after the packages answers.</summary>
    internal static Func<ushort, bool>? IsPackageInstalled { get; set; }

    (ushort, ushort, ushort, ushort?) chosen;
    int choice;

    /// <summary>
    /// Another number after each change of what the player has chosen: then other variants count. Fields and a function say what is chosen, so whoever goes
    /// by it compares.
    /// </summary>
    internal int Choice {
        get {
            var now = (LanguageId, QualityId, Multiverse, CustomQuality);
            if (now != chosen) (chosen, choice) = (now, choice + 1);
            return choice;
        }
    }

    readonly HybridMultiValueMap<ulong, BundleFileMeta> _allBundleMetas = new();
    readonly HybridMultiValueMap<ulong, BytesFileMeta> _allBytesMetas = new();
    readonly Dictionary<ulong, RawFileMeta> _allRawFileMetas = [];
    readonly HashSet<string> missingAssets = [];
    Section? bundles, bytes;
    Dictionary<ulong, int> _rawMetaIndexSingle = [];    // position of the record
    MMapPtr _mmapPtr;
    UnmanagedDataView _unmanagedData;
    bool _init;

    public bool Inited => _init;

    // ---- the file ----

    /// <summary>Reads the index; with force also when it is there already.</summary>
    public void Load(bool force) {
        if (_init && !force) return;
        Clear();
        if (PatchedCache.Instance.IsFilePatched(FileName)) {
            string path = RuntimeUtils.CombinationFullPatchPath(FileName);
            AssetLogger.ReleaseLog("[AssetMetaMapper] Loading file via MMap: " + path);
            _mmapPtr = FileStreamNI.ApplyMMapPtr(path, true);
            if (_mmapPtr.IsInvalid) {
                AssetLogger.ReleaseLogError("[AssetMetaMapper] Failed to mmap " + path);
                return;
            }
            AssetLogger.ReleaseLog($"[AssetMetaMapper] MMap file {path}, size: {_mmapPtr.size} bytes");
        } else {
            string path = RuntimeUtils.CombinationFullVFSPath(FileName);
            AssetLogger.ReleaseLog("[AssetMetaMapper] Loading file via unmanaged memory: " + path);
            _unmanagedData = FileStreamNI.ReadFileData(path, false);
            if (_unmanagedData.IsNull()) {
                AssetLogger.ReleaseLogError("[AssetMetaMapper] Failed to load " + path);
                return;
            }
            _mmapPtr = new MMapPtr(0, _unmanagedData.pointer, _unmanagedData.length);
            AssetLogger.ReleaseLog($"[AssetMetaMapper] Loaded to unmanaged memory, size: {_mmapPtr.size} bytes");
        }
        BuildMetaIndex();
        choice++;                                       // an update may have brought other files under the same names
        _init = true;
    }

    // A broken file keeps what comes before the fault.
    void BuildMetaIndex() {
        int raw = 0;
        try {
            int at = 0;
            bundles = ReadSection(ref at);
            bytes = ReadSection(ref at);
            raw = ReadRawSection(at);
            long total = (long)bundles.Count + bytes.Count + raw;
            AssetLogger.ReleaseLog($"[AssetMetaMapper] Index built: Bundle={bundles.Count}, Bytes={bytes.Count}, Raw={raw}, Total={total}");
        } catch (InvalidDataException e) { AssetLogger.ReleaseLogError($"[BuildMetaIndex] Error: {e.Message}\n{e.StackTrace}"); }
    }

    byte* Data => (byte*)_mmapPtr.mmapPtr;

    uint ReadCount(int at) => at <= _mmapPtr.size - 4 ? Unsafe.ReadUnaligned<uint>(Data + at)
        : throw new InvalidDataException($"the file ends before the count at {at}");

    Section ReadSection(ref int at) {
        uint stated = ReadCount(at);
        at += 4;
        int count = (int)Math.Min(stated, (uint)(_mmapPtr.size - at) / RecordBytes);
        var section = new Section(Data + at, count);
        if (count < stated) {
            if (bundles == null) bundles = section; else bytes = section;
            throw new InvalidDataException($"the file ends after {count} of {stated} records");
        }
        at += count * RecordBytes;
        return section;
    }

    int ReadRawSection(int at) {
        uint count = ReadCount(at);
        at += 4;
        _rawMetaIndexSingle = new((int)Math.Min(count, (uint)(_mmapPtr.size - at) / 4));
        for (uint i = 0; i < count; i++) {
            int left = _mmapPtr.size - at, length = left >= 4 ? Unsafe.ReadUnaligned<ushort>(Data + at) : 0;
            if (left < 4 + length) throw new InvalidDataException($"the file ends after {i} of {count} paths");
            _rawMetaIndexSingle[MurmurHash.GetLowerHashCode(RawPath(at))] = at;
            at += 4 + length;
        }
        return (int)count;
    }

    string RawPath(int at) => Encoding.ASCII.GetString(Data + at + 2, Unsafe.ReadUnaligned<ushort>(Data + at));

    // ---- lookups ----

    /// <summary>The record of a path. A missing one is reported once, if asked to.</summary>
    public AssetMeta? GetAssetMeta(string assetPath, bool outputLog) {
        Load(false);
        var meta = GetAssetMeta(MurmurHash.GetLowerHashCode(assetPath), 0, CustomQuality);
        if (meta == null && outputLog && missingAssets.Add(assetPath)) AssetLogger.ReleaseLogError($"找不到资源：{assetPath}的打包信息！！！{Environment.StackTrace}");
        return meta;
    }

    public AssetMeta? GetAssetMeta(ulong assetHash) => GetAssetMeta(assetHash, 0, null);

    /// <summary>The record of a key; among variants that fit equally well, the one in the given file.</summary>
    public AssetMeta? GetAssetMeta(ulong assetHash, ulong bundleHash, ushort? customQuality) =>
        Find(bundles, _allBundleMetas, assetHash, bundleHash, customQuality)
        ?? Find(bytes, _allBytesMetas, assetHash, bundleHash, customQuality)
        ?? (AssetMeta?)FindRaw(assetHash);

    /// <summary>A record of what is stored in a file.</summary>
    public AssetMeta? GetAssetMetaByBundleHash(ulong bundleHash) {
        ushort? customQuality = CustomQuality;
        ulong? asset = bytes?.AssetIn(bundleHash) ?? bundles?.AssetIn(bundleHash);
        if (asset is { } key && GetAssetMeta(key, bundleHash, customQuality) is { } meta)
            return InFile(_allBundleMetas, key, bundleHash, customQuality) ?? InFile(_allBytesMetas, key, bundleHash, customQuality) ?? meta;
        if (GetAssetMeta(bundleHash, bundleHash, customQuality) is { } own) return own;
        AssetLogger.ReleaseLogError("[GetAssetMetaByBundleHash] can not find assetbundle: " + AssetPathMapper.Instance.GetNameByHash(bundleHash));
        return null;
    }

    // Which variant fits best is asked among those in the file only.
    static TMeta? InFile<TMeta>(HybridMultiValueMap<ulong, TMeta> known, ulong key, ulong file, ushort? customQuality) where TMeta : StoredFileMeta =>
        known.TryGetValues(key, out object? found) && found is List<TMeta> all
            ? GetRightMeta(all.FindAll(m => m.FileNameHash == file), file, customQuality) : null;

    static TMeta? Find<TMeta>(
        Section? section, HybridMultiValueMap<ulong, TMeta> known, ulong key, ulong bundleHash, ushort? customQuality) where TMeta : StoredFileMeta, new() {
        if (!known.TryGetValues(key, out object? found)) {
            int first = section?.ByAsset.Find(key, out var others) ?? NoRecord(out others);
            if (first < 0) return null;
            known.Add(key, section!.Read<TMeta>(first));
            foreach (int other in others ?? []) known.Add(key, section.Read<TMeta>(other));
            known.TryGetValues(key, out found);
        }
        return found as TMeta ?? GetRightMeta((List<TMeta>)found!, bundleHash, customQuality);
    }

    static int NoRecord(out List<int>? others) {
        others = null;
        return -1;
    }

    RawFileMeta? FindRaw(ulong key) {
        if (_allRawFileMetas.TryGetValue(key, out var known)) return known;
        if (!_rawMetaIndexSingle.TryGetValue(key, out int at)) return null;
        string path = RawPath(at);
        return _allRawFileMetas[key] = new RawFileMeta(path, Unsafe.ReadUnaligned<ushort>(Data + at + 2 + path.Length));
    }

    /// <summary>Chooses among variants: the multiverse, the language, the quality, the file, the first.</summary>
    public static TMeta? GetRightMeta<TMeta>(List<TMeta> metaList, ulong bundleHash, ushort? customQuality) where TMeta : StoredFileMeta =>
        metaList.Count == 0 ? null
        : (Multiverse != 0 ? OfPackage(metaList, Multiverse) : null)
        ?? OfPackage(metaList, LanguageId)
        ?? EnglishPicture(metaList)
        ?? OfPackage(metaList, customQuality ?? QualityId)
        ?? (bundleHash != 0 ? OfFile(metaList, bundleHash) : null)
        ?? metaList[0];

    static TMeta? OfPackage<TMeta>(List<TMeta> metaList, ushort package) where TMeta : StoredFileMeta {
        foreach (var meta in metaList) if (meta.DynamicResId == package) return meta;
        return null;
    }

    static TMeta? OfFile<TMeta>(List<TMeta> metaList, ulong file) where TMeta : StoredFileMeta {
        foreach (var meta in metaList) if (meta.FileNameHash == file) return meta;
        return null;
    }

    // Portuguese falls back to the English pictures.
    static TMeta? EnglishPicture<TMeta>(List<TMeta> metaList) where TMeta : StoredFileMeta {
        if (typeof(TMeta) != typeof(BundleFileMeta) || LanguageId == 0) return null;
        if (!RuntimeUtils.ParseLanguageDynamicId("portuguese", out ushort portuguese) || LanguageId != portuguese) return null;
        if (!RuntimeUtils.ParseLanguageDynamicId("english", out ushort english)) return null;
        foreach (var meta in metaList) if (meta.DynamicResId == english && meta.LoadType is LoadType.Sprite or LoadType.Texture) return meta;
        return null;
    }

    /// <summary>The file of a path: the patched copy, or the one in the content folder. Empty without a record.</summary>
    public string GetFileFullPath(string relativePath, out AssetMeta? meta, bool useBundle) {
        meta = GetAssetMeta(relativePath, false);
        if (meta == null) return "";
        return PatchedCache.Instance.IsFilePatched(meta.FileName) ? RuntimeUtils.CombinationFullPatchPath(meta.FileName) : meta.VFSFullPath;
    }

    public string GetAssetFullPathInEditor(string name, bool outputLog) => "";

    // ---- what the player has chosen ----

    public void SetCurrentLanguage(string lang) {
        if (RuntimeUtils.ParseLanguageDynamicId(lang, out ushort id)) {
            LanguageId = id;
            AssetLogger.ReleaseLog($"[SetCurrentLanguage] lang: {lang}, LanguageId: {LanguageId}");
        } else AssetLogger.ReleaseLogError($"[SetCurrentLanguage] Error!!, lang: {lang}, LanguageId: {LanguageId}");
    }

    /// <summary>Chooses which variants of assets this machine gets; how far away something is has no part in it.</summary>
    public void SetCurLoadLod(int lod) {
        if (lod is 1 or 2) QualityId = 12;
        else if (lod is >= 3 and <= 5) QualityId = 11;
        AssetLogger.ReleaseLog($"[SetCurLoadLod] lod: {lod}, QualityId: {QualityId}");
    }

    public void SetPCLoadMode() {
        QualityId = 13;
        AssetLogger.ReleaseLog($"[SetPCLoadMode] QualityId: {QualityId}");
    }

    /// <summary>"m101" takes the variants of package 101, if that is installed.</summary>
    public bool SwitchMultiverse(string multiverseName) {
        string digits = (multiverseName ?? "").ToLowerInvariant().Replace("m", "");
        if (ushort.TryParse(digits, NumberStyles.Integer, CultureInfo.InvariantCulture, out ushort id) && IsPackageInstalled.Ask(id, false)) {
            Multiverse = id;
            return true;
        }
        AssetLogger.ReleaseLogError("[SwitchMultiverse] Failed to switch Multiverse:" + multiverseName);
        return false;
    }

    // ---- the end ----

    public void PrintMissingAssets() => AssetLogger.ReleaseLogError("Missing Assets:\n" + string.Join('\n', missingAssets));

    /// <summary>Forgets all records and gives the memory back. Records that others hold stay good.</summary>
    public void Clear() {
        bundles?.Dispose();
        bytes?.Dispose();
        bundles = bytes = null;
        _rawMetaIndexSingle = [];
        _allBundleMetas.Clear();
        _allBytesMetas.Clear();
        _allRawFileMetas.Clear();
        if (!_unmanagedData.IsNull()) FileStreamNI.FreeFileData(ref _unmanagedData);
        else if (!_mmapPtr.IsInvalid) FileStreamNI.ReleaseMMapPtr(_mmapPtr);
        _unmanagedData = UnmanagedDataView.NullValue;
        _mmapPtr = MMapPtr.Zero;
        _init = false;
    }

    public override void Uninit() {
        Clear();
        base.Uninit();
    }

    // Records of one length, by the asset and by the file that holds it.
    sealed class Section : IDisposable {
        readonly byte* records;
        readonly RecordPositions byFile;

        public Section(byte* records, int count) {
            this.records = records;
            Count = count;
            ByAsset = new(records, count, RecordBytes, 0);
            byFile = new(records, count, RecordBytes, FileKeyOffset);
            Parallel.Invoke(ByAsset.AddAll, byFile.AddLast);
        }

        public void Dispose() {
            ByAsset.Dispose();
            byFile.Dispose();
        }

        public int Count { get; }
        public RecordPositions ByAsset { get; }

        public ulong? AssetIn(ulong file) =>
            byFile.Find(file) is >= 0 and int record ? Unsafe.ReadUnaligned<ulong>(records + (long)record * RecordBytes) : null;

        public TMeta Read<TMeta>(int record) where TMeta : StoredFileMeta, new() {
            byte* at = records + (long)record * RecordBytes;
            return new TMeta {
                AssetHash = Unsafe.ReadUnaligned<ulong>(at),
                LoadType = (LoadType)at[8],
                DynamicResId = Unsafe.ReadUnaligned<ushort>(at + 9),
                FileNameHash = Unsafe.ReadUnaligned<ulong>(at + FileKeyOffset),
                VFSNameHash = Unsafe.ReadUnaligned<ulong>(at + PackKeyOffset)
            };
        }
    }
}
