using Client.Base;
using Engine;
using Format;
using Vexmoor.Base;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>Reads the file of a whole world, and shares those of its pieces.</summary>
public sealed class SubsceneDataManager : IDisposable {
    readonly Dictionary<string, SubsceneDataLoadInfo> _loadedSubsceneData = [];
    LevelStreamingData _levelStreamingData;
    DataLayer? _levelStreamingDataLayer;
    IVexaResHandle? _levelStreamingDataHandle;
    Action<LevelStreamingData>? _initializeCallback;
    string _levelStreamingName = "";

    /// <summary>The bytes of the world's file.</summary>
    public UnmanagedDataView DataView { get; private set; }

    /// <summary>The callback gets the root of the file, which is not valid when it can't be read.</summary>
    public void Initialize(string levelStreamingName, Action<LevelStreamingData>? callback) {
        _levelStreamingName = levelStreamingName;
        _initializeCallback = callback;
        _levelStreamingDataHandle = SubsceneFiles.Request(levelStreamingName, OnArrived);
    }

    void OnArrived(UnmanagedDataView view) {
        DataView = view;
        using (var file = SubsceneFiles.Open(view, _levelStreamingName)) _levelStreamingDataLayer = SubsceneFiles.OpenLayer(file, 0, _levelStreamingName);
        _levelStreamingData = _levelStreamingDataLayer?.GetRootObject<LevelStreamingData>() ?? default;
        if (!_levelStreamingData.IsValid) Log.Error("Load subscene info failed");
        _levelStreamingDataHandle?.Dispose();
        _levelStreamingDataHandle = null;
        var callback = _initializeCallback;
        _initializeCallback = null;
        callback.Tell(_levelStreamingData);
    }

    /// <summary>A hold on a layer of a file, which is asked for once, and again when it couldn't come. The callback may run before this returns.</summary>
    public SubsceneDataHandle Load(string subsceneDataName, int layerIndex, Action<SubsceneDataHandle>? callback) {
        if (!_loadedSubsceneData.TryGetValue(subsceneDataName, out var info)) _loadedSubsceneData.Add(subsceneDataName, info = new(subsceneDataName));
        return info.CreateSubsceneDataHandle(layerIndex, callback);
    }

    /// <summary>Gives a hold back. With the last one the file goes.</summary>
    public void Unload(SubsceneDataHandle handle) {
        if (!_loadedSubsceneData.TryGetValue(handle.SubsceneDataName, out var info)) {
            Log.Error("Invalid subscene data handle");
            return;
        }
        info.DestroySubsceneDataHandle(handle);
        if (!info.IsEmpty) return;
        _loadedSubsceneData.Remove(handle.SubsceneDataName);
        info.Dispose();
    }

    public void Dispose() {
        if (_loadedSubsceneData.Count > 0) Log.Warning("SubsceneData not fully unloaded");
        foreach (var info in _loadedSubsceneData.Values) info.Dispose();
        _loadedSubsceneData.Clear();
        _initializeCallback = null;
        _levelStreamingDataHandle?.Dispose();
        _levelStreamingDataHandle = null;
        _levelStreamingDataLayer?.Dispose();
        _levelStreamingDataLayer = null;
        _levelStreamingData = default;
        if (!DataView.IsNull()) ResMgr.Instance.RecycleUnmanagedDataView(DataView);
        DataView = UnmanagedDataView.NullValue;
    }
}
