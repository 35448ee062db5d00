using System.Diagnostics;
using Client.Net;
using Client.Scripts;
using Client.Sdk;
using Engine;
using Engine.Scenes;
using Vexmoor;
using Zk;

namespace Client.Showcase;

/// <summary>
/// Scripts that talk to a practice gate.
/// They find its address as "Gate", that of the list of servers as "ServerList",
/// "RestartGate" for when it has died, and as "Reports" how many events have arrived at its services.
/// </summary>
public class NetworkShowcase : SceneScripts {
    readonly Stopwatch real = Stopwatch.StartNew();
    bool showedLog, isAlone;
    PracticeGate? gate;
    double since;

    // Not before: until then the last scene may have had both.
    protected override void OnCreated() => (showedLog, isAlone) = (GS_Debug.m_bShowLog, Scene.Find<NW_VUVNetworkManager>() == null);

    protected override void Prepare(LuaTable globals) {
        GS_Debug.m_bShowLog = false;                    // it has a line for each message
        since = Time.Game;
        real.Restart();
        gate ??= PracticeGate.Open();
        if (gate == null) return;
        Kestrix.Common.Utils.GatePublicKey = PracticeOrigins.GateKey;
        globals.Set("Gate", gate.Address);
        globals.Set<Action>("RestartGate", gate.Restart);
        CollectReports(globals);
    }

    // What is measured here arrives where a game's makers would look for it.
    void CollectReports(LuaTable globals) {
        if (!gate!.Serve()) return;
        NetworkService.Begin();
        ZkSDKAnalytics.Init();
        globals.Set("Reports", () => gate!.Events);
        globals.Set("ServerList", QorvSDKUtil.GetBigServerList()[0]);
    }

    protected override void OnUpdate() {
        KeepRealTime();
        NW_VUVNetworkManager.Instance.Poll();
        base.OnUpdate();
    }

    /// <summary>Without a display frames are faster than life, but the gate isn't.</summary>
    void KeepRealTime() {
        if (App.Options.Mode == AppMode.Window) return;
        int ahead = (int)((Time.Game - since) * 1000 - real.ElapsedMilliseconds);
        if (ahead > 0) Thread.Sleep(Math.Min(ahead, 50));
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        NW_VUVNetworkManager.Instance.UnInit();
        gate?.Dispose();
        GS_Debug.m_bShowLog = showedLog;
        if (isAlone) NW_VUVNetworkManager.Instance.SceneObject.DestroyNow();            // with the framework, which the next scene may want otherwise
        else NetStart.StartConnection();
    }
}
