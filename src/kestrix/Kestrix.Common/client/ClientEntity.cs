using System.Buffers.Binary;
using Kestrix.Base;
using Kestrix.Logging;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Common.Entity;

/// <summary>The client's copy of a server entity.</summary>
public partial class ClientEntity(string? entityId) : BaseEntity(entityId), ICustomObjectClient {
    IGameClient? _gameClient;
    bool isLeaving, hasWithdrawn;

    public IGameClient GameClient => _gameClient ?? throw new InvalidOperationException($"{this} belongs to no game client");

    /// <summary>The connection that brought the entity.</summary>
    internal object? Source { get; set; }

    public void SetGameClient(IGameClient? gameClient) => _gameClient = gameClient;

    /// <summary>Components join here.</summary>
    public virtual void OnConstruction() { }

    /// <summary>All values and components are there.</summary>
    public virtual void OnCreated() { }

    /// <summary>The entity goes. With the call of the base it leaves its connection.</summary>
    public virtual void OnDestroy() => Withdraw();

    /// <summary>Once, when the game's <see cref="OnDestroy"/> calls its base, or after it, whatever went wrong there.</summary>
    void Withdraw() {
        if (hasWithdrawn) return;
        hasWithdrawn = true;
        Guard(LeaveClient);
    }

    private protected virtual void LeaveClient() {
        if (this is not IClientAvatarEntity { Server: { } server } player) return;
        server.Owner = null;
        player.Server = null;
    }

    /// <summary>Only the first call does anything, wherever the others come from.</summary>
    public virtual void Destroy() {
        if (isLeaving) return;
        isLeaving = true;
        Guard(OnDestroy);
        Withdraw();
        DestroyEntity();
        if (_gameClient?.GetEntity(Id) == this) _gameClient.RemoveEntity(Id); // by now another entity may have the id
    }

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void DelegateDestroyEntity(string entityId) {
        if (GameClient.GetEntity<ClientEntity>(entityId) is not { } entity) {
            Log.Error($"DelegateDestroyEntity, entity: {entityId} not found");
            return;
        }
        Log.Info($"@avatarId: {GameClient.GlobalAvatarId} DelegateDestroyEntity, {entity}");
        entity.Destroy();
    }

    public override void OnCallMessageSys(ReadOnlyMemory<byte> memory) {
        ReadOnlySpan<byte> message = memory.Span;
        if (message.IsEmpty || message[0] != UpdateSysMessageId.POS_DIR) {
            Log.Error($"unknown system message id: {(message.IsEmpty ? "none" : message[0])}");
        } else if (this is not ClientArenaEntity arena) {
            Log.Error($"OnCallMessageSys, entity: {Id} is not ClientArenaEntity");
        } else if (message.Length < 25) {
            Log.Error($"OnCallMessageSys, entity: {Id}, a position takes 25 bytes, not {message.Length}");
        } else {
            arena.OnUpdateTransform(At(message, 1), At(message, 5), At(message, 9), At(message, 13), At(message, 17), At(message, 21));
        }
    }

    static float At(ReadOnlySpan<byte> message, int offset) => BinaryPrimitives.ReadSingleLittleEndian(message[offset..]);

    /// <summary>Reads the entity and its components anew from the server's full image.</summary>
    public void PutProperties(ReadOnlyMemory<byte> bytes) {
        FrameworkProfiler.Tell((this, bytes.Length), static (profiler, put) => profiler.BeforeClientPutProperties(put.Item1, put.Length));
        var repo = new PropertyRepo(this);
        PropertyRepo = repo;
        var reader = new MessagePackReader(bytes);
        ILPopulateProperties(ref reader, null, repo, true, false, 0, true);
        FrameworkProfiler.Tell((this, bytes.Length), static (profiler, put) => profiler.AfterClientPutProperties(put.Item1, put.Length));
    }

    /// <summary>The player is in another place now: drops the containers that don't go along.</summary>
    public void ResetPropertiesAfterTeleport() {
        if (PropertyRepo is not { } repo) return;
        this.AutoResetClientPropertiesAfterTeleport(repo);
        foreach (BaseComponent component in GetComponents() ?? []) component.AutoResetClientPropertiesAfterTeleport(repo);
    }
}
