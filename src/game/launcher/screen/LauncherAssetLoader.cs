using System.Globalization;
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using ZkAsset;

namespace Client.Game;

/// <summary>Assets that the launcher needs before the resource runtime has started. They stay until <see cref="UnloadAssets"/>.</summary>
public static class LauncherAssetLoader {
    static readonly Dictionary<ulong, Asset> _launcherAssetDict = [];
    static LauncherAssetInfo? _launcherAssetInfo;

    /// <summary>None when the launcher's list doesn't have the name, or its bundle no such asset.</summary>
    public static EngineObject? LoadAsset(string name) {
        if (_launcherAssetInfo == null) (_launcherAssetInfo = new()).Load(false);
        ulong key = MurmurHash.GetLowerHashCode(name);
        if (_launcherAssetDict.TryGetValue(key, out var known) && known.Alive()) return known;
        if (!_launcherAssetInfo.BundleMetas.TryGetValue(key, out var meta)) return null;
        var opened = new Dictionary<ulong, Bundle>();
        var before = Bundle.All.ToHashSet();            // somebody else still needs them
        try {
            // An asset may refer to what lies in any other of them, but a text doesn't.
            foreach (var other in meta.LoadType is LoadType.Txt or LoadType.Bytes ? [meta] : _launcherAssetInfo.BundleMetas.Values.ToArray())
                if (!opened.ContainsKey(other.FileNameHash) && !IsLoaded(other.FileNameHash) && Open(other, name) is { } bundle)
                    opened.Add(other.FileNameHash, bundle);
            if (!opened.TryGetValue(meta.FileNameHash, out var own)) return null;
            if (own.Load(key.ToString("x", CultureInfo.InvariantCulture), RuntimeUtils.ConvertLoadType(meta.LoadType)) is { } asset)
                return _launcherAssetDict[key] = asset;
            AssetLogger.ReleaseLogError("LoadLauncherAsset failed, assetName:" + name);
            return null;
        } finally { foreach (var bundle in opened.Values) if (!before.Contains(bundle)) bundle.Unload(false); }
    }

    static bool IsLoaded(ulong bundle) =>
        BundleLoaderDependency.Instance.HasRecord(bundle)
        && BundleLoaderDependency.Instance.GetCorrectLoader(bundle, true).LoadStep == LoaderState.ELoaderBundleLoaded;

    static Bundle? Open(BundleFileMeta meta, string forAsset) {
        var bundle = PatchedCache.Instance.IsFilePatched(meta.FileName) ? Bundle.Open(LauncherUtils.GetPatchedFilePath(meta.FileName))
            : meta.CombineVfs ? VFSLoader.LoadBundleFromVFS(meta)
            : Bundle.Open(meta.VFSFullPath);
        if (bundle == null) AssetLogger.ReleaseLogError("[LoadFromFile] bundle load error: " + forAsset);
        return bundle;
    }

    /// <summary>Takes the screen away, and lets go of everything. The next asset is looked up in a list that is read anew.</summary>
    public static void UnloadAssets() {
        LauncherUIProxy.Handler?.DestroySelf();
        LauncherUIProxy.Handler = null;
        ForgetList();
        foreach (var template in _launcherAssetDict.Values.OfType<ObjectTemplate>())
            if (template.Alive()) AssetLogger.ReleaseLog("[LauncherAssetLoader] " + template.Name);
        _launcherAssetDict.Clear();
        Asset.UnloadUnused();
    }

    /// <summary>For the moment when it has become known which patches may be used.</summary>
    internal static void ForgetList() {
        _launcherAssetInfo?.Unload();
        _launcherAssetInfo = null;
    }
}
