/*
 * Holds the events a game subscribes to and the internal Raise methods through which the listener
 * and the entities reach them. The facade tells the others itself, such as OnSwitchToAccount from
 * OnGameSwitchToAccount. Subscriptions last until Dispose, which calls ClearEvents before it
 * destroys avatar and account.
 */
using Kestrix.Base;
using Kestrix.GameHost;
using Kestrix.Rpc;

namespace Kestrix.ClientForEngine;

/// <summary>What a game can hear, always on the main thread.</summary>
public sealed partial class VexmoorClient {
    /// <summary>Pushes and service calls work now.</summary>
    public event Action? OnMicroServiceConnected;
    public event Action<MicroServiceConnectFailedReason>? OnMicroServiceConnectFailed;
    public event Action? OnMicroServiceDisconnected;
    /// <summary>
    /// OnMicroServicePush drops a push whose entity is neither the current account nor the current
    /// avatar, so those don't arrive here.
    /// </summary>
    public event OnMicroServiceMsgReceived? OnMicroServiceMsgReceived;
    public event Action? OnGateConnected;
    public event Action<GateConnectFailedReason>? OnGateConnectFailed;
    public event Action? OnGateDisconnected;

    /// <summary>The server says why it will close the connection.</summary>
    public event Action<DisconnectClientReason, byte[]>? OnKickOut;
    public event OnGameMsgReceived? OnMsgReceived;
    public event OnLoginQueueNotify? OnLoginQueueNotify;
    public event Action? OnQueueFinishedNotify;
    /// <summary>
    /// OnGameSwitchToAccount tells this before it clears _isSwitching, so a handler that calls
    /// SwitchToAccount directly gets false.
    /// </summary>
    public event Action? OnSwitchToAccount;
    public event Action? OnAccountCreated;
    public event Action? OnAccountDestroyed;
    public event Action? OnAvatarCreated;
    public event Action? OnAvatarDestroyed;

    /// <summary>An avatar is about to take the account's place.</summary>
    public event Action? OnBindAvatar;

    /// <summary>
    /// A new event must be added here as well, or its handlers could still be called while Dispose
    /// destroys the entities, and the facade would keep them referenced.
    /// </summary>
    void ClearEvents() {
        OnMicroServiceConnected = OnMicroServiceDisconnected = OnGateConnected = OnGateDisconnected = null;
        OnQueueFinishedNotify = OnSwitchToAccount = OnBindAvatar = null;
        OnAccountCreated = OnAccountDestroyed = OnAvatarCreated = OnAvatarDestroyed = null;
        OnMicroServiceConnectFailed = null;
        OnMicroServiceMsgReceived = null;
        OnGateConnectFailed = null;
        OnKickOut = null;
        OnMsgReceived = null;
        OnLoginQueueNotify = null;
    }

    // For the listener and the entities.
    internal void RaiseKickOut(DisconnectClientReason reason, byte[] customData) => OnKickOut.Tell(reason, customData);
    /// <summary>
    /// Id and memory travel as a tuple into a static lambda, so no closure is allocated for a
    /// message.
    /// </summary>
    internal void RaiseMsgReceived(uint msgId, ReadOnlyMemory<byte> memory) =>
        OnMsgReceived.Each((msgId, memory), static (one, told) => one(told.msgId, told.memory));
    internal void RaiseLoginQueueNotify(long queueNo, long totalQueNum, long remaingWaitTime) =>
        OnLoginQueueNotify.Each(one => one(queueNo, totalQueNum, remaingWaitTime));
    internal void RaiseQueueFinishedNotify() => OnQueueFinishedNotify.Tell();
    internal void RaiseAccountCreated() => OnAccountCreated.Tell();
    internal void RaiseAccountDestroyed() => OnAccountDestroyed.Tell();
    internal void RaiseAvatarCreated() => OnAvatarCreated.Tell();
    internal void RaiseAvatarDestroyed() => OnAvatarDestroyed.Tell();
    internal void RaiseBindAvatar() => OnBindAvatar.Tell();
}
