using Kestrix.Base;

namespace Kestrix.GameHost.AOI;

/// <summary>Tells its listener at once who comes, changes and goes. Before a client is attached nobody is announced.</summary>
public sealed class PushUpdateWatcher : AbstractUpdateWatcher {
    readonly HashSet<string> _entitisInView = [];
    readonly HashSet<string> unannounced = []; // while a new client gets to know all who are in view
    bool _clientAttached;

    /// <summary>Also hears what its own entity publishes.</summary>
    public void InitWith(string selfId, IUpdateCollector selfCollector, IWatchListener listener) {
        Init(selfId, listener);
        selfCollector.RegisterWatcher(this);
    }

    public override void AddToAOI(string entityId, IUpdateCollector collector) {
        ((PushUpdateCollector)collector).RegisterWatcher(this);
        if (!_entitisInView.Add(entityId)) {
            collector.UnregisterWatcher(this);
            throw new ArgumentException($"{_selfId} has {entityId} in view already", nameof(entityId));
        }
        if (_clientAttached) NotifyEnter(entityId, null, 0);
    }

    public override void RemoveFromAOI(string entityId, IUpdateCollector collector) {
        collector.UnregisterWatcher(this);
        _entitisInView.Remove(entityId);
        unannounced.Remove(entityId);
        NotifyLeave(entityId);
    }

    /// <summary>A client that is still to be told of an entity will get it as it is then.</summary>
    public void NotifySubjectChanged(string entityId, IUpdates update) {
        bool isAnnounced = _clientAttached && (unannounced.Count == 0 || !unannounced.Contains(entityId));
        if (!isAnnounced && entityId != _selfId && _watchListener?.CanNotify() == true) return;
        try {
            _watchListener?.OnNotifiedEntityChanged(entityId, update);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }

    /// <summary>Whoever leaves meanwhile isn't announced any more, and who comes has been.</summary>
    public override void OnClientAttached() {
        _clientAttached = true;
        unannounced.UnionWith(_entitisInView);
        foreach (string entityId in unannounced.ToArray()) {
            if (unannounced.Remove(entityId)) NotifyEnter(entityId, null, 0);
        }
    }

    public override void Tick() { }

    public override void OnSubjectSpaceEntered(string entityId) { }

    public override void TearDown() {
        _clientAttached = false;
        unannounced.Clear();
    }

    public override bool TryReset() {
        TearDown();
        _entitisInView.Clear();
        return base.TryReset();
    }

    public override List<string> EntitiesInView() => [.. _entitisInView];

    public override bool IsInView(string entityId) => _entitisInView.Contains(entityId);
}
