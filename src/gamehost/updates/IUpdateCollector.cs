namespace Kestrix.GameHost.AOI;

/// <summary>Takes all that one entity publishes, for those who see it.</summary>
public interface IUpdateCollector {
    void AddUpdate(IUpdates update);
    void RegisterWatcher(IUpdateWatcher watcher);
    void UnregisterWatcher(IUpdateWatcher watcher);

    /// <summary>The entity has entered a space, and who sees it there has been found out.</summary>
    void NotifySubjectSpaceEntered();

    /// <summary>The entity has left its space.</summary>
    void TearDown();

    /// <summary>The entity's own watcher counts too.</summary>
    int WatcherNum();
    void SetCollectorListener(ICollectorListener? collectorListener);
}
