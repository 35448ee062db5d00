using Engine.Assets;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>All loaders that somebody uses, one for each file.</summary>
public class BundleLoaderDependency : Singleton<BundleLoaderDependency> {
    readonly Dictionary<ulong, BundleLoader> _loaderRecord = new(AssetLoaderConfig.AssetElementInitCount);
    readonly RecycleObjectPool<BundleLoader> _loaderPool = new(AssetLoaderConfig.AssetElementInitCount, 1000);
    readonly List<(BundleLoader Loader, int Generation)> _needCheck = [];      // those that are not done yet
    readonly List<BundleLoader> aside = [];             // of another language or quality, as long as somebody holds them
    ContentFolders? folders;                            // what the loaders read from

    /// <summary>The loaders in use, to look at.</summary>
    public IReadOnlyCollection<BundleLoader> Loaders => _loaderRecord.Values;

    /// <summary>Gets the name of each file whose download has failed for good.</summary>
    internal Action<string>? DownloadFailed { get; set; }

    public override bool Init() {
        if (folders != RuntimeConst.Folders || _loaderRecord.Values.Any(static l => l.IsClosed)) Forget();
        folders = RuntimeConst.Folders;
        Tq5Manifest.Setup();
        return base.Init();
    }

    /// <summary>The loader of a file; a new one is neither started nor counted yet.</summary>
    public BundleLoader GetCorrectLoader(ulong bundleHash, bool isBundle) {
        if (_loaderRecord.TryGetValue(bundleHash, out var known)) return known;
        var loader = _loaderPool.Get();
        (loader.BundleHash, loader.IsBundle) = (bundleHash, isBundle);
        _loaderRecord.Add(bundleHash, loader);
        Watch(loader);
        return loader;
    }

    internal void Watch(BundleLoader loader) => _needCheck.Add((loader, loader.Generation));

    public bool HasRecord(ulong bundleHash) => _loaderRecord.ContainsKey(bundleHash);

    public ulong[]? GetDirectDependencies(ulong bundleHash) => Tq5Manifest.GetDirectDependencies(bundleHash);

    /// <summary>The loaders of what a bundle needs itself.</summary>
    public void GetDirectDependencies(ulong bundleHash, List<BundleLoader> list) {
        list.Clear();
        foreach (ulong needed in GetDirectDependencies(bundleHash) ?? []) {
            if (RuntimeUtils.IsPreloadBundle(needed)) continue;
            list.Add(GetCorrectLoader(needed, AssetMetaMapper.Instance.GetAssetMetaByBundleHash(needed)?.IsBundle ?? true));
        }
    }

    /// <summary>
    /// In another language or quality a bundle has another file, or needs one that has. Whoever asks now gets a loader for that; the old one closes with its
    /// last user, unless it counts again before.
    /// </summary>
    internal void ChooseAnew() {
        BundleLoader[] all = [.. _loaderRecord.Values, .. aside];
        var known = new Dictionary<BundleLoader, bool>(all.Length);
        _loaderRecord.Clear();
        aside.Clear();
        foreach (var loader in all) {
            loader.IsAside = !IsRight(loader) || !_loaderRecord.TryAdd(loader.BundleHash, loader);
            if (loader.IsAside) aside.Add(loader);
        }

        bool IsRight(BundleLoader loader) {
            if (known.TryAdd(loader, true)) known[loader] = loader.IsRight && loader.GetAllDependency().TrueForAll(IsRight);
            return known[loader];
        }
    }

    /// <summary>A loader of this file has it.</summary>
    internal bool HasOpened(ulong bundleHash, Bundle bundle) =>
        _loaderRecord.GetValueOrDefault(bundleHash)?.HasOpened(bundle) == true || aside.Exists(loader => loader.HasOpened(bundle));

    public void RecycleLoader(BundleLoader loader) {
        if (_loaderRecord.GetValueOrDefault(loader.BundleHash) == loader) _loaderRecord.Remove(loader.BundleHash); else aside.Remove(loader);
        _loaderPool.Recycle(loader);
    }

    /// <summary>Drops what has failed or is still on its way, so that the next start tries it anew.</summary>
    internal void GiveUpUnfinished() {
        while (_loaderRecord.Values.FirstOrDefault(static l => l.LoadStep != LoaderState.ELoaderBundleLoaded) is { } loader) RecycleLoader(loader);
    }

    // Closes everything, also what stays as long as the program runs.
    void Forget() {
        while (_loaderRecord.Values.Concat(aside).FirstOrDefault() is { } loader) {
            while (loader.Refs > 1) loader.RemoveRef();
            if (loader.Refs == 1) loader.RemoveRef(); else RecycleLoader(loader);
        }
    }

    public void Tick() => CheckLoadList();

    /// <summary>Once a frame. Loaders that join during the round are looked at too, those recycled meanwhile are passed over.</summary>
    public void CheckLoadList() {
        int kept = 0;
        for (int i = 0; i < _needCheck.Count; i++) {
            var (loader, generation) = _needCheck[i];
            if (loader.Generation == generation) loader.CheckBundleLoadComplete();
            if (loader.Generation == generation && loader.CheckAllDependency()) _needCheck[kept++] = (loader, generation);
        }
        _needCheck.RemoveRange(kept, _needCheck.Count - kept);
    }
}
