using Engine;
using Vexmoor.Base;

namespace Vexmoor;

/// <summary>Through this the loaders of data files get files and assets, without knowing the resource runtime. Main thread only.</summary>
public sealed class ResMgr {
    ResMgr() { }

    public static ResMgr Instance { get; } = new();

    public IVexaResManagerImpl? Impl { get; set; }

    public void Init(IVexaResManagerImpl? impl) => Impl = impl;

    public IVexaResHandle? CreateAssetAsync(string path, Action<IVexaResHandle>? callback, EVexaResType type) =>
        Ready()?.CreateAssetAsync(path.ToLowerInvariant(), callback, type);

    public IVexaResHandle? CreateUnmanagedDataViewAsync(string path, Action<UnmanagedDataView>? callback) =>
        Ready()?.CreateUnmanagedDataViewAsync(path.ToLowerInvariant(), callback);

    public IVexaResLoader? CreateLoader(string name) => Ready()?.CreateLoader(name);

    public UnmanagedDataView LoadUnmanagedDataView(string path) => Ready()?.CreateUnmanagedDataView(path) ?? UnmanagedDataView.NullValue;

    /// <summary>Gives a view back, once every data file and layer over it is disposed.</summary>
    public void RecycleUnmanagedDataView(UnmanagedDataView data) => Ready()?.DestroyUnmanagedDataView(ref data);

    IVexaResManagerImpl? Ready() {
        if (Impl == null) Log.Error("Res manager not initialized");
        return Impl;
    }
}
