using Kestrix.Client;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.Core.Platform;
using Kestrix.Logging;
using Kestrix.Net;
using MessagePack;

namespace Kestrix.ClientForEngine;

/// <summary>
/// A game's way to its servers. <see cref="Initialize(bool, NetworkProviderType, KcpConfig?, LogLevel, LogType)"/> once, make one of these for every
/// attempt to get in,
/// subscribe to its events, then InitNetwork, Verify…, ConnectToServer, SendMsg. <see cref="PollOnce"/> each frame: everything that has
/// arrived is delivered there. All on the main thread.
/// </summary>
public sealed partial class VexmoorClient : IDisposable {
    /// <summary>The accounts and avatars that servers create find their facade here.</summary>
    static readonly Dictionary<IGameClient, VexmoorClient> _gameClients = [];
    static NetworkProviderType s_currentNetworkType = NetworkProviderType.Default;

    readonly GameClient _gameClient;
    readonly GameClientListener listener;
    ClientAccount? _account;
    ClientAvatar? _avatar;
    MixedLoginToken? _mixedLoginToken;
    bool _isGameClientStarted;

    public static void Initialize(bool enableGateEncrypt, LogLevel logLevel, LogType logType) =>
        Initialize(enableGateEncrypt, NetworkProviderType.Default, null, logLevel, logType);

    public static void Initialize(bool enableGateEncrypt, NetworkProviderType networkProviderType, LogLevel logLevel, LogType logType) =>
        Initialize(enableGateEncrypt, networkProviderType, null, logLevel, logType);

    /// <summary>Starts the framework, for the whole process.</summary>
    public static void Initialize(bool enableGateEncrypt, NetworkProviderType networkProviderType, KcpConfig? kcpConfig, LogLevel logLevel, LogType logType) {
        var options = new FrameworkOptions(null) {
            EnableGateEncrypt = enableGateEncrypt,
            NetworkProvider = Enum.IsDefined(networkProviderType) ? Provider(networkProviderType, kcpConfig) : null,
        };
        options.LogManagerInitOptions.LogType = logType;
        options.LogManagerInitOptions.LogLevel = logLevel;
        KestrixFramework.Initialize(options);
        GameClient.RegisterDefaultMessagePackFormatterResolver();
        Log.Info("DrovikClient Start");
        s_currentNetworkType = networkProviderType;
        s_isSwitchingNetwork = false; // a switch that the last shutdown cut off never ends
        KestrixFramework.Start();
    }

    static INetworkProvider Provider(NetworkProviderType type, KcpConfig? kcpConfig) => type switch {
        NetworkProviderType.Default => new DefaultNetworkProvider(false),
        NetworkProviderType.KcpDefault => new KcpNetworkProvider(kcpConfig),
        _ => throw new ArgumentException("Unsupported network type"),
    };

    public static void Uninitialize() {
        foreach (VexmoorClient left in _gameClients.Values.ToArray()) Calls.Safely(left.Dispose);
        KestrixFramework.Shutdown();
        Log.Info("DrovikClient Shutdown.");
    }

    /// <summary>Delivers some of what has arrived. 0 means that nothing is left.</summary>
    public static int PollOnce() => KestrixFramework.PollOnceWithoutSleep();

    public VexmoorClient(string[] microGateList) {
        if (!KestrixFramework.ClientRuntimePreCheck()) throw new InvalidOperationException("client runtime pre check failed");
        MicroGateList = microGateList;
        _gameClient = new GameClient.Builder().SetMicroGateList(microGateList).SetIgnorePropertyNotFoundError(false).Build();
        listener = new GameClientListener(this, _gameClient);
        _gameClient.Listener = listener;
        _gameClient.SetOnPushCallback(OnMicroServicePush);
        _gameClients[_gameClient] = this;
    }

    public bool IsDisposed { get; private set; }

    // Where the last ConnectToServer went.
    public int ClusterId { get; private set; }
    public string? ClusterName { get; private set; }
    public string[]? GameGateList { get; private set; }

    public string[] MicroGateList { get; }

    /// <summary>False after a kick-out or a connect that took too long. The game may set it back.</summary>
    public bool InternalAllowReconnect { get; set; } = true;

