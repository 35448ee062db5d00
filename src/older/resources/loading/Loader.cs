using Client.Content;
using Engine;

namespace ZkAsset;

/// <summary>
/// Notes the requests to both resource managers between its begin and end, and tells when all of them are done. It also loads groups
/// of files with the older manager, and knows how far they have come. Main thread.
/// </summary>
public sealed partial class Loader : IDisposable {
    static readonly List<Loader> active = [];

    static Loader() => (NewResourceManager.RequestBegins, NewResourceManager.RequestEnds) = (Note, Finished);

    readonly HashSet<long> pending = [];
    List<long> finished = [];
    Action<List<long>>? onFinish;
    bool isRecording;

    public Loader(string name) {
        Name = name;
        active.Add(this);
    }

    public string Name { get; }

    /// <summary>In order: the resources of the older manager are listed as they were first asked for.</summary>
    public void BeginRecord(bool order) {
        if (isRecording) throw new InvalidOperationException("BeginRecord Already");
        isRecording = true;
        ress = order ? [] : null;
        Join();                                         // it may have been closed, and be used again
    }

    internal void Join() { if (!active.Contains(this)) active.Add(this); }
    internal void Leave() => active.Remove(this);

    public void EndRecord() => isRecording = false;

    /// <summary>Called once with the numbers of the requests, at once when none is on its way.</summary>
    public void OnFinish(Action<List<long>> callback) {
        onFinish = callback;
        Update();
    }

    public void Dispose() {
        if (isRecording) throw new InvalidOperationException("Lack Of EndRecord");
        active.Remove(this);
        pending.Clear();
        (finished, onFinish) = ([], null);
        ForgetHandles();
    }

    internal static void Note(long handleId) { foreach (var loader in active) if (loader.isRecording) loader.pending.Add(handleId); }

    /// <summary>A request is done, or was given up.</summary>
    internal static void Finished(long handleId) {
        if (active.Count == 0) return;
        foreach (var loader in active.ToArray()) {      // who is told may close others
            if (!loader.pending.Remove(handleId)) continue;
            loader.finished.Add(handleId);
            loader.Update();
        }
    }

    /// <summary>Tells, if all are done. It does so by itself with the last one.</summary>
    public void Update() {
        if (pending.Count > 0 || onFinish is not { } callback) return;
        var done = finished;
        (finished, onFinish) = ([], null);
        callback.Tell(done);
    }
}
