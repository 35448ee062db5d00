/*
 * Gives each server event a harmless default, so that a game overrides only those it cares about.
 * Plain notifications do nothing, and requests that carry a done callback report success at once,
 * before the method returns.
 */
using System.Net;

namespace Kestrix.GameHost;

/// <summary>A game derives from it and overrides what it needs.</summary>
public class BaseGameServerListener : IGameServerListener {
    public virtual void OnGameStart() { }
    public virtual void OnClusterStarted() { }
    public virtual void OnGameShutdown() { }
    public virtual void OnHandleHttp(HttpListenerRequest request, HttpListenerResponse response) { }
    public virtual void OnNotifyServerClose() { }
    public virtual void OnNotifyServerIsClosing() { }
    public virtual void OnNotifyCenterIsClosing() { }
    /// <summary>
    /// An override that answers through done itself must not call the base too, or done runs twice.
    /// </summary>
    public virtual void OnNotifyServerReloadData(Action<bool, string> done) => done(true, "reload data ok");
    public virtual void OnNotifyServerReloadBlueprint(Action<bool, string> done) => done(true, "reload blueprint ok");
    /// <summary>
    /// Any command is answered with success, whatever its Cmd. An override that answers later must
    /// copy the message first, as a lambda can't capture an in parameter.
    /// </summary>
    public virtual void OnClusterControlMessage(in ClusterControlMessage message, Action<bool, string> done) => done(true, "cluster control ok");
}
