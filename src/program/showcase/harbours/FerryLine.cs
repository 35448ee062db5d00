/*
 * Joins a client and a game host that live in one process. The host speaks into the outer class
 * and the player's entity into the nested ClientEnd; both pack what they are given and queue it
 * through Later, so neither side runs inside the other's call. Entity calls travel as
 * EntityMessage, and channel traffic can flow once CreateChannelEntity has attached the host's end
 * and its queued part has opened the player's. Both directions share isOver, which is never set
 * back, so coming back after a cut takes a new FerryLine.
 */
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Protocol;
using MessagePack;

namespace Client.Showcase;

/// <summary>
/// A connection between the player and one host.
/// What one side says reaches the other in a later poll, in its order, as long as the line holds.
/// </summary>
sealed class FerryLine : IClientProxy, IChannelMessageSender {
    readonly BaseGameClient client;
    readonly GameServer host;
    readonly Action<DisconnectClientReason> sentAway;
    readonly ClientEnd clientEnd;
    bool isOver;

    public FerryLine(BaseGameClient client, GameServer host, Action<DisconnectClientReason> sentAway) {
        this.client = client;
        this.host = host;
        this.sentAway = sentAway;
        clientEnd = new(this);
    }

    public string SessionId { get; } = IdManager.GenerateId();
    /// <summary>
    /// Built on first use and then kept. The host's channel is attached under these bytes and
    /// looked up by them again in ClientEnd.SendChannelMessage, so both places must use the same
    /// id.
    /// </summary>
    public ByteString BinarySessionId => field ??= ByteString.CopyFrom(IdManager.StrToBin(SessionId));
    public string GateId => "gate";
    public string Ip => "";
    public int Port => 0;
    public IAvatarEntity? Owner { get; set; }

    /// <summary>
    /// The check belongs inside the queued action: it is made when the poll comes, so what was
    /// queued before a cut is dropped too. If three messages wait and the first cuts the line, the
    /// other two do nothing.
    /// </summary>
    void Later(Action what) => IOManager.Instance.ExecuteAsync(() => {
        if (!isOver) what();
    });

    /// <summary>The line is cut, and both sides notice.</summary>
    public void LoseConnection() {
        // A second cut ends here, so the owner hears of it once. The flag is set before the owner
        // is told, which also stops a cut that the owner itself might start in response.
        if (isOver) return;
        isOver = true;
        Owner?.OnLoseClientInternal();
    }

