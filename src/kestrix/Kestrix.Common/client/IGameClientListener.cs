/*
 * Carries news of a client's micro-service, gate and soul connections, and of its account and
 * avatar binding, to whoever is set as the client's Listener. The base class answers the whole
 * interface with empty virtual methods, so a listener derived from it overrides just the events it
 * needs.
 */
namespace Kestrix.Common;

/// <summary>Hears what becomes of a client's connections, on the main thread.</summary>
public interface IGameClientListener {
    void OnMicroServiceConnected();
    void OnMicroServiceConnectFailed();
    void OnMicroServiceDisconnected();
    void OnGateConnected();
    /// <summary>
    /// The reason tells a network error from a cluster that is shut down, full or busy; Unknown is
    /// the enum's default value.
    /// </summary>
    void OnGateConnectFailed(GateConnectFailReason reason);
    void OnGateDisconnected();
    void OnSoulConnected();
    void OnSoulConnectFailed();
    void OnSoulDisconnected();
    void OnAccountBindFailed();
    void OnAvatarBindFailed();
    void OnSoulBindFailed();
    void OnNotifyDisconnect(int reason, byte[] customData);
    void OnSwitchToAccount();
    void OnBindAvatar();
}

/// <summary>Does nothing; a listener overrides what it cares for.</summary>
public class BaseGameClientListener : IGameClientListener {
    /// <summary>
    /// An override need not call the base, as the body is empty. A method that hides this one with
    /// "new" is not reached through the interface.
    /// </summary>
    public virtual void OnMicroServiceConnected() { }
    public virtual void OnMicroServiceConnectFailed() { }
    public virtual void OnMicroServiceDisconnected() { }
    public virtual void OnGateConnected() { }
    public virtual void OnGateConnectFailed(GateConnectFailReason reason) { }
    public virtual void OnGateDisconnected() { }
    public virtual void OnSoulConnected() { }
    public virtual void OnSoulConnectFailed() { }
    public virtual void OnSoulDisconnected() { }
    public virtual void OnAccountBindFailed() { }
    public virtual void OnAvatarBindFailed() { }
    public virtual void OnSoulBindFailed() { }
    public virtual void OnNotifyDisconnect(int reason, byte[] customData) { }
    public virtual void OnSwitchToAccount() { }
    public virtual void OnBindAvatar() { }
}
