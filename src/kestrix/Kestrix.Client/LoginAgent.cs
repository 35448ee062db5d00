using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.Client;

/// <summary>The steps before the game gate: proves who the player is, and finds the servers.</summary>
public sealed partial class LoginAgent(GameClient gameClient) {
    /// <summary>What the service says of somebody whom the operator lets in no more.</summary>
    public const string Banned = "she is banned";

    static readonly string[] serverFields = ["clusterId", "clusterName", "status", "addrs", "custom", "startTime"];

    readonly GameClient _gameClient = gameClient;
    readonly List<ServerInfo> _staticServerInfos = [];
    bool _useMsDirService;
    int logins, tokenOf; // which of them the token is of

    /// <summary>
    /// Whether a player may log in by a bare name. Only for practice gates and the host inside this process: what players get leaves it off.
    /// </summary>
    public static bool AllowLoginByName { get; set; }

    /// <summary>Why the service has refused the last login; none when it let the player in or didn't answer.</summary>
    public string? Refusal { get; private set; }

    /// <summary>With a ticket of the platform's SDK.</summary>
    public void VerifyWithSdk(string ticket, Action<bool> callback) {
        int login = ++logins;
        _gameClient.CallService<VerifyWithSdkRequest, VerifyWithSdkResponse>(
            ClientServiceNames.LOGIN_SERVICE, "verifySdk", new VerifyWithSdkRequest { Ticket = ticket },
            (status, response) => Verified("verifyWithSdk", login, status, response, response?.Token, callback));
        Log.Info("VerifyWithSdk");
    }

    public void VerifyWithoutSdk(string username, Action<bool> callback) {
        if (!AllowLoginByName) {
            Log.Error($"a login by bare name is switched off ({nameof(LoginAgent)}.{nameof(AllowLoginByName)})");
            IOManager.Instance.ExecuteAsync(() => callback(false)); // like a refusal of the service
            return;
        }
        int login = ++logins;
        _gameClient.CallService<VerifyWithoutSdkRequest, VerifyWithoutSdkResponse>(
            ClientServiceNames.LOGIN_SERVICE, "verifyWithoutSdk", new VerifyWithoutSdkRequest { Username = username },
            (status, response) => Verified("verifyWithoutSdk", login, status, response, response?.Token, callback));
        Log.Info("VerifyWithoutSdk");
    }

    void Verified(string call, int login, RpcStatus status, MicroResponse? response, byte[]? token, Action<bool> callback) {
        bool success = ServiceUtil.IsResponseOk(status, response, out string message);
        if (success && token == null) (success, message) = (false, "the service sent no token");
        Refusal = success || status != RpcStatus.SUCCESS || response == null ? null : message;
        if (success) {
            if (login > tokenOf) (_gameClient.Token, tokenOf) = (token, login); // replies may overtake each other
            Log.Info($"token length: {token!.Length}");
        } else {
            Log.Error($"LoginAgent {call} to LoginService failed: {message}");
        }
        callback(success);
    }

    public void AddStaticServerInfos(int clusterId, string clusterName, string[] addrs) =>
        _staticServerInfos.Add(new ServerInfo { ClusterId = clusterId, ClusterName = clusterName, Status = "ready", Addrs = addrs });

    /// <summary>Whether the list of servers comes from the directory service, not from this client's own.</summary>
    public void UseMsDirService(bool flag) => _useMsDirService = flag;

    public void GetServerInfos(int from, int to, Action<List<ServerGateInfo>?> callback) {
        if (!_useMsDirService) {
            callback(Convert([.. _staticServerInfos]));
            return;
        }
        var request = new GetServerInfosRequest { From = from, To = to, Fields = serverFields };
        _gameClient.CallService<GetServerInfosRequest, GetServerInfosResponse>(
            ClientServiceNames.DIRECTORY_SERVICE, "getServerInfos", request, (status, response) => {
            if (ServiceUtil.IsResponseOk(status, response, out _)) {
                callback(Convert(response!.Servers));
            } else {
                Log.Error("getServerInfos failure, timeout");
                callback(null);
            }
        });
    }

    static List<ServerGateInfo>? Convert(ServerInfo[]? servers) {
        if (servers == null) {
            Log.Error("LoginAgent get empty ServerList");
            return null;
        }
        Log.Info($"Found ServerList: {string.Join("; ", (object[])servers)}");
        return [.. servers.Where(server => server != null)
            .Select(server => new ServerGateInfo(server.ClusterId, server.ClusterName, server.Status, server.Addrs))];
    }

    /// <summary>Connects to the first server of this client's own list.</summary>
    public void ConnectToGate() {
        if (Convert([.. _staticServerInfos]) is [{ } first, ..]) {
            ConnectServer(first.ClusterId, first.Endpoints);
            return;
        }
        Log.Error("no server gate info found");
        throw new InvalidOperationException("no server gate info found");
    }

    public void ConnectServer(int clusterId, string[]? gateList) {
        if (gateList == null) Log.Error("no gateList found");
        else _gameClient.GateConnector.ConnectGate(clusterId, gateList);
    }
}