    /// <summary>
    /// Arguments are serialised during the call and not in the poll, so changing them afterwards
    /// doesn't alter what arrives.
    /// </summary>
    static EntityMessage Message<T>(string name, T arguments) where T : struct, IRpcArguments {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        arguments.Write(ref writer);
        return new EntityMessage {
            MethodName = ByteString.CopyFromUtf8(name),
            Parameters = ByteString.CopyFrom(GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer))
        };
    }

    // ---- from the host to the player

    public void CreateChannelEntity(string typeName, string entityId, ReadOnlySpan<byte> properties, ByteString reconnectInfo, ChannelSC channel) {
        // The host's end is attached at once, while the player's end waits for a poll.
        channel.AttachConnection(BinarySessionId.ToByteArray(), this);
        // A span can't be captured by the queued lambda, so the properties are copied first.
        byte[] image = properties.ToArray();
        Later(() => {
            client.CleanSoulEntitites(); // what the last host had shown
            // The entity is created before Open runs, because it is an argument of it, and after
            // the cleaning, which would otherwise come upon the new entity as well.
            clientEnd.Open(channel.Id, channel.Mode, client.CreateEntity(typeName, entityId, image, clientEnd));
        });
    }

    public void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties) {
        byte[] image = properties.ToArray();
        // Null stands where CreateChannelEntity passes clientEnd, so this entity isn't given an
        // end of the line to speak into.
        Later(() => client.CreateEntity(typeName, entityId, image, null));
    }

    public void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData) =>
        Sync(ownerEntityId, propertyId, opType, ByteString.CopyFrom(propertyData.Span), ByteString.Empty);
    /// <summary>
    /// Shares the client's property call: the id is 0, the method name takes the place that holds
    /// the data of a property, and the arguments go in the last one.
    /// </summary>
    public void SyncArenaRpcToClient(string ownerEntityId, string methodName, byte opType, ReadOnlyMemory<byte> data) =>
        Sync(ownerEntityId, 0, opType, ByteString.CopyFromUtf8(methodName), ByteString.CopyFrom(data.Span));
    public void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data) =>
        Sync(ownerEntityId, 0, opType, ByteString.CopyFrom(data.Span), ByteString.Empty);

    void Sync(string owner, uint propertyId, byte opType, ByteString name, ByteString value) =>
        Later(() => client.SyncPropertiesToClient(owner, propertyId, opType, name, value));

    public void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments {
        EntityMessage call = Message(name, arguments);
        // This one call never reaches the client; Prove answers it in the client's place.
        if (name == "OnGetAuth") Prove(call);
        else Later(() => client.HandleEntityMessage(call, clientEnd));
    }

    /// <summary>A real client shows its proof to the services, and then says so. Here they are next door.</summary>
    void Prove(EntityMessage proof) {
        // Values are read in the order in which they were written: the first is skipped and the
        // next two must be booleans. They go back behind a leading true, so (x, true, false) is
        // answered with (true, true, false).
        var reader = new MessagePackReader(proof.Parameters.Memory);
        reader.Skip();
        EntityMessage ready = Message("OnClientReadyInternal", new RpcArguments().And(true).And(reader.ReadBoolean()).And(reader.ReadBoolean()));
        Later(() => host.OnEntityMessage(ready, this));
    }

    public void CallRpcMessage(uint msgId, ReadOnlySpan<byte> msg) {
        // No method name is set; the id goes in front of the body as four bytes in the byte order
        // of the machine. On a little-endian one, id 258 begins the message with 2, 1, 0, 0.
        var message = new EntityMessage { Parameters = ByteString.CopyFrom([.. BitConverter.GetBytes(msgId), .. msg]) };
        Later(() => client.HandleEntityMessage(message, clientEnd));
    }

    public void Invoke(string name, params object?[] args) => throw new NotSupportedException();
    public void SendChannelMessage(ChannelMessage message) => Later(() => clientEnd.Receive(message));

    public void NotifyGateDisconnect(DisconnectClientReason reason, byte[]? customData) {
        // Being queued, the notice doesn't overtake what the host said before. The line is over by
        // the time sentAway runs, and if it was cut earlier, sentAway isn't called.
        Later(() => {
            LoseConnection();
            sentAway(reason);
        });
    }

    // The player has one line, and no broadcasts reach it.
    public IGateHandler GateHandler => throw new NotSupportedException();
    public void SetFilterKvs(Dictionary<string, object?> values) { }
    public void UnsetFilterKeys(IReadOnlyCollection<string> keys) { }
    public void NotifyClientBindAvatar(string username, LoginInfo loginInfo) => throw new NotSupportedException();
    public void NotifyClientBindAccount(string username, LoginInfo loginInfo) => throw new NotSupportedException();
    public void NotifyClientBindSoul(SoulInfo soulInfo) => throw new NotSupportedException();

    /// <summary>What the player's own entity speaks into.</summary>
    sealed class ClientEnd(FerryLine line) : IServerProxy, IChannelMessageSender {
        ChannelCS? channel;

        public IClientAvatarEntity? Owner { get; set; }

        /// <summary>
        /// Opening again replaces the channel, so later messages go to the newest one.
        /// </summary>
        public void Open(long id, int mode, ClientEntity? entity) {
            channel = line.client.ClientContext.ChannelManager.CreateChannelCS(id, mode);
            channel.AttachConnection(this);
            channel.SetEntity(entity);
        }

        /// <summary>
        /// Messages that come before Open are dropped.
        /// </summary>
        public void Receive(ChannelMessage message) => channel?.OnMessage(message);

        public void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments {
            EntityMessage call = Message(name, arguments);
            line.Later(() => line.host.OnEntityMessage(call, line));
        }

        public void CallRpcMessage(uint msgId, ReadOnlySpan<byte> msg) => throw new NotSupportedException();
        /// <summary>
        /// Needs a channel, so Open must have run first.
        /// </summary>
        public void Invoke(string name, params object?[] args) => channel!.SendRequest(name, args);
        /// <summary>
        /// The host's channel is looked up in the poll, not at the call; if there is none by then,
        /// the message is dropped.
        /// </summary>
        public void SendChannelMessage(ChannelMessage message) =>
            line.Later(() => line.host.ChannelManager.GetChannelSC(line.BinarySessionId.ToByteArray())?.OnMessage(message));
    }
}
