/*
 * Carries what the game's server says to one client over that client's session. The server's calls
 * become protocol messages, and Send hands them to session.After, so the sending is done as the
 * session's work and not in the middle of the game's call. A channel, once created, is kept for
 * later requests. Leaving and getting an owner may come in either order, and the owner is told in
 * both cases.
 */
using System.Text;
using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Protocol;
using MessagePack;

namespace Gate;

/// <summary>One client of the gate, as the game's server reaches it.</summary>
sealed class HostedClient(Session session) : IClientProxy, IChannelMessageSender {
    ChannelSC? _channel;
    bool _hasLeft;

    public string SessionId { get; } = IdManager.GenerateId();
    /// <summary>
    /// Made from SessionId at first use and then kept. The channel is attached under these bytes
    /// and HostedGame.Hear looks it up by them, so both must use the same id.
    /// </summary>
    public ByteString BinarySessionId => field ??= ByteString.CopyFrom(IdManager.StrToBin(SessionId));
    public string GateId => "practice";
    public string Ip => "";
    public int Port => 0;

    /// <summary>Whoever gets a client that left on the way in hears of it at once.</summary>
    public IAvatarEntity? Owner {
        get;
        set {
            field = value;
            if (value != null && _hasLeft) IOManager.Instance.ExecuteAsync(Leave);
        }
    }

    /// <summary>The connection has ended.</summary>
    public void Leave() {
        // Set before the owner is told: with no owner yet the call below does nothing, and the
        // setter of Owner makes up for it by this flag.
        _hasLeft = true;
        Owner?.OnLoseClientInternal();
    }

    /// <summary>
    /// Only the sending is put off; the message is complete by then. Callers must copy spans and
    /// borrowed memory into it first, as their contents may change before it goes out.
    /// </summary>
    void Send(string method, IMessage message) => session.After(TimeSpan.Zero, () => session.Send(method, message));

    static ByteString Text(string text) => ByteString.CopyFrom(Encoding.UTF8.GetBytes(text));

    public void CreateChannelEntity(string typeName, string entityId, ReadOnlySpan<byte> properties, ByteString reconnectInfo, ChannelSC channel) {
        _channel = channel;
        channel.AttachConnection(BinarySessionId.ToByteArray(), this);
        Send("createChannelEntity", new ChannelEntityInfo { Type = Text(typeName), EntityId = Text(entityId), Info = ByteString.CopyFrom(properties), ChannelId = channel.Id, ChannelMode = channel.Mode, ReconnectInfo = reconnectInfo });
    }

    public void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties) =>
        Send("createClientEntity", new ClientEntityInfo { Type = Text(typeName), EntityId = Text(entityId), Info = ByteString.CopyFrom(properties) });

    /// <summary>
    /// Name and Value change their roles with the kind of sync. A property puts its data in Name
    /// and leaves Value empty; an arena RPC has property id 0, its method in Name and its data in
    /// Value; a raw message has id 0 and its data in Name.
    /// </summary>
    public void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData) => Sync(ownerEntityId, propertyId, opType, ByteString.CopyFrom(propertyData.Span), ByteString.Empty);
    public void SyncArenaRpcToClient(string ownerEntityId, string methodName, byte opType, ReadOnlyMemory<byte> data) => Sync(ownerEntityId, 0, opType, Text(methodName), ByteString.CopyFrom(data.Span));
    public void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data) => Sync(ownerEntityId, 0, opType, ByteString.CopyFrom(data.Span), ByteString.Empty);

    void Sync(string ownerEntityId, uint propertyId, byte opType, ByteString name, ByteString value) =>
        Send("propertySync2Client", new PropertySyncClientMessage { Ownerid = Text(ownerEntityId), Propertyid = (int)propertyId, Optype = opType, Name = name, Value = value });

    public void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        arguments.Write(ref writer);
        Send("entityMessage", new EntityMessage { MethodName = Text(name), Parameters = ByteString.CopyFrom(GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer)) });
    }

    /// <summary>
    /// The id goes first as four bytes in the machine's order, so 258 becomes 2, 1, 0, 0 on a
    /// little-endian one, and the body follows. MethodName stays empty, unlike in Call.
    /// </summary>
    public void CallRpcMessage(uint msgId, ReadOnlySpan<byte> msg) => Send("entityMessage", new EntityMessage { Parameters = ByteString.CopyFrom([.. BitConverter.GetBytes(msgId), .. msg]) });

    /// <summary>
    /// Before CreateChannelEntity there is no channel, and the request is dropped without an error.
    /// </summary>
    public void Invoke(string name, params object?[] args) => _channel?.SendRequest(name, args);

    public void SendChannelMessage(ChannelMessage message) => Send("channelMessage", message);

    /// <summary>
    /// The reason is queued before the close, or else the connection could end before the client
    /// learns why. Null data is sent as empty bytes.
    /// </summary>
    public void NotifyGateDisconnect(DisconnectClientReason reason, byte[]? customData) {
        Send("disconnectClient", new DisconnectClientInfo { Reason = (int)reason, CustomData = ByteString.CopyFrom(customData ?? []) });
        LoseConnection();
    }

    public void LoseConnection() => session.After(TimeSpan.Zero, session.Close);

    // This gate has no broadcasts, and no other server behind it.
    public void SetFilterKvs(Dictionary<string, object?> values) { }
    public void UnsetFilterKeys(IReadOnlyCollection<string> keys) { }
    public IGateHandler GateHandler => throw new NotSupportedException();
    public void NotifyClientBindAvatar(string username, LoginInfo loginInfo) => throw new NotSupportedException();
    public void NotifyClientBindAccount(string username, LoginInfo loginInfo) => throw new NotSupportedException();
    public void NotifyClientBindSoul(SoulInfo soulInfo) => throw new NotSupportedException();
}
