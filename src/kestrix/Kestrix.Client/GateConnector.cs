using System.Globalization;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Logging;
using static Kestrix.Client.GateClient;

namespace Kestrix.Client;

/// <summary>Owns the main gate connection and, once the server asks for it, that of the soul. Chooses the gates and tells the listener.</summary>
public sealed class GateConnector {
    /// <summary>Gates of other clusters, for players who are sent there. All clients of the process share them.</summary>
    static readonly Dictionary<int, string[]> _crossClusterGate = [];

    /// <summary>
    /// So long a gate may take to bind an avatar that comes over a new connection. Nobody else watches over that: the game has been let in before.
    /// </summary>
    internal static TimeSpan BindTimeout { get; set; } = TimeSpan.FromSeconds(10);

    readonly GameClient _gameClient;
    readonly GateClient _gateClient;
    bool isOver;
    ulong bindTimer;
    GateClient? _soulClient;
    int _clusterId;
    string[] _gateList = [];
    int _selected;
    BindInfo? _soulBindInfo;
    List<SoulGateInfo>? _soulGates;

    public GateConnector(GameClient gameClient) {
        _gameClient = gameClient;
        _gateClient = new GateClient(gameClient);
        _gateClient.ConnectResponseEvent += OnConnectResponse;
        _gateClient.ConnectFailEvent += OnConnectFail;
        _gateClient.DisconnectEvent += () => {
            StopBindTimer();
            Listener?.OnGateDisconnected();
        };
        _gateClient.BindAccountEvent += OnBindAccount;
        _gateClient.BindAvatarEvent += OnBindAvatar;
        _gateClient.BindSoulEvent += OnBindSoul;
    }

    IGameClientListener? Listener => _gameClient.Listener;

    public void SetCrossGateList(int clusterId, string[] addrs) => _crossClusterGate[clusterId] = addrs;

    public void ConnectGate(int clusterId, string[] gateList) {
        Enter(clusterId, gateList);
        ConnectSelected(_gateClient.NewConnect);
    }

    public void ConnectGateBindAvatar(int clusterId, string[] gateList, BindInfo bindInfo) {
        Enter(clusterId, gateList);
        ConnectSelected((ip, port) => ConnectToBind(ip, port, bindInfo));
    }

    void ConnectToBind(string ip, int port, BindInfo bindInfo) {
        _gateClient.BindAvatarConnect(ip, port, bindInfo);
        bindTimer = TimerManager.Instance.AddTimeout(BindTimeout, id => {
            if (id != bindTimer) return;
            bindTimer = 0;
            Log.Error($"the gate at {ip}:{port} takes no avatar");
            _gateClient.Disconnect(true);
            Listener?.OnGateConnectFailed(GateConnectFailReason.NetworkError);
        });
    }

    void StopBindTimer() {
        if (bindTimer != 0) TimerManager.Instance.RemoveTimer(bindTimer);
        bindTimer = 0;
    }

    void Enter(int clusterId, string[] gateList) {
        _clusterId = clusterId;
        _gameClient.ClusterId = clusterId;
        _gateList = gateList;
    }

    /// <summary>False when the server has not said yet how to come back.</summary>
    public bool ReconnecetGate() {
        if (_gameClient.ReconnectInfo is not { } info) {
            Log.Warn("no reconnet info");
            return false;
        }
        ConnectSelected((ip, port) => _gateClient.ReConnect(ip, port, info));
        return true;
    }

    void ConnectSelected(Action<string, int> connect) {
        StopBindTimer();
        if (isOver) return;
        if (_gateList.Length > 0 && GetSelectedGate() is ({ } ip, var port)) {
            connect(ip, port);
            return;
        }
        // A wrong address fails like one where nobody answers: later, and heard by the listener.
        Log.Error($"no gate address of the form host:port in cluster {_clusterId}: {string.Join(", ", _gateList)}");
        IOManager.Instance.ExecuteAsync(() => Listener?.OnGateConnectFailed(GateConnectFailReason.NetworkError));
    }

    /// <summary>Chooses one of the cluster's gates, and says its address and port; none for a text that is no address.</summary>
    public (string? Ip, int Port) GetSelectedGate() {
        _selected = Random.Shared.Next(_gateList.Length);
        string address = _gateList[_selected];
        int colon = address.LastIndexOf(':');
        bool hasPort = ushort.TryParse(address.AsSpan(colon + 1), NumberStyles.None, CultureInfo.InvariantCulture, out ushort port);
        return colon > 0 && hasPort ? (address[..colon].Trim('[', ']'), port) : default;
    }

    void OnConnectResponse(ConnectResult result) {
        StopBindTimer();
        switch (result) {
            case ConnectResult.OK_CONNECTED or ConnectResult.OK_RECONNECTED: Listener?.OnGateConnected(); break;
            case ConnectResult.OK_SWITCHTOACCOUNT: Listener?.OnSwitchToAccount(); break;
            case ConnectResult.FAIL_CLUSTER_SHUTDOWN: Listener?.OnGateConnectFailed(GateConnectFailReason.ClusterShutdown); break;
            case ConnectResult.FAIL_FULL: Listener?.OnGateConnectFailed(GateConnectFailReason.Full); break;
            case ConnectResult.FAIL_BUSY: Listener?.OnGateConnectFailed(GateConnectFailReason.Busy); break;
            default: Listener?.OnGateConnectFailed(GateConnectFailReason.Unknown); break;
        }
    }

