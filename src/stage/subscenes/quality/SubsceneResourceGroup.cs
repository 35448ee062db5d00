using Engine;

namespace Vexmoor.CustomScene.Runtime.ResourceManagement;

/// <summary>Resources that are loaded together, once, and held until the group is disposed.</summary>
public class SubsceneResourceGroup : IDisposable {
    public delegate void CompleteCallback(SubsceneResourceGroup group);

    readonly Dictionary<string, IVexaResHandle> _resHandles = [];
    readonly List<IVexaResHandle> repeated = [];        // the same path once more, as another type
    readonly HashSet<SubsceneResourceRequest> _resourcePaths = [];
    bool _isDisposed;
    int _numLoaded, _needLoadCount;

    /// <summary>The stored light that is among them.</summary>
    public int LightmapSet { get; init; } = -1;

    /// <summary>Each request has ended, well or not.</summary>
    public bool IsCompleted { get; private set; }

    /// <summary>False for anything but a bare name.</summary>
    public static bool CheckPathValid(string path) => !path.AsSpan().ContainsAny('/', '\\');

    /// <summary>Adds a resource before the load. None is passed over, a repeated one too.</summary>
    public void AddResource(string? resourcePath, EVexaResType type) {
        if (string.IsNullOrEmpty(resourcePath)) return;
        if (CheckPathValid(resourcePath)) _resourcePaths.Add(new(resourcePath, type));
        else Log.Warning("Path is invalid: " + resourcePath);
    }

    /// <summary>Asks for everything. The callback may run before this returns, and never after the group was disposed.</summary>
    public void LoadResourcesAsync(CompleteCallback? callback) {
        if (_isDisposed) return;
        (_numLoaded, _needLoadCount) = (0, _resourcePaths.Count + 1);
        foreach (var request in _resourcePaths.ToArray()) {
            var handle = ResMgr.Instance.CreateAssetAsync(request.Path, _ => Count(), request.ResType);
            if (_isDisposed) {                          // by an object that came alive with the request
                handle?.Dispose();
                return;
            }
            if (handle == null) Count();                // nobody is there to load it
            else if (!_resHandles.TryAdd(request.Path, handle)) repeated.Add(handle);
        }
        Count();                                        // at last this itself: what comes at once is held before anybody looks for it

        void Count() {
            if (++_numLoaded < _needLoadCount || _isDisposed) return;
            IsCompleted = true;
            callback.Each(one => one(this));
        }
    }

    /// <summary>What came for a path; none when it could not be loaded.</summary>
    public object? GetResource(string? path) {
        if (string.IsNullOrEmpty(path)) return null;
        if (_resHandles.TryGetValue(path, out var handle)) return handle.GetObject();
        Log.Warning($"Resource not found: {path}");
        return null;
    }

    /// <summary>Takes a handle out: from now on the caller disposes it.</summary>
    public IVexaResHandle? MoveResourceHandle(string path) => _resHandles.Remove(path, out var handle) ? handle : null;

    public virtual void Dispose() {
        _isDisposed = true;
        foreach (var handle in _resHandles.Values) handle.Dispose();
        foreach (var handle in repeated) handle.Dispose();
        _resHandles.Clear();
        repeated.Clear();
        _resourcePaths.Clear();
    }
}
