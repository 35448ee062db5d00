using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.ClientForEngine;

/// <summary>What becomes of the two gate connections, and what the game hears of it.</summary>
public sealed partial class VexmoorClient {
    bool _isConnectingMsGate; // the transport stands, the player is not bound on it yet
    bool _isMsGateConnected;
    bool _isConnectingGate;
    ulong _connectTimerID;
    int connectRun; // a flow with another number is over

    public bool IsMsGateConnected => _isMsGateConnected;

    internal int ConnectRun => connectRun;

    /// <summary>Whether the game has given up that run and is connecting anew.</summary>
    internal bool IsConnectingSince(int run) => _isConnectingGate && run != connectRun;

    /// <summary>Connects a game gate of the cluster. <see cref="OnGateConnected"/> or <see cref="OnGateConnectFailed"/> follows.</summary>
    public void ConnectToServer(int clusterId, string clusterName, string[] gameGateList, long timeoutMilliSeconds) {
        ObjectDisposedException.ThrowIf(IsDisposed, this);
        ThrowIfConnecting();
        (ClusterId, ClusterName, GameGateList) = (clusterId, clusterName, gameGateList);
        _gameClient.SetCrossGateList(clusterId, gameGateList);
        OnBeginConnectToGameGate(timeoutMilliSeconds);
        if (StartGameClient()) listener.ConnectToServer(clusterId, gameGateList);
        else FailLater(connectRun, GateConnectFailedReason.MicroServiceConnectFailed);
    }

    /// <summary>In a later poll, so that a game may try again at once. Not if it has done so by then.</summary>
    internal void FailLater(int run, GateConnectFailedReason reason) => IOManager.Instance.ExecuteAsync(() => {
        if (!IsConnectingSince(run)) OnGameGateConnectFailed(reason);
    });

    void ThrowIfConnecting() {
        if (_connectTimerID != 0) throw new InvalidOperationException("another connect task is in progress");
    }

    void OnBeginConnectToGameGate(long timeoutMilliSeconds) {
        TimeSpan timeout = TimeSpan.MaxValue;
        if (timeoutMilliSeconds < timeout.TotalMilliseconds) timeout = TimeSpan.FromMilliseconds(Math.Max(0, timeoutMilliSeconds));
        Log.Info("begin connecting");
        EndSwitching();
        connectRun++;
        _isConnectingGate = true;
        _connectTimerID = TimerManager.Instance.AddTimeout(timeout, id => {
            if (id != _connectTimerID) return;
            Log.Info("set InternalAllowReconnect = false");
            InternalAllowReconnect = false;
            _gameClient.CleanAllEntities();
            OnGameGateConnectFailed(GateConnectFailedReason.Timeout);
        });
    }

    void StopConnectTimer() => StopTimer(ref _connectTimerID);

    static void StopTimer(ref ulong timer) {
        if (timer != 0) TimerManager.Instance.RemoveTimer(timer);
        timer = 0;
    }

    internal void OnGameGateConnected() {
        Log.Info("gate connected");
        StopConnectTimer();
        _isConnectingGate = false;
        OnGateConnected.Tell();
    }

    internal void OnGameGateConnectFailed(GateConnectFailedReason reason) {
        Log.Warn($"gate connect failed, reason: {reason}");
        StopConnectTimer();
        EndSwitching();
        connectRun++;
        _isConnectingGate = false;
        _gameClient.DisconnectAvatar(true);
        _gameClient.DisconnectSoul(true);
        OnGateConnectFailed.Tell(reason);
    }

    internal void OnGameGateDisconnected() {
        EndSwitching();
        Log.Warn("gate connect disconnected");
        if (_isConnectingGate) {
            Log.Warn("is connecting to gate, dispatch failed event");
            OnGameGateConnectFailed(GateConnectFailedReason.GateConnectFailed);
            return;
        }
        Log.Warn("dispatch disconnected event");
        StopConnectTimer();
        OnGateDisconnected.Tell();
    }

    // The micro-service gate counts as connected once the player's caller id is bound on it.

    internal void OnBeginConnectToMsGate() => _isConnectingMsGate = true;

    internal void OnMsGateConnected() {
        Log.Info("msgate connected");
        _isConnectingMsGate = false;
        _isMsGateConnected = true;
        OnMicroServiceConnected.Tell();
    }

    internal void OnMsGateConnectFailed(MicroServiceConnectFailedReason reason) {
        Log.Warn($"msgate connect failed, reason: {reason}");
        _isConnectingMsGate = _isMsGateConnected = false;
        OnMicroServiceConnectFailed.Tell(reason);
    }

    internal void OnMsGateDisconnected() {
        Log.Warn("msgate connect disconnected");
        _isMsGateConnected = false;
        if (_isConnectingMsGate) OnMsGateConnectFailed(MicroServiceConnectFailedReason.Failed);
        else OnMicroServiceDisconnected.Tell();
    }
}