    void OnConnectFail() {
        StopBindTimer();
        Log.Info($"Connect to gate: {_gateList[_selected]} fail");
        Listener?.OnGateConnectFailed(GateConnectFailReason.NetworkError);
    }

    public void OnBindAccount(BindInfo bindInfo, int clusterId, OnlineInfo? onlineInfo) {
        if (clusterId != _clusterId) {
            Listener?.OnAccountBindFailed();
            return;
        }
        Log.Info("OnBindAccount, old cluster");
        _gateClient.BindAccount(bindInfo);
    }

    /// <summary>The player goes on as an avatar: on this connection, or on one to the avatar's cluster.</summary>
    public void OnBindAvatar(BindInfo bindInfo, int clusterId, OnlineInfo? onlineInfo) {
        Log.Info($"OnBindAvatar, old cluser {_clusterId} new cluster {clusterId}");
        if (clusterId == _clusterId) {
            if (LeaveAccount()) _gateClient.BindAvatar(bindInfo);
        } else if (_crossClusterGate.GetValueOrDefault(clusterId) is { Length: > 0 } gates) {
            if (!LeaveAccount()) return;
            _gateClient.Disconnect(true);
            _gameClient.Unbind();
            bindInfo.IsCross = true;
            ConnectGateBindAvatar(clusterId, gates, bindInfo);
        } else {
            Log.Error($"BindAvatar to cross cluser {clusterId}, but no gatelist");
            Listener?.OnAvatarBindFailed();
        }
    }

    /// <summary>The same after a login through the micro-service gate; always on a new connection.</summary>
    public void BindAvatarInternal(BindInfo bindInfo, int clusterId, OnlineInfo? onlineInfo) {
        if (clusterId != _clusterId) {
            Listener?.OnAvatarBindFailed();
            return;
        }
        Log.Info("OnBindAvatar, old cluster");
        if (LeaveAccount()) ConnectSelected((ip, port) => ConnectToBind(ip, port, bindInfo));
    }

    /// <summary>False when the game, which hears of it, has gone elsewhere: its new connection is for something else.</summary>
    bool LeaveAccount() {
        object? connection = _gateClient.Current;
        _gameClient.NotifyBindAvatar();
        return _gateClient.Current == connection;
    }

    public void OnBindSoul(BindInfo bindInfo, List<SoulGateInfo>? gates) {
        if (gates is not { Count: > 0 }) {
            Log.Error("OnBindSoul, but no gate found");
            return;
        }
        _gameClient.NotifyBindSoul();
        (_soulBindInfo, _soulGates) = (bindInfo, gates);
        BindSoulImpl(bindInfo, gates);
    }

    public bool ReconnectSoul() {
        if (_soulBindInfo == null || _soulGates == null) {
            Log.Info("try to bind soul failed");
            return false;
        }
        BindSoulImpl(_soulBindInfo, _soulGates);
        return true;
    }

    void BindSoulImpl(BindInfo bindInfo, List<SoulGateInfo> gates) {
        if (isOver) return;
        SoulGateInfo gate = gates[Random.Shared.Next(gates.Count)];
        Log.Info($"OnBindSoul, {string.Concat(gates.Select(gate => $"[ip: {gate.PublicIp}, port: {gate.PublicPort}]"))}");
        var soul = new GateClient(_gameClient);
        // Only the newest soul connection is heard. Those before close when it is clear what becomes of this one.
        if (_soulClient != null) soul.TakeOver(_soulClient);
        _soulClient = soul;
        soul.ConnectedEvent += () => Listener?.OnSoulConnected();
        soul.ConnectFailEvent += () => {
            soul.CloseReplaced();
            Listener?.OnSoulConnectFailed();
        };
        soul.DisconnectEvent += () => Listener?.OnSoulDisconnected();
        soul.BindSoulSucceedEvent += () => Log.Info("OnBindSoulSucceed");
        soul.BindSoulFailedEvent += () => {
            soul.CloseReplaced();
            Log.Info("OnBindSoulFailed");
            Listener?.OnSoulBindFailed();
        };
        soul.BindSoulConnect(gate.PublicIp ?? "", gate.PublicPort, bindInfo);
    }

    public void SwitchToAccount() => _gateClient.SwitchToAccount();

    public void DisconnectAvatar(bool noDisconnectCallBack) {
        StopBindTimer();
        _gateClient.Disconnect(noDisconnectCallBack);
    }

    public void DisconnectSoul(bool noDisconnectCallBack) => _soulClient?.Disconnect(noDisconnectCallBack);

    internal void Start() => isOver = false;

    /// <summary>A game may end its client while a gate sends it elsewhere: no connection is opened any more.</summary>
    public void Shutdown() {
        isOver = true;
        DisconnectAvatar(false);
        DisconnectSoul(false);
    }
}
