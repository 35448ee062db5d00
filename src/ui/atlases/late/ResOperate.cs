using Client.Content;
using Engine;

namespace HotSwap;

/// <summary>What both kinds have in common; by itself it does nothing.</summary>
public class ResOperate : IResOperate {
    protected IHotSwapAgent? m_kAgent;
    protected string m_kResName = "";
    protected HotSwap_Res_Enum m_kResEnum;
    readonly List<ResHandle> older = [];                // somebody may still show them

    public virtual string GetKey() => m_kResName;
    public virtual object? GetLoadedRes() => null;
    public virtual HotSwap_Res_Enum GetHotSwapEnum() => m_kResEnum;
    public virtual void Init(IHotSwapAgent? agentParent, string resName, HotSwap_Res_Enum resEnum) =>
        (m_kAgent, m_kResName, m_kResEnum) = (agentParent, resName, resEnum);
    public virtual void DigestOneCallback(Delegate? callback) { }
    public virtual void Release() {
        foreach (var handle in older) handle.Dispose();
        older.Clear();
        (m_kAgent, m_kResName) = (null, "");
    }

    public virtual int RefCount => 0;
    public virtual void Build(List<string> canvases) { }
    public virtual void AddRef(string? canvasName) { }
    public virtual void RemoveRef(string? canvasName) { }
    public virtual void ResetCanvas() { }

    /// <summary>What was loaded is in another language than now: who asks gets it anew, and the old one stays for those who show it.</summary>
    protected bool HasOld(ResHandle? loaded) {
        if (loaded is not { IsCurrent: false }) return false;
        older.Add(loaded);
        return true;
    }

    /// <summary>Hands something to all who wait; after the last thing they wait no more. One who hears of it may let go of all this.</summary>
    protected void ExecuteCallback<T>(List<Action<T>> callbacks, T loaded, bool isLast) {
        Action<T>[] all = [.. callbacks];
        if (isLast) callbacks.Clear();
        foreach (var callback in all) callback.Tell(loaded);
        m_kAgent?.Refresh(this);
    }

    /// <summary>Starts a load. One that fails is given back at once, so that the next request tries again.</summary>
    protected static void Load<T>(string name, Action<ResHandle?> keep, Func<object?, T?> read, Action<T> take) where T : class {
        bool isDone = false;
        var started = NewResourceManager.Instance.AsyncLoadAsset(name, handle => {
            isDone = true;
            if (read(handle.Asset) is { } loaded) {
                keep(handle);
                take(loaded);
            } else {
                keep(null);
                handle.Dispose();
            }
        });
        if (!isDone) keep(started);
    }
}
