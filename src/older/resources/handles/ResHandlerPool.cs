using System.Diagnostics.CodeAnalysis;
using Engine;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>All handles of the older layer, one for each resource, found by name or by the number of a request. Main thread.</summary>
public sealed class ResHandlerPool : Singleton<ResHandlerPool> {
    const int m_dirtyInfoFrame = 300;

    readonly Dictionary<string, ResHandle> m_HandleIdDic = [];
    readonly Dictionary<uint, ResHandle> m_HandleMap = [];
    readonly Dictionary<IRefInfo, int> m_DirtyInfo = [];            // with the frame in which the last user went
    ResHandle? s_kErrorHandler;
    uint s_resHandlerId;

    /// <summary>What those get who ask for something unknown.</summary>
    public ResHandle GetErrorHandler() => s_kErrorHandler ??= new("", LoadType.Unknown, null, 0) { CurProviderPoint = -1 };

    /// <summary>The resource's handle, with one more request.</summary>
    public ResHandle AllocResHandler(string name, LoadType loadType, IRefInfo info) {
        if (!m_HandleIdDic.TryGetValue(name, out var handle)) {
            handle = new(name, loadType, info, ++s_resHandlerId);
            m_HandleMap[s_resHandlerId] = m_HandleIdDic[name] = handle;
        } else handle.AddAssetInfo(info);               // an update may have brought another record
        handle.CreateProvider();
        return handle;
    }

    public ResHandle? GetResHandleById(long id) {
        if (id > uint.MaxValue) return m_HandleMap.GetValueOrDefault((uint)(id >> 32));
        Log.Error(" get handler id illegal");
        return null;
    }

    /// <summary>By the handle's own number.</summary>
    public ResHandle? GetResHandle(uint handlerId) => m_HandleMap.GetValueOrDefault(handlerId);

    public ResProviderBase? GetAssetDataById(long id) => GetResHandleById(id)?.GetProviderDataById(id);

    public bool TryGetAssetDataById(long id, [NotNullWhen(true)] out ResProviderBase? res) => (res = GetAssetDataById(id)) != null;

    /// <summary>What a request got. False when there is no such request.</summary>
    public bool TryGetDataObjById(long id, out object? obj) {
        bool isKnown = TryGetAssetDataById(id, out var res);
        obj = res?.GetDataObject();
        return isKnown;
    }

    public bool TryGetAssetObjById(long id, out EngineObject? obj) {
        bool isKnown = TryGetDataObjById(id, out object? data);
        obj = data as EngineObject;
        return isKnown;
    }

    public bool TryGetMMapPtr(long id, out MMapPtr mmapPtr) {
        bool isKnown = TryGetAssetDataById(id, out var res);
        mmapPtr = res?.GetMMapPtr() ?? MMapPtr.Zero;
        return isKnown;
    }

    /// <summary>What a request got: the object, or a component of it. False when there is no such request.</summary>
    public bool TryGetTypeObjById<T>(long id, out T? obj) where T : class {
        var provider = GetAssetDataById(id);
        obj = provider?.GetAssetType<T>();
        return provider != null;
    }

    /// <summary>Ends a request, and with the last one the handle. False when there is no such handle.</summary>
    public bool RecycleProvider(long id) {
        if (GetResHandleById(id) is not { } handle) return false;
        bool held = handle.ReleaseProvider(id);
        if (handle.CanDestroy()) handle.Dispose();
        CheckDisposeDirtyInfo();
        if (!held) Loader.Finished(id);
        return true;
    }

    public static void DisposeHandler(ResHandle resHandle) => resHandle.Dispose();

    /// <summary>Ends everything, as a restart of the game does.</summary>
    public void DisposeAllHandler() { foreach (var handle in m_HandleMap.Values.ToArray()) handle.Dispose(); }

    internal void Forget(ResHandle handle) {
        m_HandleMap.Remove(handle.GetHandlerId());
        m_HandleIdDic.Remove(handle.GetName());
    }

    // Resources stay for a while: what goes often comes back soon.

    internal void NoteDirty(IRefInfo info) { if (info.IsDirtyInfo()) m_DirtyInfo.TryAdd(info, Time.Frame); }

    void CheckDisposeDirtyInfo() {
        foreach (var (info, frame) in m_DirtyInfo.ToArray()) {
            if (info.IsDirtyInfo() && frame >= Time.Frame - m_dirtyInfoFrame) continue;
            m_DirtyInfo.Remove(info);
            if (info.IsDirtyInfo()) info.OnDispose();
        }
    }

    public override void Uninit() {
        DisposeAllHandler();
        foreach (var info in m_DirtyInfo.Keys) info.OnDispose();
        m_DirtyInfo.Clear();
        base.Uninit();
    }

    public void LogInfo(string prefix) {
        foreach (var (id, handle) in m_HandleMap) Log.Info($"\t {id}, {handle}");
        foreach (var info in ResourceManager.Instance.Infos) Log.Info($"{prefix} IRefInfo: {info.GetPath()}, id:{info.GetRefn()}, type:{info.GetType().Name}");
    }
}
