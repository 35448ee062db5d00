using Engine;
using Format;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>One user's hold on a layer of a data file.</summary>
public sealed class SubsceneDataHandle(SubsceneDataLoadInfo loadInfo, int layerIndex, Action<SubsceneDataHandle>? callback) : IDisposable {
    readonly SubsceneDataLoadInfo _loadInfo = loadInfo;
    Action<SubsceneDataHandle>? _callback = callback;

    public int LayerIndex { get; } = layerIndex;

    /// <summary>None before the file is there, and for good when it doesn't hold the layer.</summary>
    public DataLayer? DataLayer { get; private set; }

    internal string SubsceneDataName => _loadInfo.SubsceneDataName;

    internal void Resolve() => DataLayer = SubsceneFiles.OpenLayer(_loadInfo.DataFile, LayerIndex, _loadInfo.SubsceneDataName);

    internal void CallBack() {
        var callback = _callback;
        _callback = null;
        callback.Tell(this);
    }

    public void Dispose() {
        DataLayer?.Dispose();
        DataLayer = null;
        _callback = null;
    }
}
