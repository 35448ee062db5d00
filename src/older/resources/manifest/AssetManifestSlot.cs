using System.Globalization;
using System.Text;
using Engine;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>
/// A slot of files. It has all its records, or an index by which it reads each from the slot's file when it is first asked for.
/// After <see cref="Merge"/> it may have both; the table then goes first. One thread at a time.
/// </summary>
public sealed class AssetManifestSlot : IManifestSlot {
    readonly string slotKey;
    readonly Dictionary<string, IndexInfoData>? _fmIndexData;
    readonly Dictionary<int, FileMeta> _fmIndexCache = [];          // by their places: each record has several names
    readonly AssetManifestStreamTools? _manifestStreamTools;
    FileMeta[] fileMetas = [];
    Dictionary<string, int> resAbNames = [];            // assets and bundles, by the place of their record
    Dictionary<string, string[]> originalDepends;
    Dictionary<string, string> originalAtlas;           // pictures and their atlas

    /// <summary>A slot that reads its records when they are wanted.</summary>
    public AssetManifestSlot(
        string slotName, Dictionary<string, IndexInfoData> fmStartIndex, Dictionary<string, string> atlas, Dictionary<string, string[]> rawDepends) {
        (slotKey, _fmIndexData, originalAtlas, originalDepends) = (slotName, fmStartIndex, atlas, rawDepends);
        _manifestStreamTools = new();
    }

    /// <summary>A slot with all its records.</summary>
    public AssetManifestSlot(
        string slotName, FileMeta[] fms, Dictionary<string, string[]> rawDepends, Dictionary<string, string> atlas, Dictionary<string, int> fmIndex) =>
        (slotKey, fileMetas, originalDepends, originalAtlas, resAbNames) = (slotName, fms, rawDepends, atlas, fmIndex);

    string Folder => Path.Combine(AppConst.ABPath, slotKey);

    public string GetSlotName() => slotKey;
    public FileMeta[] GetFileMetas() => All();
    internal IReadOnlyDictionary<string, IndexInfoData>? Index => _fmIndexData;
    internal IReadOnlyDictionary<string, string[]> Depends => All() is { } ? originalDepends : [];
    internal IReadOnlyDictionary<string, string> Atlas => originalAtlas;
    internal IReadOnlyDictionary<string, int> Places => All() is { } ? resAbNames : [];

    // One that has an index reads the others when somebody wants the whole table.
    FileMeta[] All() {
        if (fileMetas.Length > 0 || _fmIndexData == null) return fileMetas;
        var records = _fmIndexData.Keys.Select(Find).OfType<FileMeta>().Distinct().ToArray();
        (resAbNames, fileMetas) = (NumberNames(records), records);
        return records;
    }

    // ---- look-ups ----

    public bool Contains(string name) => originalAtlas.ContainsKey(name) || resAbNames.ContainsKey(name) || _fmIndexData?.ContainsKey(name) == true;
    public bool ContainsAB(string abName) => Contains(abName);
    public string? TryGetAtlas(string name) => originalAtlas.GetValueOrDefault(name);
    public string GetPath(string name) => originalAtlas.GetValueOrDefault(name, name);
    public LoadType GetLoadTypeByName(string name, LoadType pathType) => pathType is LoadType.Atlas or LoadType.SpriteAtlas ? LoadType.Sprite : pathType;

    public LoadType GetLoadTypeByPath(string path) {
        if (Find(path) is { } meta) return (LoadType)meta.GetLoadTypeByPath(path);
        Log.Error($"can not get {slotKey} file meta by path {path}");
        return LoadType.Unknown;
    }

    public void GetNames(string pattern, List<string> into) {
        IEnumerable<string> names = fileMetas.Length > 0 || _fmIndexData == null ? resAbNames.Keys : _fmIndexData.Keys;
        foreach (string name in names) if (name.EndsWith(pattern, StringComparison.Ordinal)) into.Add(name);
    }

