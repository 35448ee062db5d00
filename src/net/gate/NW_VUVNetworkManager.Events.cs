using Engine;
using Kestrix.ClientForEngine;
using Kestrix.GameHost;
using TQ5.ClientTiming;
using Vexmoor;

namespace Client.Net;

// What becomes of the connection, as the scripts hear it.
public sealed partial class NW_VUVNetworkManager {
    int m_iCurrentConnectResult = CONNECT_SUCCESS_REASON, m_iCurrentMicroConnectResult = CONNECT_MICRO_SUCCESS_REASON;

    /// <summary>The game server: 0 connected, 1 to 6 no way in, 7 lost, 8 to 31 sent away.</summary>
    public Action<int>? m_kConnectLuaCallback { get; set; }

    /// <summary>The services: 100 back again, 101 lost or out of reach. The first connection is no news.</summary>
    public Action<int>? m_kMicroConnectLuaCallback { get; set; }

    /// <summary>What the server had to say to a player whom it kicked out.</summary>
    public Action<byte[]>? m_kKickCallback { get; set; }

    /// <summary>Gets the token of the last login, or none.</summary>
    public Action<byte[]?>? m_kConnectMicroCallback { get; set; }

    /// <summary>Place in the queue for the login, its length, and how long it will take. All 0 at its end.</summary>
    public Action<long, long, long>? m_kLoginQueueNotifyCallback { get; set; }

    /// <summary>The player is back at the account.</summary>
    public Action? m_kSwitchAccountCallBack { get; set; }

    /// <summary>Any of them may be none.</summary>
    public void SetConnectionSuccessfulCallback(
        Action<int>? connect, Action<int>? microConnect, Action<long, long, long>? loginQueue, Action? switchAccount, Action<byte[]>? kick) {
        m_kConnectLuaCallback = connect;
        m_kMicroConnectLuaCallback = microConnect;
        m_kLoginQueueNotifyCallback = loginQueue;
        m_kSwitchAccountCallBack = switchAccount;
        m_kKickCallback = kick;
    }

    /// <summary>Whether the last that was told of the game server is good news; also before anything was.</summary>
    public bool IsConnected() => m_iCurrentConnectResult == CONNECT_SUCCESS_REASON;

    public bool IsMicroConnected() => m_iCurrentMicroConnectResult == CONNECT_MICRO_SUCCESS_REASON;

    /// <summary>Tells the scripts about the game server.</summary>
    public void DealConnectServer(int result) {
        if (m_kConnectLuaCallback == null) return;
        m_iCurrentConnectResult = result;
        m_kConnectLuaCallback.Tell(result);
    }

    /// <summary>Tells them about the services, once.</summary>
    public void DealMicroConnectServer(int result) {
        if (m_iCurrentMicroConnectResult == result) return;
        m_iCurrentMicroConnectResult = result;
        m_kMicroConnectLuaCallback.Tell(result);
    }

    // ---- the game server

    void OnGateConnected() {
        GS_Debug.Log("OnGateConnected");
        if (EngineClient is { } client) client.OnGateConnected -= OnGateConnected;      // an account that becomes an avatar connects again
        TellConnected();
    }

    void OnGateReconnected() {
        GS_Debug.Log("OnGateReconnected");
        if (EngineClient is { } client) client.OnGateConnected -= OnGateReconnected;
        TellConnected();
    }

    void TellConnected() {
        EdgeSetBootstrap.LogState();
        m_bInitGameNetWork = true;
        reConnectCount = 0;
        DealConnectServer(CONNECT_SUCCESS_REASON);
    }

    void OnGateConnectFailed(GateConnectFailedReason reason) {
        m_bInitGameNetWork = true;
        GS_Debug.LogError("OnGateConnectFailed:{0}", reason);
        EdgeSetBootstrap.LogState();
        if (!TriesAgain(reason)) DealConnectServer((int)reason + 1);
    }

    void OnGateDisconnected() {
        HeartbeatTiming.Reset(this);
        m_bInitGameNetWork = true;
        GS_Debug.LogError("OnGateDisconnected");
        TellLost();
    }

    void TellLost() {
        if (m_iCurrentConnectResult != CONNECT_FAILED_REASON) DealConnectServer(CONNECT_FAILED_REASON);
    }

    /// <summary>The server is about to close the connection.</summary>
    public void OnKickOut(DisconnectClientReason reason, byte[] result) {
        m_bInitGameNetWork = true;
        GS_Debug.LogError("OnKickOut:{0}", reason);
        if (reason == DisconnectClientReason.MIGRATE_OK) return;
        if (reason == DisconnectClientReason.BE_KICKED) m_kKickCallback.Tell(result);
        DealConnectServer((int)reason + KICK_OUT_REASON);
    }

    // ---- the services

    void OnMicroServiceConnected() {
        GS_Debug.Log("OnMicroServiceConnected~~~~");
        m_bInitMicroNetWork = true;
        DealMicroConnectServer(CONNECT_MICRO_SUCCESS_REASON);
    }

    void OnMicroServiceDisconnected() {
        GS_Debug.LogError("OnMicroServiceDisconnected");
        m_bInitMicroNetWork = true;
        DealMicroConnectServer(CONNECT_MICRO_FAILED_REASON);
    }

    void OnMicroServiceConnectFailed(MicroServiceConnectFailedReason reason) {
        m_bInitMicroNetWork = true;
        var client = EngineClient;
        DealMicroConnectServer(CONNECT_MICRO_FAILED_REASON);
        if (client != EngineClient || m_bIsFirstConnectKCP) return;      // who heard of it has begun another login, or TCP comes next
        GS_Debug.LogError("OnMicroServiceConnectFailed:{0}", reason);
        if (reason == MicroServiceConnectFailedReason.NetworkError) TellLost();
    }

    // ---- the account

    void OnClientLoginQueueNotify(long place, long length, long wait) => m_kLoginQueueNotifyCallback.Tell(place, length, wait);

    void OnClientLoginQueueFinishNotify() => m_kLoginQueueNotifyCallback.Tell(0, 0, 0);

    void OnSwitchToAccount() => m_kSwitchAccountCallBack.Tell();
}
