/*
 * Takes calls, typed messages, heartbeats and service pushes from outside, works out the id of the
 * target entity and hands the rest to that entity. Senders frame the arguments differently, so
 * each entry method strips its own prefix first: a marker byte, a four-byte type or an array
 * header. When no entity has the id, channel requests are refused, heartbeats are answered with
 * resets, a teleport is given up and other calls are logged. Those answers go through SendToAvatar
 * for avatars and through a gate or hub proxy for other entities. Kicks are the exception, as they
 * are answered even when the entity is missing.
 */
using System.Buffers.Binary;
using System.Text;
using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost.Metrics;
using Kestrix.Logging;
using Kestrix.Protocol;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>How messages from clients, servers and services reach the host's entities. A method only hears from those that it is marked for.</summary>
public sealed partial class GameServer : IMicroPushDispatcher {
    /// <summary>
    /// Compared with the first byte of forwarded parameters; with any other value there the call is
    /// let through to the entity.
    /// </summary>
    const byte ForProxy = 1;

    /// <summary>
    /// While this is null, pushes for entities end in CallEntityRpcMethod. It is read anew for each
    /// entity, so a change takes effect at the next one.
    /// </summary>
    OnMicroServiceMsgPush? _pushHandler;

    /// <summary>A call from another entity. In front of its arguments stands whether it is meant for a proxy; those are dropped.</summary>
    public void OnForwardEntityMessage(ForwardEntityMessage message) {
        string entityId = EntityIdOf(message.EntityMailbox), method = Encoding.UTF8.GetString(message.MethodName.Span);
        ReadOnlyMemory<byte> parameters = message.Parameters.Memory;
        if (GetEntity(entityId) is { } entity) {
            // The marker is cut off before the entity sees the arguments: the bytes 0, 5, 7 make a
            // call with 5, 7, while 1, 5, 7 do nothing at all.
            if (parameters.Span[0] != ForProxy) entity.CallEntityRpcMethod(RpcKind.SERVER_ONLY, method, parameters[1..], null);
        } else if (method == nameof(ServerEntity.OnChannelAttachRequest)) {
            // A length of 1 means a marker with nothing behind it, so there is no requester to
            // answer and the request ends silently. The marker's value plays no part here.
            if (parameters.Length > 1) RefuseChannel(entityId, parameters[1..]);
        } else if (method == nameof(ServerEntity.CreateAvatarFromTeleport) && parameters.Length > 1) {
            // Without arguments there is no teleport to give up; such a call falls through to the
            // warning below.
            RefuseAvatar(entityId, parameters[1..]);
        } else {
            Log.Warn($"forward entity message[method: {method}], no entity {entityId} found");
        }
    }

    /// <summary>A figure was on its way to a space that has closed meanwhile.</summary>
    void RefuseAvatar(string missingId, ReadOnlyMemory<byte> arguments) {
        // The tuple is evaluated from left to right and both reads move the same reader, so type
        // must stay before id, in the order in which they were written.
        var reader = new MessagePackReader(arguments);
        (string type, string id) = (RpcArgument.Read<string>(ref reader), RpcArgument.Read<string>(ref reader));
        Log.Error($"{type} {id} can't arrive: there is no space {missingId} any more");
        // The bundle is the third argument and starts where the id ended. It is read after the log
        // line, so the loss is on record even if the bundle can't be decoded.
        ServerEntity.GiveUp(this, type, id, RpcArgument.Read<TeleportBundle>(ref reader));
    }

    /// <summary>
    /// The mailbox is a serialised protobuf message with a binary id, whereas GetEntity looks
    /// entities up by the string form.
    /// </summary>
    static string EntityIdOf(ByteString mailbox) => IdManager.BinToStr(EntityMailbox.Parser.ParseFrom(mailbox.Span).EntityId.Span);

