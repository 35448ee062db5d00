using System.Diagnostics.CodeAnalysis;
using Client.Base;
using Client.Content;
using Engine;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>The older list of all resources. Its slots hold what all players need, each language, each quality and each season. Main thread.</summary>
public sealed partial class ResourceManifest {
    const int Dependencies = 50;

    public delegate void InitLoadProgress(SharedFloat progress);

    public const string FILE_HEADER = "ABFILES";

    /// <summary>Of the file that was read last.</summary>
    public static string FILE_FORMAT_VERSION = "1";

    /// <summary>The first load begins; the number goes from 0 to 1 with it.</summary>
    public static event InitLoadProgress? OnInitLoadProgress;

    readonly Dictionary<string, IManifestSlot> slots = [];
    readonly LRUCache<string, List<AssetBundleInfo>> DependLRUCache = new(Dependencies);
    decimal version;
    DateTime dirty;                                     // when it changed; none when it is saved
    string? currLang, m_sMultiverse;
    string m_sQualityTag = "", m_sLoadMode = "";

    public ResourceManifest(decimal version, Dictionary<string, AssetManifestSlot> slots) {
        this.version = version;
        foreach (var (key, slot) in slots) this.slots[key] = slot;
    }

    public ResourceManifest(decimal version, Dictionary<string, ResourceManifestSlot> slots) {
        this.version = version;
        foreach (var (key, slot) in slots) this.slots[key] = slot;
    }

    IEnumerable<AssetManifestSlot> FileSlots => slots.Values.OfType<AssetManifestSlot>();

    public decimal GetBuildVersion() => version;
    public AppVersion GetAppVersion() => AppVersion.Parse(version);

    // ---- loading ----

    internal static void TellInitLoad(SharedFloat progress) => OnInitLoadProgress.Each(one => one(progress));

    /// <summary>The slots that a build has from the beginning, each by its index. The callback gets the manifest when all are read.</summary>
    public static void LoadManifestThread(Action<ResourceManifest> callback) {
        var manifest = new ResourceManifest(0, new Dictionary<string, AssetManifestSlot>());
        var there = AppConst.BuildInBundle.FindAll(static key => ResourceManager.HasManifestFile(AssetManifestTools.GetManifestIndexFileName(key), out _));
        var jobs = there.ConvertAll<MJ_JobWorker>(static key => RS_JobWorkerResource.DeManifestIndexPtr(key));
        if (jobs.Count == 0) {
            ResourceManager.RunInMainThread(() => callback(manifest));
            return;
        }
        TellInitLoad((SharedFloat)((RS_JobWorkerResource)jobs[^1]).m_kParam!);
        int left = jobs.Count;
        foreach (var job in jobs)
            MuliThreadJobWork.MuliThreadJobWork.Instance.AddJob(job, done => {
                var work = (RS_JobWorkerResource)done;
                if (work.m_kResult is AssetManifestSlot slot) manifest.AddAssetSlot(work.m_kPath, slot);
                if (--left == 0) callback.Tell(manifest);
            }, true);
    }

    /// <summary>A manifest out of the bytes of its file; none when they are damaged.</summary>
    public static void LoadManifestThread(byte[] bytes, Action<ResourceManifest?> callback) {
        var job = RS_JobWorkerResource.DeManifestBytes(bytes);
        MuliThreadJobWork.MuliThreadJobWork.Instance.AddJob(job, done => callback.Tell(((RS_JobWorkerResource)done).m_kResult as ResourceManifest), true);
        TellInitLoad((SharedFloat)job.m_kParam!);
    }

    /// <summary>Any thread.</summary>
    public static AssetManifestSlot? LoadSlotManifestIndex(string slotName, SharedFloat? progress = null) {
        var view = ResourceManager.LoadPersistManifestDataView(AssetManifestTools.GetManifestIndexFileName(slotName), out _);
        try { return AssetManifestTools.SerializeFromBinaryBytes(slotName, view, progress); } finally { ResourceManager.ReleaseUnmanagedView(ref view); }
    }

    /// <summary>A whole manifest out of its file; none when it is missing or damaged.</summary>
    public static ResourceManifest? LoadManifestSlot(string filePath) {
        var view = ResourceManager.LoadDataFromFilePath(filePath);
        try { return AssetManifestTools.DeserializeFormPtr(view, null, filePath); } finally { ResourceManager.ReleaseUnmanagedView(ref view); }
    }

    /// <summary>The file that tells the version: the one in the bundle folder, else its name alone.</summary>
    public static string GetCommonManifestFiles() =>
        Path.Combine(AppConst.ABPath, AppConst.CommonBundleManifest) is var path && File.Exists(path) ? path : AppConst.CommonBundleManifest;

