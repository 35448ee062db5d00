/*
 * The server and client halves of the figures in the space tests. A Stroller runs delegates that a
 * test sets from its hooks, and looks around as soon as it enters a space. Its SeeingClient passes
 * what the server sends to a GameClient, where each stroller becomes a StrollerOnClient that tests
 * can read through Others.
 */
using Kestrix.Client;
using Kestrix.Common.Entity;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.AOI;
using Kestrix.Property.Common;
using Kestrix.Protocol;

namespace GameHost.Tests.Spaces;

/// <summary>Sees ten metres far, and has a client now and then.</summary>
public partial class Stroller : ArenaEntity {
    public const float Sight = 10;

    public Stroller(string? id) : base(id) => EnableAOIWatcher = true;

    [Property(PropertyFlag.OWN_CLIENT | PropertyFlag.OTHER_CLIENTS)] public partial int Steps { get; set; }

    internal SeeingClient? Client { get; private set; }
    /// <summary>
    /// Never needs a null check, because it starts as a delegate that does nothing. It may throw.
    /// </summary>
    public Action Hook { get; set; } = () => { };
    /// <summary>
    /// Static, so it acts on every stroller made while it is set; whoever sets it has to clear it.
    /// </summary>
    public static Action<Stroller>? WhenCreated { get; set; }

    public override IClientProxy? GetClient() => Client;
    public override string GetClientName() => nameof(StrollerOnClient);
    public override void OnCreated(bool fromDb) => WhenCreated?.Invoke(this);
    public override void OnPreEnterSpace(BaseSpace space) => Hook();
    public override void OnLeaveSpace(BaseSpace space) => Hook();
    public override void OnEnterView(ArenaEntity other) => Hook();
    public override void OnLeaveView(ArenaEntity? other) => Hook();

    public override void OnEnterSpace(BaseSpace space) {
        // Done before the hook, so that he can see even if the hook throws.
        AddAOI("primary", Sight);
        Hook();
    }

    public Action? WhenDestroyed { get; set; }
    public override void OnDestroy(bool writeDb, EntityDestroyReason reason) {
        WhenDestroyed?.Invoke();
        base.OnDestroy(writeDb, reason);
    }

    /// <summary>Keeps one metre behind whoever moves in its sight.</summary>
    public bool IsShadow { get; set; }
    public override void OnNotifiedEntityChanged(string entityId, IUpdates update) {
        // Takes the place of the base handling, so a shadow doesn't pass the change on. His own
        // changes are left out, or he would follow himself. A runner at 3 puts him at 2, with the
        // other coordinates at 0.
        if (IsShadow && entityId != Id && GameServer.GetEntity(entityId) is Stroller other) ChangeTransform(other.Position.X - 1, 0, 0, 0, 0, 0);
        else base.OnNotifiedEntityChanged(entityId, update);
    }

    internal void SetClient(SeeingClient? client) {
        // The old client is still in Client while it is detached, and the new one is there before
        // it is attached, because GetClient reads this property.
        if (Client != null) OnClientDetachedInternal();
        Client = client;
        if (client != null) OnClientAttachedInternal();
    }
}

public class Square(string? id) : BaseSpace(id);

public class StrollerOnClient(string? id) : ClientArenaEntity(id) {
    [Property(0)] public int Steps;
}

/// <summary>A real client, fed by hand.</summary>
sealed class SeeingClient : TestClient {
    readonly GameClient client = new GameClient.Builder().Build();
    readonly string self;

    public SeeingClient(Stroller self) {
        this.self = self.Id;
        (byte[] properties, int length) = self.GetPropertyBytes();
        // The array can be longer than its content, so only the first length bytes are handed
        // over.
        client.CreateEntity(nameof(StrollerOnClient), this.self, properties.AsMemory(0, length), null);
        // The array belongs to the pool again after this, so nothing may read from it later.
        IOManager.ArrayPool.Return(properties);
    }

    /// <summary>
    /// Looked up anew at each enumeration, without the player's own figure.
    /// </summary>
    public IEnumerable<StrollerOnClient> Others => client.ClientContext.EntityManager.Entities().OfType<StrollerOnClient>().Where(entity => entity.Id != self);

    /// <summary>
    /// The span is valid only during the call, so its bytes are copied into an array.
    /// </summary>
    public override void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties) =>
        client.CreateEntity(typeName, entityId, properties.ToArray(), null);

    public override void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData) =>
        Sync(ownerEntityId, propertyId, opType, propertyData);
    /// <summary>
    /// Calls take the same way into the client as property changes do, with property id 0 and the
    /// method's name where Sync passes an empty string.
    /// </summary>
    public override void SyncArenaRpcToClient(string ownerEntityId, string methodName, byte opType, ReadOnlyMemory<byte> data) =>
        client.SyncPropertiesToClient(ownerEntityId, 0, opType, ByteString.CopyFromUtf8(methodName), ByteString.CopyFrom(data.Span));
    public override void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data) => Sync(ownerEntityId, 0, opType, data);

    void Sync(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> data) =>
        client.SyncPropertiesToClient(ownerEntityId, propertyId, opType, ByteString.CopyFrom(data.Span), ByteString.Empty);

    public void End() => client.ShutdownChannelManager();
}