    /// <summary>A call or a typed message from a client. It goes to the entity that the client plays, or to one that it names and may speak to.</summary>
    public void OnEntityMessage(EntityMessage message, IClientProxy client) {
        // The owner is both the default target and the measure of what the client may call, so
        // without one the message is dropped.
        if (client.Owner is not BaseEntity owner) {
            Log.Warn("client proxy has no owner in entityMessage");
            return;
        }
        // Stays the target unless the message names another entity.
        BaseEntity? target = owner;
        if (message.HasEntityId) {
            string entityId = IdManager.BinToStr(message.EntityId.Span);
            target = GetEntity(entityId);
            if (target == null) {
                Log.Error($"no target entity for entityId: {entityId} found");
                return;
            }
            // A client may call its owner, entities that are no avatars, and an avatar whose
            // Client is this very proxy. If A's client names avatar B, and B is played through
            // another proxy, the message ends here.
            if (target != owner && target is IAvatarEntity player && player.Client != client) {
                Log.Error($"the client of {owner} calls {target}, which is another player's");
                return;
            }
        }
        ReadOnlyMemory<byte> parameters = message.Parameters.Memory;
        if (message.HasMethodName) {
            string method = Encoding.UTF8.GetString(message.MethodName.Span);
            if (target.GetCallableInfo(method).Method != null) EngineMetrics.Instance.IncCSRpcCount(method); // names that a client makes up would pile up there
            // The kind tells the entity that a client is calling; OnForwardEntityMessage passes
            // SERVER_ONLY instead. Here no marker stands before the arguments, so they go on
            // whole.
            target.CallEntityRpcMethod(RpcKind.CLIENT_ONLY, method, parameters, null);
            return;
        }
        // The lambda is static and receives what it needs as a tuple, which spares a closure for
        // each message.
        Guard(static call => {
            // The low byte comes first: 02 01 00 00 is type 258, and the payload starts at index
            // 4. Fewer than four bytes make this read throw, before anything is counted.
            uint type = BinaryPrimitives.ReadUInt32LittleEndian(call.parameters.Span);
            EngineMetrics.Instance.IncCSRpcCount(nameof(BaseEntity.OnCallRpcMessage));
            call.target.OnCallRpcMessage(type, call.parameters[4..]);
        }, (target, parameters));
    }

    // Channels: signs of life for the entities that have them, an end for those whose peer is gone.

    public void OnChannelHeartbeat(ChannelHeartBeatMessage message) {
        // Past this check both the request and its map are known not to be null; a message that
        // lacks either is dropped whole.
        if (Utils.ParseChannelHeartBeatMessage(message) is not { HeartbeatMap: { } beats } request) {
            Log.Error("unexpected channel heartbeat message");
            return;
        }
        foreach (ByteString target in message.EntityMailboxes) {
            // The try stands inside the loop, so a mailbox that can't be parsed costs only its own
            // heartbeat and the remaining targets are still served.
            try {
                EntityMailbox mailbox = EntityMailbox.Parser.ParseFrom(target.Span);
                string entityId = IdManager.BinToStr(mailbox.EntityId.Span);
                // A present entity gets the whole request. For a missing one, the beats are looked
                // up under a mailbox rebuilt from id, server name and cluster, which must equal
                // the sender's key in all parts; otherwise the lookup gives null and no reset is
                // sent.
                if (GetEntity(entityId) is { } entity) entity.OnChannelHeartbeat(request);
                else ResetChannels(entityId, beats.GetValueOrDefault(new Mailbox(entityId, mailbox.ServerName, mailbox.ClusterId, false)));
            } catch (Exception e) {
                Log.Exception(e, "Failed to send channel heartbeat response");
            }
        }
    }

    /// <summary>
    /// Null beats count as none. Otherwise each beat that carries a sender's mailbox gets one reset
    /// with its own version; a beat without a mailbox has no return address and is skipped.
    /// </summary>
    void ResetChannels(string missingId, Dictionary<string, HeartbeatData>? beats) {
        foreach (HeartbeatData beat in beats?.Values ?? Enumerable.Empty<HeartbeatData>()) {
            if (beat.Mailbox is { } sender) SendChannelResetToEntity(missingId, beat.Version, sender);
        }
    }

