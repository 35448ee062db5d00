using Client.Content;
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
        long id = NewResourceManager.Instance.AsyncLoadAsset(Path.GetFileName(path).ToLowerInvariant(), type, source => handle.Complete(source, callback))
            .HandleId;
        handle.Begin(id);
        return handle;
    }

    public virtual IVexaResHandle CreateUnmanagedDataViewAsync(string name, Action<UnmanagedDataView>? dataViewCallBack) =>
        CreateAssetAsync(name, handle => OnCreateUnmanagedDataView(handle, dataViewCallBack), EVexaResType.MMapFile);

    const int LargeFile = 1 << 20;

    /// <summary>Brings an opened file into memory that the receiver only reads, and gives back.</summary>
    public void OnCreateUnmanagedDataView(IVexaResHandle resHandle, Action<UnmanagedDataView>? dataViewCallBack) {
        var file = resHandle.GetMMapPtr();
        if (file.IsInvalid) dataViewCallBack.Tell(UnmanagedDataView.NullValue);
        else if (dataViewCallBack != null && file.size >= LargeFile       // a frame would wait for it
            && FileStreamNI.ReadInPlace(file.fileHandlePtr, file.size) is var view && !view.IsNull()) dataViewCallBack(view);
        else FileHandleBufferUtils.CreateUnmanagedDataViewSync(file.fileHandlePtr, file.size, dataViewCallBack);
    }

    public virtual UnmanagedDataView CreateUnmanagedDataView(string name) => NewResourceManager.Instance.LoadDataViewFromFile(name);
    public virtual void DestroyUnmanagedDataView(ref UnmanagedDataView dataView) => NewResourceManager.Instance.ReleaseUnmanagedView(ref dataView);
    public virtual IVexaResLoader CreateLoader(string name) => MakeLoader(name);

    /// <summary>The area that has loaders sets it.</summary>
    internal static Func<string, IVexaResLoader> MakeLoader = static name => throw new InvalidOperationException($"Nobody has brought loaders, such as {name}");
}
