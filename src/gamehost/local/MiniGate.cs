/*
 * Carries messages between a FakeServer and a FakeClient through two queues in memory, one for
 * each receiver. The send methods only enqueue; the ticks drain a queue and hand its messages to
 * DispatchServer or DispatchClient, which pick the call by the message's type. Two Connection
 * objects, for avatar and soul, keep the proxies and the channel handle that the dispatchers fill
 * in and look up. Both setters have to run before the first tick. Nothing here locks, so sends and
 * ticks belong on one thread.
 */
using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// Stands between a client and a server in one process. What one side sends waits here until the other is ticked; what it sends to itself
/// waits for its next tick. Messages are handed over as objects, in their order.
/// </summary>
public sealed class MiniGate : IGateHandler {
    readonly Queue<FakeMessage> _serverRecvMsgQueue = new(), _clientRecvMsgQueue = new();
    readonly Action<FakeMessage> dispatchServer, dispatchClient;
    /// <summary>
    /// Holds system messages that the client has dealt with. DispatchClient pushes them,
    /// SendSystemToClient pops them, so there are about as many objects as ever waited at one time.
    /// </summary>
    readonly Stack<MessageSystemToClient> read = new(); // to be written anew
    readonly Connection avatar = new(), soul = new();
    FakeClient _fakeClient = null!;
    FakeServer _fakeServer = null!;

    /// <summary>
    /// Turning an instance method into a delegate allocates each time, so both are made once here
    /// and not on every tick. A field initializer couldn't do it, as it has no access to the
    /// instance.
    /// </summary>
    public MiniGate() => (dispatchServer, dispatchClient) = (DispatchServer, DispatchClient);

    public FakeClient FakeClient { set => _fakeClient = value; }
    public FakeServer FakeServer { set => _fakeServer = value; }

    /// <summary>Whether what a gate in the process can't do raises an error.</summary>
    internal bool MakesSound => _fakeServer.MakesSound;

    /// <summary>
    /// Null until DispatchClient has handled a MessageCreateChannelEntity for the avatar, and also
    /// when the proxy's owner is of another type.
    /// </summary>
    internal ClientAvatarEntity? Player => avatar.Server?.Owner as ClientAvatarEntity;

    internal void SendToServer(FakeMessage msg) => _serverRecvMsgQueue.Enqueue(msg);
    internal void SendToClient(FakeMessage msg) => _clientRecvMsgQueue.Enqueue(msg);

    /// <summary>What the framework itself says of an entity. All who walk say so where they are, so these are most messages.</summary>
    internal void SendSystemToClient(string ownerEntityId, byte opType, ReadOnlySpan<byte> data) {
        // The data has to be taken over in Write: a span can't be kept in an object that waits in
        // a queue.
        MessageSystemToClient message = read.Count > 0 ? read.Pop() : new();
        message.Write(ownerEntityId, opType, data);
        SendToClient(message);
    }

    /// <summary>The server first, so that its answers reach the client at once.</summary>
    public void NetworkTick() {
        NetworkServerTick();
        NetworkClientTick();
    }

    public void NetworkServerTick() => Drain(_serverRecvMsgQueue, dispatchServer);
    public void NetworkClientTick() => Drain(_clientRecvMsgQueue, dispatchClient);

    /// <summary>A handler's error goes to whoever ticks. The messages behind it stay for the next tick.</summary>
    static void Drain(Queue<FakeMessage> queue, Action<FakeMessage> dispatch) {
        // The count is taken once, so what a handler sends to its own side isn't reached: with 3
        // waiting and 1 added meanwhile, 3 are handled and 1 stays. This also keeps two handlers
        // that answer themselves from looping forever. A message leaves the queue before its
        // handler runs, so one that throws isn't tried again. A handler must not tick its own
        // side, or the outer loop would dequeue from an empty queue.
        for (int count = queue.Count; count > 0; count--) dispatch(queue.Dequeue());
    }

    internal void DispatchServer(FakeMessage msg) {
        switch (msg) {
            case MessageNewConnection:
                // Kept before the server hears of the connection, since the guards of the cases
                // below need this proxy. A call or channel message that comes without one falls
                // through to the default and is only logged.
                avatar.Client = new FakeClientProxy(this, true);
                _fakeServer.OnNewConnection(avatar.Client);
                break;
            case MessageCallServer call when Of(call.IsAvatar).Client is { } client:
                _fakeServer.GameServer.OnEntityMessage(call.EntityMessage, client);
                break;
            case MessageChannelMessageToServer message when Of(message.IsAvatar).Client is { } client:
                // The channel is looked up by the session id of the proxy; the one in the message
                // serves only for the log.
                if (_fakeServer.GameServer.ChannelManager.GetChannelSC(client.BinarySessionId.ToByteArray()) is { } channel)
                    channel.OnMessage(message.ChannelMessage);
                else Log.Error($"no channel found for sessionId: {IdManager.BinToStr(message.ChannelMessage.SessionId.Span)}");
                break;
            case MessageForwardEntityMessage forward:
                _fakeServer.GameServer.OnForwardEntityMessage(forward.ForwardEntityMessage);
                break;
            case MessageChannelHeartBeat beat:
                _fakeServer.GameServer.OnChannelHeartbeat(beat.Message);
                break;
            default:
                Drop(msg);
                break;
        }
    }

