namespace ZkAsset;

/// <summary>Notes the requests to the resource manager between its begin and end, and tells when all of them are done.</summary>
public sealed class Loader(string name) : IDisposable {
    static readonly List<Loader> active = [];

    readonly HashSet<long> pending = [];
    List<long> finished = [];
    Action<List<long>>? onFinish;
    bool isRecording;

    public string Name => name;

    public void BeginRecord(bool order) {
        if (isRecording) throw new InvalidOperationException("BeginRecord Already");
        isRecording = true;
        if (pending.Count == 0) finished = [];          // a new round
        if (!active.Contains(this)) active.Add(this);
    }

    public void EndRecord() => isRecording = false;

    /// <summary>Called once with the numbers of the requests, at once when none is on its way.</summary>
    public void OnFinish(Action<List<long>> callback) {
        onFinish = callback;
        Check();
    }

    public void Dispose() {
        if (isRecording) throw new InvalidOperationException("Lack Of EndRecord");
        active.Remove(this);
        onFinish = null;
    }

    internal static void Note(long handleId) { foreach (var loader in active) if (loader.isRecording) loader.pending.Add(handleId); }

    /// <summary>A request is done, or was given up.</summary>
    internal static void Finished(long handleId) {
        if (active.Count == 0) return;
        foreach (var loader in active.ToArray()) {      // who is told may close others
            if (!loader.pending.Remove(handleId)) continue;
            loader.finished.Add(handleId);
            loader.Check();
        }
    }

    void Check() {
        if (pending.Count > 0 || onFinish is not { } callback) return;
        onFinish = null;
        callback(finished);
    }
}