    /// <summary>Tells an entity that the peer of its channel isn't here.</summary>
    public void SendChannelResetToEntity(string peerEntityId, string? version, Mailbox mailbox) {
        const string Method = nameof(ServerEntity.OnChannelReset);
        // Three routes: a proxy is reached by its id through the avatar service, others through a
        // gate within this cluster and through a hub beyond it. With ClusterId 3 here, a mailbox
        // of cluster 3 takes the gate and one of cluster 5 the hub.
        if (mailbox.IsProxy) {
            SendToAvatar(mailbox.Id!, Method, new RpcArguments().And(peerEntityId).And(version), null);
        } else if (mailbox.ClusterId == ClusterId) {
            // The gate is picked at random because the mailbox travels along as the address. The
            // false marks the message as not meant for a proxy; proxies have taken the first
            // branch.
            if (ClusterImpl.GetRandomGateProxy() is { } gate)
                gate.ForwardEntityMessage(Utils.CreateForwardEntityMessage(false, Method, peerEntityId, version), mailbox);
            else Log.Error($"failed to send OnChannelReset, no gate proxy available, remote entity_id: {mailbox.Id}, channel version: {version}");
        } else {
            if (ClusterImpl.GetRandomHubProxy() is { } hub)
                hub.SendForwardEntityMessage(Utils.CreateForwardEntityMessage(false, Method, peerEntityId, version), mailbox);
            else Log.Error($"failed to send OnChannelReset, no hub proxy available, remote entity_id: {mailbox.Id}, channel version: {version}");
        }
    }

    /// <summary>Answers a request for a channel to an entity that isn't here.</summary>
    void RefuseChannel(string missingId, ReadOnlyMemory<byte> arguments) {
        const string Method = nameof(ServerEntity.OnChannelAttachResponse);
        const ChannelAttachResponseStatus Status = ChannelAttachResponseStatus.ENTITY_NOT_FOUND;
        try {
            var reader = new MessagePackReader(arguments);
            // The requester's address is the first argument and all that is needed to answer;
            // whatever follows stays unread.
            ChannelAddr requester = RpcArgument.Read<ChannelAddr>(ref reader);
            // An avatar id wins over a peer mailbox, so the answer follows the player's figure and
            // not a server.
            if (!string.IsNullOrEmpty(requester.AvatarId)) {
                SendToAvatar(requester.AvatarId, Method, new RpcArguments().And(Status).And("").And(new ChannelAddr("UnknownAvatar", missingId)), null);
                Log.Warn($"Sent avatar channel attach failure response to Avatar {requester.AvatarId} for missing avatar {missingId}, error: {Status}");
            } else if (requester.Peer is not { } mailbox) {
                // With neither avatar id nor mailbox there is nobody to answer, so the refusal
                // ends in the log.
                Log.Warn($"Invalid channel address in attach failure for entity {missingId}");
            } else if (ClusterImpl.GetRandomGateProxy() is { } gate) {
                // Same arguments in the same order as for avatars: status, an empty string, the
                // address of the missing side. The proxy mark is taken from the requester's
                // mailbox, since a proxy can be the one asking.
                gate.ForwardEntityMessage(
                    Utils.CreateForwardEntityMessage(mailbox.IsProxy, Method, Status, "", new ChannelAddr("", CreateMailbox(missingId, false))), mailbox);
                Log.Warn($"Sent entity channel attach failure response to Entity {mailbox.Id} for missing avatar {missingId}, error: {Status}");
            } else {
                Log.Error("Failed to send entity channel attach failure response: no gate proxy available");
            }
        } catch (Exception e) {
            // Arguments that can't be decoded end here and don't reach the caller.
            Log.Exception(e, $"Failed to handle channel attach failure for entity {missingId}");
        }
    }

    // Services.

    /// <summary>Takes pushes in place of the entities' own methods.</summary>
    public void SetOnPushCallback(OnMicroServiceMsgPush? callback) => _pushHandler = callback;

