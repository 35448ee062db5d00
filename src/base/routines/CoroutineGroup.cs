using System.Collections;

namespace Vexmoor.Base;

/// <summary>The routines of one owner, who can stop them together.</summary>
public sealed class CoroutineGroup : IDisposable {
    List<CoroutineHandler>? _AliveIds = ListPool<CoroutineHandler>.Pop(20);
    bool isEnding;

    /// <summary>Starts a routine through the manager; one that ends in its first step is not kept. Without its group, it ends there.</summary>
    public CoroutineHandler StartCoroutine(IEnumerator enumerator, bool front) {
        if (isEnding) return CoroutineHandler.Refused(enumerator);
        var handler = CoroutineManager.Instance.StartCoroutineRequestInternal(enumerator, front);
        if (handler.isFinish) return handler;
        if (_AliveIds == null) {
            End(handler.Dispose);
            return handler;
        }
        handler.Finish = OnFinish;
        _AliveIds.Add(handler);
        return handler;
    }

    public void StopCoroutine(CoroutineHandler handler) {
        _AliveIds?.Remove(handler);
        handler.Dispose();
    }

    /// <summary>Stops those that there are. What they start as they end goes on.</summary>
    public void StopAllCoroutine() { foreach (var handler in _AliveIds?.ToArray() ?? []) StopCoroutine(handler); }

    public void Dispose() {
        End(StopAllCoroutine);
        ListPool<CoroutineHandler>.Push(_AliveIds);
        _AliveIds = null;
    }

    // Meanwhile nothing more begins: a routine that starts the next one as it ends would never let this end.
    void End(Action stop) {
        isEnding = true;
        try { stop(); } finally { isEnding = false; }
    }

    void OnFinish(CoroutineHandler handler) => _AliveIds?.Remove(handler);
}
