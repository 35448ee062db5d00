/*
 * Holds the set of watchers of one entity and leaves it to derived classes how an update reaches
 * them. Init names the entity; watchers then register and unregister themselves, and Tell walks a
 * rented copy of the set, so that a callback may change the set itself. TryReset empties the set
 * without a call to any watcher.
 */
using System.Buffers;
using Kestrix.Core;

namespace Kestrix.GameHost.AOI;

/// <summary>Knows the watchers of one entity.</summary>
public abstract class AbstractUpdateCollector : IUpdateCollector, IResettable {
    readonly HashSet<IUpdateWatcher> _watchers = [];
    protected string _selfId = "";
    protected ICollectorListener? _collectorListener;
    int departures;

    public void Init(string selfId) => _selfId = selfId;

    public abstract void AddUpdate(IUpdates update);

    public void RegisterWatcher(IUpdateWatcher watcher) {
        if (!_watchers.Add(watcher)) throw new InvalidOperationException($"{watcher.SelfId} watches {_selfId} already");
    }

    public void UnregisterWatcher(IUpdateWatcher watcher) {
        if (!_watchers.Remove(watcher)) throw new InvalidOperationException($"{watcher.SelfId} doesn't watch {_selfId}");
        departures++;
    }

    public void NotifySubjectSpaceEntered() => Tell(_selfId, static (watcher, id) => watcher.OnSubjectSpaceEntered(id));

    public virtual void TearDown() { }

    public int WatcherNum() => _watchers.Count;

    protected HashSet<IUpdateWatcher> Watchers => _watchers;

    public void SetCollectorListener(ICollectorListener? collectorListener) => _collectorListener = collectorListener;

    public virtual bool TryReset() {
        _watchers.Clear();
        // A walk of Tell that is still under way then looks up the rest and finds them gone.
        departures++;
        (_selfId, _collectorListener) = ("", null);
        return true;
    }

    /// <summary>Whoever is told may come and go, and make others do so: a copy is walked, and who has left by then is skipped.</summary>
    protected void Tell<T>(T what, Action<IUpdateWatcher, T> tell) {
        int count = _watchers.Count, before = departures;
        if (count == 0) return;
        IUpdateWatcher[] watchers = ArrayPool<IUpdateWatcher>.Shared.Rent(count);
        _watchers.CopyTo(watchers);
        try {
            foreach (IUpdateWatcher watcher in watchers.AsSpan(0, count)) {
                // The lookup is only paid for once someone has left: with 3 departures before and
                // 4 now, each remaining watcher is checked. One that registers during the walk
                // isn't in the copy and isn't told.
                if (before == departures || _watchers.Contains(watcher)) tell(watcher, what);
            }
        } finally {
            Array.Clear(watchers, 0, count);
            ArrayPool<IUpdateWatcher>.Shared.Return(watchers);
        }
    }
}
