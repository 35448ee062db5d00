using Engine;
using Engine.Scenes;
using ZkAsset;

namespace Vexmoor.ZkAsset;

// Who asks for a resource gets a handle at once, and a call when it has come. Some calls a frame: more when many wait.
public sealed partial class ResourceManager {
    readonly Dictionary<string, ResourceInfo> infos = [];           // by path
    readonly Dictionary<string, Queue<AssetBack>> backQueues = [];
    readonly Queue<ResourceInfo> OnBackInfo = [];       // have come
    int asyncNum, asyncMaxNum, maxInstanceNum;          // loads on their way, and limits; 0 means the usual ones

    public event Action<ResHandle>? OnLogLoadResource, onLogLoadedResource;

    internal IEnumerable<IRefInfo> Infos => infos.Values;

    /// <summary>Of the resources that are asked for from now on.</summary>
    public RefInfoPriority Priority { get; set; } = RefInfoPriority.Normal;

    public int GetAsyncMaxCount() => asyncMaxNum > 0 ? asyncMaxNum : AppConst.AsyncNum;
    public void SetAsyncMaxCount(int n) => asyncMaxNum = n;
    public int GetPrefabInstanceInFrame() => maxInstanceNum > 0 ? maxInstanceNum : AppConst.FrameInstantiateNum;
    public void SetPrefabInstance(int n) => maxInstanceNum = n;

    // ---- requests ----

    /// <summary>The callback gets the handle with its present request set to this one. Something unknown gives a handle that nothing ever comes to.</summary>
    public ResHandle AsyncLoadAsset(string resName, LoadType loadType = LoadType.Unknown, Action<ResHandle>? callback = null, LoadGroupTag[]? groupIds = null) {
        if (manifest?.GetSlot(resName) is not { } slot) {
            Log.Error($"资源清单中未找到 {resName} 请检查配置ResManifest");
            return ResHandlerPool.Instance.GetErrorHandler();
        }
        string path = slot.GetPath(resName);
        if (loadType == LoadType.Unknown && (loadType = slot.GetLoadTypeByPath(path)) == LoadType.Unknown) {
            Log.Error($"资源清单Slot配置错误 {path} in {slot.GetSlotName()}");
            return ResHandlerPool.Instance.GetErrorHandler();
        }
        bool isPicture = loadType is LoadType.Sprite or LoadType.SpriteAtlas or LoadType.Atlas, isWhole = resName == path && loadType != LoadType.Sprite;
        var handleType = !isPicture ? loadType : isWhole ? LoadType.SpriteAtlas : slot.GetLoadTypeByName(resName, loadType);
        var record = LoadInfo(resName, path, loadType, slot, groupIds);
        var handle = ResHandlerPool.Instance.AllocResHandler(resName, handleType, record);
        Loader.Note(handle);
        OnLogLoadResource.Tell(handle);
        if (!backQueues.TryGetValue(path, out var waiting)) backQueues.Add(path, waiting = []);
        waiting.Enqueue(new(handle.CurProviderPoint, callback));
        if (record.Ready()) OnBackInfo.Enqueue(record);
        return handle;
    }

    /// <summary>The callback gets the object itself, before others are served.</summary>
    public void AsyncLoadRawAssetObj(string name, Action<EngineObject?> action) =>
        AsyncLoadAsset(name, callback: handle => action(handle.GetCurPointAssetObj()), groupIds: [LoadGroupTag.Top]);

    /// <summary>Ends all requests of a handle.</summary>
    public void ReleaseAsset(int handlerId) => ResHandlerPool.Instance.GetResHandle((uint)handlerId)?.Dispose();

    ResourceInfo LoadInfo(string resName, string path, LoadType loadType, IManifestSlot slot, LoadGroupTag[]? groups) {
        string slotKey = slot.GetSlotName();
        if (infos.TryGetValue(path, out var known)) {
            if (known is AssetInfo old && (old.HasFailed || old.IsOutdated(slotKey))) {
                old.SetItemSlotKey(slotKey);
                Begin(old);
            } else if (known is AssetInfo waiting && Priority != known.GetPriority() && !known.Ready()) assetLoader?.AdaptInfo(waiting);
            return known;
        }
        var record = slot is AssetManifestSlot
            ? new AssetInfo(resName, path, loadType, Priority, groups, slotKey) : new ResourceInfo(path, loadType, Priority, groups);
        infos.Add(path, record);
        if (record is AssetInfo info) Begin(info);
        return record;
    }

    // What is missing comes first. When it can't, the load fails and says so. A text only has to be here: who wants it reads the file.
    void Begin(AssetInfo info) {
        assetLoader?.Drop(info);
        info.FindNeeds();
        var needed = info.Needed;
        (info.IsComing, info.HasFailed) = (true, false);
        if (Downloads.CheckBundleLoadServer(needed, Load)) Load();

        void Load() {
            if (!info.IsValid() || !ReferenceEquals(info.Needed, needed)) return;         // it has begun anew meanwhile
            info.IsComing = false;
            if (!ResourceInfo.IsText(info.GetLoaderType())) {
                assetLoader?.LoadInfo(info);
                return;
            }
            info.HasFailed = needed[0].Meta is not { } meta || !IsHere(meta);
            OnBackInfo.Enqueue(info);
        }
    }

