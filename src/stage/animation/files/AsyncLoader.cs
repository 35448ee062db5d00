using Client.Base;
using Engine;
using Format;
using Vexmoor.Base;

namespace Vexmoor.DOTSAnimation;

/// <summary>
/// Brings skeletons and clips, each once for all who want it. A file that nobody uses any more stays for some seconds, since figures often
/// come back to what they did before.
/// </summary>
public sealed class AsyncLoader : IDisposable {
    /// <summary>One file: who uses it, how large it is, and the seconds of the game when it came and when it may go.</summary>
    public readonly record struct ResourceInfo(
        string Path, DataFileHandleState State, int RefCount, int PersistentCount, int MemoryBytes, double LoadTime, double RecycleTime) {
        public bool IsPersistent => PersistentCount > 0;
    }

    const double RecycleDelayTime = 5;

    readonly Dictionary<string, DataFileHandle> _loadedDataFiles = new(64);
    readonly Queue<(DataFileHandle File, double Time)> _pendingRecycleQueue = new();

    /// <summary>Files come later, through the resources of the game; else at once, from beside the program.</summary>
    public static bool UseAsyncMethod => ResMgr.Instance.Impl != null && DOTSAnimationManagerSettings.Instance.allowAsyncLoading;

    /// <summary>Called before the memory of a file goes.</summary>
    internal Action<DataFileHandle>? Closing;

    /// <summary>
    /// The callback always comes, also with a file that has failed, and at once when nothing is left to do.
    /// Whoever asks gives the file back with <see cref="UnloadProxyData"/>.
    /// </summary>
    public DataFileHandle LoadDataAsync(string path, Action<DataFileHandle>? onComplete) {
        if (!_loadedDataFiles.TryGetValue(path, out var file)) file = Begin(path);
        if (file.State == DataFileHandleState.PendingRecycle) file.State = DataFileHandleState.Loaded;
        file.refCount++;
        if (file.State == DataFileHandleState.Loading) file.loadCallback += onComplete;
        else if (file.State == DataFileHandleState.Failed) onComplete.Answer(file);
        else onComplete.Tell(file);
        return file;
    }

    /// <summary>The same for a file that shall stay until <see cref="UnloadDataPersistent"/>.</summary>
    public DataFileHandle LoadDataPersistentAsync(string path, Action<DataFileHandle>? onComplete) {
        var file = LoadDataAsync(path, null);
        file.refCount--;
        file.persistentCount++;
        if (file.State == DataFileHandleState.Loading) file.loadCallback += onComplete;
        else if (file.State == DataFileHandleState.Failed) onComplete.Answer(file);
        else onComplete.Tell(file);
        return file;
    }

    public void UnloadProxyData(DataFileHandle? file) {
        if (file == null) return;
        file.refCount--;
        TryEnterPendingRecycle(file);
    }

    public void UnloadDataPersistent(string path) {
        if (!_loadedDataFiles.TryGetValue(path, out var file) || file.persistentCount < 1) return;
        file.persistentCount--;
        TryEnterPendingRecycle(file);
    }

    /// <summary>It is there, or was a moment ago.</summary>
    public bool IsExisted(string path) =>
        _loadedDataFiles.TryGetValue(path, out var file) && file.State is DataFileHandleState.Loaded or DataFileHandleState.PendingRecycle;

    /// <summary>The file of a path; none while it is loading, or when nobody uses it.</summary>
    public DataFileHandle? TryGetLoadedHandle(string path) =>
        _loadedDataFiles.GetValueOrDefault(path) is { State: DataFileHandleState.Loaded } file ? file : null;

    /// <summary>Closes what nobody has wanted for long enough; when forced, all that nobody wants.</summary>
    public void Recycle(bool bForce = false) {
        while (_pendingRecycleQueue.TryPeek(out var next) && (bForce || next.Time <= Time.Game)) {
            _pendingRecycleQueue.Dequeue();
            if (next.File.State == DataFileHandleState.PendingRecycle && next.File.recycleTime == next.Time) Close(next.File);
        }
    }

    /// <summary>From now on such files are loaded anew. Those in use go with their last user.</summary>
    public int UnloadAndRecycleAllByPathSuffix(string? suffix) {
        if (string.IsNullOrEmpty(suffix)) return 0;
        var found = _loadedDataFiles.Values.Where(file => file.Path.EndsWith(suffix, StringComparison.OrdinalIgnoreCase)).ToList();
        foreach (var file in found) {
            file.persistentCount = 0;
            if (file.refCount < 1) Close(file);
            else _loadedDataFiles.Remove(file.Path);
        }
        return found.Count;
    }

