using Kestrix.Common.Micro.Internal;

namespace Kestrix.Common.Micro;

/// <summary>The game host's way to micro services: it says which game server it is, and asks the gate who players are.</summary>
public sealed partial class ServerMicroInvoker(IMicroClientListener listener, IMicroPushDispatcher dispatcher) : MicroInvoker(true, listener, dispatcher) {
    public const string SERVICE_NAME = "KestrixGate";

    static readonly Action<RpcStatus, MicroResponse?> unbound = (_, _) => { };

    public void Bind(string gameId, int clusterId, Action<RpcStatus, MicroResponse?>? callback) =>
        CallService(SERVICE_NAME, "bind", new ServerBindRequest { GameId = gameId, ClusterId = clusterId }, callback, null, null, null);

    public void Unbind() => CallService(SERVICE_NAME, "unbind", new ServerUnbindRequest(), unbound, null, null, null);

    public void GetAuth(string id, Action<RpcStatus, GetAuthResponse?>? callback) =>
        CallService(SERVICE_NAME, "getAuth", new GetAuthRequest { Id = id }, callback, null, null, null);
}
