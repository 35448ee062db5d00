/*
 * Brings lost connections back for one client, and changes the transport under all of them. A
 * reconnect first retries the micro-service gate with pauses, then asks for the game gate, and
 * gives up quietly once connectRun has moved on. A transport switch replaces the process-wide
 * provider, then reconnects the started clients one after another, and puts the old provider back
 * if one fails. Waits go on in a poll of the main thread, so the shared fields need no lock.
 */
using System.Diagnostics;
using Kestrix.Common;
using Kestrix.Core.Platform;
using Kestrix.Logging;

namespace Kestrix.ClientForEngine;

/// <summary>Gets lost connections back, and moves all clients from one transport to another.</summary>
public sealed partial class VexmoorClient {
    const int ReconnectPauseMs = 1500;

    /// <summary>
    /// Shared by the process, because the provider is, too: a second switch during the awaits of
    /// the first gets false at once.
    /// </summary>
    static bool s_isSwitchingNetwork;

    /// <summary>Takes the player's entity over again, see <see cref="AllowReconnect"/>. The outcome comes as that of a connect.</summary>
    public void ReconnectToServer(long timeoutMilliSeconds) => ReconnectAsync(timeoutMilliSeconds).LogFailure("ReconnectToServer");

    async Task ReconnectAsync(long timeoutMilliSeconds) {
        // These checks throw inside the task, so ReconnectToServer logs the exception and its
        // caller doesn't see it.
        ObjectDisposedException.ThrowIf(IsDisposed, this);
        ThrowIfConnecting();
        if (!AllowReconnect) throw new InvalidOperationException("connecting is not allowed in current state");
        Log.Info("reconnect");
        OnBeginConnectToGameGate(timeoutMilliSeconds);
        // Read after the connect has begun and compared after each wait: Dispose, for one, raises
        // connectRun, and this flow must then report nothing.
        int run = connectRun;
        // Counts tries, at least one: 10000 ms gives 10000 / 1500 = 6 tries with 5 pauses between
        // them, 1000 ms gives 0 and so 1 try.
        long budget = Math.Max(1, timeoutMilliSeconds / ReconnectPauseMs), start = Stopwatch.GetTimestamp();
        _gameClient.DisconnectGameGate(true);
        _gameClient.DisconnectMsGate(true);

        // The argument is true for the first try alone, while remaining still equals budget.
        for (long remaining = budget; !await _gameClient.ReconnectMsGate(remaining == budget).OnMainThread(); remaining--) {
            if (IsOver(run)) return;
            if (remaining < 2) {
                Log.Error("reconnect to ms gate failed");
                OnGameGateConnectFailed(GateConnectFailedReason.MicroServiceConnectFailed);
                return;
            }
            // The budget counts just the pauses, so slow tries could run far past the time-out
            // without this look at the clock.
            if (Stopwatch.GetElapsedTime(start).TotalMilliseconds >= timeoutMilliSeconds) {
                Log.Error("reconnect to ms gate timeout");
                OnGameGateConnectFailed(GateConnectFailedReason.MicroServiceConnectFailed);
                return;
            }
            Log.Info($"try reconnect ms gate again in {ReconnectPauseMs}ms, remain times: {remaining - 1}");
            await Flows.Pause(ReconnectPauseMs).OnMainThread();
            if (IsOver(run)) return;
        }
        // When ReconnectGate returns true, this flow is done, and the outcome comes through the
        // listener's gate callbacks.
        if (IsOver(run) || _gameClient.ReconnectGate()) return;
        Log.Error("reconnect to game gate failed");
        OnGameGateConnectFailed(GateConnectFailedReason.GateConnectFailed);
    }

    /// <summary>A time-out, a newer connect or the end of the facade ends a reconnect without a word.</summary>
    bool IsOver(int run) {
        // Not a mere question: a try that was under way during Dispose may have opened the gate
        // after the facade shut down, so it is closed here.
        if (IsDisposed) _gameClient.DisconnectMsGate(true);
        return run != connectRun;
    }

    /// <summary>
    /// Moves every client to another transport: true when all are back on their micro-service gates. Game gates are closed and not opened
    /// again, that is up to the games.
    /// </summary>
    public static async Task<bool> SwitchNetworkProvider(NetworkProviderType newType, KcpConfig? kcpConfig) {
        if (s_isSwitchingNetwork) {
            Log.Warn("Network switching already in progress, ignoring request");
            return false;
        }
        s_isSwitchingNetwork = true;
        try {
            // Asking for the transport in use succeeds without touching a connection, and
            // kcpConfig is then ignored.
            if (newType == s_currentNetworkType) return true;
            return await SwitchAllAsync(newType, kcpConfig).OnMainThread();
        } catch (Exception e) {
            Log.Exception(e, "Switch network provider failed");
            return false;
        } finally {
            s_isSwitchingNetwork = false;
        }
    }

    static async Task<bool> SwitchAllAsync(NetworkProviderType newType, KcpConfig? kcpConfig) {
        Log.Info($"Switching network from {s_currentNetworkType} to {newType}");
        Net.INetworkProvider before = Net.Network.Instance!;
        // Replaced before the loop, so that the reconnects use the new transport. An unsupported
        // type throws in Provider before anything has changed.
        KestrixFramework.UpdateNetworkProvider(Provider(newType, kcpConfig));
        bool success = true;
        // Works on a copy, since clients may be made or disposed during the awaits below.
        foreach (VexmoorClient facade in _gameClients.Values.ToArray()) {
            if (facade.IsDisposed || !facade._isGameClientStarted) continue;
            try {
                facade._gameClient.DisconnectAvatar(true);
                facade._gameClient.DisconnectSoul(true);
                bool back = await facade._gameClient.ReconnectMsGate(true).OnMainThread();
                // A client disposed during its reconnect doesn't count as a failure.
                if (facade.IsDisposed || back) continue;
                Log.Error("Failed to reconnect microservice for client");
                success = false;
            } catch (Exception e) {
                Log.Exception(e, "Error switching network for client");
                success = false;
            }
        }
        if (success) {
            // Set on success alone: after a failure the same request must not pass for done in
            // SwitchNetworkProvider, but be tried again.
            s_currentNetworkType = newType;
            Log.Info($"Network switched to {newType} successfully");
        } else {
            // The old transport stays the current one, so new connections must use it, too.
            KestrixFramework.UpdateNetworkProvider(before);
            Log.Error($"Some clients failed to switch to {newType}");
        }
        return success;
    }

    public static void SwitchToTcpNetworkProvider(Action<bool>? callback) {
        SwitchAsync().LogFailure("SwitchToTcpNetworkProvider");

        async Task SwitchAsync() {
            // Failures arrive as false, since SwitchNetworkProvider catches and logs exceptions,
            // so the callback is answered then, too.
            bool success = await SwitchNetworkProvider(NetworkProviderType.Default, null).OnMainThread();
            callback.Answer(success);
        }
    }
}
