using Vexmoor.Base;

namespace Vexmoor;

/// <summary>What stands behind <see cref="ResMgr"/>. Callbacks run once, on the main thread; a request refused at once calls back first.</summary>
public interface IVexaResManagerImpl {
    IVexaResHandle CreateAssetAsync(string path, Action<IVexaResHandle>? callback, EVexaResType type);

    /// <summary>The callback gets the whole file in memory that is its own from then on, or the null view.</summary>
    IVexaResHandle CreateUnmanagedDataViewAsync(string name, Action<UnmanagedDataView>? callback);

    UnmanagedDataView CreateUnmanagedDataView(string name);
    void DestroyUnmanagedDataView(ref UnmanagedDataView view);
    IVexaResLoader CreateLoader(string name);
}
