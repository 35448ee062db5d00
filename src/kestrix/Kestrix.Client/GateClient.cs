using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Logging;
using Kestrix.Net;
using Kestrix.Protocol;
using Kestrix.Rpc;

namespace Kestrix.Client;

/// <summary>
/// One connection to a game gate: opens it, agrees on a session key, and says what the connection is for. Every new connect replaces
/// the connection before, which stays open until the gate has accepted the new one, and of which nothing more is heard.
/// </summary>
public sealed class GateClient(GameClient gameClient) {
    // What the connection is for, as the gate's connect request says it.
    public const int CONNECT_SERVER_NEW_CONNECTION = (int)ConnectServerReq.ReqType.NewConnection;
    public const int CONNECT_SERVER_RE_CONNECTION = (int)ConnectServerReq.ReqType.ReConnection;
    public const int CONNECT_SERVER_BIND_SOUL = (int)ConnectServerReq.ReqType.BindSoul;
    public const int CONNECT_SERVER_BIND_AVATAR = (int)ConnectServerReq.ReqType.BindAvatar;
    public const int CONNECT_SERVER_BIND_ACCOUNT = (int)ConnectServerReq.ReqType.BindAccount;

    public enum ConnectResult {
        FAIL,
        OK_CONNECTED,
        OK_RECONNECTED,
        OK_SWITCHTOACCOUNT,
        FAIL_CLUSTER_SHUTDOWN,
        FAIL_FULL,
        FAIL_BUSY,
    }

    /// <summary>The entity that a connection is to be bound to, and the right to do so.</summary>
    public sealed record BindInfo(byte[] Auth, byte[] BinaryMailbox) {
        public bool IsCross { get; set; }
        public bool IsActive { get; set; }
    }

    readonly GameClient _gameClient = gameClient;
    readonly List<INetClient> replaced = [];
    INetClient? _client;
    int _connectAction;
    GateClientHandler? _handler;
    BindInfo? _bindInfo;
    ReconnectInfo? _reconnectInfo;

    /// <summary>The transport stands; the gate has accepted nothing yet.</summary>
    public event Action? ConnectedEvent;
    public event Action? ConnectFailEvent;
    public event Action? DisconnectEvent;
    public event Action? BindSoulSucceedEvent;
    public event Action? BindSoulFailedEvent;
    public event Action<ConnectResult>? ConnectResponseEvent;
    public event Action<BindInfo, int, OnlineInfo?>? BindAccountEvent;
    public event Action<BindInfo, int, OnlineInfo?>? BindAvatarEvent;
    public event Action<BindInfo, List<SoulGateInfo>?>? BindSoulEvent;

    /// <summary>The last player's channel. It outlives its connection until the next player comes.</summary>
    internal ChannelCS? Channel { get; set; }

    /// <summary>Stands for the newest connection; none once that was given up.</summary>
    internal object? Current => _handler;

    internal bool IsSoul => _connectAction == CONNECT_SERVER_BIND_SOUL;

    public void NewConnect(string ip, int port) => SetupClient(ip, port, CONNECT_SERVER_NEW_CONNECTION);

    public void ReConnect(string ip, int port, ReconnectInfo reconnectInfo) {
        _reconnectInfo = reconnectInfo;
        SetupClient(ip, port, CONNECT_SERVER_RE_CONNECTION);
    }

    public void BindSoulConnect(string ip, int port, BindInfo bindInfo) => BindConnect(ip, port, bindInfo, CONNECT_SERVER_BIND_SOUL);

    public void BindAvatarConnect(string ip, int port, BindInfo bindInfo) => BindConnect(ip, port, bindInfo, CONNECT_SERVER_BIND_AVATAR);

    public void BindAccountConnect(string ip, int port, BindInfo bindInfo) => BindConnect(ip, port, bindInfo, CONNECT_SERVER_BIND_ACCOUNT);

    void BindConnect(string ip, int port, BindInfo bindInfo, int connectAction) {
        _bindInfo = bindInfo;
        SetupClient(ip, port, connectAction);
    }

    public void SetupClient(string ip, int port, int connectAction) {
        Log.Info($"SetupClient, ip: {ip}, port: {port}, connectAction: {(ConnectServerReq.ReqType)connectAction}");
        _connectAction = connectAction;
        if (_client != null) replaced.Add(_client);
        var handler = _handler = new GateClientHandler(this, _gameClient);
        _client = Connecting.Begin(new ProtobufChannel(handler, KestrixFramework.EnableGateEncrypt), ip, port, e => {
            if (!IsCurrent(handler)) return;
            Log.Exception(e, $"connect to {ip}:{port} failed, message: ");
            ConnectFailEvent.Tell();
        });
    }

