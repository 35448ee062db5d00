using System.Text;
using Engine;
using Vexmoor.ZkAsset;

namespace ZkAsset;

// What the older manager loads for it, and how far that has come.
public sealed partial class Loader {
    const int MostOfGroup = 100;

    static readonly Dictionary<string, int> assetRecord = [];

    readonly HashSet<ResHandle> handles = [], finishs = [];
    List<string>? ress;                                 // in the order of their first requests
    int desertn;                                        // were given back before it was through with them

    static ResourceManager Manager => ResourceManager.Instance;

    // ---- requests ----

    public ResHandle Load(string file) {
        var handle = Manager.AsyncLoadAsset(file);
        handles.Add(handle);
        if (handle.Ready()) finishs.Add(handle);
        return handle;
    }

    /// <summary>The files whose names end so, a hundred at most.</summary>
    public ResHandle[] LoadGroup(string pattern) => [.. Names(pattern).Take(MostOfGroup).Select(Load)];

    /// <summary>The same in a language, and all of them. Everything else goes on in the one that is spoken.</summary>
    public ResHandle[] LoadGroup(string pattern, string lang) {
        if (Manager.manifest is not { } manifest) return [];
        string spoken = manifest.GetCurrentLanguage();
        Manager.LoadIn(lang);
        try { return [.. Names(pattern).Select(Load)]; } finally { Manager.LoadIn(spoken); }
    }

    static List<string> Names(string pattern) {
        var names = new List<string>();
        Manager.manifest?.GetNames(pattern, names);
        return [.. names.Distinct()];
    }

    /// <summary>Counts one that has not come yet.</summary>
    public void Listen(ResHandle handle) { if (!handle.Ready()) handles.Add(handle); }

    /// <summary>No longer counts one that has not come yet.</summary>
    public void UnLoad(ResHandle handle) {
        if (handle.Ready()) return;
        handles.Remove(handle);
        finishs.Remove(handle);
    }

    /// <summary>Others have given it back.</summary>
    public void DelResHandle(ResHandle handle) {
        if (!handles.Remove(handle)) return;
        finishs.Remove(handle);
        desertn++;
    }

    // ---- how far they are ----

    /// <summary>0 to 1.</summary>
    public double GetProgress() => handles.Count == 0 ? 1 : (double)GetFinishedCount() / (handles.Count + desertn);

    public int GetFinishedCount() => finishs.Count + desertn;
    public int GetTotalCount() => handles.Count;

    /// <summary>Bytes of their files.</summary>
    public long GetSize() => SizeOf(handles);

    /// <summary>Of those that have come.</summary>
    public long GetFinishedSize() => SizeOf(handles.Where(handle => handle.Ready() || finishs.Contains(handle)));

    /// <summary>Of those that still have to be fetched from the network.</summary>
    public long GetDownSize() => SizeOf(handles.Where(static handle => !handle.IsLoaded()));

    static long SizeOf(IEnumerable<ResHandle> which) => which.DistinctBy(static handle => handle.GetPath()).Sum(static handle => handle.GetSize());

    /// <summary>The resources that were asked for, while it records.</summary>
    public string[] GetResources() => isRecording ? [.. ress ?? handles.Select(static handle => handle.GetPath()).Distinct()]
        : throw new InvalidOperationException("can not call GetResource without beginrecord");

    /// <summary>How often each resource was asked for while any loader recorded.</summary>
    public static IReadOnlyDictionary<string, int> GetResourcesNum() => assetRecord;

    public void PrintInfo() {
        var text = new StringBuilder("handles");
        foreach (var handle in handles) text.Append('\n').Append(Line(handle));
        text.Append("\nfinishs");
        foreach (var handle in finishs) text.Append('\n').Append(Line(handle));
        Log.Info(text.ToString());

        static string Line(ResHandle handle) => $"Key:{handle.GetName()}, Ready:{handle.Ready()}";
    }

    /// <summary>Is told after all others from now on.</summary>
    public void SetLast() { if (active.Remove(this)) active.Add(this); }

    // ---- the manager's side ----

    internal static Loader? Find(string name) => active.Find(loader => loader.Name == name);

    /// <summary>Somebody asks for a resource.</summary>
    internal static void Note(ResHandle handle) {
        string path = handle.GetPath();
        bool isCounted = false;
        foreach (var loader in active) {
            if (!loader.isRecording) continue;
            if (!isCounted) assetRecord[path] = assetRecord.GetValueOrDefault(path) + 1;
            isCounted = true;
            loader.pending.Add(handle.CurProviderPoint);
            loader.handles.Add(handle);
            if (loader.ress?.Contains(path) == false) loader.ress.Add(path);
        }
    }

    /// <summary>It has come to one who asked.</summary>
    internal static void Loaded(ResHandle handle) { foreach (var loader in active) if (loader.handles.Contains(handle)) loader.finishs.Add(handle); }

    /// <summary>Nobody has it any more.</summary>
    internal static void Deserted(ResHandle handle) { foreach (var loader in active) loader.DelResHandle(handle); }

    void ForgetHandles() {
        handles.Clear();
        finishs.Clear();
        (ress, desertn) = (null, 0);
    }
}
