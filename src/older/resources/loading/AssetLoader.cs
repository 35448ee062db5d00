using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>Loads resources out of their bundles for the older layer: urgent ones first, and so many at a time as it may. Main thread.</summary>
public sealed class AssetLoader : IAssetLoader {
    const int RecordWeight = 3;

    readonly List<AssetInfo> ress = [], lows = [];      // wait for their bundles
    readonly List<AssetInfo> loading = [];
    readonly Dictionary<AssetInfo, ABInfo[]> used = [];             // its bundle, and all that this one needs
    readonly AssetBundleLoader assetBundleLoader = new();

    public AssetBundleLoader GetLoader() => assetBundleLoader;
    public int GetWeight() => assetBundleLoader.GetWeight() + RecordWeight * (ress.Count + lows.Count);

    /// <summary>
    /// Takes a record, with its bundle and all that this one needs. Those of another language are let go afterwards, so that what is shown stays.
    /// </summary>
    public void LoadInfo(IRefInfo record) {
        var info = (AssetInfo)record;
        Drop(info);
        if (info.Needed.Count == 0) info.FindNeeds();
        ABInfo[] bundles = [.. info.Needed.Select(one => assetBundleLoader.Use(one, info.GetPriorityValue()))];
        Release(info, bundles);
        used[info] = bundles;
        (info.GetPriority() == RefInfoPriority.Low ? lows : ress).Add(info);
    }

    /// <summary>It has become urgent.</summary>
    public void AdaptInfo(IRefInfo record) { if (record is AssetInfo info && lows.Remove(info)) ress.Add(info); }

    /// <summary>Starts up to so many bundles and resources, and of each list at least one that is ready; answers how many.</summary>
    public int LoadAsyncNum(int num) {
        int started = assetBundleLoader.LoadAsyncNum(num);
        foreach (var list in (ReadOnlySpan<List<AssetInfo>>)[ress, lows])
            for (int i = 0; i < list.Count; i++) {
                var info = list[i];
                var needed = used[info];
                bool hasFailed = HaveFailed(needed);
                if (!hasFailed && !AreReady(needed)) continue;
                list.RemoveAt(i--);
                started++;
                if (!hasFailed) {
                    ResourceProfile.Instance.BeginSample("Asset.LoadAsync", info.GetPath());
                    Start(info, needed);
                }
                loading.Add(info);
                if (started > num) break;
            }
        return started;
    }

    /// <summary>Loads bundles and urgent resources at once, those first whose bundles are open. A resource weighs as much as three bundles.</summary>
    public int LoadSynNum(int num) {
        int weight = assetBundleLoader.LoadSynNum(num);
        foreach (bool isOpen in (ReadOnlySpan<bool>)[true, false])
            for (int i = 0; i < ress.Count && weight <= num;) {
                var info = ress[i];
                if (AreReady(used[info]) != isOpen || !isOpen && !ResourceManager.Instance.IsBundleLoaded(used[info][0].Info)) {
                    i++;
                    continue;
                }
                ress.RemoveAt(i);
                LoadSyn(info, used[info]);
                weight += RecordWeight;
            }
        return weight;
    }

    void LoadSyn(AssetInfo info, ABInfo[] needed) {
        foreach (var one in needed) assetBundleLoader.OpenNow(one);
        ResourceProfile.Instance.BeginSample("Asset.LoadSyn", info.GetPath());
        if (!HaveFailed(needed)) Start(info, needed);
        info.Loading?.Finish();
        Take(info);
        ResourceProfile.Instance.EndSample("Asset.LoadSyn", info.GetPath());
        ResourceManager.Instance.OnAssetLoad(info, false);
    }

    static bool AreReady(ABInfo[] bundles) => Array.TrueForAll(bundles, static one => one.Ready);
    static bool HaveFailed(ABInfo[] bundles) => Array.Exists(bundles, static one => one.HasFailed);

    static void Start(AssetInfo info, ABInfo[] needed) {
        var bundle = needed[0];
        if (bundle.ab != null) bundle.ab.Needs = [.. needed.Skip(1).Select(static one => one.ab).OfType<Bundle>()];
        if (info.GetLoaderType() == LoadType.MMapFile) {
            string path = ResourceManager.GetFullPathByLongName(bundle.Meta?.GetLongName() ?? "");
            info.SetMMapPtr(FileStreamNI.ApplyMMapPtr(path, true));
        } else if (info.GetLoaderType() == LoadType.Engine) info.Loading = Scene.Load(SceneOf(info.GetPath()), SceneMode.Add);
        else if (info.GetLoaderType() == LoadType.Atlas) info.Loading = bundle.ab!.LoadAllAsync(typeof(Sprite));
        else info.Loading = bundle.ab!.LoadAsync(info.GetPath(), RuntimeUtils.ConvertLoadType(info.GetLoaderType()));
    }

    // Some manifests list the file of a scene.
    static string SceneOf(string path) => path.EndsWith(".engine", StringComparison.Ordinal) ? Path.GetFileNameWithoutExtension(path) : path;

    /// <summary>Every frame: hands on what has come, and what won't.</summary>
    public void Update() {
        assetBundleLoader.Update();
        for (int i = 0; i < loading.Count; i++) {
            var info = loading[i];
            if (info.Loading is { IsDone: false }) continue;
            loading.RemoveAt(i--);
            Take(info);
            ResourceProfile.Instance.EndSample("Asset.LoadAsync", info.GetPath());
            ResourceManager.Instance.OnAssetLoad(info);
        }
    }

    static void Take(AssetInfo info) {
        if (info.Loading is { Error: null } done) info.SetAsset(done switch {
            SceneLoad => SceneOf(info.GetPath()),
            Operation<Asset[]> pictures => pictures.Result is { Length: > 0 } all ? all : null,
            _ => ((Operation<Asset>)done).Result
        });
        info.Loading = null;
        info.HasFailed = !info.Ready();
    }

    /// <summary>Nobody has the record any more.</summary>
    public void DelInfo(IRefInfo record) {
        if (record is not AssetInfo info) return;
        Drop(info);
        Release(info, []);
    }

    /// <summary>What is done for it now no longer counts: it begins anew, or nobody wants it. A scene that comes all the same goes at once.</summary>
    internal void Drop(AssetInfo info) {
        ress.Remove(info);
        lows.Remove(info);
        if (loading.Remove(info)) ResourceManager.Instance.OnBundleEnded();
        if (info.Loading is SceneLoad load) load.Completed += () => { if (load.Scene is { } scene) Scene.Unload(scene); };
        info.Loading = null;
    }

    // Who has it in another language goes on with that when it is loaded out of the next bundles.
    void Release(AssetInfo info, ABInfo[] next) {
        if (!used.Remove(info, out var bundles)) return;
        foreach (var bundle in bundles) {
            bundle.KeepsAssets |= next.Length > 0 && !next.Contains(bundle);
            assetBundleLoader.Leave(bundle);
        }
    }

    public void OnLanguageChange() => assetBundleLoader.DisposeCurLanguageAb();

    public void Dispose() {
        foreach (var info in loading.ToArray()) Drop(info);
        assetBundleLoader.Dispose();
        foreach (var list in (ReadOnlySpan<List<AssetInfo>>)[ress, lows, loading]) list.Clear();
        used.Clear();
    }

    public override string ToString() => "AssetLoader:\n" + string.Join('\n', ress.Select(static info => info.GetPath()));
}
