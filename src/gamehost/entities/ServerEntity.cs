using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.GameHost.Metrics;
using Kestrix.Property.Common;
using Kestrix.Property.Server;

namespace Kestrix.GameHost;

/// <summary>
/// Something that lives on a game host: a space, whoever walks in it, an account. A game derives from it, or from one of its kinds, and
/// overrides what it wants to hear of. Hooks run in this order: OnPreInitProperties, OnPostInitProperties, OnConstruction (components join
/// there), OnCreated, OnPostCreated; at the end OnDestroy.
/// </summary>
public partial class ServerEntity : BaseEntity, IPropertyEntityServer, ICustomObjectServer {
    GameServer? _gameServer;
    ServerEntityStatusFlag _entityStatusFlag;

    /// <summary>Without an id the entity gets a new one.</summary>
    public ServerEntity(string? id, EntityType type = EntityType.Normal) : base(id) {
        Type = type;
        EngineMetrics.Instance.IncServerEntityAlive();
    }

    public EntityType Type { get; }

    public GameServer GameServer => _gameServer ?? throw new InvalidOperationException($"{this} belongs to no game server");

    public void SetGameServer(GameServer gameServer) => _gameServer = gameServer;

    public string GetEntityId() => Id;

    public Mailbox GetMailbox() => GameServer.CreateMailbox(Id, false);

    // What a kind of entity says about itself.

    /// <summary>Whether anybody hears of a change of properties with these flags.</summary>
    public virtual bool HasObserver(uint propertyFlag) => false;

    public virtual IClientProxy? GetClient() => null;

    public virtual IPropertyOwner? GetPropertyOwner() => PropertyOwner;

    /// <summary>Seconds between two saves. 0: nothing of the entity is stored.</summary>
    public virtual uint GetSaveIntervalSeconds() => 0;

    /// <summary>Seconds between two calls of <see cref="OnPullReliableMessage"/>; 0 for none.</summary>
    public virtual uint GetPullMessageIntervalSeconds() => 0;

    // Its life.

    public virtual void OnPreInitProperties() => PropertyOwner = new PropertyOwner(this);

    public virtual void OnPostInitProperties() { }

    /// <summary>Components join here.</summary>
    public virtual void OnConstruction(bool fromDb, object? userdata) { }

    /// <summary>All is there. Not called for an entity that has come from another server: it has lived before.</summary>
    public virtual void OnCreated(bool fromDb) { }

    public virtual void OnPostCreated() { }

    /// <summary>The entity ends. With the call of the base it leaves its space, its client and its place among the players.</summary>
    public virtual void OnDestroy(bool writeDb, EntityDestroyReason reason) => Withdraw(reason);

    public virtual void OnPullReliableMessage() { }

    /// <summary>
    /// A property has changed, and the journal and all who see the entity have it. A container comes once for each of the store, the player and the
    /// others, with what they may know of it.
    /// </summary>
    public virtual void OnCustomTypePropertiesChanged(in PropertyChange change) { }

    // How far it has come.

    public void SetCreatingDb() => _entityStatusFlag |= ServerEntityStatusFlag.CREATING_IN_DB;

    public void SetClientReady() => _entityStatusFlag |= ServerEntityStatusFlag.CLIENT_READY;

    public void ResetClientReady() => _entityStatusFlag &= ~ServerEntityStatusFlag.CLIENT_READY;

    public bool IsClientReady() => Has(ServerEntityStatusFlag.CLIENT_READY);

    private protected void SetMigrated() => _entityStatusFlag |= ServerEntityStatusFlag.MIGRATED;
    private protected void ResetMigrated() => _entityStatusFlag &= ~ServerEntityStatusFlag.MIGRATED;
    public bool IsMigrated() => Has(ServerEntityStatusFlag.MIGRATED);

    public bool IsCreateCompleted() => Has(ServerEntityStatusFlag.CREATED);

    public override bool IsDestroyed() => Has(ServerEntityStatusFlag.DESTROYED);

    bool Has(ServerEntityStatusFlag flag) => (_entityStatusFlag & flag) != 0;
}
