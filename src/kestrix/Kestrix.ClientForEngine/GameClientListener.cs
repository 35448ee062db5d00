/*
 * Receives the connection callbacks of one game client and passes them on to the facade, keeping
 * the state that InitNetwork, the Verify methods and ConnectToServer depend on. Verify and connect
 * steps asked for before the first micro-service connection wait in a queue, each with its own
 * timer. OnMicroServiceConnected releases them in order, and Dispose ends them with false.
 * InitNetwork is tracked apart from the queue, by counting failures until a connection or the
 * limit ends it.
 */
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Logging;

namespace Kestrix.ClientForEngine;

/// <summary>Tells the facade what becomes of its client's connections, and runs the steps that wait for the micro-service gate.</summary>
sealed class GameClientListener(VexmoorClient engineClient, IGameClient gameClient) : BaseGameClientListener, IDisposable {
    internal static int ConnectWaitMs { get; set; } = 5000;
    const int VerifyWaitMs = 10000;

    readonly VexmoorClient _engineClient = engineClient;
    readonly IGameClient _gameClient = gameClient;

    /// <summary>Steps that wait for the first connection, in the order asked.</summary>
    readonly Queue<(TaskCompletionSource<bool> Step, ulong Timer)> waiting = [];
    /// <summary>
    /// Stays true after the first connection, even while the gate is down: later steps then don't
    /// wait, and a new connection counts as a reconnect.
    /// </summary>
    bool wasMicroServiceConnected;
    /// <summary>
    /// The state right now, unlike wasMicroServiceConnected.
    /// </summary>
    bool _isMicroServiceConnected;
    int _initNetworkRetryCount;
    int _initNetworkCurrentRetry;
    Action<NetworkStatus>? _initNetworkCallback;

    public bool IsInitNetworkInProgress { get; private set; }

    public bool IsDisposed { get; private set; }

    /// <summary>
    /// The facade marks itself disposed well before it disposes this listener, so both flags are
    /// asked.
    /// </summary>
    bool IsOver => IsDisposed || _engineClient.IsDisposed;

    public void InitNetwork(int retryTimes, Action<NetworkStatus>? callback) {
        if (IsInitNetworkInProgress) {
            Log.Warn("InitNetwork already in progress");
            // The second caller gets Failed; the first InitNetwork keeps its callback and its
            // count.
            callback.Answer(NetworkStatus.Failed);
            return;
        }
        (_initNetworkCallback, _initNetworkRetryCount, _initNetworkCurrentRetry) = (callback, retryTimes, 0);
        // Must come before the next check, because EndInitNetwork does nothing while this is
        // false.
        IsInitNetworkInProgress = true;
        if (_isMicroServiceConnected) EndInitNetwork(NetworkStatus.Success);
        else Log.Info($"InitNetwork: waiting for microservice connection, retryTimes: {retryTimes}");
    }

    /// <summary>
    /// Counts failures and begins no attempt itself. With retryTimes 3 the log shows 0/3, 1/3 and
    /// 2/3, and the third failure ends it; with 0 or 1 the first one does.
    /// </summary>
    void DealInitNetworkError(string what) {
        if (!IsInitNetworkInProgress) return;
        Log.Warn($"InitNetwork: microservice {what}, retry {_initNetworkCurrentRetry}/{_initNetworkRetryCount}");
        if (++_initNetworkCurrentRetry >= _initNetworkRetryCount) EndInitNetwork(NetworkStatus.ConnectFailed);
    }

    void EndInitNetwork(NetworkStatus status) {
        if (!IsInitNetworkInProgress) return;
        // Flag and callback are cleared before the answer, so that the callback can call
        // InitNetwork again and isn't kept for a later end.
        IsInitNetworkInProgress = false;
        Action<NetworkStatus>? callback = _initNetworkCallback;
        _initNetworkCallback = null;
        callback.Answer(status);
    }

    public void VerifyWithSDK(string ticket, OnVerify? cb) =>
        VerifyAsync("VerifyWithSDK", "VerifyWithSdk failed", done => _gameClient.VerifyWithSdk(ticket, done), cb).LogFailure("VerifyWithSDK");

    public void VerifyWithoutSDK(string username, OnVerify? cb) =>
        VerifyAsync("VerifyWithoutSDK", "VerifyWithoutSdk failed", done => _gameClient.VerifyWithoutSdk(username, done), cb).LogFailure("VerifyWithoutSDK");

    /// <summary>
    /// Waits for the gate, then hands over to verify, whose callback gives the answer. A time-out,
    /// an exception or the end of the client leads to Answer(false) instead, so the game hears of
    /// those, too.
    /// </summary>
    async Task VerifyAsync(string flow, string failure, Action<Action<bool>> verify, OnVerify? cb) {
        bool answered = false;
        try {
            if (await WaitForMicroServiceAsync(flow, VerifyWaitMs)) {
                verify(success => {
                    if (!success) Log.Error(failure);
                    try {
                        // A success that arrives after the client has ended is told as a failure,
                        // without a token.
                        Answer(success && !IsOver);
                    } catch (Exception e) {
                        Log.Exception(e, flow);
                    }
                });
                return;
            }
        } catch (Exception e) {
            Log.Exception(e, flow);
        }
        Answer(false);

        void Answer(bool success) {
            if (answered) return; // the game's callback has failed; it doesn't run twice
            answered = true;
            cb.Each(one => one(success, success ? _gameClient.Token : null));
        }
    }

    public void ConnectToServer(int clusterId, string[] gateList) => ConnectAsync(clusterId, gateList).LogFailure("ConnectToServer");

