using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Common.Micro;

namespace Kestrix.Client;

/// <summary>Keeps the client on the micro-service gate: after every loss or failure it tries again, each time a little later.</summary>
public sealed class MicroClientGateAgent : BaseMicroGateAgent<MicroInvoker> {
    readonly uint[] _backoffSeconds;
    readonly IGameClientListener? _listener;
    ReconnectPolicy? _reconnectPolicy; // while there is no connection
    TaskCompletionSource<bool>? _connectResultTask;
    bool _stopped;

    public MicroClientGateAgent(
        AddressSelector selector, Func<IMicroClientListener, MicroInvoker> invokerFactory, IGameClientListener? listener, uint[] backoffSeconds)
        : base(selector, invokerFactory) {
        if (backoffSeconds.Length < 3) throw new ArgumentException("backoffSeconds must be more than 2");
        (_listener, _backoffSeconds) = (listener, backoffSeconds);
    }

    /// <summary>Tries at once, and says whether that succeeds. An attempt that is under way counts, too.</summary>
    public Task<bool> ReconnectIfClosedImmediatly() {
        if (Connected) return Task.FromResult(true);
        if (_stopped) return Task.FromResult(false);
        if (_connectResultTask != null) return _connectResultTask.Task;
        _connectResultTask = new TaskCompletionSource<bool>(TaskCreationOptions.RunContinuationsAsynchronously);
        Task<bool> result = _connectResultTask.Task;
        if (IsConnecting) return result;
        _reconnectPolicy?.Cancel(); // starts the table over
        StartReconnect();
        return result;
    }

    /// <summary>Whoever waits for the connection that is given up hears that it failed.</summary>
    public override void Disconnect(bool noCallback) {
        TaskCompletionSource<bool>? waiting = Take();
        base.Disconnect(noCallback);
        Complete(waiting, false);
    }

    public void StartReconnect() {
        if (_stopped) return;
        _reconnectPolicy ??= new ReconnectPolicy(Reconnect, _backoffSeconds);
        _reconnectPolicy.Continue();
    }

    public void StopReconnect() {
        _reconnectPolicy?.Cancel();
        _reconnectPolicy = null;
    }

    public override void Stop() {
        _stopped = true;
        StopReconnect();
        base.Stop();
        Invoker.End();
    }

    public override void OnMicroConnected() {
        base.OnMicroConnected();
        TaskCompletionSource<bool>? waiting = Take();
        StopReconnect();
        Tell(_listener, static listener => listener.OnMicroServiceConnected());
        Complete(waiting, true);
    }

    public override void OnMicroDisconnected() {
        base.OnMicroDisconnected();
        Lost(static listener => listener.OnMicroServiceDisconnected());
    }

    public override void OnMicroConnectFailed() {
        base.OnMicroConnectFailed();
        Lost(static listener => listener.OnMicroServiceConnectFailed());
    }

    void Lost(Action<IGameClientListener> notice) {
        TaskCompletionSource<bool>? waiting = Take();
        StartReconnect();
        Tell(_listener, notice);
        Complete(waiting, false);
    }

    TaskCompletionSource<bool>? Take() => Interlocked.Exchange(ref _connectResultTask, null);

    static void Complete(TaskCompletionSource<bool>? waiting, bool result) => waiting?.TrySetResult(result);

    static void Tell(IGameClientListener? listener, Action<IGameClientListener> notice) {
        try {
            if (listener != null) notice(listener);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }
}
