using Format;
using Vexmoor.Base;

namespace Vexmoor.DOTSAnimation;

/// <summary>How far a file is.</summary>
public enum DataFileHandleState { None, Loading, Loaded, Failed, PendingRecycle }

/// <summary>A skeleton or a clip, shared by all who use it.</summary>
public sealed class DataFileHandle(string path) {
    static long last;

    internal int refCount, persistentCount;
    internal double loadTime, recycleTime;
    internal Action<DataFileHandle>? loadCallback;
    internal IVexaResHandle? resHandle;
    UnmanagedDataView dataView;                         // lent by the resource runtime
    DataFile? dataFile;
    DataLayer? layer;
    Skeleton? skeleton;
    AnimationClipInfo? clip;

    public string Path => path;
    public long Id { get; } = ++last;
    public DataFileHandleState State { get; internal set; } = DataFileHandleState.Loading;
    public int MemoryBytes => dataFile?.ByteBuffer?.Length ?? 0;

    /// <summary>The bones in it. Whatever jobs will follow was checked, once; what is damaged isn't valid.</summary>
    public Skeleton Skeleton => skeleton ??= Root<Skeleton>();
    /// <summary>The curves in it, checked likewise.</summary>
    public AnimationClipInfo Clip => clip ??= Root<AnimationClipInfo>();

    T Root<T>() where T : struct, IByteBufferObject => layer?.GetRootObject<T>() ?? default;

    /// <summary>Opens what has arrived; throws when it is no data file, or lies about its size.</summary>
    internal void Open(UnmanagedDataView view) {
        dataView = view;
        Open(DataFile.FromUnmanagedBuffer(view.pointer, view.length, false));
    }

    internal void Open(DataFile file) {
        dataFile = file;
        layer = file.GetDataLayer(0);
    }

    internal void Close() {
        loadCallback = null;
        resHandle?.Dispose();
        layer?.Dispose();
        dataFile?.Dispose();
        if (!dataView.IsNull()) ResMgr.Instance.RecycleUnmanagedDataView(dataView);
        (resHandle, layer, dataFile, dataView, skeleton, clip, State) = (null, null, null, default, null, null, DataFileHandleState.None);
    }
}
