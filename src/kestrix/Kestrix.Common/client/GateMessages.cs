using System.Buffers.Binary;
using Kestrix.Base;
using Kestrix.Common.Entity;
using Kestrix.Common.Internal;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using Kestrix.Protocol;
using Kestrix.Rpc;
using MessagePack;

namespace Kestrix.Common;

/// <summary>What the gates deliver, brought to the entities that it is meant for.</summary>
public abstract partial class BaseGameClient {
    const byte RpcCall = 0, RawMessage = 7, SystemMessage = 8; // any other kind of sync message changes a property

    /// <summary>
    /// Makes an entity for the server, in place of one that has its id already. One that comes with a server proxy is the player of that
    /// connection, in place of the player before. None if it can't be made, with the reason in the log, or if it has gone again.
    /// </summary>
    public ClientEntity? CreateEntity(string typeName, string? entityId, ReadOnlyMemory<byte> data, IServerProxy? serverProxy, bool isMainConnection = true) {
        ClientEntity? entity = null;
        try {
            entity = ClientContext.EntityFactory.Make<ClientEntity>(typeName, entityId);
            entity.SetGameClient(this);
            IClientAvatarEntity? player = null;
            if (serverProxy != null) player = entity as IClientAvatarEntity ?? throw new InvalidCastException($"{entity} cannot be a player");
            Register(entity, entity.Id);
            if (player != null) {
                if (serverProxy!.Owner is { } before) {
                    before.Server = null;
                    before.Destroy();
                }
                serverProxy.Owner = player;
                player.Server = serverProxy;
            }
            if (!data.IsEmpty) Tell((entity, data), static made => made.entity.PutProperties(made.data));
            if (entity.IsDestroyed()) return null;
            if (player == null) return entity;
            if (isMainConnection) _onPushEntity = entity as ClientAvatarEntity;
            Tell(player, static player => player.OnBecomePlayer());
            if (player is ClientAvatarEntity figure && !entity.IsDestroyed()) Tell(figure, static figure => figure.Enter());
            return entity.IsDestroyed() ? null : entity;
        } catch (Exception e) {
            entity?.Destroy();
            Log.Error($"create client entity `{typeName}` failed:  {e}");
            if (HostileMessageException.IsBehind(e)) throw;
            return null;
        }
    }

    /// <summary>Lets the entity be found by that id, and by no other. Whoever had it before goes.</summary>
    internal void Register(ClientEntity entity, string id) {
        EntityManager entities = ClientContext.EntityManager;
        if (entities.GetEntity(entity.Id) == entity) entities.RemoveEntity(entity.Id);
        (GetEntity(id) as ClientEntity)?.Destroy();
        entity.Id = id;
        entities.AddEntity(id, entity);
    }

    /// <summary>With a method name it is a call, without one a typed game message. Without an entity id it is for the player.</summary>
    public void HandleEntityMessage(EntityMessage request, IServerProxy? serverProxy) {
        if (serverProxy == null) {
            Log.Warn("serverProxy is not ready");
            return;
        }
        if (serverProxy.Owner == null) {
            Log.Warn("no own entity found in entityMessage");
            return;
        }
        var entity = (BaseEntity?)serverProxy.Owner;
        if (request.HasEntityId) {
            string id = IdManager.BinToStr(request.EntityId.Span);
            entity = GetEntity(id);
            if (entity == null) {
                Log.Warn($"no target entity for entityId: {id} found");
                return;
            }
        }
        ReadOnlyMemory<byte> parameters = request.Parameters.Memory;
        if (request.HasMethodName) entity!.CallEntityRpcMethod(RpcKind.CLIENT_STUB, MethodNames.Of(request.MethodName.Span), parameters, null);
        else entity!.OnCallRpcMessage(BinaryPrimitives.ReadUInt32LittleEndian(parameters.Span), parameters[4..]);
    }

    public void SyncPropertiesToClient(string entityId, uint propertyId, byte opType, ByteString name, ByteString value) {
        if (GetEntity(entityId) is not ClientEntity entity) {
            Log.Error($"no target entity for entityId: {entityId} found when sync property changes to client, opType: {opType}, propertyId: {propertyId}");
            return;
        }
        switch (opType) {
            case RpcCall: entity.CallEntityRpcMethod(RpcKind.CLIENT_STUB, MethodNames.Of(name.Span), value.Memory, null); break;
            case SystemMessage: entity.OnCallMessageSys(name.Memory); break;
            case RawMessage: Tell((entity, name), static raw => raw.entity.OnCallMessageRaw(raw.name.Memory)); break;
            default: ChangeProperty(entity, propertyId, opType, name.Memory); break;
        }
    }

    void ChangeProperty(ClientEntity entity, uint propertyId, byte opType, ReadOnlyMemory<byte> payload) {
        TellProfiler(entity, static (profiler, entity) => profiler.BeforePropertyChangeDeserialization(entity));
        var change = new PropertyChange { OpType = opType, PropertyId = propertyId, ReadPayload = payload };
        TellProfiler(entity, static (profiler, entity) => profiler.AfterPropertyChangeDeserialization(entity));
        entity.HandlePropertyChange(change, IgnorePropertyNotFound);
    }

    /// <summary>Takes what the step needs by hand: most messages pass here, and a closure would be made for each.</summary>
    static void Tell<T>(T about, Action<T> step) => step.Tell(about);

    static void TellProfiler(ClientEntity entity, Action<IPropertyProfiler, ClientEntity> hook) {
        if (PropertyProfiler.Profiler is { } profiler) Tell((profiler, entity, hook), static told => told.hook.Tell(told.profiler, told.entity));
    }

    public void OnMicroServicePush(IEnumerable<string> epIds, OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters) {
        if (_pushHandler == null && !parameters.IsEmpty) {
            // The arguments come as an array; methods take them bare.
            var reader = new MessagePackReader(parameters);
            reader.ReadArrayHeader();
            parameters = parameters[(int)reader.Consumed..];
        }
        if (ctx.PushType == PushType.PUSH_ORG_TYPE_WORLD) {
            if (_onPushEntity?.IsDestroyed() != false) Log.Error($"OnPushEntity is not set, push method: {method}");
            else Push(_onPushEntity, ctx, method, parameters);
            return;
        }
        foreach (string id in epIds) {
            if (GetEntity(id) is { } entity)
                Tell((Client: this, entity, ctx, method, parameters), static push => push.Client.Push(push.entity, push.ctx, push.method, push.parameters));
            else Log.Info($"OnMicroServicePush, no entity found for epId: {id}");
        }
    }

    void Push(BaseEntity entity, OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters) {
        if (_pushHandler != null) _pushHandler(entity, ctx, method, parameters);
        else entity.CallEntityRpcMethod(RpcKind.SRV_PUSH_STUB, method, parameters, null, ctx);
    }
}
