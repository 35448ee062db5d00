using Kestrix.Logging;

namespace Kestrix.Common.Internal;

/// <summary>The live entities of one client or server, by id.</summary>
public sealed class EntityManager {
    static int s_managerId;

    readonly Dictionary<string, BaseEntity> _entities = [];
    readonly int _id = ++s_managerId;

    public void AddEntity(string entityId, BaseEntity entity) {
        if (_entities.TryGetValue(entityId, out BaseEntity? there)) {
            var error = new ArgumentException($"An entity with the id {entityId} exists already.");
            Log.Exception(error, $"EntityManager@{_id} add entity failed, {entityId}, {there}");
            throw error;
        }
        _entities.Add(entityId, entity);
        Log.Info($"EntityManager@{_id} add entity, {entity}");
    }

    public void RemoveEntity(string entityId) {
        _entities.Remove(entityId);
        Log.Info($"EntityManager@{_id} remove entity, {entityId}");
    }

    public BaseEntity? GetEntity(string entityId) => _entities.GetValueOrDefault(entityId);

    public T? GetEntity<T>(string entityId) where T : BaseEntity => (T?)GetEntity(entityId);

    /// <summary>A copy, so entities may come and go meanwhile.</summary>
    public BaseEntity[] Entities() => [.. _entities.Values];

    /// <summary>The same for those of one kind, into a list that serves again.</summary>
    public void ListAll<T>(List<T> into) where T : BaseEntity {
        into.Clear();
        foreach (BaseEntity entity in _entities.Values) if (entity is T wanted) into.Add(wanted);
    }
}
