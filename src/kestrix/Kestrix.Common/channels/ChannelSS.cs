/*
 * Connects two server entities and delays requests until the connection stands. StartConnect sets
 * a time limit; then either OnConnected sends what was held back, in order, or OnConnectFailed
 * reports the reason. Closing goes through OnClosed of the base, which calls OnClosing here to
 * stop the timer and tell the listeners. ChannelManager polls NeedHeartBeat, IsRecvTimeout and the
 * base's checks to decide whether the channel beats or ends.
 */
using System.Diagnostics;
using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.Common.Network;

/// <summary>A channel between two server entities. Until it is connected it holds back what it is given to send.</summary>
public sealed class ChannelSS : BaseChannel {
    public enum ChannelState {
        DISCONNECTED,
        CONNECTING,
        CONNECTED,
    }

    /// <summary>
    /// Requests made before the connection, in the order of the calls.
    /// </summary>
    readonly List<(string Name, object?[] Args)> _taskList = [];
    readonly BaseEntity _entity;
    ulong _connectTimerId;
    Action<string>? _DoMetrics;

    public ChannelSS(
        string? version, long id, int mode, ChannelAddr peer, BaseEntity entity, Mailbox maibox, IChannelMessageSender? sender, ReliableQueue? reliableQueue)
        : base(id, mode, sender, reliableQueue, version) => (ChannelAddr, _entity, Mailbox) = (peer, entity, maibox);

    public event Action<ChannelSS, ChannelAddr>? OnConnectedEvent;
    public event Action<ChannelAddr, ChannelAttachResponseStatus>? OnConnectFailedEvent;
    public event Action<ChannelAddr, ChannelClosedReason>? OnChannelSSClosedEvent;

    public ChannelState State { get; set; } = ChannelState.CONNECTING;

    public ChannelAddr ChannelAddr { get; private set; }

    public Mailbox Mailbox { get; }

    public string OwnerEntityName => _entity.GetType().Name;

    public string OwnerId => _entity.Id;

    internal void SetSender(IChannelMessageSender sender) => _messageSender = sender;

    public void StartConnect(TimeSpan span) {
        State = ChannelState.CONNECTING;
        StopConnectTimer();
        _connectTimerId = TimerManager.Instance.AddTimeout(span, id => {
            // A timer that has since been replaced or stopped no longer matches the field, so its
            // late callback cannot fail a newer attempt.
            if (id != _connectTimerId) return;
            // This timer has fired, so it is cleared first and OnConnectFailed has nothing to
            // remove.
            _connectTimerId = 0;
            OnConnectFailed(ChannelAttachResponseStatus.TIMEOUT);
        });
    }

    public void OnConnected(ChannelAddr channelAddr) {
        if (State == ChannelState.CONNECTED) return;
        StopConnectTimer();
        ChannelAddr = channelAddr;
        State = ChannelState.CONNECTED;
        (string Name, object?[] Args)[] held = [.. _taskList];
        // The list is copied and emptied before sending, and the state is CONNECTED by now;
        // otherwise SendRequest would put each request back into it.
        _taskList.Clear();
        foreach ((string name, object?[] args) in held) Calls.Safely(() => SendRequest(name, args));
        OnConnectedEvent.Tell(this, channelAddr);
    }

    public void OnConnectFailed(ChannelAttachResponseStatus reason) {
        // A failed attempt does not close the channel. Held requests stay, and further ones are
        // added, until a later OnConnected sends them.
        State = ChannelState.DISCONNECTED;
        StopConnectTimer();
        OnConnectFailedEvent.Tell(ChannelAddr, reason);
    }

    void StopConnectTimer() {
        if (_connectTimerId != 0) TimerManager.Instance.RemoveTimer(_connectTimerId);
        _connectTimerId = 0;
    }

    public void Invoke(string name, params object?[] args) => SendRequest(name, args);

    public override void SendRequest(string name, params object?[] args) {
        // A closed channel goes to the base as well, which throws. Otherwise a request after
        // closing would be held for a connection instead of failing.
        if (State == ChannelState.CONNECTED || IsClosed) base.SendRequest(name, args);
        else _taskList.Add((name, args));
    }

    public override void SendHeartBeat() {
        if (State == ChannelState.CONNECTED) SendHeartBeatInternal();
    }

    protected override void OnRequest(ChannelDataPack data, ChannelContext context) {
        string method = data.MethodName ?? "";
        _DoMetrics.Tell(method);
        _entity.CallEntityRpcMethod(RpcKind.CHANNEL_SERVER_ONLY, method, data.Parameters, context);
    }

    public void Close() {
        if (IsClosing) return;
        // The peer is told before the local listeners run. The check above keeps a second Close
        // from sending another frame.
        Calls.Safely(SendCloseFrame);
        OnClosed(ChannelClosedReason.ACTIVE_CLOSED);
    }

    protected override void OnClosing(ChannelClosedReason reason) {
        StopConnectTimer();
        // Listeners still see the state from before the closing, and on a connected channel they
        // can still send, since the closed flag is set only after this method.
        OnChannelSSClosedEvent.Tell(ChannelAddr, reason);
        State = ChannelState.DISCONNECTED;
    }

    /// <summary>
    /// Any message sent within the last second makes a heartbeat unnecessary.
    /// </summary>
    public bool NeedHeartBeat() => State == ChannelState.CONNECTED && Stopwatch.GetElapsedTime(_lastSendMessageTime).TotalSeconds >= 1;

    /// <summary>All its periods begin now.</summary>
    internal void Renew() {
        _lastRecvMessageTime = _lastSendOrRecvDataTime = Stopwatch.GetTimestamp();
        ReliableQueue?.Renew();
    }

    public bool IsRecvTimeout() => ReliableQueue?.IsRecvTimeout() ?? false;

    /// <summary>Hears the method of every incoming request.</summary>
    public void SetMetrics(Action<string>? doMetrics) => _DoMetrics = doMetrics;

    /// <summary>0: however long nothing was said, the channel stays.</summary>
    public void SetChannelMaxIdleSeconds(uint maxIdleSeconds) => _maxIdleSeconds = maxIdleSeconds;
}
