using Engine;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor;

/// <summary>Lets the loaders of data files have what the resource manager has.</summary>
public class VexaResManagerImpl : IVexaResManagerImpl {
    /// <summary>The kinds have the same names on both sides.</summary>
    public static LoadType ResTypeToLoadType(EVexaResType type) => type switch {
        >= EVexaResType.SceneNode and <= EVexaResType.Prefab => (LoadType)type,
        EVexaResType.MMapFile => LoadType.MMapFile,
        _ => LoadType.Unknown
    };

    /// <summary>Only the last part of the path counts, in small letters. In the callback of a request that is refused at once, the handle has failed.</summary>
    public virtual IVexaResHandle CreateAssetAsync(string path, Action<IVexaResHandle>? callback, EVexaResType type) =>
        Request(path, ResTypeToLoadType(type), callback);

    /// <summary>A copy of a template; true says that the request wasn't refused.</summary>
    public IVexaResHandle CreatePrefabPoolAsync(string path, Action<IVexaResHandle, bool>? callback, EVexaResType type) =>
        Request(path, LoadType.SceneNode, callback == null ? null : handle => callback(handle, !handle.IsFailed));

    static VexaResHandleImpl Request(string path, LoadType type, Action<IVexaResHandle>? callback) {
        if (path.Contains('/')) Log.Warning("Path my invalid");
        var handle = new VexaResHandleImpl(path);
        long id = NewResourceManager.Instance.AsyncLoadAsset(Path.GetFileName(path).ToLowerInvariant(), type, _ => handle.Complete(callback)).HandleId;
        handle.Begin(id);
        return handle;
    }

    public virtual IVexaResHandle CreateUnmanagedDataViewAsync(string name, Action<UnmanagedDataView>? dataViewCallBack) =>
        CreateAssetAsync(name, handle => OnCreateUnmanagedDataView(handle, dataViewCallBack), EVexaResType.MMapFile);

    /// <summary>Copies an opened file into memory that the receiver gives back.</summary>
    public void OnCreateUnmanagedDataView(IVexaResHandle resHandle, Action<UnmanagedDataView>? dataViewCallBack) {
        var file = resHandle.GetMMapPtr();
        if (file.IsInvalid) dataViewCallBack?.Invoke(UnmanagedDataView.NullValue);
        else FileHandleBufferUtils.CreateUnmanagedDataViewSync(file.fileHandlePtr, file.size, dataViewCallBack);
    }

    public virtual UnmanagedDataView CreateUnmanagedDataView(string name) => NewResourceManager.Instance.LoadDataViewFromFile(name);
    public virtual void DestroyUnmanagedDataView(ref UnmanagedDataView dataView) => NewResourceManager.Instance.ReleaseUnmanagedView(ref dataView);
    public virtual IVexaResLoader CreateLoader(string name) => new VexaResLoaderImpl(name);
}

/// <summary>One request, by the number that the resource manager gave it.</summary>
public class VexaResHandleImpl(string debugName) : IVexaResHandle {
    public readonly string DebugName = debugName;

    /// <summary>0 when it failed or was disposed.</summary>
    public long id;

    bool isDisposed;

    public event Action<IVexaResHandle>? OnCancel;
    public event Action<IVexaResHandle>? OnDispose;

    public bool IsComplete { get; private set; }
    public virtual bool IsFailed => id == 0;
    public virtual long GetHandleID() => id;

    ResHandle? Source => id > 0 ? NewResourceManager.Instance.GetHandle(id) : null;

    public virtual object? GetObject() => Source?.Asset;
    public virtual T? GetObject<T>() where T : class => (T?)GetObject();

    public virtual MMapPtr GetMMapPtr() {
        if (id <= 0) return MMapPtr.Zero;
        var source = Source;
        if (source?.Asset is MMapPtr file) return file;
        Log.Error($"Failed to get MMapPtr for resource {DebugName} with id {id}, handle is {source}, handle.Asset is {source?.Asset}");
        return MMapPtr.Zero;
    }

    // The callback may come first, and may have disposed it already.
    internal void Begin(long handleId) {
        if (isDisposed) NewResourceManager.Instance.DisposeHandle(handleId);
        else id = handleId;
    }

    internal void Complete(Action<IVexaResHandle>? callback) {
        IsComplete = true;
        callback?.Invoke(this);
    }

    public virtual void Dispose() {
        isDisposed = true;
        OnDispose?.Invoke(this);
        if (!IsComplete) OnCancel?.Invoke(this);
        OnCancel = null;
        NewResourceManager.Instance.DisposeHandle(id);
        id = 0;
    }
}

public class VexaResLoaderImpl(string name) : IVexaResLoader {
    readonly Loader Loader = new(name);

    public virtual void BeginRecord(bool order) => Loader.BeginRecord(order);
    public virtual void EndRecord() => Loader.EndRecord();
    public virtual void OnFinish(Action callback) => Loader.OnFinish(_ => callback());
    public virtual void Dispose() => Loader.Dispose();
}

/// <summary>This build keeps no statistics of what data loaders ask for.</summary>
public static class VexaResStatistics {
    public static int Add(string path) => 0;
    public static int Remove(string path) => 0;
    public static void DumpResourceReferences() { }
}
