using Engine;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>
/// All requests for one resource. Each has a number: the handle's in the upper half, its own from 1 on in the lower. The handle
/// counts as a user of the resource, and so does each request that got something. Main thread.
/// </summary>
public sealed class ResHandle : IDisposable {
    readonly Dictionary<uint, ResProviderBase> providers = [];
    readonly uint highPartHandleId;
    readonly string name;
    readonly LoadType loadType;
    readonly string language = "";
    IRefInfo? assetInfo;
    uint lowPartProviderId;
    bool disposed;

    public ResHandle(string name, LoadType type, IRefInfo? info, uint id) {
        (this.name, loadType, assetInfo, highPartHandleId) = (name, type, info, id);
        info?.AddRef();
        language = info == null ? "" : ResourceManager.Instance.GetLanguageByPath(info.GetPath());
    }

    /// <summary>The request that a callback is about.</summary>
    public long CurProviderPoint { get; set; }

    public void SetCurPointId(long id) => CurProviderPoint = id;
    public long GetResProviderId() => CurProviderPoint;

    /// <summary>The newest request becomes the present one.</summary>
    public void MoveProviderPoint() => CurProviderPoint = IdOf(lowPartProviderId);

    long IdOf(uint provider) => (long)highPartHandleId << 32 | provider;

    /// <summary>The number that a request has within its handle.</summary>
    public static uint CalcLowPartProviderId(long id) => (uint)id;

    public uint GetHandlerId() => highPartHandleId;
    public string GetName() => name;
    public LoadType GetLoadType() => loadType;
    public string GetPath() => assetInfo?.GetPath() ?? name;
    public bool IsMiss() => assetInfo == null;
    public bool Disposed() => disposed;
    public int GetProviderCount() => providers.Count;
    public bool CanDestroy() => providers.Count == 0;
    public List<long> GetAllProviderIds() => [.. providers.Values.Select(static provider => provider.ProviderGuid)];

    /// <summary>A copy of a template always has to be made first.</summary>
    public bool Ready() => assetInfo == null || assetInfo.Ready() && loadType != LoadType.SceneNode;

    /// <summary>The resource is still the one of the language that the handle was made for.</summary>
    public bool InfoReady() => assetInfo is not AssetInfo info || language.Equals(info.GetItemSlotKey(), StringComparison.OrdinalIgnoreCase);

    public long GetSize() => assetInfo == null ? 0 : ResourceManager.Instance.GetSlotBySlotKey(language)?.GetSizeByPath(GetPath()) ?? 0;

    /// <summary>Its file is on this device.</summary>
    public bool IsLoaded() => assetInfo == null || ResourceManager.Instance.GetSlotBySlotKey(language)?.IsLoadedByPath(GetPath()) == true;

    /// <summary>Goes on with another record of the resource, which takes over the users of the present one.</summary>
    public void AddAssetInfo(IRefInfo info) {
        if (info == assetInfo) return;
        // Without a present one, those count that will let go of it: the handle, and who got something.
        info.SetRefn(assetInfo?.IsValid() == true ? assetInfo.GetRefn() : info.GetRefn() + 1 + providers.Values.Count(IsHolding));
        assetInfo = info;
    }

    // ---- requests ----

    /// <summary>One more request, which becomes the present one.</summary>
    public void CreateProvider() {
        CurProviderPoint = IdOf(++lowPartProviderId);
        providers[lowPartProviderId] = new(CurProviderPoint);
    }

    public ResProviderBase? GetProviderDataById(long id) => providers.GetValueOrDefault((uint)id);
    public EngineObject? GetObjectById(long id) => GetProviderDataById(id)?.GetAssetObject();
    public EngineObject? GetCurPointAssetObj() => GetObjectById(CurProviderPoint);

    public void SetProviderObjectData(object? obj, long id) { if (Taker(id) is { } provider) provider.SetObject(obj, loadType); }
    public void SetProviderMMaptr(MMapPtr mmapPtr, long id) { if (Taker(id) is { } provider) provider.SetMMapPtr(mmapPtr, loadType); }

    ResProviderBase? Taker(long id) {
        if (GetProviderDataById(id) is { } provider) {
            assetInfo?.AddRef();
            return provider;
        }
        Log.Error($"{(uint)id} can not get provider call back {name}");
        return null;
    }

    /// <summary>Ends a request; true when it had something.</summary>
    public bool ReleaseProvider(long id) {
        if (!providers.Remove((uint)id, out var provider)) {
            Log.Error($"can not found provider base {id} to release");
            return false;
        }
        bool held = IsHolding(provider);
        provider.Dispose();
        if (held) assetInfo?.DecRef();
        return held;
    }

    static bool IsHolding(ResProviderBase provider) => provider.IsSetObject || provider.IsContainMMapPtr();

    /// <summary>Ends all requests. The handle stays.</summary>
    public void TryDisposeAllProvider() { foreach (long id in GetAllProviderIds().FindAll(id => !ReleaseProvider(id))) Loader.Finished(id); }

    /// <summary>Ends the handle with all its requests.</summary>
    public void Dispose() {
        if (disposed) return;
        disposed = true;
        var givenUp = GetAllProviderIds().FindAll(id => !ReleaseProvider(id));
        ResHandlerPool.Instance.Forget(this);
        if (assetInfo is { } info) {
            info.DecRef();
            ResHandlerPool.Instance.NoteDirty(info);
            ResourceManager.Instance.DelResHandle(this, info);
        }
        assetInfo = null;
        foreach (long id in givenUp) Loader.Finished(id);               // last, since who is told may ask for the same again
    }

    public override string ToString() => $"name:{name}, loadType:{loadType} providerCount:{GetProviderCount()}";
}
