using Kestrix.GameHost.AOI;
using Kestrix.GameHost.AOI.Internal;
using Kestrix.Logging;

namespace Kestrix.GameHost;

/// <summary>
/// One space of the game world, with the entities in it. A game makes one like any other entity, and lets others <see cref="Enter"/>. Who
/// sees whom there is found out at each move.
/// </summary>
public class BaseSpace : ServerEntity {
    readonly Dictionary<string, ArenaEntity> _entities = [];
    readonly AOIWorld _aoiWorld = new(AOIAlogrithm.CrossLinkedList, AOIConfig.UpdatePositionInterval);

    public BaseSpace(string? id) : base(id) {
        _aoiWorld.AOIEventCallback += AOIEventCallback;
        AddRepeatTimer(TimeSpan.FromMilliseconds(AOIConfig.EventDispatchInteval), _ => _aoiWorld.Update());
    }

    /// <summary>For the game; the host doesn't look at it.</summary>
    public int SceneNo { get; set; }

    public AOIWorld AOIWorld => _aoiWorld;

    /// <summary>A live view: copy it before anybody comes or goes.</summary>
    public IReadOnlyCollection<ArenaEntity> AllEntities() => _entities.Values;

    public ArenaEntity? GetEntity(string entityId) => _entities.GetValueOrDefault(entityId);

    public List<T> GetEntities<T>() where T : ArenaEntity => [.. _entities.Values.OfType<T>()];

    /// <summary>So much time has passed in the game.</summary>
    public virtual void OnUpdate(float seconds) { }

    public virtual void OnEntityEnter(ArenaEntity entity) { }

    public virtual void OnEntityLeave(ArenaEntity entity) { }

    /// <summary>Brings the entity in at that place. It must have left its last space, unless that has ended. Any hook may end it or take it out.</summary>
    public void Enter(ArenaEntity entity, float x, float y, float z, float pitch, float yaw, float roll) {
        if (entity.Space<BaseSpace>() is { IsEnding: true } ended && ended != this) ended.Leave(entity);
        if (entity.Space<BaseSpace>() is { } current) {
            Log.Error($"enter space: {entity} already in space {current}");
            return;
        }
        if (entity.IsEnding || IsEnding) {
            Log.Error($"enter space: {entity} or {this} has ended");
            return;
        }
        if (GetEntity(entity.Id) is { } ending) Leave(ending); // somebody begins anew under the same id, from inside of its end
        _entities.Add(entity.Id, entity);
        entity.SetSpace(this);
        int visit = entity.SpaceVisit;
        bool IsHere() => entity.SpaceVisit == visit && !entity.IsEnding;

        entity.ChangeTransform(x, y, z, pitch, yaw, roll);
        if (IsHere()) Guard(() => entity.OnPreEnterSpace(this));
        if (IsHere()) entity.AttachAOI();
        if (IsHere()) Guard(() => OnEntityEnter(entity));
        if (IsHere()) Guard(() => entity.OnEnterSpace(this));
    }

    /// <summary>When this returns nobody here sees the entity any more, also when a hook of its leaving calls it.</summary>
    public void Leave(ArenaEntity entity) {
        if (GetEntity(entity.Id) != entity) {
            Log.Error($"leave space: {entity} not in space {this}");
            return;
        }
        int visit = entity.SpaceVisit;
        if (!entity.IsLeavingSpace) {
            entity.IsLeavingSpace = true;
            Guard(() => OnEntityLeave(entity));
        }
        if (entity.SpaceVisit == visit) Guard(entity.DettachAOI);
        if (entity.SpaceVisit != visit) return;
        _entities.Remove(entity.Id);
        entity.SetSpace(null);
        Guard(() => entity.OnLeaveSpace(this));
    }

    void AOIEventCallback(string observer, string subject, bool isEnter) => GetEntity(observer)?.HandleAOIEvent(subject, isEnter);
}