    // ---- every frame ----

    void AllocLoad() {
        int free = GetAsyncMaxCount() - asyncNum;
        if (free > 0 && assetLoader?.GetWeight() > 0) asyncNum += assetLoader.LoadAsyncNum(free);
    }

    internal void OnBundleEnded() => asyncNum--;

    internal void OnAssetLoad(ResourceInfo info, bool async = true) {
        if (async) asyncNum--;
        OnBackInfo.Enqueue(info);
    }

    void OnUpdateAssetBack() {
        if (OnBackInfo.Count == 0) return;
        int most = GetPrefabInstanceInFrame();
        for (int left = most; left > 0 && OnBackInfo.TryDequeue(out var info); left--) {
            if (!info.IsValid() || !info.Ready() || !backQueues.ContainsKey(info.GetPath())) continue;
            // Who is told reads a text by its name, which may mean another file by now.
            if (info is AssetInfo text && ResourceInfo.IsText(text.GetLoaderType()) && manifest?.GetSlot(text.GetPath())?.GetSlotName() is { } slotKey
                && text.IsOutdated(slotKey)) {
                text.SetItemSlotKey(slotKey);
                Begin(text);
            } else if (backQueues.Remove(info.GetPath(), out var waiting)) left -= Deliver(info, waiting);
        }
        maxInstanceNum = OnBackInfo.Count > 0
            ? Math.Min(2 * most, AppConst.MaxFrameInstantiateNum) : Math.Max(most / 2, Math.Min(most, AppConst.FrameInstantiateNum));
    }

    // Answers how many copies were made. Who is told may ask for more, or let go.
    int Deliver(ResourceInfo info, Queue<AssetBack> waiting) {
        int copies = 0;
        bool hasFailed = info.HasFailed;                // for all of them: who is told may ask again
        info.AddRef();
        while (waiting.TryDequeue(out var request)) {
            if (ResHandlerPool.Instance.GetResHandleById(request.ResProviderId) is not { } handle) continue;
            if (handle.GetProviderDataById(request.ResProviderId) == null) continue;
            if (info.GetLoaderType() == LoadType.MMapFile) handle.SetProviderMMaptr(info.GetMMapPtr(), request.ResProviderId);
            else {
                object? obj = hasFailed ? null : info.GetObject(handle.GetName(), handle.GetLoadType());
                if (obj == null) GS_Debug.LogError("can not get {0} object {1} by path {2}", handle.GetLoadType(), handle.GetName(), info.GetPath());
                if (obj is SceneObject) copies++;
                handle.SetProviderObjectData(obj, request.ResProviderId);
            }
            handle.CurProviderPoint = request.ResProviderId;
            Loader.Loaded(handle);
            onLogLoadedResource.Tell(handle);
            request.onFinish.Tell(handle);
            Loader.Finished(request.ResProviderId);
            if (hasFailed || info.Ready() || !info.IsValid()) continue;
            if (!backQueues.TryGetValue(info.GetPath(), out var again)) backQueues.Add(info.GetPath(), again = []);
            while (waiting.TryDequeue(out var other)) again.Enqueue(other);            // it begins anew, and they get what comes then
        }
        info.DecRef();
        ResHandlerPool.Instance.NoteDirty(info);
        return copies;
    }

    // ---- ends ----

    internal void DelInfo(ResourceInfo record) {
        if (infos.GetValueOrDefault(record.GetPath()) == record) infos.Remove(record.GetPath());
        assetLoader?.DelInfo(record);
    }

    /// <summary>With the last user go those who still wait.</summary>
    internal void DelResHandle(ResHandle handle, IRefInfo record) {
        Loader.Deserted(handle);
        if (record.GetRefn() <= 0) backQueues.Remove(record.GetPath());
    }

    // ---- those who record requests ----

    public static void RegLoader(Loader loader) => loader.Join();
    public static void UnregLoader(Loader loader) => loader.Leave();
    public static void SetLast(Loader loader) => loader.SetLast();

    /// <summary>The first with this name; none when there is none.</summary>
    public static Loader? GetLoader(string name) => Loader.Find(name);

    public AssetBundleLoader? GetAssetBundleLoader() => assetLoader?.GetLoader();

    /// <summary>Tells the log who waits for what.</summary>
    public void PrintLoadInfo() {
        if (assetLoader == null) return;
        var text = new System.Text.StringBuilder($"{assetLoader}\nbacks:");
        foreach (var (path, waiting) in backQueues)
            if (waiting.TryPeek(out var first) && ResHandlerPool.Instance.GetResHandleById(first.ResProviderId) is { } handle)
                text.Append($"\n{path} - {handle.Disposed()}");
        Log.Info(text.ToString());
    }

    readonly record struct AssetBack(long ResProviderId, Action<ResHandle>? onFinish);
}