    /// <summary>The parameters are an array of the arguments.</summary>
    public void OnMicroServicePush(IEnumerable<string> epIds, OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters) {
        var reader = new MessagePackReader(parameters);
        reader.ReadArrayHeader();
        // Consumed gives the header's true size, which varies: 92 01 02 has a header of one byte
        // and leaves 01 02, but from 16 elements on the header takes three bytes or more. The
        // count itself is not used.
        ReadOnlyMemory<byte> body = parameters[(int)reader.Consumed..];
        bool isInner = ctx.ServiceName == AvatarServiceConstants.INNER_AVATAR_SERVICE_NAME;
        switch (ctx.PushType) {
            // Stands before the general entity case so that a batch of heartbeats is decoded once
            // and not again for each id.
            case PushType.PUSH_ORG_TYPE_ENTITY when isInner && method == AvatarServiceConstants.CHANNEL_HEARTBEAT_HANDLER_NAME:
                OnAvatarHeartbeats(epIds, body);
                break;
            case PushType.PUSH_ORG_TYPE_ENTITY:
                // Each id has its own Guard, and PushToEntity looks the entity up only when its
                // turn comes.
                foreach (string id in epIds) Guard(() => PushToEntity(id, ctx, method, parameters, body, isInner));
                break;
            case PushType.PUSH_ORG_TYPE_WORLD or PushType.PUSH_ORG_TYPE_CLUSTER:
                // Pushes to a world or cluster go to the one local process entity; epIds is not
                // looked at.
                if (_localProcessEntity != null) _localProcessEntity.CallEntityRpcMethod(RpcKind.SRV_PUSH_STUB, method, body, null, ctx);
                else {
                    string range = ctx.PushType == PushType.PUSH_ORG_TYPE_WORLD ? "world" : "cluster";
                    Log.Warn($"OnMicroServicePush range: {range}, but no local process entity found.");
                }
                break;
            default:
                Log.Warn($"OnMicroServicePush, unsupported push type: {ctx.PushType}");
                break;
        }
    }

    void OnAvatarHeartbeats(IEnumerable<string> entityIds, ReadOnlyMemory<byte> body) {
        try {
            var reader = new MessagePackReader(body);
            // Decoded once and handed to all the entities as the same object, so none of them may
            // change it.
            AvatarChannelHeartbeatRequest request = RpcArgument.Read<AvatarChannelHeartbeatRequest>(ref reader);
            foreach (string id in entityIds) {
                Guard(() => {
                    // The map is keyed by plain entity id here, not by mailbox as in
                    // OnChannelHeartbeat. No map or no entry gives null, and ResetChannels then
                    // sends nothing.
                    if (GetEntity(id) is { } entity) entity.OnChannelHeartbeat(request);
                    else ResetChannels(id, request.HeartbeatMap?.GetValueOrDefault(id));
                });
            }
        } catch (Exception e) {
            Log.Exception(e, "OnMicroServicePush: failed to process batch OnChannelHeartbeat");
        }
    }

    void PushToEntity(string id, OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters, ReadOnlyMemory<byte> body, bool isInner) {
        BaseEntity? entity = GetEntity(id);
        // Comes before the null check because the service must also hear about an entity that
        // isn't here. Kicks therefore never reach _pushHandler.
        if (ctx.ServiceName == AvatarServiceConstants.AVATAR_SERVICE_KICK_OFF) {
            Log.Info($"Receive kick for entity: {id}");
            KickOff(entity, body);
        } else if (entity != null) {
            // The handler gets the parameters with the array header still in front; the entity's
            // own method gets the body without it.
            if (_pushHandler != null) _pushHandler(entity, ctx, method, parameters);
            else entity.CallEntityRpcMethod(RpcKind.SRV_PUSH_STUB, method, body, null, ctx);
        } else {
            // A message to a missing avatar wraps the real method and its arguments, so it has to
            // be opened to see whether somebody waits for a channel.
            if (isInner && method == AvatarServiceConstants.ENTITY_MESSAGE_HANDLER_NAME) RefuseChannelOfAvatar(id, body);
            Log.Info($"OnMicroServicePush, no entity found for epId: {id}");
        }
    }