    public string GetABName(string name) => AppConst.UseResources ? GetPath(name) : GetAbNameByPath(GetPath(name));

    /// <summary>The bundle that is loaded for an asset; empty, and a line in the log, when there is none.</summary>
    public string GetAbNameByPath(string path) {
        if (Find(path) is { } meta) return meta.variantName;
        Log.Error($"can not get {path} ab name in {slotKey}");
        return "";
    }

    public string GetLongName(string abName) {
        if (Find(abName) is { } meta) return meta.GetLongName();
        Log.Error($"can not GetLongName {abName} fileMeta in {slotKey}");
        return "";
    }

    public bool TryGetFileMeta(string abName, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out FileMeta? meta) {
        if ((meta = Find(abName)) != null) return true;
        Log.Error($"can not find {abName} fileMeta in {slotKey}");
        return false;
    }

    public bool GetAbFileMeta(string abName, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out FileMeta? meta) => TryGetFileMeta(abName, out meta);

    /// <summary>What a bundle needs; none when the slot knows of nothing.</summary>
    public string[]? GetDepend(string abName) {
        Find(abName);                                   // its record may say so
        return originalDepends.GetValueOrDefault(abName);
    }

    /// <summary>The files of a package, as far as they are known.</summary>
    public List<FileMeta> GetFileMetasByPkgName(string pkgName) =>
        [.. (fileMetas.Length > 0 ? fileMetas : (IEnumerable<FileMeta>)_fmIndexCache.Values).Where(meta => meta.pkgName == pkgName)];

    FileMeta? Find(string name) =>
        resAbNames.TryGetValue(name, out int place) && place < fileMetas.Length
            ? fileMetas[place] : ReadFmFromManifestFile(name);

    FileMeta? ReadFmFromManifestFile(string name) {
        if (_fmIndexData == null || !_fmIndexData.TryGetValue(name, out var place)) return null;
        if (_fmIndexCache.TryGetValue(place.Offset, out var known)) return known;
        if (_manifestStreamTools!.GetFmFromManifest(slotKey, name, place, out string[]? depend) is not { } meta) {
            Log.Error($"can not load fm {name} in {slotKey} manifest");
            return null;
        }
        _fmIndexCache.Add(place.Offset, meta);
        if (depend != null) originalDepends[meta.variantName] = originalDepends[meta.name] = depend;
        return meta;
    }

    // ---- sizes, and what is here ----

    public uint GetTotalSize() => (uint)All().Sum(static meta => meta.len);
    public uint GetFinishedSize() => (uint)All().Where(static meta => meta.loaded).Sum(static meta => meta.len);
    public long GetSizeByPath(string path) => AppConst.UseResources ? 0 : Find(path)?.len ?? 0;
    public bool IsLoadedByPath(string path) => Find(path) is { } meta && (meta.loaded = meta.CheckExistInLocal());

    /// <summary>Adds the files that have to be fetched.</summary>
    public void DownLoad(List<FileMeta> files) => files.AddRange(All().Where(static meta => !meta.loaded));

    public void CheckLocal() {
        if (!Directory.Exists(Folder)) {
            Log.Error("not exist local ab lang path " + slotKey);
            return;
        }
        // Equal files have one name, so all records are compared before anything goes.
        var there = Directory.EnumerateFiles(Folder).Select(static path => Path.GetFileName(path)!).ToHashSet();
        var wanted = new HashSet<string>();
        foreach (var meta in All()) {
            meta.loaded &= there.Contains(meta.GetLongName());
            if (meta.loaded) wanted.Add(meta.GetLongName());
        }
        foreach (string name in there.Except(wanted)) {
            Log.Info("delete file " + name);
            File.Delete(Path.Combine(Folder, name));
        }
    }

    /// <summary>Deletes the files of the slot.</summary>
    public void Del() { if (Directory.Exists(Folder)) foreach (string file in Directory.GetFiles(Folder)) FileStreamNI.RemoveFile(file); }

