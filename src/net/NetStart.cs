using Client.Base;
using Client.Content;
using Client.Scripts;
using Kestrix.Logging;
using Kestrix.Net;
using TQ5.ClientTiming;
using TQ5.EdgeGuard;
using Vexmoor;

namespace Client.Net;

/// <summary>What the connection to the game's servers does at the start, in each frame and at the end.</summary>
public static class NetStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        NetworkHooks.AdmitEndpoint = static (host, port) => WorldServer.IsOwn(host, port) || Guard.Admit(host, port);
        NetworkHooks.FrameEncoded = static (method, frame, offset, length) => HeartbeatTiming.HandoffEncoded(method, frame, offset, length);
        steps.Add("HttpNetworkManager.Init", static () => HttpNetworkManager.Instance.Init(LauncherConfig.UseHttpDns, null, null));
        steps.Add("NW_VUVNetworkManager.Init", StartConnection);
        steps.EachFrame(PracticeOrigins.Seek);
        steps.Keep(static () => HttpNetworkManager.Instance.UsesHttpDns, static isOn => HttpNetworkManager.Instance.EnableHttpDns(isOn));
        steps.AtRestart(static () => NW_VUVNetworkManager.Instance.ForgetScripts());
        steps.Add("NW_VUVNetworkManager.Poll", static () => NW_VUVNetworkManager.Instance.Poll());
        EngineConsole.LogNormal = GS_Debug.Log;
        EngineConsole.LogWarning = GS_Debug.LogWarning;
        EngineConsole.LogError = GS_Debug.LogError;
        EngineConsole.LogException = static e => Engine.Log.Exception(e);
    }

    /// <summary>The scripts' way to game servers is as they find it in a game that begins.</summary>
    internal static void StartConnection() =>
        NW_VUVNetworkManager.Instance.Init(GS_Debug.m_bShowLog, GS_Debug.m_bShowKcpConnect, GS_Debug.m_bOnRedundancy, false);
}
