/*
 * Puts login, game connections and service calls behind one object: logins go to the login agent,
 * game connections to the gate connector, and service calls to the invoker of the micro-service
 * agent. Resolvers are registered before the framework starts, then come the lists and waits, then
 * Start, which makes the micro-service agent; a service call before that throws. Bind and Unbind
 * are themselves service calls to SERVICE_NAME. ReconnectGate, ReconnectSoul and
 * DisconnectGameGate also remove entities, while DisconnectAvatar and DisconnectSoul only pass the
 * call on.
 */
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using Kestrix.Logging;
using KestrixClient.Resolvers;
using KestrixCommon.Resolvers;
using KestrixGameHost.Resolvers;
using MessagePack;
using MessagePack.Resolvers;

namespace Kestrix.Client;

/// <summary>A client with its two gates: the game gate carries the player's entities, the micro-service gate all calls of services.</summary>
public sealed partial class GameClient : BaseGameClient {
    /// <summary>The micro-service gate itself, as a service.</summary>
    public const string SERVICE_NAME = "KestrixGate";

    /// <summary>
    /// Static, so every Unbind hands over the same delegate. Without a connection it runs too, with
    /// NO_CONNECTION and a null response, so it must cope with both.
    /// </summary>
    static readonly Action<RpcStatus, MicroResponse?> unbound = (status, response) => {
        if (ServiceUtil.IsResponseOk(status, response, out string message)) Log.Info("unbind success");
        else Log.Error($"unbind failure {status} msg: {message}");
    };

    readonly LoginAgent _loginAgent;
    readonly AddressSelector _gateSelector = new();
    uint[] _backoffTimes = [];
    /// <summary>
    /// Null until Start makes it. Shutdown stops it but keeps the reference, so Invoker throws only
    /// for a client that was never started.
    /// </summary>
    MicroClientGateAgent? _microClientGateAgent;

    /// <summary>
    /// Both helpers receive a client that is still being built. GateConnector is null while
    /// LoginAgent is constructed, so that constructor must not reach for it.
    /// </summary>
    public GameClient() {
        _loginAgent = new LoginAgent(this);
        GateConnector = new GateConnector(this);
    }

    public GateConnector GateConnector { get; }

    /// <summary>Before the framework starts. The first resolver that knows a type serves it.</summary>
    public static void RegisterDefaultMessagePackFormatterResolver() {
        // The order decides who serves a type that two resolvers know: the generated ones come
        // before the general StandardResolverExt, which would otherwise win with its own format.
        IFormatterResolver[] resolvers = [
            KestrixClientGeneratedResolver.Instance, KestrixCommonGeneratedResolver.Instance, KestrixGameHostGeneratedResolver.Instance,
            KestrixResolver.Instance, StandardResolverExt.Instance
        ];
        foreach (IFormatterResolver resolver in resolvers) KestrixFramework.RegisterMessagePackFormatterResolver(resolver);
        // Comes after the loop, so that the framework counts MessagePack as ready only when all
        // five resolvers are registered.
        KestrixFramework.SetMessagePackInitialized();
    }

    public void SetGateList(IEnumerable<string> gateList) => _gateSelector.AddRange(gateList);

    public void AddStaticServerInfo(int clusterId, string clusterName, string[] addrs) => _loginAgent.AddStaticServerInfos(clusterId, clusterName, addrs);

    public void SetCrossGateList(int clusterId, string[] addrs) => GateConnector.SetCrossGateList(clusterId, addrs);

    /// <summary>From the next start on.</summary>
    public void SetBackoffReconnectTimes(uint[] backoffTimes) => _backoffTimes = backoffTimes;

    public void UseMsDirService(bool flag) => _loginAgent.UseMsDirService(flag);

    /// <summary>Makes the agent of the micro-service gate and lets it connect. The listener must be set by now.</summary>
    public override bool Start(bool startWithoutConnect) {
        // Checked before anything is made or stopped, so a false result leaves a running agent as
        // it was. With startWithoutConnect the key isn't looked at and Start goes on.
        if (!startWithoutConnect && KestrixFramework.EnableGateEncrypt && !Utils.IsGateKeyReadable()) return false;
        Log.Info($"Use MicroGateList {string.Join(", ", Enumerable.Range(0, (int)_gateSelector.Count).Select(i => _gateSelector[i]))}");
        // The new agent is complete before the old one is stopped; if its constructor throws, the
        // field still holds the old one. The lambda lets the agent supply the listener for its
        // invoker, which is made with this client.
        var agent = new MicroClientGateAgent(_gateSelector, listener => new MicroInvoker(false, listener, this), Listener, _backoffTimes);
        _microClientGateAgent?.Stop();
        _microClientGateAgent = agent;
        GateConnector.Start();
        // With startWithoutConnect the agent exists but isn't started. Service calls then don't
        // throw; they report NO_CONNECTION as long as the agent isn't connected.
        if (!startWithoutConnect) agent.Start();
        return true;
    }

    public override void Shutdown() {
        Log.Info("Shutdown GateConnector");
        _microClientGateAgent?.Stop();
        ShutdownChannelManager();
        GateConnector.Shutdown();
    }

    /// <summary>Why the login service has refused the player; none when it let her in or didn't answer.</summary>
    public string? Refusal => _loginAgent.Refusal;

    public override void VerifyWithSdk(string ticket, Action<bool> cb) => _loginAgent.VerifyWithSdk(ticket, cb);

    public override void VerifyWithoutSdk(string username, Action<bool> cb) => _loginAgent.VerifyWithoutSdk(username, cb);

    public override void FetchServerGateInfo(int from, int to, Action<List<ServerGateInfo>?> cb) => _loginAgent.GetServerInfos(from, to, cb);

