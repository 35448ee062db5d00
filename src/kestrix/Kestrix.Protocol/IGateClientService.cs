/*
 * Receives numbered calls from the gate and routes each to a virtual method. The constructor
 * builds a table that pairs a parser with a handler; DispatchProtobufRpc picks the entry by index,
 * parses the bytes at once and queues the handler through IOManager. SetChannel also gives the
 * channel to the stub, through which a derived class can answer. Before the regular calls are
 * allowed, Early lets only disconnectClient through.
 */
using Kestrix.Core;
using Kestrix.Rpc;

namespace Kestrix.Protocol;

/// <summary>
/// Turns the gate's frames into calls on the main thread, one at a time and in the order of their arrival. A derived class replaces
/// the operations that it handles.
/// </summary>
public class IGateClientService<T> : ProtobufHandler where T : IServiceStub, new() {
    /// <summary>
    /// Must stay equal to the place of disconnectClient in the table below, counted from 1.
    /// </summary>
    const ushort DisconnectClient = 5;

    /// <summary>
    /// Has no channel until SetChannel has run.
    /// </summary>
    protected readonly T _stub = new();
    /// <summary>
    /// Call takes object so that handlers for different message classes fit into one array; the
    /// wrapper made by Method casts back to the class that its parser produces.
    /// </summary>
    readonly (MessageParser Parser, Action<object?> Call)[] methods; // by method index, which counts from 1

    /// <summary>
    /// The order is the wire protocol: an entry's place plus 1 is its method index, so inserting or
    /// moving one shifts the calls after it. The delegates are bound to virtual methods and so
    /// reach the overrides of the derived class, though they are created before its constructor
    /// body runs.
    /// </summary>
    public IGateClientService() => methods = [
        Method(ConnectServerResp.Parser, connectResponse),
        Method(EntityMessage.Parser, entityMessage),
        Method(ChannelMessage.Parser, channelMessage),
        Method(ChannelEntityInfo.Parser, createChannelEntity),
        Method(DisconnectClientInfo.Parser, disconnectClient),
        Method(BindAccountInfo.Parser, bindAccount),
        Method(BindAvatarInfo.Parser, bindAvatar),
        Method(BindSoulInfo.Parser, bindSoul),
        Method(UnbindSoulInfo.Parser, unbindSoul),
        Method(EncryptToken.Parser, responseEncryptToken),
        Method(Void.Parser, confirmEncryptKeyAck),
        Method(Heartbeat.Parser, recvHeartbeat),
        Method(EntityMessage2C.Parser, entityMessage2C),
        Method(PropertySyncClientMessage.Parser, propertySync2Client),
        Method(PropertyStrategySyncClientMessage.Parser, propertyStrategySync2Client),
        Method(RecoverChannelEntityInfo.Parser, recoverChannelEntity),
        Method(ClientEntityInfo.Parser, createClientEntity),
        Method(PropertyIdSyncClientMessage.Parser, propertyIdSync2Client),
        Method(MsResponse.Parser, MicroServiceResponse),
        Method(MsPush.Parser, MicroServicePush),
    ];

    public override void SetChannel(Channel channel) {
        // The cast means that only a ProtobufChannel will do; another kind of channel throws here.
        base.SetChannel(channel);
        _stub.SetChannel((ProtobufChannel)channel);
    }

    /// <summary>A gate may turn somebody away at once. Whoever could forge that could cut the line as well.</summary>
    public override EarlyCall Early(ushort index) => index == DisconnectClient ? EarlyCall.Last : EarlyCall.Refused;

    /// <summary>Reads the message here, on the receiving thread: the bytes are overwritten by the next frame.</summary>
    public override bool DispatchProtobufRpc(ushort index, byte[] data, int offset, int length) {
        // Index 0 would reach before the table and 21 past its end, so both go to the fallback.
        if (index == 0 || index > methods.Length) return DispatchProtobufRpcFallback(index, data, offset, length);
        (MessageParser parser, Action<object?> call) = methods[index - 1];
        // Bytes that are no message throw here, before anything is queued.
        IOManager.Instance.ExecuteAsync(call, parser.ParseFrom(data.AsSpan(offset, length)));
        // Means that the call was queued, not that its handler has run.
        return true;
    }

    /// <summary>
    /// This and the operations below throw until overridden, so a derived class must replace each
    /// one that its gate may send. The exception arises when the queued call runs, not in
    /// DispatchProtobufRpc.
    /// </summary>
    public virtual void connectResponse(ConnectServerResp message) => throw new NotImplementedException();

    public virtual void entityMessage(EntityMessage message) => throw new NotImplementedException();

    public virtual void channelMessage(ChannelMessage message) => throw new NotImplementedException();

    public virtual void createChannelEntity(ChannelEntityInfo message) => throw new NotImplementedException();

    /// <summary>
    /// Index 5, the one call that Early accepts, and as the last one.
    /// </summary>
    public virtual void disconnectClient(DisconnectClientInfo message) => throw new NotImplementedException();

    public virtual void bindAccount(BindAccountInfo message) => throw new NotImplementedException();

    public virtual void bindAvatar(BindAvatarInfo message) => throw new NotImplementedException();

    public virtual void bindSoul(BindSoulInfo message) => throw new NotImplementedException();

    public virtual void unbindSoul(UnbindSoulInfo message) => throw new NotImplementedException();

    public virtual void responseEncryptToken(EncryptToken message) => throw new NotImplementedException();

    /// <summary>
    /// The message only selects the method here; the handler still receives a parsed Void object.
    /// </summary>
    public virtual void confirmEncryptKeyAck(Void message) => throw new NotImplementedException();

    public virtual void recvHeartbeat(Heartbeat message) => throw new NotImplementedException();

    public virtual void entityMessage2C(EntityMessage2C message) => throw new NotImplementedException();

    public virtual void propertySync2Client(PropertySyncClientMessage message) => throw new NotImplementedException();

    public virtual void propertyStrategySync2Client(PropertyStrategySyncClientMessage message) => throw new NotImplementedException();

    public virtual void recoverChannelEntity(RecoverChannelEntityInfo message) => throw new NotImplementedException();

    public virtual void createClientEntity(ClientEntityInfo message) => throw new NotImplementedException();

    public virtual void propertyIdSync2Client(PropertyIdSyncClientMessage message) => throw new NotImplementedException();

    public virtual void MicroServiceResponse(MsResponse message) => throw new NotImplementedException();

    /// <summary>
    /// Index 20, the end of the table. A new operation goes after it, both as a method and as an
    /// entry, so that existing indexes keep their meaning.
    /// </summary>
    public virtual void MicroServicePush(MsPush message) => throw new NotImplementedException();

    (MessageParser, Action<object?>) Method<TMessage>(MessageParser<TMessage> parser, Action<TMessage> handler) where TMessage : class, IMessage<TMessage> =>
        (parser, message => Handle(handler, (TMessage)message!));
}
