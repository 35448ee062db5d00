using System.Globalization;
using Engine;
using Kestrix.ClientForEngine;
using TQ5.EdgeGuard;
using Vexmoor;

namespace Client.Net;

// Getting in: the gate of the services first, there the player's ticket is looked at, then the game server.
public sealed partial class NW_VUVNetworkManager {
    public const int
        CONNECT_SUCCESS_REASON = 0, CONNECT_FAILED_REASON = 7, KICK_OUT_REASON = 8,
        CONNECT_MICRO_SUCCESS_REASON = 100, CONNECT_MICRO_FAILED_REASON = 101, RECONNECT_COUNT_MAX = 3;

    const int ConnectMs = 10000, ReconnectMs = 20000, Tries = 3;

    /// <summary>How a login ended: with a token, or with what was in the way.</summary>
    delegate void LoginEnd(byte[]? token, GateConnectFailedReason failure);

    string[]? m_kGameServerAddress, m_kMicroServerAddress;
    int m_iClusterId;
    string m_kClusterName = "", m_kToken = "", m_kAccount = "";
    bool m_bIsFirstConnectKCP, m_bInitMicroNetWork, m_bInitGameNetWork;      // the last two are down while a connect is under way
    bool m_bLoginWithSDK;
    int reConnectCount;

    /// <summary>The ticket of the platform that the next login shows.</summary>
    public void SetToken(string strToken) => m_kToken = strToken;

    public void SetAccount(string strAccount) => m_kAccount = strAccount;

    /// <summary>Connects to the services and logs in there. The callback gets the login's token, or none when it failed.</summary>
    public void ConnectToMicroServer(string[]? strMicroServerAddress, Action<byte[]?>? callBack, bool isAutoConnectServer) {
        if (!m_bInitMicroNetWork) return;
        m_bIsFirstConnectKCP = m_bInitEnableKCP;
        m_kMicroServerAddress = Guard.Filter(strMicroServerAddress);
        m_kConnectMicroCallback = callBack;
        (m_iCurrentConnectResult, m_iCurrentMicroConnectResult) = (CONNECT_SUCCESS_REASON, CONNECT_MICRO_SUCCESS_REASON);
        var client = Renew();
        if (client == EngineClient) m_bInitGameNetWork = !isAutoConnectServer;
        LogIn(client, Tries, (token, _) => {
            bool goesOn = isAutoConnectServer && client == EngineClient;
            if (goesOn && token == null) m_bInitGameNetWork = true;
            callBack.Tell(token);
            if (goesOn && token != null && client == EngineClient) EnterGame(client);
        });
    }

    /// <summary>Connects to a game server. Without a login, that comes first, at the services of last time.</summary>
    public void ConnectToGameServer(string[]? strGameServerAddress, string clusterId, string clusterName) {
        if (!m_bInitGameNetWork || !m_bInitMicroNetWork) return;
        m_iClusterId = int.Parse(clusterId, NumberStyles.Integer, CultureInfo.InvariantCulture);
        (m_kGameServerAddress, m_kClusterName, reConnectCount) = (Guard.Filter(strGameServerAddress), clusterName, 0);
        if (EngineClient is { } client) {
            client.InternalAllowReconnect = true;
            client.OnGateConnected -= OnGateReconnected;
            client.OnGateConnected -= OnGateConnected;
            client.OnGateConnected += OnGateConnected;
            EnterGame(client);
            return;
        }
        m_bInitGameNetWork = false;
        try { ConnectToMicroServer(m_kMicroServerAddress, m_kConnectMicroCallback, true); } catch {
            m_bInitGameNetWork = true;
            throw;
        }
    }

    void EnterGame(VexmoorClient client) {
        m_bInitGameNetWork = false;
        try { client.ConnectToServer(m_iClusterId, m_kClusterName, m_kGameServerAddress ?? [], ConnectMs); } catch {
            m_bInitGameNetWork = true;
            throw;
        }
    }

    /// <summary>KCP may be blocked where the player is: if the first login over it finds nobody, TCP gets one try.</summary>
    void LogIn(VexmoorClient client, int tries, LoginEnd end) {
        if (client == EngineClient) m_bInitMicroNetWork = false;
        client.InitNetwork(tries, status => {
            if (client != EngineClient) {
                end(null, GateConnectFailedReason.MicroServiceConnectFailed);
                return;
            }
            bool isFirstKcp = m_bIsFirstConnectKCP;
            m_bIsFirstConnectKCP = false;
            if (status == NetworkStatus.Success) Verify(client, end);
            else if (status == NetworkStatus.ConnectFailed && isFirstKcp) VexmoorClient.SwitchToTcpNetworkProvider(success => {
                if (success && client == EngineClient) LogIn(client, 1, end);
                else Fail();
            });
            else Fail();
        });

        void Fail() {
            if (client == EngineClient) m_bInitMicroNetWork = true;
            end(null, GateConnectFailedReason.MicroServiceConnectFailed);
        }
    }