    public override void ConnectGate() => _loginAgent.ConnectToGate();

    public override void ConnectServer(int clusterId, string[]? gateList) => _loginAgent.ConnectServer(clusterId, gateList);

    /// <summary>From the avatar back to the account, on the same connection.</summary>
    public void SwitchToAccount() => GateConnector.SwitchToAccount();

    /// <summary>
    /// The old connections are closed without callbacks and the avatar's entities removed before
    /// the connector tries again, so the listener doesn't take the deliberate close for a lost
    /// connection.
    /// </summary>
    public override bool ReconnectGate() {
        DisconnectGameGate(true);
        return GateConnector.ReconnecetGate();
    }

    /// <summary>
    /// Unlike ReconnectGate this closes nothing itself. It removes only the soul's entities, and
    /// leaves the avatar's side alone.
    /// </summary>
    public override bool ReconnectSoul() {
        CleanSoulEntitites();
        return GateConnector.ReconnectSoul();
    }

    /// <summary>
    /// Closes both game connections first and cleans the avatar's entities last. The micro-service
    /// gate stays up, so service calls go on working.
    /// </summary>
    public void DisconnectGameGate(bool noCallback) {
        DisconnectAvatar(noCallback);
        DisconnectSoul(noCallback);
        CleanAvatarEntities();
    }

    public override void DisconnectAvatar(bool noDisconnectCallBack) => GateConnector.DisconnectAvatar(noDisconnectCallBack);

    public override void DisconnectSoul(bool noDisconnectCallBack) => GateConnector.DisconnectSoul(noDisconnectCallBack);

    /// <summary>Whether the micro-service gate is there, or comes back with the next attempt.</summary>
    public Task<bool> ReconnectMsGate(bool closeCurrent) {
        if (closeCurrent) DisconnectMsGate(true);
        // Before the first Start there is no agent, and the answer is a finished task with false
        // instead of an exception.
        return _microClientGateAgent?.ReconnectIfClosedImmediatly() ?? Task.FromResult(false);
    }

    public void DisconnectMsGate(bool noCallback) => _microClientGateAgent?.Disconnect(noCallback);

    /// <summary>The player is nowhere any more: nothing of the world stays behind.</summary>
    public void CleanAllEntities() {
        Log.Info("Cleanup All Entities");
        CleanAvatarEntities(); // first, while what is around them is still there
        Clean(_ => true);
    }

    internal void NotifyBindAvatar() {
        Calls.Safely(() => Listener?.OnBindAvatar()); // the gate waits for the steps that follow
        CleanAvatarEntities();
    }

    internal void NotifyBindSoul() => CleanSoulEntitites();

    /// <summary>
    /// An ordinary service call, so it needs a started client. Without a connection the callback
    /// gets NO_CONNECTION, and nothing is queued for a later connection.
    /// </summary>
    public override void Bind(string id, byte[] auth, int clusterId, Action<RpcStatus, MicroResponse?>? cb) =>
        CallService(SERVICE_NAME, "bind", new ClientBindRequest { Id = id, Auth = auth, ClusterId = clusterId }, cb);

    public override void Unbind() => CallService(SERVICE_NAME, "unbind", new ClientUnbindRequest(), unbound);

    protected override void OnBindAvatarInternal(string username, LoginInfo loginInfo) {
        // The auth bytes are one MessagePack array of two elements, the username first and the
        // login's auth second. Order and count are part of the format that the receiver reads.
        byte[] auth = MessagePackSerializer.Serialize(new[] { username, loginInfo.Auth });
        // A login without a mailbox gives an empty array, and in the next line one without online
        // info gives cluster 0, while the null online info itself is passed on.
        var player = new GateClient.BindInfo(auth, loginInfo.BinaryMailbox ?? []);
        GateConnector.BindAvatarInternal(player, loginInfo.OnlineInfo?.ClusterId ?? 0, loginInfo.OnlineInfo);
    }

    /// <summary>
    /// Returns 0 when there was no invoker to send with. The callback still hears of it, so a
    /// caller that handles both would handle the failure twice.
    /// </summary>
    public override ulong CallServiceRaw(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) =>
        Invoker(callback)?.CallServiceRaw(serviceName, methodName, request, callback, options, routeOptions, ctx) ?? 0;

    /// <summary>
    /// The default constraint is needed in the override: without it the compiler would read R? as
    /// Nullable&lt;R&gt; and the signature would no longer match the base method.
    /// </summary>
    public override void CallService<M, R>(
        string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) where R : default =>
        Invoker(callback)?.CallService(serviceName, methodName, request, callback, options, routeOptions, ctx);

    public override ulong CallServiceExt<M>(
        string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) =>
        Invoker(callback)?.CallServiceExt(serviceName, methodName, request, callback, options, routeOptions, ctx) ?? 0;

    /// <summary>Without a connection there is none, and the callback hears that in a later poll.</summary>
    MicroInvoker? Invoker<R>(Action<RpcStatus, R?>? callback) {
        // A missing agent means Start was not called, which is a mistake of the caller and throws.
        // A lost connection is an expected state and goes to the callback below.
        if (_microClientGateAgent == null) throw new InvalidOperationException("should not happen");
        if (_microClientGateAgent.Connected) return _microClientGateAgent.Invoker;
        Log.Error("micro client gate invoker is not available");
        // Deferred so that the callback never runs inside the call that caused it. The caller gets
        // its return value first and can finish its own bookkeeping.
        IOManager.Instance.ExecuteAsync(() => callback.Tell(RpcStatus.NO_CONNECTION, default));
        return null;
    }
}
