using Kestrix.Core;

namespace Kestrix.GameHost.AOI;

/// <summary>Numbers the updates of its entity and keeps them until all watchers have read them.</summary>
public sealed class PullUpdateCollector : AbstractUpdateCollector, IDisposable {
    /// <summary>More updates than this wait for nobody. A watcher that is so far behind gets to know the entity anew.</summary>
    public const int MaxHistory = 4096;

    readonly List<IUpdates> _updates = [];
    long _updateIndex;
    ulong _trimTimer;
    ICollectorTarget? _collectTarget;

    public void InitWith(string selfId, double trimInterval, ICollectorTarget collectorTarget) {
        Init(selfId);
        _collectTarget = collectorTarget;
        _trimTimer = TimerManager.Instance.AddRepeatTimer(TimeSpan.FromMilliseconds(trimInterval), _ => TrimHistroy());
    }

    /// <summary>The last number that an update got.</summary>
    public long UpdateIndex => _updateIndex;

    /// <summary>The first number that can still be read.</summary>
    public long OldestIndex => _updateIndex - _updates.Count + 1;

    public override void AddUpdate(IUpdates update) {
        update.UpdateIndex = ++_updateIndex;
        _updates.Add(update);
    }

    /// <summary>Without a watcher nothing is kept.</summary>
    public void TrimHistroy() {
        long read = long.MaxValue;
        foreach (IUpdateWatcher watcher in Watchers) read = Math.Min(read, ((PullUpdateWatcher)watcher).GetReadUntilIndex(_selfId));
        read = Math.Clamp(read, _updateIndex - MaxHistory, _updateIndex);
        if (read >= OldestIndex) _updates.RemoveRange(0, (int)(read - OldestIndex + 1));
    }

    /// <summary>Shows the updates from that number on, also those that the visitor causes. It ends when the visitor says so.</summary>
    public void VisitHistroy(long startIndex, Func<IUpdates, bool> visitor) {
        long next = startIndex;
        while ((next = Math.Max(next, OldestIndex)) <= _updateIndex && visitor(_updates[(int)(next - OldestIndex)])) next++;
    }

    public (byte[] Properties, int Length) CollectOtherProperties() => _collectTarget!.CollectOtherProperties();

    /// <summary>For the end of its entity.</summary>
    public void Dispose() {
        if (_trimTimer != 0) TimerManager.Instance.RemoveTimer(_trimTimer);
        _trimTimer = 0;
    }

    /// <summary>The numbers go on from here, whoever uses it next.</summary>
    public override bool TryReset() {
        base.TryReset();
        _updates.Clear();
        Dispose();
        return true;
    }
}
