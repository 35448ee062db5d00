using Kestrix.Logging;

namespace Kestrix.GameHost;

/// <summary>Entities that have ended, but whose last save the store hasn't confirmed yet.</summary>
public sealed class SavingEntityManager {
    readonly Dictionary<string, ServerEntity> _entities = [];
    readonly Dictionary<string, Queue<Action>> waiting = [];

    public void AddEntity(string entityId, ServerEntity entity) {
        if (_entities.TryGetValue(entityId, out ServerEntity? there)) {
            var error = new ArgumentException($"The entity {entityId} is being saved already.");
            Log.Exception(error, $"SavingEntityManager@{entityId} add entity failed, {there}");
            throw error;
        }
        _entities.Add(entityId, entity);
        Log.Info($"SavingEntityManager add entity {entity}");
    }

    public void RemoveEntity(string entityId) {
        _entities.Remove(entityId);
        Log.Info($"SavingEntityManager remove entity, {entityId}");
        while (!Contain(entityId) && waiting.TryGetValue(entityId, out Queue<Action>? its)) {
            Action next = its.Dequeue();
            if (its.Count == 0) waiting.Remove(entityId);
            Guard(next);
        }
    }

    public bool Contain(string entityId) => _entities.ContainsKey(entityId);

    public int PendingCount() => _entities.Count;

    /// <summary>Runs the action when no save of that entity is under way any more; now, if there is none.</summary>
    public void AfterSaves(string entityId, Action action) {
        if (!Contain(entityId)) {
            action();
            return;
        }
        if (!waiting.TryGetValue(entityId, out Queue<Action>? its)) waiting.Add(entityId, its = new Queue<Action>());
        its.Enqueue(action);
    }
}
