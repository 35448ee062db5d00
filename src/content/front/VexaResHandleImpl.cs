using Client.Content;
using Engine;
using Vexmoor.Base;

namespace Vexmoor;

/// <summary>One request, by the number that the resource manager gave it.</summary>
public class VexaResHandleImpl(string debugName) : IVexaResHandle {
    public readonly string DebugName = debugName;

    /// <summary>0 when it failed or was disposed.</summary>
    public long id;

    bool isDisposed, isRefused;

    public event Action<IVexaResHandle>? OnCancel;
    public event Action<IVexaResHandle>? OnDispose;

    public bool IsComplete { get; private set; }
    public virtual bool IsFailed => id == 0 || isRefused;
    public virtual long GetHandleID() => id;

    ResHandle? Source => id > 0 ? NewResourceManager.Instance.GetHandle(id) : null;

    public virtual object? GetObject() => Source?.Asset;
    public virtual T? GetObject<T>() where T : class => GetObject() as T;

    public virtual MMapPtr GetMMapPtr() {
        if (id <= 0 || isRefused) return MMapPtr.Zero;
        var source = Source;
        if (source?.Asset is MMapPtr file) return file;
        Log.Error($"Failed to get MMapPtr for resource {DebugName} with id {id}, handle is {source}, handle.Asset is {source?.Asset}");
        return MMapPtr.Zero;
    }

    // The callback may come first, and may have disposed it already.
    internal void Begin(long handleId) {
        if (isDisposed) NewResourceManager.Instance.DisposeHandle(handleId);
        else id = handleId;
    }

    // What was refused has nothing behind it, whenever the answer comes.
    internal void Complete(ResHandle source, Action<IVexaResHandle>? callback) {
        (IsComplete, isRefused) = (true, !source.IsValid);
        callback.Tell(this);
    }

    public virtual void Dispose() {
        if (isDisposed) return;                         // also by a listener
        isDisposed = true;
        OnDispose.Tell(this);
        if (!IsComplete) OnCancel.Tell(this);
        OnCancel = null;
        NewResourceManager.Instance.DisposeHandle(id);
        id = 0;
    }
}