    void Verify(VexmoorClient client, LoginEnd end) {
        m_bInitMicroNetWork = true;
        if (m_bLoginWithSDK) {
            client.VerifyWithSDK(m_kToken, (success, token) => end(success && client == EngineClient ? token : null, GateConnectFailedReason.VerifyFailed));
            return;
        }
        GS_Debug.LogError("Official SDK login test refused non-SDK verification");
        end(null, GateConnectFailedReason.VerifyFailed);
    }

    // ---- the client

    /// <summary>Gives up the present connection for a fresh one, which is not connected yet.</summary>
    public void Connected() => Renew();

    VexmoorClient Renew() {
        var client = new VexmoorClient(m_kMicroServerAddress ?? []);
        client.OnGateConnected += OnGateConnected;
        client.OnGateConnectFailed += OnGateConnectFailed;
        client.OnGateDisconnected += OnGateDisconnected;
        client.OnMsgReceived += OnMsgReceived;
        client.OnKickOut += OnKickOut;
        client.OnMicroServiceConnected += OnMicroServiceConnected;
        client.OnMicroServiceConnectFailed += OnMicroServiceConnectFailed;
        client.OnMicroServiceDisconnected += OnMicroServiceDisconnected;
        client.OnMicroServiceMsgReceived += OnMicroServiceMsgReceived;
        client.OnLoginQueueNotify += OnClientLoginQueueNotify;
        client.OnQueueFinishedNotify += OnClientLoginQueueFinishNotify;
        client.OnSwitchToAccount += OnSwitchToAccount;
        Replace(client);
        return client;
    }

    /// <summary>What the last one had under way ends with it. Whoever still waits for it is answered, and may ask for the next one at once.</summary>
    void Replace(VexmoorClient? client) {
        var last = EngineClient;
        EngineClient = client;
        m_bInitMicroNetWork = m_bInitGameNetWork = true;
        last?.Dispose();
    }

    /// <summary>Whoever is in the game stays there. A way in that those scripts were on ends: it would keep the next ones from theirs.</summary>
    internal void ForgetScripts() {
        if (!m_bInitMicroNetWork || !m_bInitGameNetWork || EngineClient is not { AllowSendMsg: true }) {
            FIN();
            m_kToken = m_kAccount = "";
        }
        messages.ForgetSettings();
    }

    /// <summary>The gates of another cluster, for players who are sent there.</summary>
    public void SetCrossGateList(int clusterId, string[] gameGate) => EngineClient?.SetCrossGateList(clusterId, Guard.Filter(gameGate) ?? []);

    /// <summary>The addresses of the last game server; none before there was one.</summary>
    public string[]? GetGameServerAddress() => m_kGameServerAddress;

    /// <summary>Leaves the account, and with it the queue for the login.</summary>
    public void ExitQueue() => EngineClient?.ExitAccount();

    /// <summary>Asks to go from the world back to the account.</summary>
    public void SwitchToAccount() => EngineClient?.SwitchToAccount();

    /// <summary>Name and signature of the login; the callback isn't called without one.</summary>
    public void GetEngineClientAccountAndToken(Action<string?, string?>? callBack) {
        if (EngineClient?.GetLoginToken() is { } token) callBack.Tell(token.Username, token.Sign);
    }

    // ---- coming back

    /// <summary>Whether the player's figure can be taken over again.</summary>
    public bool IsAllowReconnect() => EngineClient?.AllowReconnect ?? false;

    /// <summary>Takes the player's figure over again, without a new login.</summary>
    public void SetGateReconnectServer() {
        if (EngineClient is not { } client) return;
        if (!client.AllowReconnect) {
            Calls.Answer(() => { if (client == EngineClient) DealConnectServer((int)GateConnectFailedReason.GateConnectFailed + 1); });
            return;
        }
        client.OnGateConnected -= OnGateConnected;      // a connect that is tried again this way is told once
        client.OnGateConnected -= OnGateReconnected;
        client.OnGateConnected += OnGateReconnected;
        client.ReconnectToServer(ReconnectMs);
    }

    /// <summary>Begins anew, with the ticket and the game server of last time.</summary>
    public void ReConnected() {
        var client = Renew();
        LogIn(client, Tries, (token, failure) => {
            if (client != EngineClient) return;
            if (token != null) EnterGame(client);
            else DealConnectServer((int)failure + 1);
        });
    }

    /// <summary>False when nothing more can be done, and the scripts must hear of the failure.</summary>
    bool TriesAgain(GateConnectFailedReason reason) {
        if (reConnectCount >= RECONNECT_COUNT_MAX || !IsAllowReconnect()) return false;
        if (reason == GateConnectFailedReason.GateConnectFailed) {
            reConnectCount++;
            SetGateReconnectServer();
        } else {
            reConnectCount += RECONNECT_COUNT_MAX;
            ReConnected();
        }
        return true;
    }
}