    internal void DispatchClient(FakeMessage msg) {
        switch (msg) {
            case MessageCreateChannelEntity create:
                CreateChannelEntity(create);
                break;
            case MessageCreateClientEntity create:
                // No proxy is passed, as this entity has no channel of its own;
                // CreateChannelEntity passes one.
                _fakeClient.CreateEntity(create.TypeName, create.EntityId, create.Properties, null);
                break;
            case MessageSyncPropertiesToClient sync:
                _fakeClient.SyncPropertiesToClient(sync.OwnerEntityId, sync.PropertyId, sync.OpByte, sync.Name, sync.Value);
                break;
            case MessageSystemToClient system:
                _fakeClient.SyncPropertiesToClient(system.OwnerEntityId, 0, system.OpByte, system.Data, ByteString.Empty);
                // Only now may the object be overwritten, as the client has read from it until
                // here. If the call above throws, the object isn't reused and is left to the
                // garbage collector.
                read.Push(system);
                break;
            case MessageCallClient call:
                _fakeClient.HandleEntityMessage(call.EntityMessage, Of(call.IsAvatar).Server);
                break;
            case MessageNotifyBindSoul bind:
                _fakeClient.CleanSoulEntitites();
                SendToServer(new MessageBindSoul(bind.SoulInfo));
                break;
            case MessageChannelMessageToClient message:
                // 0 is the value from before the first CreateChannelEntity. Any other handle may
                // still find nothing in the channel manager, which is the last case.
                if (Of(message.IsAvatar).ChannelHandleId is 0) Log.Error("recv channel message, but no channel is found");
                else if (_fakeClient.ClientContext.ChannelManager.GetChannelCS(Of(message.IsAvatar).ChannelHandleId) is { } channel)
                    channel.OnMessage(message.ChannelMessage);
                else Log.Error($"recv channel message, but no channel is found, channel handle id: {Of(message.IsAvatar).ChannelHandleId}");
                break;
            default:
                Drop(msg);
                break;
        }
    }

    static void Drop(FakeMessage msg) => Log.Error($"no handler found for messeage type {msg.MessageType}");

    Connection Of(bool isAvatar) => isAvatar ? avatar : soul;

    /// <summary>The player's entity and its channel, in place of those before.</summary>
    void CreateChannelEntity(MessageCreateChannelEntity create) {
        Connection connection = Of(create.IsAvatar);
        // The proxy is made once for each connection and kept when a later entity replaces the
        // first; only its channel changes.
        FakeServerProxy server = connection.Server ??= new FakeServerProxy(this, create.IsAvatar);
        ChannelManager channels = _fakeClient.ClientContext.ChannelManager;
        ChannelCS channel = channels.CreateChannelCS(create.ChannelId, create.ChannelMode);
        connection.ChannelHandleId = channel.HandleId;
        // The old channel must be let go before the assignment below, which overwrites the only
        // reference to it here. If the old handle is 5 and the new one 6, ChannelHandleId is 6
        // already, and 5 is taken from the channel itself.
        if (server.Channel is { } before) {
            before.DetachConnection();
            channels.RemoveChannelCS(before.HandleId);
        }
        server.Channel = channel;
        channel.AttachConnection(server);
        // The entity comes last, so that the proxy it gets has its new channel already.
        channel.SetEntity(_fakeClient.CreateEntity(create.TypeName, create.EntityId, create.Properties, server));
    }

    // One client needs no broadcasts.
    public void BroadcastToClientRaw(IReadOnlyCollection<ByteString> sessionIds, uint msgId, ReadOnlyMemory<byte> msg) => throw InProcess.Lacks();
    /// <summary>
    /// A broadcast throws at the call, so code that relies on one is noticed at once and no message
    /// gets lost quietly.
    /// </summary>
    public void BroadcastToClient<TArguments>(IReadOnlyCollection<ByteString> sessionIds, string name, TArguments arguments)
        where TArguments : struct, IRpcArguments => throw InProcess.Lacks();
    public void BroadcastToAllClientsRaw(uint msgId, ReadOnlyMemory<byte> msg) => throw InProcess.Lacks();
    public void BroadcastToAllClients<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments => throw InProcess.Lacks();
    public void BroadcastByFilterRaw(BroadcastFilter filter, uint msgId, ReadOnlyMemory<byte> msg) => throw InProcess.Lacks();
    public void BroadcastByFilter<TArguments>(BroadcastFilter filter, string name, TArguments arguments)
        where TArguments : struct, IRpcArguments => throw InProcess.Lacks();

    /// <summary>One for the player's figure, one for its soul.</summary>
    sealed class Connection {
        public FakeServerProxy? Server { get; set; }
        /// <summary>
        /// Set on the server's tick by MessageNewConnection, while Server and ChannelHandleId are
        /// set on the client's tick by CreateChannelEntity. So one half can be there without the
        /// other.
        /// </summary>
        public FakeClientProxy? Client { get; set; }
        public uint ChannelHandleId { get; set; }
    }
}