    async Task ConnectAsync(int clusterId, string[] gateList) {
        // Taken before the wait, so that a newer connect can be told from this one.
        int run = _engineClient.ConnectRun;
        GateConnectFailedReason? failure = null;
        try {
            if (IsOver) {
                failure = GateConnectFailedReason.GateConnectFailed;
            } else if (await WaitForMicroServiceAsync("ConnectToServer", ConnectWaitMs)) {
                // By now the game may have heard of a time-out, and tried again.
                if (run == _engineClient.ConnectRun) _gameClient.ConnectServer(clusterId, gateList);
            }
        } catch (TimeoutException e) {
            Log.Warn($"ConnectToServer: {e.Message}");
            // A time-out of the wait itself finds the gate still down and gives
            // MicroServiceConnectFailed. Timeout remains for a TimeoutException that comes out of
            // ConnectServer while the gate is up.
            failure = _isMicroServiceConnected ? GateConnectFailedReason.Timeout : GateConnectFailedReason.MicroServiceConnectFailed;
        } catch (Exception e) {
            Log.Warn($"ConnectToServer: {e.Message}");
            failure = GateConnectFailedReason.MicroServiceConnectFailed;
        }
        // Without a failure nothing is told here: either ConnectServer is under way, a newer run
        // has taken over, or the client ended during the wait.
        if (failure is { } reason) _engineClient.FailLater(run, reason);
    }

    /// <summary>Ends on the main thread; false when the client has ended meanwhile.</summary>
    Task<bool> WaitForMicroServiceAsync(string flow, int milliseconds) {
        // After the first connection the task is complete already, so the caller's await goes
        // straight on within the same call.
        if (IsOver || wasMicroServiceConnected) return Task.FromResult(!IsOver);
        var step = new TaskCompletionSource<bool>(); // goes on right where it is completed, which keeps the order
        ulong timer = TimerManager.Instance.AddTimeout(TimeSpan.FromMilliseconds(milliseconds),
            _ => step.TrySetException(new TimeoutException($"{flow}: microservice connect timeout")));
        waiting.Enqueue((step, timer));
        return step.Task;
    }

    /// <summary>
    /// The caller sets IsDisposed or wasMicroServiceConnected first. A step that goes on here may
    /// ask for another, which then doesn't join the queue, so the loop ends.
    /// </summary>
    void GoOn(bool connected) {
        while (waiting.TryDequeue(out (TaskCompletionSource<bool> Step, ulong Timer) next)) {
            TimerManager.Instance.RemoveTimer(next.Timer);
            // Steps that timed out are still in the queue; TrySetResult leaves them as they are,
            // where SetResult would throw.
            next.Step.TrySetResult(connected);
        }
    }

    public override void OnMicroServiceConnected() {
        Log.Info("micro service connected");
        _isMicroServiceConnected = true;
        // Looks at the flag before the next line sets it: on the first connection there is nothing
        // to bind again.
        if (wasMicroServiceConnected) _engineClient.Avatar?.BindWhenReconnectMicroService();
        wasMicroServiceConnected = true;
        // Waiting steps go first, then the facade hears of the connection, then InitNetwork's
        // callback.
        GoOn(true);
        _engineClient.OnBeginConnectToMsGate();
        EndInitNetwork(NetworkStatus.Success);
    }

    /// <summary>
    /// Waiting steps are not failed here. They stay in the queue for a later connection, until
    /// their own timers run out.
    /// </summary>
    public override void OnMicroServiceConnectFailed() {
        Log.Error("msgate connect failed");
        _isMicroServiceConnected = false;
        _engineClient.OnMsGateConnectFailed(MicroServiceConnectFailedReason.NetworkError);
        DealInitNetworkError("connect failed");
    }

    public override void OnMicroServiceDisconnected() {
        Log.Warn("microservice gate disconnected");
        _isMicroServiceConnected = false;
        _engineClient.OnMsGateDisconnected();
        // Losing the gate uses up one of InitNetwork's tries, just as a failed connect does.
        DealInitNetworkError("disconnected");
    }

    public override void OnGateConnected() {
        Log.Info("gate connected");
        _engineClient.OnGameGateConnected();
    }

    public override void OnGateConnectFailed(GateConnectFailReason reason) {
        Log.Error("gate connect failed");
        // The game can tell a cluster shutdown apart; any other reason becomes GateConnectFailed.
        _engineClient.OnGameGateConnectFailed(
            reason == GateConnectFailReason.ClusterShutdown ? GateConnectFailedReason.ClusterShutdown : GateConnectFailedReason.GateConnectFailed);
    }

    public override void OnGateDisconnected() {
        Log.Warn("gate disconnected");
        _engineClient.OnGameGateDisconnected();
    }

    public override void OnNotifyDisconnect(int reason, byte[] customData) {
        var why = (DisconnectClientReason)reason;
        Log.Warn($"OnNotifyDisconnect, kickout reason: {why}");
        // MIGRATE_OK leaves reconnecting as it was. For other reasons it is turned off before the
        // event, so a kick-out handler sees AllowReconnect as false and can set
        // InternalAllowReconnect back.
        if (why != DisconnectClientReason.MIGRATE_OK) {
            Log.Info("set InternalAllowReconnect = false");
            _engineClient.InternalAllowReconnect = false;
        }
        _engineClient.RaiseKickOut(why, customData);
    }

    public override void OnSwitchToAccount() => _engineClient.OnGameSwitchToAccount();

    public override void OnBindAvatar() => _engineClient.RaiseBindAvatar();

    public void Dispose() {
        if (IsDisposed) return;
        // Set before the steps go on, so that they find the client over. A waiting verify then
        // answers false, a waiting connect ends silently, and a pending InitNetwork hears Failed.
        IsDisposed = true;
        GoOn(false);
        EndInitNetwork(NetworkStatus.Failed);
    }
}