    /// <summary>What it holds, for developers.</summary>
    public void GetAllResourceInfos(List<ResourceInfo> results) {
        results.Clear();
        foreach (var file in _loadedDataFiles.Values)
            results.Add(new(file.Path, file.State, file.refCount, file.persistentCount, file.MemoryBytes, file.loadTime, file.recycleTime));
    }

    /// <summary>How many files it holds, how many of them nobody uses any more, and the bytes of all.</summary>
    public (int Count, int Pending, long Bytes) Held => (
        _loadedDataFiles.Count,
        _loadedDataFiles.Values.Count(static file => file.State == DataFileHandleState.PendingRecycle),
        _loadedDataFiles.Values.Sum(static file => (long)file.MemoryBytes)
    );

    public void Dispose() {
        foreach (var file in _loadedDataFiles.Values.ToArray()) Close(file);
        _pendingRecycleQueue.Clear();
    }

    // ---- loading ----

    DataFileHandle Begin(string path) {
        var file = new DataFileHandle(path);
        _loadedDataFiles.Add(path, file);
        if (!UseAsyncMethod) Finish(file, () => file.Open(DataFile.FromBytes(ReadShipped(path))));
        else {
            var request = ResMgr.Instance.CreateUnmanagedDataViewAsync(path, view => Arrive(file, view));
            if (file.State == DataFileHandleState.Loading) file.resHandle = request;
            else request?.Dispose();                    // refused at once
        }
        return file;
    }

    void Arrive(DataFileHandle file, UnmanagedDataView view) {
        if (file.State != DataFileHandleState.Loading) {
            if (!view.IsNull()) ResMgr.Instance.RecycleUnmanagedDataView(view);
            return;
        }
        Finish(file, () => file.Open(view.IsNull() ? throw new FileNotFoundException("there is no such file") : view));
        file.resHandle?.Dispose();
        file.resHandle = null;
    }

    void Finish(DataFileHandle file, Action open) {
        var waiting = file.loadCallback;                // they also hear of a failure
        file.loadCallback = null;
        try {
            open();
            (file.State, file.loadTime) = (DataFileHandleState.Loaded, Time.Game);
        } catch (Exception e) when (e is IOException or FormatException or IndexOutOfRangeException or ArgumentException or UnauthorizedAccessException) {
            DOTSDebug.LogError($"DOTS resource load failed: {file.Path}: {e.Message}");
            Close(file);
            file.State = DataFileHandleState.Failed;
        }
        waiting.Tell(file);
        if (file.State == DataFileHandleState.Loaded) TryEnterPendingRecycle(file);       // whoever asked may have gone meanwhile
    }

    // Names come from content, so they must not lead elsewhere.
    static byte[] ReadShipped(string path) {
        string root = Path.GetFullPath(Folders.Shipped) + Path.DirectorySeparatorChar, full = Path.GetFullPath(Path.Combine(root, AsShipped(path)));
        return full.StartsWith(root, StringComparison.Ordinal) ? File.ReadAllBytes(full) : throw new IOException("it lies outside of the content");
    }

    // As files are called where they are made, or as they lie beside the program.
    static string AsShipped(string path) {
        const string assets = "Assets/", exported = "DOTSAnimationInfo/";
        if (!path.StartsWith(assets, StringComparison.Ordinal)) return path;
        int at = path.IndexOf(exported, StringComparison.Ordinal);
        return (at < 0 ? path.Replace(assets, "") : path[(at + exported.Length)..]).Replace('\\', '/');
    }

    // ---- leaving ----

    void TryEnterPendingRecycle(DataFileHandle file) {
        if (file.refCount < 0 || file.persistentCount < 0) {
            string counts = $"refCount: {file.refCount}, persistentCount: {file.persistentCount}";
            DOTSDebug.LogError($"DataFileHandle reference count anomaly: {file.Path}, {counts}");
        }
        if (file.refCount > 0 || file.persistentCount > 0 || file.State != DataFileHandleState.Loaded) return;
        if (_loadedDataFiles.GetValueOrDefault(file.Path) != file) {
            Close(file);
            return;
        }
        (file.State, file.recycleTime) = (DataFileHandleState.PendingRecycle, Time.Game + RecycleDelayTime);
        _pendingRecycleQueue.Enqueue((file, file.recycleTime));
    }

    void Close(DataFileHandle file) {
        if (_loadedDataFiles.GetValueOrDefault(file.Path) == file) _loadedDataFiles.Remove(file.Path);
        Closing.Tell(file);
        file.Close();
    }
}