    /// <summary>Without callback, the connection is forgotten at once: nothing that it still brings counts.</summary>
    public void Disconnect(bool noCallBack) {
        CloseReplaced();
        if (noCallBack) _handler = null;
        if (_client != null) _ = CloseAsync(_client, noCallBack);
        _client = null;
    }

    /// <summary>Makes this the follower of another one, as if both were one.</summary>
    internal void TakeOver(GateClient before) {
        replaced.AddRange(before.replaced);
        if (before._client != null) replaced.Add(before._client);
        Channel = before.Channel;
        before.replaced.Clear();
        (before._client, before._handler) = (null, null);
    }

    internal void CloseReplaced() {
        foreach (INetClient client in replaced) _ = CloseAsync(client, true);
        replaced.Clear();
    }

    static async Task CloseAsync(INetClient client, bool noCallBack) {
        try {
            await client.DisconnectAsync(noCallBack).ConfigureAwait(false);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }

    /// <summary>Binds the open connection to an account.</summary>
    public void BindAccount(BindInfo bindInfo) {
        _connectAction = CONNECT_SERVER_BIND_ACCOUNT;
        _handler?.SendBindAccount(bindInfo);
    }

    public void BindAvatar(BindInfo bindInfo) {
        _connectAction = CONNECT_SERVER_BIND_AVATAR;
        _handler?.SendBindAvatar(bindInfo);
        Log.Info("SendBindAvatar");
    }

    public void SwitchToAccount() {
        Log.Info("SwitchToAccount");
        _handler?.SendSwitchToAccount();
    }

    // Called by the connection's handler, on the main thread.

    internal bool IsCurrent(GateClientHandler handler) => _handler == handler;

    internal void OnConnected(GateClientHandler handler) {
        ConnectedEvent.Tell();
        if (KestrixFramework.EnableGateEncrypt) handler.RequestEncryptToken();
        else OnServerConnected(handler);
    }

    /// <summary>The gate listens; says what the connection is for.</summary>
    internal void OnServerConnected(GateClientHandler handler) {
        Log.Info($"OnServerConnected, connect action: {(ConnectServerReq.ReqType)_connectAction}");
        switch (_connectAction) {
            case CONNECT_SERVER_NEW_CONNECTION: handler.SendConnectServer(); break;
            case CONNECT_SERVER_RE_CONNECTION: handler.SendReconnectServer(_reconnectInfo!); break;
            case CONNECT_SERVER_BIND_SOUL: handler.SendBindSoul(_bindInfo!); break;
            case CONNECT_SERVER_BIND_AVATAR: handler.SendBindAvatar(_bindInfo!); break;
            case CONNECT_SERVER_BIND_ACCOUNT: handler.SendBindAccount(_bindInfo!); break;
            default: throw new ArgumentOutOfRangeException(nameof(_connectAction), _connectAction, null);
        }
    }

    internal void OnDisconnected() => DisconnectEvent.Tell();

    internal void HandleConnectResponse(ConnectResult result) {
        bool connected = result is ConnectResult.OK_CONNECTED or ConnectResult.OK_RECONNECTED;
        if (connected) {
            CloseReplaced();
            LeaveWorldBefore();
        }
        if (IsSoul) {
            (connected ? BindSoulSucceedEvent : BindSoulFailedEvent).Tell();
            return;
        }
        if (result is ConnectResult.FAIL or ConnectResult.FAIL_FULL or ConnectResult.FAIL_BUSY) NotifyConnectionFailed(_connectAction);
        ConnectResponseEvent.Tell(result);
    }

    /// <summary>What earlier connections brought goes once a new one is accepted: the server sends anew what is still there.</summary>
    internal void LeaveWorldBefore() {
        if (!IsSoul) _gameClient.Clean(entity => entity.Source is GateClientHandler source && source != _handler && source.IsOf(this));
    }

    void NotifyConnectionFailed(int connectAction) {
        if (connectAction == CONNECT_SERVER_BIND_AVATAR) _gameClient.Listener?.OnAvatarBindFailed();
        if (connectAction == CONNECT_SERVER_BIND_ACCOUNT) _gameClient.Listener?.OnAccountBindFailed();
    }

    internal void HandleBindAccount(BindInfo bindInfo, int clusterId, OnlineInfo? onlineInfo) => BindAccountEvent.Tell(bindInfo, clusterId, onlineInfo);

    internal void HandleBindAvatar(BindInfo bindInfo, int clusterId, OnlineInfo? onlineInfo) => BindAvatarEvent.Tell(bindInfo, clusterId, onlineInfo);

    internal void HandleBindSoul(BindInfo bindInfo, List<SoulGateInfo>? gates) => BindSoulEvent.Tell(bindInfo, gates);
}
