/*
 * Delivers an update inside AddUpdate, either to the collector listener with the names of the
 * watchers or, without one, to each watcher in turn.
 */
using System.Buffers;
using Kestrix.Core;

namespace Kestrix.GameHost.AOI;

/// <summary>Hands each update to all watchers before the next one, and keeps none.</summary>
public sealed class PushUpdateCollector : AbstractUpdateCollector {
    public void InitWith(string selfId) => Init(selfId);

    public override void AddUpdate(IUpdates update) {
        // A pooled update goes back even when a receiver throws, so the caller must not use it
        // after this call.
        try {
            if (_collectorListener != null) TellListener(_collectorListener, update);
            else Tell((_selfId, update), static (watcher, news) => ((PushUpdateWatcher)watcher).NotifySubjectChanged(news._selfId, news.update));
        } finally {
            (update as IPoolManaged)?.ReturnPool();
        }
    }

    void TellListener(ICollectorListener listener, IUpdates update) {
        // The array may be longer than asked for, so only the first count names are valid.
        string[] names = ArrayPool<string>.Shared.Rent(WatcherNum());
        int count = 0;
        foreach (IUpdateWatcher watcher in Watchers) names[count++] = watcher.SelfId;
        try {
            listener.OnUpdateCollected(_selfId, update, names, count);
        } finally {
            ArrayPool<string>.Shared.Return(names);
        }
    }
}
