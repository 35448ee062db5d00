using Engine;
using Engine.Assets;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>Opens bundles for the older layer, a few at a time, and closes each when its last user has gone. Main thread.</summary>
public sealed class AssetBundleLoader : IDisposable {
    const int MostAttempts = 2;

    readonly Dictionary<string, ABInfo> abs = [];       // by the name that all variants share
    readonly List<ABInfo> ressPriority = [];            // to be opened
    readonly List<ABInfo> loading = [];

    public AssetBundleLoader() { foreach (var (name, early) in PreLoadBundleManager.Instance.GetPreLoadBundle()) abs[name] = early; }

    public int GetWeight() => ressPriority.Count;
    public ABInfo? GetAbInfo(string abName) => abs.GetValueOrDefault(abName);

    /// <summary>One more user.</summary>
    public void LoadAssetBundleInfo(AssetBundleInfo info, LoadGroupTag[]? groups) {
        if (string.IsNullOrEmpty(info.abName)) return;
        if (!abs.TryGetValue(info.abName, out var record)) abs.Add(info.abName, record = new(info));
        record.SetBundleInfo(info);
        record.AddRef();
        record.Mask = Math.Max(record.Mask, new LoadGroupProperty(groups).mask);
        if (!record.Ready && record.Opening == null && !ressPriority.Contains(record)) {
            (record.HasFailed, record.Attempts) = (false, 0);
            ressPriority.Add(record);
        }
    }

    /// <summary>The bundle and all that it needs are open.</summary>
    public bool IsAssetBundleReady(string abName) => All(abName).All(static record => record is { Ready: true });

    /// <summary>One of them won't be.</summary>
    public bool HasFailed(string abName) => All(abName).Any(static record => record is null or { HasFailed: true });

    internal bool AreReady(IReadOnlyList<AssetBundleInfo> bundles) => bundles.All(one => GetAbInfo(one.abName ?? "") is { Ready: true });
    internal bool HasFailed(IReadOnlyList<AssetBundleInfo> bundles) => bundles.Any(one => GetAbInfo(one.abName ?? "") is null or { HasFailed: true });

    IEnumerable<ABInfo?> All(string abName) =>
        ResourceManager.Instance.GetDependBundleInfo(abName).Select(needed => GetAbInfo(needed.abName!)).Prepend(GetAbInfo(abName));

    /// <summary>Starts up to so many, the largest number first; answers how many.</summary>
    public int LoadAsyncNum(int num) {
        int started = 0;
        ressPriority.Sort(static (a, b) => a.Mask.CompareTo(b.Mask));
        for (int i = ressPriority.Count - 1; i >= 0 && started <= num; i--) {
            var record = ressPriority[i];
            ressPriority.RemoveAt(i);
            if (Open(record)) started++;
        }
        return started;
    }

    bool Open(ABInfo record) {
        if (record.Ready || record.Opening != null) return false;
        if (record.Info.GetFileMeta() is not { } meta) {
            record.HasFailed = true;
            return false;
        }
        if (record.Attempts++ == 0) ResourceProfile.Instance.BeginSample("AssetBundle.LoadAsync", record.abName);
        record.Opening = Bundle.OpenAsync(ResourceManager.GetFullPathByLongName(meta.GetLongName()));
        loading.Add(record);
        return true;
    }

    /// <summary>Opens bundles at once, in their order, until there are more than so many; answers how many.</summary>
    public int LoadSynNum(int num) {
        int opened = 0;
        for (int i = 0; i < ressPriority.Count && opened <= num;) {
            var record = ressPriority[i];
            if (ResourceManager.Instance.IsBundleLoaded(record.Info)) {
                LoadAssetBundleImm(record.Info);
                opened++;
            } else i++;
        }
        return opened;
    }

    /// <summary>Opens a bundle that somebody has asked for, before all others.</summary>
    public void LoadAssetBundleImm(AssetBundleInfo info) {
        if (GetAbInfo(info.abName ?? "") is not { } record) return;
        ressPriority.Remove(record);
        if (record.Ready) return;
        ResourceProfile.Instance.BeginSample("AssetBundle.LoadSync", record.abName);
        if (record.Opening is { } opening) {            // its turn in the list of those that open ends by itself
            opening.Finish();
            (record.ab, record.Opening) = (opening.Result, null);
            ResourceProfile.Instance.EndSample("AssetBundle.LoadAsync", record.abName);
        } else if (record.Info.GetFileMeta() is { } meta) record.ab = Bundle.Open(ResourceManager.GetFullPathByLongName(meta.GetLongName()));
        record.HasFailed = record.ab == null;
        ResourceProfile.Instance.EndSample("AssetBundle.LoadSync", record.abName);
    }

    /// <summary>Every frame: takes what was opened, and tries once more what was not.</summary>
    public void Update() {
        for (int i = loading.Count - 1; i >= 0; i--) {
            var record = loading[i];
            if (record.Opening is { IsDone: false }) continue;
            loading.RemoveAt(i);
            ResourceManager.Instance.OnBundleEnded();
            if (record.Opening is not { } opening) continue;            // nobody wants it any more
            (record.ab, record.Opening) = (opening.Result, null);
            if (record.ab == null) {
                GS_Debug.LogError("load {0} assetBundle failed, attempt: {1}", record.abName, record.Attempts);
                record.HasFailed = record.Attempts >= MostAttempts;
                if (!record.HasFailed) ressPriority.Add(record);
            }
            if (record.ab != null || record.HasFailed) ResourceProfile.Instance.EndSample("AssetBundle.LoadAsync", record.abName);
        }
    }

    /// <summary>One user less; the last one closes it.</summary>
    public void DelAssetBundle(AssetBundleInfo info) {
        if (GetAbInfo(info.abName ?? "") is not { } record || !record.DecRef()) return;
        ressPriority.Remove(record);
        abs.Remove(record.abName);
        record.UnloadTrue();
    }

    /// <summary>The language has changed: what has one is taken anew when it is asked for again.</summary>
    public void DisposeCurLanguageAb() {
        foreach (var record in abs.Values)
            record.IsDirtyInfo |= record.Info.slotKey != null && record.Info.GetFileMeta()?.IsBundleVariant() == true;
    }

    public void Dispose() {
        foreach (var record in abs.Values) {
            if (AppConst.LogLoad && record.Opening != null) GS_Debug.Log("Dispose loading abName:" + record.abName);
            record.UnloadTrue();
        }
        abs.Clear();
        ressPriority.Clear();
        loading.Clear();
    }
}