    /// <summary>Whether <see cref="ReconnectToServer"/> may work.</summary>
    public bool AllowReconnect => InternalAllowReconnect && _gameClient.ReconnectInfo != null;

    public bool AllowSendMsg => !IsDisposed && (_account != null || _avatar != null);

    public bool IsInitNetworkInProgress => listener.IsInitNetworkInProgress;

    internal ClientAvatar? Avatar => _avatar;

    /// <summary>Connects the micro-service gate. The callback runs once: on success, or after so many failures.</summary>
    public void InitNetwork(int retryCount, Action<NetworkStatus>? callback) {
        if (!IsDisposed && StartGameClient()) listener.InitNetwork(retryCount, callback);
        else callback.Answer(NetworkStatus.Failed);
    }

    /// <summary>Logs in with a ticket of the platform's SDK.</summary>
    public void VerifyWithSDK(string ticket, OnVerify? cb) {
        ObjectDisposedException.ThrowIf(IsDisposed, this);
        if (StartGameClient()) listener.VerifyWithSDK(ticket, cb);
        else Calls.Answer(() => cb.Each(one => one(false, null)));
    }

    /// <summary>Logs in by name, where that is allowed: see <see cref="LoginAgent.AllowLoginByName"/>.</summary>
    public void VerifyWithoutSDK(string username, OnVerify? cb) {
        ObjectDisposedException.ThrowIf(IsDisposed, this);
        if (StartGameClient()) listener.VerifyWithoutSDK(username, cb);
        else Calls.Answer(() => cb.Each(one => one(false, null)));
    }

    bool StartGameClient() => _isGameClientStarted = _isGameClientStarted || _gameClient.Start(false);

    /// <summary>What the login service has handed out; none before there is an account.</summary>
    public MixedLoginToken? GetLoginToken() =>
        _mixedLoginToken ??= _account?.GameClient.Token is { } token ? MessagePackSerializer.Deserialize<MixedLoginToken?>(token) : null;

    public void SetCrossGateList(int clusterId, string[] addrs) => _gameClient.SetCrossGateList(clusterId, addrs);

    /// <summary>Sends a typed game message to the player's entity on the server.</summary>
    public void SendMsg(uint dwMsgId, ReadOnlyMemory<byte> oBody) {
        ObjectDisposedException.ThrowIf(IsDisposed, this);
        if (_avatar != null) _avatar.SendRpcMessage(dwMsgId, oBody.Span);
        else if (_account != null) _account.CallServer("EZAdaptorCS", dwMsgId, oBody);
        else throw new InvalidOperationException("no account or avatar initialized");
    }

    /// <summary>Calls a micro service, with request and reply as MessagePack bytes. Returns the request's number, 0 if it was not sent.</summary>
    public ulong CallService(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null) {
        ObjectDisposedException.ThrowIf(IsDisposed, this);
        if (!_isMsGateConnected) Log.Warn("micro client gate is not ready");
        return _gameClient.CallServiceRaw(serviceName, methodName, request, callback, options, routeOptions);
    }

    void OnMicroServicePush(BaseEntity entity, OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters) {
        if (!IsDisposed && (entity == _account || entity == _avatar))
            OnMicroServiceMsgReceived.Each((ctx, method, parameters), static (one, push) => one(push.ctx, push.method, push.parameters));
    }

    /// <summary>The end. Nothing is heard of this client any more; a new attempt takes a new one.</summary>
    public void Dispose() {
        if (IsDisposed) return;
        IsDisposed = true;
        StopConnectTimer();
        EndSwitching();
        connectRun++;
        ClearEvents();
        _isConnectingMsGate = _isConnectingGate = _isMsGateConnected = false;
        _avatar?.Destroy();
        _avatar = null;
        _account?.Destroy();
        _account = null;
        _gameClient.CleanAllEntities();
        try {
            listener.Dispose(); // the game hears that its InitNetwork is over
        } finally {
            _gameClient.DisconnectGameGate(true); // what has arrived by now must not bring the player back
            _gameClient.Shutdown();
            _gameClients.Remove(_gameClient);
        }
    }
}
