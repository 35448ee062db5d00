/*
 * Takes what one gate connection brings and passes it to its GateClient or to the GameClient. A
 * connection goes from OnChannelConnected through the key exchange, if encryption is on, to the
 * connect request, and connectResponse brings the verdict. createChannelEntity then ties the
 * player's channel, proxy and entity together. GateClient makes a new handler for each connection,
 * and most calls check IsCurrent first, because a replaced connection can stay open for a while
 * and still deliver messages.
 */
using System.Text;
using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Network;
using Kestrix.Logging;
using Kestrix.Protocol;
using Kestrix.Rpc;
using MessagePack;
using static Kestrix.Client.GateClient;
using static Kestrix.Protocol.ConnectServerResp;
using Void = Kestrix.Protocol.Void;

namespace Kestrix.Client;

/// <summary>Answers the calls of one game gate connection. What the client says is in the other half.</summary>
public sealed partial class GateClientHandler(GateClient gateClient, GameClient gameClient)
    : IGateClientService<IClientGateServiceStub>, IChannelMessageSender {
    readonly GateClient _gateClient = gateClient;
    readonly GameClient _gameClient = gameClient;
    /// <summary>
    /// Made on first need by GetOrNewServerProxy; until then entity messages are handled with a
    /// null proxy.
    /// </summary>
    ServerProxy? _serverProxy;
    uint _channelHandleId; // of the player's channel; 0 before there is one

    /// <summary>False once another connection has taken this one's place; then it decides nothing any more.</summary>
    bool IsCurrent => _gateClient.IsCurrent(this);

    internal bool IsOf(GateClient gateClient) => _gateClient == gateClient;

    /// <summary>
    /// The base class hears of the connection even when it has been replaced; only the next step,
    /// which would request a token or send the connect request, is left out.
    /// </summary>
    public override void OnChannelConnected() {
        base.OnChannelConnected();
        if (IsCurrent) _gateClient.OnConnected(this);
    }

    public override void OnChannelDisconnected() {
        base.OnChannelDisconnected();
        if (IsCurrent) _gateClient.OnDisconnected();
    }

    /// <summary>
    /// The token yields both the answer for the gate and the session key. The converter is switched
    /// on before the answer goes out; swapping the two lines would change how the answer travels. A
    /// replaced connection may come this far, but stops at the acknowledgement.
    /// </summary>
    public override void responseEncryptToken(EncryptToken message) {
        byte[] answer = Utils.GenEncryptKeyFromToken(message.Token, out byte[] sessionKey);
        _stub.GetChannel()!.EnableConvertor(sessionKey, true);
        _stub.confirmEncryptKey(new EncryptKeyString { KeyString = ByteString.CopyFrom(answer) });
    }

    /// <summary>
    /// Ends the key exchange. Only now is the gate told what the connection is for, the step that
    /// OnConnected takes directly when encryption is off.
    /// </summary>
    public override void confirmEncryptKeyAck(Void message) {
        if (IsCurrent) _gateClient.OnServerConnected(this);
    }

    public override void connectResponse(ConnectServerResp message) {
        // A late answer to a replaced connection must not count: a success would close the
        // connections that wait for the new one's verdict and clear entities.
        if (!IsCurrent) return;
        ConnectResult result;
        switch (message.Type) {
            case RespType.Connected: result = ConnectResult.OK_CONNECTED; break;
            case RespType.Reconnected: result = ConnectResult.OK_RECONNECTED; break;
            case RespType.SwitchToAccount: result = ConnectResult.OK_SWITCHTOACCOUNT; break;
            case RespType.ClusterShutdown: result = ConnectResult.FAIL_CLUSTER_SHUTDOWN; break;
            case RespType.MaxConnections: result = ConnectResult.FAIL_FULL; break;
            case RespType.Busy: result = ConnectResult.FAIL_BUSY; break;
            case RespType.ReconnectRefused:
                // Cleared before the result is passed on, so that whoever reacts to FAIL already
                // finds no figure to reconnect to.
                _gameClient.ReconnectInfo = null;       // the server has that figure no more: only a new login leads in
                result = ConnectResult.FAIL;
                break;
            case RespType.ConnectRefused or RespType.Forbidden: result = ConnectResult.FAIL; break;
            // An unknown type is reported and ends here. GateClient gets no result, so neither the
            // response event nor a bind event is raised, and the replaced connections stay open.
            default:
                ExceptionHandler.Default.HandleException(new ArgumentException("unhandle connect response"));
                return;
        }
        // A cluster shutdown is logged as information, and HandleConnectResponse likewise raises
        // no bind failure for it.
        if (result is ConnectResult.FAIL or ConnectResult.FAIL_FULL or ConnectResult.FAIL_BUSY) Log.Error($"connect response: {message.Type}");
        else Log.Info($"connect response: {message.Type}");
        _gateClient.HandleConnectResponse(result);
    }

    /// <summary>
    /// Has no IsCurrent check: a connection that is being replaced still delivers entity messages
    /// until it is closed, each with the proxy of its own connection.
    /// </summary>
    public override void entityMessage(EntityMessage message) => _gameClient.HandleEntityMessage(message, _serverProxy);

    /// <summary>
    /// Looks the channel up by handle at each message instead of keeping a reference, so one that
    /// has been removed in the meantime is logged and not used.
    /// </summary>
    public override void channelMessage(ChannelMessage message) {
        if (_channelHandleId == 0) Log.Error("recv channel message, but no channel is found");
        else if (_gameClient.ClientContext.ChannelManager.GetChannelCS(_channelHandleId) is { } channel) channel.OnMessage(message);
        else Log.Error($"recv channel message, but no channel is found, channel handle id: {_channelHandleId}");
    }

    /// <summary>The player's entity, and the channel to its other half on the server.</summary>
    public override void createChannelEntity(ChannelEntityInfo message) {
        if (!IsCurrent) return;
        ChannelManager channels = _gameClient.ClientContext.ChannelManager;
        ChannelCS channel = channels.CreateChannelCS(message.ChannelId, (int)message.ChannelMode);
        // The new channel is attached to this connection and its handle stored before the old one
        // is let go. Replies on it go out through SendChannelMessage.
        channel.AttachConnection(this);
        _channelHandleId = channel.HandleId;
        ServerProxy proxy = GetOrNewServerProxy();
        // The channel before may belong to an earlier connection, since GateClient keeps it and
        // TakeOver carries it along. It is detached before it is removed from the manager.
        if (_gateClient.Channel is { } before) {
            before.DetachConnection();
            channels.RemoveChannelCS(before.HandleId);
        }
        _gateClient.Channel = proxy.Channel = channel;

        // Must come before CreateEntity: the server may send an entity with the same id again,
        // which would otherwise meet its predecessor. Entities whose source is this handler stay.
        _gateClient.LeaveWorldBefore();
        string typeName = message.Type.ToStringUtf8(), entityId = message.EntityId.ToStringUtf8();
        ClientEntity? entity = _gameClient.CreateEntity(typeName, entityId, message.Info.Memory, proxy, !_gateClient.IsSoul);
        // LeaveWorldBefore recognises entities by this mark. One without it would outlive its
        // connection when the next is accepted. Does nothing if no entity was made.
        entity?.Source = this;
        channel.SetEntity(entity);
        // Kept only for a player's entity that was really created. With an empty field the info
        // from before stays, and a soul never overwrites it.
        if (entity != null && message.ReconnectInfo.Length > 0 && !_gateClient.IsSoul) {
            _gameClient.ReconnectInfo = MessagePackSerializer.Deserialize<ReconnectInfo?>(message.ReconnectInfo.Memory);
        }
        Log.Info($"createChannelEntity, typeName: {typeName}, entityId: {entityId}");
    }

    /// <summary>
    /// These entities have no proxy of their own, but get the same source mark, so they go when a
    /// later connection takes over.
    /// </summary>
    public override void createClientEntity(ClientEntityInfo message) {
        if (IsCurrent) _gameClient.CreateEntity(message.Type.ToStringUtf8(), message.EntityId.ToStringUtf8(), message.Info.Memory, null)?.Source = this;
    }

    public override void propertySync2Client(PropertySyncClientMessage message) {
        if (!IsCurrent) return;
        string owner = message.Ownerid.ToStringUtf8();
        _gameClient.SyncPropertiesToClient(owner, (uint)message.Propertyid, (byte)message.Optype, message.Name, message.Value);
    }

    /// <summary>
    /// Only tells the listener the reason and the data. Nothing is closed here; the end of the
    /// connection arrives through OnChannelDisconnected.
    /// </summary>
    public override void disconnectClient(DisconnectClientInfo message) {
        if (!IsCurrent) return;
        Log.Info($"server notify disconnected, reason: {message.Reason}");
        _gameClient.Listener?.OnNotifyDisconnect(message.Reason, message.CustomData.ToByteArray());
    }

    public override void bindAccount(BindAccountInfo message) {
        var bind = new BindInfo(message.Auth.ToByteArray(), message.ActMailbox.ToByteArray());
        if (IsCurrent) _gateClient.HandleBindAccount(bind, message.ClusterId, Read<OnlineInfo>(message.OnlineInfo));
    }

    /// <summary>
    /// The only bind request here that takes over IsActive; IsCross keeps its default of false.
    /// GateClient just raises the event, and the subscriber decides where to connect.
    /// </summary>
    public override void bindAvatar(BindAvatarInfo message) {
        var bind = new BindInfo(message.Auth.ToByteArray(), message.AvtMailbox.ToByteArray()) { IsActive = message.IsActive };
        if (IsCurrent) _gateClient.HandleBindAvatar(bind, message.ClusterId, Read<OnlineInfo>(message.OnlineInfo));
    }

    public override void bindSoul(BindSoulInfo message) {
        var bind = new BindInfo(message.Auth.ToByteArray(), message.SoulMailbox.ToByteArray());
        if (IsCurrent) _gateClient.HandleBindSoul(bind, Read<List<SoulGateInfo>>(message.Gates));
    }

    /// <summary>
    /// An empty field means that nothing was sent and gives null, since zero bytes are no valid
    /// MessagePack value. The events therefore pass on null online info or gates.
    /// </summary>
    static T? Read<T>(ByteString bytes) where T : class => bytes.Length == 0 ? null : MessagePackSerializer.Deserialize<T?>(bytes.Memory);

    /// <summary>
    /// One proxy per connection: a second createChannelEntity gets the same proxy and only points
    /// it to the new channel.
    /// </summary>
    public ServerProxy GetOrNewServerProxy() => _serverProxy ??= new ServerProxy(this);
}