    void RefuseChannelOfAvatar(string missingId, ReadOnlyMemory<byte> body) {
        try {
            var reader = new MessagePackReader(body);
            string? method = reader.ReadString();
            // Other methods get no answer; PushToEntity logs the missing entity in either case.
            if (method != nameof(ServerEntity.OnChannelAttachRequest)) return;
            Log.Info($"Avatar {missingId} not found for method {method}, attempting to send error response");
            // The arguments are MessagePack packed once more as a binary value. No proxy marker
            // precedes them, so nothing is cut off as it is for forwarded calls.
            RefuseChannel(missingId, MessagePackBytes.Read(ref reader));
        } catch (Exception e) {
            Log.Exception(e, $"Failed to send avatar error response for missing avatar {missingId}");
        }
    }

    /// <summary>The avatar service wants an entity gone, because its player comes in elsewhere. Whoever asks must know its authorisation.</summary>
    void KickOff(BaseEntity? entity, ReadOnlyMemory<byte> body) {
        var reader = new MessagePackReader(body);
        // Checked before reading, as ReadString throws on a number or an array. Until the request
        // has been read there is nothing to send back, so these early exits only log.
        if (reader.NextMessagePackType != MessagePackType.String) {
            Log.Error("unexpected type for Avatar service kick off - expected string");
            return;
        }
        if (reader.ReadString() != "KickOffEntity") {
            Log.Error("unexpected method for Avatar service kick off - expected KickOffEntity");
            return;
        }
        KickOffEntityRequset? request;
        try {
            // A nil request is turned into the exception that a malformed one raises, so both end
            // in the same catch.
            request = RpcArgument.Read<KickOffEntityRequset?>(ref reader) ?? throw new MessagePackSerializationException("the request is missing");
        } catch (MessagePackSerializationException e) {
            Log.Error($"unexpected type for Avatar service kick off - expected KickOffEntityRequest: {e.Message}");
            return;
        }
        // Sends the request back along with the result. The entity id serves as the routing hint,
        // and with a null callback a failed delivery goes unnoticed here.
        void Answer(KickOffResult result) => CallService<InnerKickOffEntityResponse, MicroResponse>(
            ServiceNames.AVATAR_SERVICE, "OnInnerKickOffEntityResponse",
            new InnerKickOffEntityResponse { Request = request, Result = result }, null, null, new RouteOptions { Hint = request.EntityId });
        if (entity == null) {
            Log.Info($"entity {request.EntityId} not found, not need kickoff");
            // One that has ended may still be saving; before that is over, nobody else may load it.
            SavingEntityManager.AfterSaves(request.EntityId ?? "", () => Answer(KickOffResult.KEntityNotFound));
        } else if (entity.Auth != request.Auth) {
            // The entity is left untouched and goes on running; as nothing has to be saved, the
            // answer leaves at once.
            Log.Warn($"entity {entity.Id} isn't kicked off, the authorisation is not its own");
            Answer(KickOffResult.kEntityAuthNotMatched);
        } else {
            try {
                entity.OnKickOffEntity();
            } catch (Exception e) {
                // If its own handler fails, an AvatarEntity is still disconnected and destroyed.
                // For other kinds of entity the cast gives null and only the log remains.
                Log.Exception(e, "invoke kick and exception");
                (entity as AvatarEntity)?.KickOffAndDestroy(DisconnectClientReason.BE_KICKED, true, EntityDestroyReason.NORMAL);
            }
            // Success is reported only after the entity's saves, so that nobody loads it from an
            // older state. This also holds when the handler threw.
            SavingEntityManager.AfterSaves(entity.Id, () => Answer(KickOffResult.KSuccess));
            Log.Info($"entity {entity.Id} kicked success");
        }
    }
}
