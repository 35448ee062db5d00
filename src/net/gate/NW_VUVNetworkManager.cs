using Engine;
using Kestrix.ClientForEngine;
using Kestrix.Core;
using Kestrix.Core.Platform;
using Kestrix.Logging;
using TQ5.ClientTiming;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Net;

/// <summary>
/// The scripts' way to the game's servers. They register their callbacks, give it the player's ticket, connect to the services and then to a
/// game server; from then on messages go both ways. What becomes of the connection they hear as a number, see <see cref="m_kConnectLuaCallback"/>.
/// All on the main thread.
/// </summary>
public sealed partial class NW_VUVNetworkManager : SingletonBehaviour<NW_VUVNetworkManager> {
    const int MostPolls = 1000;

    VexmoorClient? m_kEngineClientValue;
    FrameworkUse? framework;
    double m_dNowTime;
    bool m_bInit;
    bool m_bInitEnableKCP;

    /// <summary>Milliseconds that the last request waited for its reply.</summary>
    public float m_iDownRtt;

    /// <summary>Milliseconds of the last heartbeat, there and back.</summary>
    public float m_iHeartTime;

    internal VexmoorClient? EngineClient {
        get => m_kEngineClientValue;
        private set {
            HeartbeatTiming.Reset(this);
            m_kEngineClientValue = value;
        }
    }

    /// <summary>Starts the framework, over KCP or TCP. Every login is one with a ticket of the platform, whatever the last argument says.</summary>
    public void Init(bool showLog, bool enableKcp, bool enableRedundancyMode, bool loginWithSDK) {
        m_bInitMicroNetWork = m_bInitGameNetWork = true;
        m_bInitEnableKCP = enableKcp;
        var last = framework;
        framework = new(() => StartFramework(showLog ? LogLevel.Trace : LogLevel.Error, enableKcp, enableRedundancyMode));
        last?.Dispose();
        m_dNowTime = Time.Real;
        m_bInit = m_bLoginWithSDK = true;
        m_kRouteOptions = new();
    }

    static void StartFramework(LogLevel m_kLogType, bool enableKcp, bool enableRedundancyMode) {
        var kcp = enableKcp ? new KcpConfig { RedundancyMode = enableRedundancyMode ? RdcMode.ForceOn : RdcMode.ForceOff } : null;
        VexmoorClient.Initialize(true, enableKcp ? NetworkProviderType.KcpDefault : NetworkProviderType.Default, kcp, m_kLogType, LogType.Engine);
    }

    /// <summary>Once a frame: takes in what has arrived, and hands it to the scripts as far as the frame has time for it.</summary>
    public void Poll() {
        if (!m_bInit) return;
        double start = Time.Real, now = Now;
        for (int work = 0; work < MostPolls;) {
            int done = VexmoorClient.PollOnce();
            if (done == 0) break;
            work += done;
        }
        messages.HandOver(start, now);
    }

    double Now => Time.Real - m_dNowTime;

    /// <summary>Seconds since <see cref="Init"/>.</summary>
    public float GetCurTime() => (float)Now;

    /// <summary>Milliseconds to the game server and back.</summary>
    public float GetPing() => m_iHeartTime;

    public float GetCurDownRtt() => m_iDownRtt;

    /// <summary>What has arrived and waits for the next frame.</summary>
    public int GetMessagePendingCount() => IOManager.Instance.PendingCallCount;

    /// <summary>Ends the connection. The next one begins from nothing.</summary>
    public void FIN() {
        if (EngineClient == null) return;
        (m_iCurrentConnectResult, m_iCurrentMicroConnectResult) = (CONNECT_SUCCESS_REASON, CONNECT_MICRO_SUCCESS_REASON);
        Replace(null);
    }

    /// <summary>Ends everything until the next <see cref="Init"/>.</summary>
    public void UnInit() {
        m_bInit = false;
        Replace(null);
        messages.Clear();
    }

    protected override void OnDestroyed() {
        try {
            UnInit();
            framework?.Dispose();
            framework = null;
        } finally { base.OnDestroyed(); }
    }
}
