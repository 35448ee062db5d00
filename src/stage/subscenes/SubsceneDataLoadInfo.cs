using Client.Base;
using Engine;
using Format;
using Vexmoor.Base;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>A data file that was asked for, and those who use it.</summary>
public sealed class SubsceneDataLoadInfo(string subsceneDataName) : IDisposable {
    readonly HashSet<SubsceneDataHandle> _handles = [];

    public string SubsceneDataName { get; } = subsceneDataName;

    /// <summary>Held exactly while the file is on its way.</summary>
    public IVexaResHandle? ResourceHandle { get; private set; }

    /// <summary>None when the file could not be read.</summary>
    public DataFile? DataFile { get; private set; }

    public UnmanagedDataView DataView { get; private set; }
    public bool IsEmpty => _handles.Count == 0;

    /// <summary>Asks for the file, which may be there, or be refused, before this returns.</summary>
    public void Load() => ResourceHandle = SubsceneFiles.Request(SubsceneDataName, OnArrived);

    /// <summary>A hold on a layer. The callback comes once, also for a layer that is missing; at once when the file is there.</summary>
    public SubsceneDataHandle CreateSubsceneDataHandle(int layerIndex, Action<SubsceneDataHandle>? callback) {
        if (ResourceHandle == null && DataView.IsNull()) Load();
        var handle = new SubsceneDataHandle(this, layerIndex, callback);
        _handles.Add(handle);
        if (ResourceHandle != null) return handle;
        handle.Resolve();
        if (handle.DataLayer == null) Calls.Answer(handle.CallBack);
        else handle.CallBack();
        return handle;
    }

    public void DestroySubsceneDataHandle(SubsceneDataHandle handle) {
        if (_handles.Remove(handle)) handle.Dispose();
        else Log.Error("Invalidate subscene data handle");
    }

    void OnArrived(UnmanagedDataView view) {
        ResourceHandle?.Dispose();
        ResourceHandle = null;
        DataView = view;
        DataFile = SubsceneFiles.Open(view, SubsceneDataName);
        var waiting = _handles.ToArray();               // callbacks may take holds, and give them back
        foreach (var handle in waiting) handle.Resolve();
        foreach (var handle in waiting) handle.CallBack();
    }

    public void Dispose() {
        ResourceHandle?.Dispose();
        ResourceHandle = null;
        if (!IsEmpty) Log.Warning($"Handles not disposed:{SubsceneDataName}");
        foreach (var handle in _handles) handle.Dispose();
        _handles.Clear();
        DataFile?.Dispose();
        DataFile = null;
        if (!DataView.IsNull()) ResMgr.Instance.RecycleUnmanagedDataView(DataView);
        DataView = UnmanagedDataView.NullValue;
    }
}