    public static string GetLoadManifestPath() => AppConst.BundleManifest;

    /// <summary>All zero when there is no manifest.</summary>
    public static AppVersion LoadLocalAppVersion() {
        var view = ResourceManager.LoadPersistManifestDataView(AppConst.CommonBundleManifest, out string path);
        if (view.IsNull()) {
            Log.Info($"LoadLocalAppVersion {path}: there is none");
            return default;
        }
        try { return AssetManifestTools.DeserializeVersionPtr(view); } finally { ResourceManager.ReleaseUnmanagedView(ref view); }
    }

    // ---- slots ----

    public Dictionary<string, IManifestSlot> GetSlots() => slots;
    public IManifestSlot? GetSlotByKey(string? key) => key == null ? null : slots.GetValueOrDefault(key);
    public bool IsSlotReady(string key) => slots.ContainsKey(key);
    public List<string> GetLangs() => [.. slots.Keys.Where(static key => key != AppConst.Common)];

    public void AddAssetSlot(string key, IManifestSlot slot) {
        slots[key] = slot;
        DependLRUCache.Clear();
        ResourceManager.Instance.Manifests++;
    }

    public string GetCurrentLanguage() => currLang ?? AppConst.DefaultLanguage;

    /// <summary>None for the language that the program starts in.</summary>
    public void SetCurrentLanguage(string? lang) {
        currLang = lang;
        DependLRUCache.Clear();
        if (!IsSlotReady(GetCurrentLanguage())) InitLanguage(GetCurrentLanguage());
    }

    void InitLanguage(string lan) { if (LoadSlotManifestIndex(lan) is { } slot) AddAssetSlot(lan, slot); }

    /// <summary>1 and 2 are for weak devices, 3 to 5 for the others.</summary>
    public void SetLoadLod(int lod) => m_sQualityTag = lod switch { 1 or 2 => AppConst.LD, 3 or 4 or 5 => AppConst.HD, _ => m_sQualityTag };

    public string GetQualityTag() => m_sQualityTag;
    public void SetLoadMode(string name) => m_sLoadMode = name;
    public string GetLoadMode() => m_sLoadMode;
    public void SetMultiverse(string? key) {
        m_sMultiverse = key;
        DependLRUCache.Clear();
    }

    public string? GetCurMultiverse() => m_sMultiverse;

    public void ReadMultiverseSlot(string key) {
        string file = FileNames.Below(AppConst.ABPath, key + AppConst.BundleManifest);
        foreach (var (name, slot) in LoadManifestSlot(file)?.slots ?? []) AddAssetSlot(name, slot);
    }

    /// <summary>Takes over what another was set to.</summary>
    internal void GoOnFrom(ResourceManifest old) {
        (m_sQualityTag, m_sLoadMode) = (old.m_sQualityTag, old.m_sLoadMode);
        if (old.m_sMultiverse is { } season) ReadMultiverseSlot(season);
        foreach (string key in old.slots.Keys.Except(slots.Keys).ToArray())            // things in these languages may still be used
            if (ResourceManager.HasManifestFile(AssetManifestTools.GetManifestIndexFileName(key), out _)) InitLanguage(key);
        SetMultiverse(old.m_sMultiverse);
        SetCurrentLanguage(old.currLang);
    }

    // ---- look-ups ----

    /// <summary>The slot in which a name is found first; none when no slot has it.</summary>
    public IManifestSlot? GetSlot(string name) {
        ReadOnlySpan<string?> keys = [
            m_sMultiverse, AppConst.SceneAsset, GetCurrentLanguage(), AppConst.Common, AppConst.DynamicAsset, AppConst.MainVariant, AppConst.LD
        ];
        foreach (string? key in keys)
            if (GetSlotByKey(key) is { } slot && slot.Contains(name)) return slot;
        return null;
    }

    public bool TryGetSlotFromManifest(string name, [NotNullWhen(true)] out IManifestSlot? slot) => (slot = GetSlot(name)) != null;

    /// <summary>The slot of this key; true when it has the name.</summary>
    public bool GetValueFromSlots(string? slotName, string name, out IManifestSlot? slot) => (slot = GetSlotByKey(slotName))?.Contains(name) == true;

    /// <summary>The same for a bundle.</summary>
    public bool TryGetAbFromSlot(string? slotName, string abName, out AssetManifestSlot? slot) =>
        (slot = GetSlotByKey(slotName) as AssetManifestSlot)?.ContainsAB(abName) == true;

