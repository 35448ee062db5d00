namespace Kestrix.GameHost.AOI;

/// <summary>Keeps the entities that one entity sees, and hears what they publish.</summary>
public interface IUpdateWatcher {
    void AddToAOI(string entityId, IUpdateCollector collector);
    void RemoveFromAOI(string entityId, IUpdateCollector collector);

    /// <summary>A client has come to the entity: it gets to know all who are in view.</summary>
    void OnClientAttached();
    void Tick();
    void OnSubjectSpaceEntered(string entityId);

    /// <summary>The entity has left its space, or its client has gone.</summary>
    void TearDown();
    List<string> EntitiesInView();
    bool IsInView(string entityId);
    string SelfId { get; }
}
