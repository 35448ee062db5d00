using System.Numerics;
using Kestrix.Core;
using Kestrix.GameHost.AOI;
using Kestrix.Logging;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>
/// An entity with a place in a space. It sees others there and is seen: <see cref="OnEnterView"/> and <see cref="OnLeaveView"/> tell whom.
/// What it changes or calls reaches the clients of those who see it, and nobody else's.
/// </summary>
public partial class ArenaEntity : ServerEntity {
    readonly Actor _actor;
    BaseSpace? _space;
    IUpdateWatcher? _watcher;

    public ArenaEntity(string? id, EntityType type = EntityType.Normal) : base(id, type) => _actor = new Actor(Id, this);

    /// <summary>Sees nobody in its space, and nobody there sees it but those who follow it.</summary>
    public bool IsPrivate { get; set; }

    /// <summary>Whether the entity passes what it sees on to a client. Counts when the entity begins to live.</summary>
    public bool EnableAOIWatcher { get; set; }

    public Vector3 Position => _actor.Position;
    public float Pitch => _actor.Pitch;
    public float Yaw => _actor.Yaw;
    public float Roll => _actor.Roll;
    public EnterState SpaceEnterState => _actor.SpaceEnterState;

    /// <summary>The space it is in, when that is of this kind.</summary>
    public T? Space<T>() where T : BaseSpace => _space as T;

    // Hooks.

    public virtual void OnPreEnterSpace(BaseSpace space) => Log.Info($"OnPreEnterSpace: {this}");

    public virtual void OnEnterSpace(BaseSpace space) => Log.Info($"OnEnterSpace: {this}, space: {space}");

    public virtual void OnLeaveSpace(BaseSpace space) => Log.Info($"OnLeaveSpace: {this}, space: {space}");

    /// <summary>Another entity has come into view.</summary>
    public virtual void OnEnterView(ArenaEntity other) { }

    /// <summary>It has gone; none when it has ended by now.</summary>
    public virtual void OnLeaveView(ArenaEntity? other) { }

    /// <summary>A client has come, and has been told of all in view.</summary>
    public virtual void OnClientAttached() { }

    /// <summary>The class that clients make of it.</summary>
    public virtual string GetClientName() => GetType().Name;

    // Its place.

    /// <summary>Moves it, and tells all who see it and its own client.</summary>
    public void ChangeTransform(float x, float y, float z, float pitch, float yaw, float roll, bool ignoreDir = false) {
        if (ChangeTransformOnly(x, y, z, pitch, yaw, roll, ignoreDir)) NotifyTransformToClient();
    }

    /// <summary>Tells no client. True when anything has changed.</summary>
    public bool ChangeTransformOnly(float x, float y, float z, float pitch, float yaw, float roll, bool ignoreDir = false) =>
        _actor.ChangeTransform(x, y, z, pitch, yaw, roll, ignoreDir);

    /// <summary>See <see cref="Actor.SightStep"/>.</summary>
    public float SightStep { get => _actor.SightStep; set => _actor.SightStep = value; }

    private protected override bool HasTransform => true;

    private protected override void SerializeTransform(ref MessagePackWriter writer) => _actor.SerializeTransform(ref writer);

    private protected override void OnDeserializeTransform(float x, float y, float z, float pitch, float yaw, float roll) =>
        _actor.OnDeserializeTransform(x, y, z, pitch, yaw, roll);

    private protected override void OnIdChanged() => _actor.SetId(Id);

    // What it sees. Ranges and followees last until it leaves its space.

    /// <summary>Sees whoever comes so near, in a square round it.</summary>
    public void AddAOI(string aoiName, float radius) => _actor.AddAOI(aoiName, radius);

    public void RemoveAOI(string aoiName) => _actor.RemoveAOI(aoiName);

    public void SetAOIRadius(string aoiName, float radius) => _actor.SetAOIRadius(aoiName, radius);

    /// <summary>Of the range named "primary".</summary>
    public void SetAOIRadius(float radius) => _actor.SetAOIRadius(radius);

    /// <summary>Sees that entity wherever it is in the space.</summary>
    public void AddFollowee(string entityId) => _actor.AddFollowee(entityId);

    public void RemoveFollowee(string entityId) => _actor.RemoveFollowee(entityId);

    /// <summary>None for an entity without a watcher.</summary>
    public List<string> EntitiesInView() => _watcher?.EntitiesInView() ?? [];

    public int AOIWatcherNum() => _actor.AOIWatcherNum();

    public override bool HasObserver(uint propertyFlag) => AOIWatcherNum() > 0;

    private protected override void SendPropertyUpdate(in PropertyChange change) => _actor.SendPropertyUpdate(GameServer.AOINotifyPolicy, change);

    // Its life.

    public override void OnPostCreated() => PrepareSight();

    /// <summary>An entity may enter a space, and call others, while it is still being made.</summary>
    public IUpdateCollector UpdateCollector {
        get {
            PrepareSight();
            return _actor.UpdateCollector!;
        }
    }

    void PrepareSight() {
        if (_actor.UpdateCollector != null) return;
        _actor.InitializeCollector(GameServer.AOINotifyPolicy, this);
        if (EnableAOIWatcher) SetupWatcher();
    }

    void SetupWatcher() {
        if (_actor.UpdateCollector is PullUpdateCollector collector) {
            PullUpdateWatcher pull = ObjectPoolManager.Instance.GetObjectPool<PullUpdateWatcher>().Get();
            pull.InitWith(Id, collector, AOIConfig.WatcherUpdateInterval, this);
            _watcher = pull;
        } else {
            PushUpdateWatcher push = ObjectPoolManager.Instance.GetObjectPool<PushUpdateWatcher>().Get();
            push.InitWith(Id, _actor.UpdateCollector!, this);
            _watcher = push;
        }
    }

    /// <summary>The next entity that uses the watcher must not hear what this one still publishes.</summary>
    void ShutdownWatcher() {
        if (_watcher is not { } watcher) return;
        _watcher = null;
        _actor.UpdateCollector!.UnregisterWatcher(watcher);
        if (watcher is PullUpdateWatcher pull) ObjectPoolManager.Instance.GetObjectPool<PullUpdateWatcher>().Return(pull);
        else ObjectPoolManager.Instance.GetObjectPool<PushUpdateWatcher>().Return((PushUpdateWatcher)watcher);
    }

    private protected override void LeaveHost(EntityDestroyReason reason) {
        Guard(() => _space?.Leave(this));
        ShutdownWatcher();
        (_actor.UpdateCollector as IDisposable)?.Dispose();
    }

    // What its space does with it.

    /// <summary>Grows with each space that it enters or leaves.</summary>
    internal int SpaceVisit { get; private set; }

    internal bool IsLeavingSpace { get; set; }

    internal void SetSpace(BaseSpace? space) {
        (_space, IsLeavingSpace) = (space, false);
        SpaceVisit++;
    }

    public virtual void AttachAOI() {
        PrepareSight();
        _watcher?.TearDown(); // whoever comes into view on the way in is announced below, once
        int visit = SpaceVisit;
        _actor.AttachAOI(IsPrivate, _space!.AOIWorld);
        if (visit != SpaceVisit || _watcher == null) return; // somebody's hook has taken it away
        if (IsClientReady()) {
            _watcher.TearDown();
            _watcher.OnClientAttached();
        }
        _watcher?.Tick();
    }

    public virtual void DettachAOI() {
        int visit = SpaceVisit;
        _actor.DettachAOI();
        if (visit == SpaceVisit) _watcher?.TearDown(); // else somebody's hook has brought it into the next space already
    }
}
