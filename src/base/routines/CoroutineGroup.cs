using System.Collections;

namespace Vexmoor.Base;

/// <summary>The routines of one owner, who can stop them together.</summary>
public sealed class CoroutineGroup : IDisposable {
    List<CoroutineHandler>? _AliveIds = ListPool<CoroutineHandler>.Pop(20);

    /// <summary>Starts a routine through the manager; one that ends in its first step is not kept. Without its group, it ends there.</summary>
    public CoroutineHandler StartCoroutine(IEnumerator enumerator, bool front) {
        var handler = CoroutineManager.Instance.StartCoroutineRequestInternal(enumerator, front);
        if (handler.isFinish) return handler;
        if (_AliveIds == null) {
            handler.Dispose();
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

    public void StopAllCoroutine() {
        if (_AliveIds == null) return;
        while (_AliveIds.Count > 0) StopCoroutine(_AliveIds[0]);
    }

    public void Dispose() {
        StopAllCoroutine();
        ListPool<CoroutineHandler>.Push(_AliveIds);
        _AliveIds = null;
    }

    void OnFinish(CoroutineHandler handler) => _AliveIds?.Remove(handler);
}
