using System.Net;

namespace Kestrix.GameHost;

/// <summary>What a game hears of its server. <see cref="BaseGameServerListener"/> has an answer for each.</summary>
public interface IGameServerListener {
    /// <summary>The server is ready: time to make spaces and whoever lives in them.</summary>
    void OnGameStart();
    void OnClusterStarted();

    /// <summary>All entities still live.</summary>
    void OnGameShutdown();
    void OnHandleHttp(HttpListenerRequest request, HttpListenerResponse response);
    void OnNotifyServerClose();
    void OnNotifyServerIsClosing();
    void OnNotifyCenterIsClosing();
    void OnNotifyServerReloadData(Action<bool, string> done);
    void OnNotifyServerReloadBlueprint(Action<bool, string> done);
    void OnClusterControlMessage(in ClusterControlMessage message, Action<bool, string> done);
}
