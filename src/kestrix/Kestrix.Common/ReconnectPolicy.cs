using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.Common;

public enum ReconnectPolicyType {
    KeepReconnect,
    BackoffReconnect,
}

/// <summary>Says when the next attempt to reconnect is due. Belongs to the main thread; at most one attempt is pending.</summary>
public sealed class ReconnectPolicy {
    readonly Action? _callback;
    readonly ReconnectPolicyType _policy;
    readonly uint[] _backoffSeconds = [];
    long _retryCount;
    TimeSpan _delayTime;
    ulong _timerId;

    /// <summary>Always waits equally long.</summary>
    public ReconnectPolicy(Action? callback, uint delayReconnectSeconds) {
        _callback = callback;
        _policy = ReconnectPolicyType.KeepReconnect;
        _delayTime = TimeSpan.FromSeconds(Math.Max(1, delayReconnectSeconds));
    }

    /// <summary>Waits as the table says, and for its last entry from then on.</summary>
    public ReconnectPolicy(Action? callback, uint[] backoffSeconds) {
        _callback = callback;
        _policy = ReconnectPolicyType.BackoffReconnect;
        _backoffSeconds = backoffSeconds;
    }

    /// <summary>Schedules the next attempt.</summary>
    public void Continue() {
        switch (_policy) {
            case ReconnectPolicyType.BackoffReconnect: Backoff(); break;
            case ReconnectPolicyType.KeepReconnect: Schedule(); break;
            default: throw new ArgumentException($"_policy is invalid, _policy={_policy}");
        }
    }

    void Backoff() {
        if (_retryCount >= _backoffSeconds.Length) return;
        uint seconds = _backoffSeconds[_retryCount];
        if (_retryCount < _backoffSeconds.Length - 1) _retryCount++;
        Log.Info($"Conntion lost, will try reconnect after {seconds} seconds!");
        _delayTime = TimeSpan.FromSeconds(seconds);
        Schedule();
    }

    void Schedule() {
        RemoveTimer();
        _timerId = TimerManager.Instance.AddTimer(_delayTime, _ => _callback.Tell());
    }

    public void Cancel() {
        RemoveTimer();
        _retryCount = 0;
    }

    /// <summary>Starts the table over; an attempt that was scheduled before is scheduled anew.</summary>
    public void ResetRetryCount() {
        _retryCount = 0;
        if (_timerId == 0) return;
        RemoveTimer();
        Continue();
    }

    void RemoveTimer() {
        if (_timerId != 0) TimerManager.Instance.RemoveTimer(_timerId);
        _timerId = 0;
    }
}
