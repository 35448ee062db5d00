using System.Runtime.CompilerServices;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// The client of a server in the same process. It has entities like any other; what only a real gate or service can do raises an error,
/// or does nothing when it was made without sound.
/// </summary>
public sealed class FakeClient : BaseGameClient {
    readonly MiniGate _miniGate;
    readonly bool _makeSound;

    public FakeClient(MiniGate miniGate, bool makeSound) {
        (_miniGate, _makeSound) = (miniGate, makeSound);
        IsRealClient = false;
    }

    /// <summary>The player's entity, once it is there.</summary>
    public ClientAvatarEntity? Player => _miniGate.Player;

    /// <summary>Enters the world. The player's figure arrives a few updates later.</summary>
    public override bool Start(bool startWithoutConnect) {
        _miniGate.SendToServer(new MessageNewConnection());
        return true;
    }

    /// <summary>Takes what the server has sent.</summary>
    public void Update() => _miniGate.NetworkClientTick();

    public override void Shutdown() => ShutdownChannelManager();

    T? Refuse<T>([CallerMemberName] string what = "") => _makeSound ? throw InProcess.Lacks(what) : default;

    public override void DisconnectAvatar(bool noDisconnectCallBack) => Refuse<object>();
    public override void DisconnectSoul(bool noDisconnectCallBack) => Refuse<object>();
    public override void ConnectGate() => Refuse<object>();
    public override bool ReconnectGate() => Refuse<bool>();
    public override bool ReconnectSoul() => Refuse<bool>();
    public override void VerifyWithSdk(string ticket, Action<bool> cb) => Refuse<object>();
    public override void VerifyWithoutSdk(string username, Action<bool> cb) => Refuse<object>();
    public override void FetchServerGateInfo(int from, int to, Action<List<ServerGateInfo>?> cb) => Refuse<object>();
    public override void ConnectServer(int clusterId, string[]? gateList) => Refuse<object>();
    public override void Bind(string id, byte[] auth, int clusterId, Action<RpcStatus, MicroResponse?>? cb) => Refuse<object>();
    public override void Unbind() => Refuse<object>();
    public override ulong CallServiceRaw(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) => Refuse<ulong>();
    public override void CallService<M, R>(
        string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) where R : default => Refuse<object>();
    public override ulong CallServiceExt<M>(
        string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) => Refuse<ulong>();
}