    /// <summary>In the season's slot only.</summary>
    public bool TryGetSlotCodeFromManifest(string name, out IManifestSlot? slot) => (slot = IsInMultiverse(name) ? GetSlotByKey(m_sMultiverse) : null) != null;

    public string? GetPath(string name) => GetSlot(name)?.GetPath(name);

    /// <summary>The name itself when no slot has it.</summary>
    public bool TryGetAssetPath(string name, out string path) {
        var slot = GetSlot(name);
        path = slot?.GetPath(name) ?? name;
        return slot != null;
    }

    /// <summary>Scripts have small letters only; throws for others.</summary>
    public string? GetCodePath(string name) =>
        name == name.ToLowerInvariant() ? GetPath(name) : throw new ArgumentException($"argument name {name} must be lower case");

    public bool ContainsCode(string name) => GetSlot(name) != null;
    public bool IsInMultiverse(string name) => GetSlotByKey(m_sMultiverse)?.Contains(name) == true;

    /// <summary>The slot of files that has a bundle; none when there is none.</summary>
    public AssetManifestSlot? GetSlotByFullAbName(string abName) => GetSlot(abName) is AssetManifestSlot slot && slot.ContainsAB(abName) ? slot : null;

    public AssetManifestSlot? SearchAssetBundleInSlots(string abName) => GetSlotByFullAbName(abName);

    /// <summary>Any slot that has a bundle, whatever language is spoken.</summary>
    public IManifestSlot? GetSlotByPath(string abName) {
        Log.Error("can not use this func " + abName);   // it may be one that doesn't count for this player
        return slots.Values.FirstOrDefault(slot => slot.ContainsAB(abName));
    }

    public bool IsLoadByPath(string abName) => GetSlotByPath(abName)?.IsLoadedByPath(abName) == true;

    public string[]? GetSlotItemDepend(string slotName, string abName) => (GetSlotByKey(slotName) as AssetManifestSlot)?.GetDepend(abName);

    public string? TryGetAtlas(string name) => GetSlot(name)?.TryGetAtlas(name);
    public string GetLongName(string abName) => GetFileMeta(abName)?.GetLongName() ?? "";
    public long GetSize(string abName) => GetFileMeta(abName) is { } meta ? meta.len : -1;

    public FileMeta? GetFileMeta(string abName) {
        if (GetSlot(abName) is AssetManifestSlot slot) return slot.TryGetFileMeta(abName, out var meta) ? meta : null;
        Log.Error("can not find slot for abName " + abName);
        return null;
    }

    public uint GetTotalSize() => Sum(static slot => slot.GetTotalSize());
    public uint GetFinishedSize() => Sum(static slot => (slot as AssetManifestSlot)?.GetFinishedSize() ?? 0u);

    uint Sum(Func<IManifestSlot, uint> size) => (uint)new[] { AppConst.Common, GetCurrentLanguage() }
        .Distinct().Sum(key => GetSlotByKey(key) is { } slot ? size(slot) : 0L);

    /// <summary>Adds the names that end so, of what all players need and of a language.</summary>
    public void GetNames(string pattern, List<string> into, string? lang = null) {
        GetSlotByKey(AppConst.Common)?.GetNames(pattern, into);
        GetSlotByKey(lang ?? GetCurrentLanguage())?.GetNames(pattern, into);
    }

    /// <summary>The same as keys of a table.</summary>
    public void GetNames(string pattern, Dictionary<string, int> into, string? lang = null) {
        GetSlotByKey(AppConst.Common)?.GetNames(pattern, into);
        GetSlotByKey(lang ?? GetCurrentLanguage())?.GetNames(pattern, into);
    }

    /// <summary>Joins lists, of which some may be missing.</summary>
    public static T[] MergeDepend<T>(T[]?[]? lists) => [.. (lists ?? []).SelectMany(static list => list ?? [])];

    /// <summary>The bundles that a bundle needs, each from the slot that counts for it.</summary>
    public IReadOnlyList<AssetBundleInfo> GetDependBundleInfo(string abName) {
        if (DependLRUCache.TryGetValue(abName, out var known)) return known!;
        var needed = new List<AssetBundleInfo>();
        Add(AppConst.SceneAsset, AppConst.Common);
        foreach (string? key in (ReadOnlySpan<string?>)[GetCurrentLanguage(), AppConst.Common, AppConst.DynamicAsset, m_sMultiverse, AppConst.MainVariant])
            Add(key, null);
        DependLRUCache.Set(abName, needed);
        return needed;

        void Add(string? key, string? other) {
            if (GetSlotByKey(key) is not AssetManifestSlot slot || !slot.Contains(abName)) return;
            foreach (string name in slot.GetDepend(abName) ?? []) {
                string? holder = slot.ContainsAB(name) ? key : GetSlotByKey(other) is { } second && second.ContainsAB(name) ? other : null;
                var info = new AssetBundleInfo { abName = name, slotKey = holder, loadType = LoadType.AssetBundle };
                if (holder != null && !needed.Contains(info)) needed.Add(info);
            }
        }
    }

