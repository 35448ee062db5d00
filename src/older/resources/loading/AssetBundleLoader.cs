using Engine;
using Engine.Assets;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>Opens bundles for the older layer, a few at a time, and closes each when its last user has gone. Main thread.</summary>
public sealed class AssetBundleLoader : IDisposable {
    const int MostAttempts = 2;

    readonly Dictionary<string, ABInfo> abs = [];       // by their files, and those that were opened before there was a manifest by name
    readonly List<ABInfo> ressPriority = [];            // to be opened
    readonly List<ABInfo> loading = [];

    public AssetBundleLoader() { foreach (var (name, early) in PreLoadBundleManager.Instance.GetPreLoadBundle()) abs[name] = early; }

    public int GetWeight() => ressPriority.Count;

    /// <summary>Of several languages the one that is spoken.</summary>
    public ABInfo? GetAbInfo(string abName) => abs.Values.Where(record => record.abName == abName).MinBy(static record => record.IsDirtyInfo);

    ABInfo? Find(AssetBundleInfo info) => Find(new NeededBundle(info));
    ABInfo? Find(NeededBundle needed) => abs.GetValueOrDefault(needed.File) ?? abs.GetValueOrDefault(needed.Info.abName ?? "");

    /// <summary>One more user.</summary>
    public void LoadAssetBundleInfo(AssetBundleInfo info, LoadGroupTag[]? groups) => Use(new NeededBundle(info), groups);

    internal ABInfo Use(NeededBundle needed, LoadGroupTag[]? groups) {
        if (Find(needed) is not { } record) abs.Add(needed.File, record = new(needed.Info));
        if (record.Meta == null || !record.Ready && record.Opening == null) (record.Info, record.Meta) = (needed.Info, needed.Meta);
        record.AddRef();
        record.IsDirtyInfo = false;
        record.Mask = Math.Max(record.Mask, new LoadGroupProperty(groups).mask);
        if (!record.Ready && record.Opening == null && !ressPriority.Contains(record)) {
            (record.HasFailed, record.Attempts) = (false, 0);
            ressPriority.Add(record);
        }
        return record;
    }

    /// <summary>The bundle and all that it needs are open.</summary>
    public bool IsAssetBundleReady(string abName) =>
        ResourceManager.Instance.GetDependBundleInfo(abName).Select(Find).Prepend(GetAbInfo(abName)).All(static record => record is { Ready: true });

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
        if (record.Meta is not { } meta) {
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
                OpenNow(record);
                opened++;
            } else i++;
        }
        return opened;
    }

    /// <summary>Opens a bundle that somebody has asked for, before all others.</summary>
    public void LoadAssetBundleImm(AssetBundleInfo info) { if (Find(info) is { } record) OpenNow(record); }

    internal void OpenNow(ABInfo record) {
        ressPriority.Remove(record);
        if (record.Ready) return;
        ResourceProfile.Instance.BeginSample("AssetBundle.LoadSync", record.abName);
        if (record.Opening is { } opening) {            // its turn in the list of those that open ends by itself
            opening.Finish();
            (record.ab, record.Opening) = (opening.Result, null);
            ResourceProfile.Instance.EndSample("AssetBundle.LoadAsync", record.abName);
        } else if (record.Meta is { } meta) record.ab = Bundle.Open(ResourceManager.GetFullPathByLongName(meta.GetLongName()));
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
    public void DelAssetBundle(AssetBundleInfo info) { if (Find(info) is { } record) Leave(record); }

    internal void Leave(ABInfo record) {
        if (!record.DecRef()) return;
        ressPriority.Remove(record);
        foreach (var (file, one) in abs) if (one == record) abs.Remove(file);
        record.Close(!record.KeepsAssets);
    }

    /// <summary>The language has changed: what has one no longer counts until it is asked for again.</summary>
    public void DisposeCurLanguageAb() {
        foreach (var record in abs.Values) record.IsDirtyInfo |= record.Meta?.IsBundleVariant() == true;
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
