using Client.Content;
using Engine;
using Engine.Assets;

namespace Client.Game;

/// <summary>Assets that the launcher needs before the resource manager runs. Once loaded, they stay.</summary>
public static class LauncherAssetLoader {
    static readonly Dictionary<ulong, Asset> s_loaded = [];

    /// <summary>None when the index doesn't know the name or its bundle has no such asset.</summary>
    public static EngineObject? LoadAsset(string name) {
        ulong key = MurmurHash.GetLowerHashCode(name);
        if (s_loaded.TryGetValue(key, out var known) && known.Alive()) return known;
        if (AssetMetaMapper.Instance.GetAssetMeta(name, false) is not BundleFileMeta meta) return null;
        var asset = LoadBundleUtils.LoadFromFile(meta.FileNameHash)?.Load(meta.AssetHash.ToString("x"), RuntimeUtils.ConvertLoadType(meta.LoadType));
        if (asset != null) s_loaded[key] = asset;
        return asset;
    }
}
