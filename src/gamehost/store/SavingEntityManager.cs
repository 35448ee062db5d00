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
        while (!Contain(entityId) && this.waiting.TryGetValue(entityId, out Queue<Action>? waiting)) {
            Action next = waiting.Dequeue();
            if (waiting.Count == 0) this.waiting.Remove(entityId);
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
        if (!this.waiting.TryGetValue(entityId, out Queue<Action>? waiting)) this.waiting.Add(entityId, waiting = new Queue<Action>());
        waiting.Enqueue(action);
    }
}
