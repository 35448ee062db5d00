using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.GameHost.AOI;

/// <summary>
/// Reads at its own pace what the entities in view have published. Who comes into view is first queued, and announced at the next
/// tick as it looked when it came. Outside a space it goes on reading: the own client still hears of its entity.
/// </summary>
public sealed class PullUpdateWatcher : AbstractUpdateWatcher, IDisposable {
    readonly Dictionary<string, AppealData> _entitiesInView = []; // with the watcher's own entity
    readonly Dictionary<string, AppealData> _entitiesQueue = [];
    ulong _updateTimer;

    public void InitWith(string selfId, PullUpdateCollector selfCollector, double pullInterval, IWatchListener listener) {
        Init(selfId, listener);
        AddEntityToSeen(CreateAppealData(selfId, selfCollector));
        EnableUpdateTimer(pullInterval);
    }

    public void EnableUpdateTimer(double pullInterval) {
        if (_updateTimer == 0) _updateTimer = TimerManager.Instance.AddRepeatTimer(TimeSpan.FromMilliseconds(pullInterval), _ => Tick());
    }

    public AppealData CreateAppealData(string entityId, PullUpdateCollector collector) {
        var appeal = new AppealData(entityId, collector);
        Refresh(appeal);
        collector.RegisterWatcher(this);
        return appeal;
    }

    /// <summary>As the entity is now; what it published before is part of that.</summary>
    void Refresh(AppealData appeal) {
        appeal.ReadUntilIndex = appeal.Collector.UpdateIndex;
        if (appeal.EntityId != _selfId) (appeal.EntityProperties, appeal.EntityPropertiesLength) = appeal.Collector.CollectOtherProperties();
    }

    /// <summary>The own client knows what its entity has published until now.</summary>
    public void SkipOwn() {
        if (_entitiesInView.TryGetValue(_selfId, out AppealData? own)) Refresh(own);
    }

    public void AddEntityToSeen(AppealData appealData) {
        _entitiesInView.Add(appealData.EntityId, appealData);
        NotifyEntityToClient(appealData);
    }

    /// <summary>What the own entity has published comes first: it may still tell the client to drop that very entity.</summary>
    public void NotifyEntityToClient(AppealData appealData) {
        if (appealData.EntityId == _selfId) return;
        ReadUpdateHistory(_entitiesInView[_selfId]);
        NotifyEnter(appealData.EntityId, appealData.EntityProperties, appealData.EntityPropertiesLength);
    }

    public override void AddToAOI(string entityId, IUpdateCollector collector) {
        if (_entitiesQueue.ContainsKey(entityId) || _entitiesInView.ContainsKey(entityId)) return;
        _entitiesQueue.Add(entityId, CreateAppealData(entityId, (PullUpdateCollector)collector));
    }

    public override void RemoveFromAOI(string entityId, IUpdateCollector collector) {
        collector.UnregisterWatcher(this);
        if (!_entitiesQueue.Remove(entityId)) RemoveEntityFromSeen(entityId);
    }

    /// <summary>First comes what is left to read.</summary>
    public void RemoveEntityFromSeen(string entityId) {
        if (!_entitiesInView.TryGetValue(entityId, out AppealData? appeal)) return;
        ReadUpdateHistory(appeal);
        if (_entitiesInView.Remove(entityId)) NotifyLeave(entityId);
    }

    public long GetReadUntilIndex(string entityId) => (_entitiesQueue.GetValueOrDefault(entityId) ?? _entitiesInView[entityId]).ReadUntilIndex;

    public void ReadUpdateHistory(AppealData appeal) {
        if (_watchListener?.CanNotify() != true) return;
        if (appeal.ReadUntilIndex + 1 < appeal.Collector.OldestIndex && appeal.EntityId != _selfId) {
            NotifyLeave(appeal.EntityId);
            Refresh(appeal);
            NotifyEntityToClient(appeal);
        }
        appeal.Collector.VisitHistroy(appeal.ReadUntilIndex + 1, update => {
            if (!IsSeen(appeal)) return false;
            if (update.UpdateIndex <= appeal.ReadUntilIndex) return true; // the listener has made us read on meanwhile
            appeal.ReadUntilIndex = update.UpdateIndex;
            try {
                _watchListener?.OnNotifiedEntityChanged(appeal.EntityId, update);
            } catch (Exception e) {
                Log.Exception(e, "PullUpdateWatcher ReadUpdateHistory _watchListener.OnNotifiedEntityChanged exception: ");
            }
            return true;
        });
    }

    bool IsSeen(AppealData appeal) => _entitiesInView.GetValueOrDefault(appeal.EntityId) == appeal;

    /// <summary>Copies are walked: whoever is told may make others come and go.</summary>
    public override void Tick() {
        if (_watchListener?.CanNotify() != true) return;
        foreach (AppealData appeal in _entitiesQueue.Values.ToArray()) MoveToSeen(appeal);
        foreach (AppealData appeal in _entitiesInView.Values.ToArray()) {
            if (IsSeen(appeal)) ReadUpdateHistory(appeal);
        }
    }

    void MoveToSeen(AppealData appeal) {
        if (_entitiesQueue.GetValueOrDefault(appeal.EntityId) != appeal) return;
        _entitiesQueue.Remove(appeal.EntityId);
        AddEntityToSeen(appeal);
    }

    public override void OnSubjectSpaceEntered(string entityId) {
        if (entityId == _selfId) return;
        if (_entitiesQueue.TryGetValue(entityId, out AppealData? appeal)) MoveToSeen(appeal);
        else Log.Error($"notified entered, but appeal data not found, entityId: {entityId}");
    }

    /// <summary>The client gets to know each entity as it is now.</summary>
    public override void OnClientAttached() {
        foreach (AppealData appeal in _entitiesQueue.Values) Refresh(appeal);
        foreach (AppealData appeal in _entitiesInView.Values) Refresh(appeal);
        foreach (AppealData appeal in _entitiesInView.Values.ToArray()) {
            if (IsSeen(appeal)) NotifyEntityToClient(appeal);
        }
    }

    /// <summary>The own client still hears all that its entity has published, first of all that those in view are gone.</summary>
    public override void TearDown() {
        if (_entitiesInView.TryGetValue(_selfId, out AppealData? own)) ReadUpdateHistory(own);
    }

    public void Dispose() {
        if (_updateTimer != 0) TimerManager.Instance.RemoveTimer(_updateTimer);
        _updateTimer = 0;
    }

    public override bool TryReset() {
        Dispose();
        _entitiesInView.Clear();
        _entitiesQueue.Clear();
        return base.TryReset();
    }

    public override List<string> EntitiesInView() => [.. _entitiesInView.Keys];

    public override bool IsInView(string entityId) => _entitiesInView.ContainsKey(entityId);

    public override string ToString() => $"[{GetType().Name}({_selfId})]";
}