    /// <summary>As far as somebody has asked for them lately; none otherwise.</summary>
    public IReadOnlyList<AssetBundleInfo>? GetDependCache(string abName) => DependLRUCache.TryGetValue(abName, out var known) ? known : null;

    public void ClearDependMapCache() => DependLRUCache.Clear();

    // ---- a newer one ----

    /// <summary>Becomes the newer manifest; answers what is to be fetched for it.</summary>
    public List<FileMeta> Merge(ResourceManifest manifest) {
        version = manifest.version;
        Log.Info($"get server version {version}");
        var files = new List<FileMeta>();
        foreach (var (key, slot) in slots.ToArray()) {
            if (!manifest.slots.TryGetValue(key, out var newer)) slots.Remove(key);
            else if (slot is AssetManifestSlot mine && newer is AssetManifestSlot other) {
                bool isWanted = IsWanted(key);
                if (!isWanted && AppConst.DelOtherLangRes) mine.Del();
                else mine.Merge(other, isWanted ? files : null);
            }
        }
        foreach (var (key, slot) in manifest.slots)
            if (slots.TryAdd(key, slot) && IsWanted(key)) (slot as AssetManifestSlot)?.DownLoad(files);
        dirty = DateTime.Now;
        DependLRUCache.Clear();
        ResourceManager.Instance.Manifests++;
        return files;
    }

    bool IsWanted(string key) => AppConst.DownLoadAllLang || key == AppConst.Common || key == GetCurrentLanguage();

    /// <summary>The files that only the newer manifest has, by long name, with their slot.</summary>
    public static Dictionary<string, string> Diff(ResourceManifest newManifest, ResourceManifest oldManifest) {
        var added = new Dictionary<string, string>();
        foreach (var (key, slot) in newManifest.slots) {
            if (key.Length == 0 || slot is not AssetManifestSlot files) continue;
            var old = ((oldManifest.GetSlotByKey(key) as AssetManifestSlot)?.GetFileMetas() ?? []).Select(static meta => meta.GetLongName()).ToHashSet();
            foreach (var meta in files.GetFileMetas()) if (!old.Contains(meta.GetLongName())) added[meta.GetLongName()] = key;
        }
        return added;
    }

    /// <summary>The files of a language that are still to be fetched.</summary>
    public List<FileMeta> DownLoadLang(string lang) {
        var files = new List<FileMeta>();
        if (GetSlotByKey(lang) is not AssetManifestSlot slot) throw new ArgumentException($"lang {lang} not exist");
        slot.DownLoad(files);
        return files;
    }

    /// <summary>Deletes all files; answers those that are to be fetched again.</summary>
    public List<FileMeta> Repair() {
        var files = new List<FileMeta>();
        foreach (var (key, slot) in slots) (slot as AssetManifestSlot)?.Repair(IsWanted(key) ? files : null);
        return files;
    }

    public void Adapt(List<string> names) { if (GetSlotByKey(AppConst.Common) is AssetManifestSlot slot) slot.Adapt(names.FindAll(slot.Contains)); }
    public void CheckLocal() { foreach (var slot in slots.Values) slot.CheckLocal(); }

    public void DelAB(string abName) {
        foreach (var slot in FileSlots) if (slot.ContainsAB(abName)) slot.DelAB(abName);
        dirty = DateTime.Now - AppConst.ManifestSaveTime;
    }

    /// <summary>Writes the manifest when it has changed and some time has passed, or at once.</summary>
    public void Save(bool force) {
        if (AppConst.ManifestNoSave || dirty == default && !force || DateTime.Now < dirty + AppConst.ManifestSaveTime && !force) return;
        byte[] bytes = AssetManifestTools.SerializeToBytes(this);
        MuliThreadJobWork.MuliThreadJobWork.Instance.AddJob(RS_JobWorkerResource.SaveByteFile(AppConst.BundleManifestPath, bytes), false);
        dirty = default;
    }

    public void OnDisposed() { foreach (var slot in FileSlots) slot.OnDisposed(); }
}