    /// <summary>Begins anew: everything has to be fetched.</summary>
    public void Repair(List<FileMeta>? res) {
        Del();
        Directory.CreateDirectory(Folder);
        foreach (var meta in All()) meta.loaded = false;
        res?.AddRange(All());
    }

    public void DelAB(string abName) {
        if (Find(abName) is not { } meta) {
            GS_Debug.LogError("can not find abName:{0}", abName);
            return;
        }
        meta.loaded = false;
        GS_Debug.LogError("On Delab " + meta.GetLongName());
    }

    // ---- a newer one ----

    /// <summary>Becomes the other slot, which is newer. What has changed or is new is to be fetched.</summary>
    public void Merge(AssetManifestSlot slot, List<FileMeta>? files) {
        foreach (var meta in slot.All()) {
            meta.loaded = Contains(meta.name) && Find(meta.name) is { loaded: true } old && old.md5 == meta.md5;
            if (!meta.loaded) files?.Add(meta);
        }
        (fileMetas, originalDepends, resAbNames, originalAtlas) = (slot.fileMetas, slot.originalDepends, slot.resAbNames, slot.originalAtlas);
    }

    /// <summary>
    /// Brings the bundles that these assets need to the front, where they are fetched first. Throws, and changes nothing, when one is missing.
    /// </summary>
    public void Adapt(List<string> names) {
        var first = new List<string>();
        foreach (string name in names) {
            string bundle = Find(GetPath(name))?.name ?? throw new InvalidOperationException("ResourceManager:Adapt ab not have:" + name);
            if (bundle.Length == 0) throw new InvalidOperationException("ResourceManager:Adapt ab can not be null:" + name);
            if (!first.Contains(bundle)) first.Add(bundle);
            foreach (string needed in originalDepends.GetValueOrDefault(bundle, [])) {
                if (string.IsNullOrWhiteSpace(needed)) throw new InvalidOperationException(bundle + " depend can not be empty");
                if (!first.Contains(needed)) first.Add(needed);
            }
        }
        var front = first.ConvertAll(bundle => Find(bundle) ?? throw new InvalidOperationException("ResourceManager:Adapt ab not have:" + bundle));
        fileMetas = [.. front, .. All().Except(front)];
        resAbNames = NumberNames(fileMetas);
    }

    /// <summary>The place of each record by the names of its assets and its own. The first one with a name has it.</summary>
    public static Dictionary<string, int> NumberNames(FileMeta[] records) {
        var places = new Dictionary<string, int>(2 * records.Length);
        for (int i = 0; i < records.Length; i++) {
            foreach (string asset in records[i].fileNames) places.TryAdd(asset, i);
            places.TryAdd(records[i].name, i);
            if (records[i].variantName.Length > 0) places.TryAdd(records[i].variantName, i);
        }
        return places;
    }

    // ---- as text ----

    public void ToString(StringBuilder sb) {
        sb.Append(slotKey).Append('\n').Append(CultureInfo.InvariantCulture, $"{All().Length}\n");
        foreach (var meta in All()) sb.Append(meta.ToLine()).Append('\n');
        sb.Append(CultureInfo.InvariantCulture, $"{originalDepends.Count}\n");
        foreach (var (bundle, needed) in originalDepends) {
            var places = needed.Where(resAbNames.ContainsKey).Select(name => resAbNames[name]);
            sb.Append(resAbNames.TryGetValue(bundle, out int place) ? $"{place}:{string.Join('*', places)}" : "0:0").Append('\n');
        }
        var atlases = originalAtlas.GroupBy(static pair => pair.Value).ToList();
        sb.Append(CultureInfo.InvariantCulture, $"{atlases.Count}\n");
        foreach (var atlas in atlases)
            sb.Append(atlas.Key).Append(':').AppendJoin('*', atlas.Select(static pair => pair.Key).Where(name => name != atlas.Key)).Append('\n');
    }

    /// <summary>Lets go of the slot's file.</summary>
    public void OnDisposed() => _manifestStreamTools?.Dispose();
}
