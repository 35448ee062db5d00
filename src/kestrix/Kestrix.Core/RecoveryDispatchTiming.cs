namespace Kestrix.Core;

/// <summary>How long the pending call that now runs on this thread waited for the main thread.</summary>
public static class RecoveryDispatchTiming {
    [ThreadStatic] static double QueueWaitMs;
    [ThreadStatic] static bool HasContext;

    public static bool TryGetQueueWait(out double milliseconds) {
        milliseconds = QueueWaitMs;
        return HasContext;
    }

    /// <summary>Takes the wait out of a measured round trip, when it can be part of it.</summary>
    public static float CorrectHeartbeat(float milliseconds) =>
        milliseconds is >= 0 and <= float.MaxValue && HasContext && QueueWaitMs >= 0 && QueueWaitMs < milliseconds
            ? (float)(milliseconds - QueueWaitMs)
            : milliseconds;

    internal static void Invoke(Action? callback1, Action<object?>? callback2, object? state, double wait) {
        (double, bool) saved = (QueueWaitMs, HasContext);
        (QueueWaitMs, HasContext) = (wait, true);
        try {
            if (callback1 != null) callback1();
            else callback2!(state);
        } finally {
            Restore(saved);
        }
    }

    /// <summary>Starts a poll: no call runs yet.</summary>
    internal static (double, bool) Suspend() {
        (double, bool) saved = (QueueWaitMs, HasContext);
        HasContext = false;
        return saved;
    }

    internal static void Restore((double QueueWaitMs, bool HasContext) saved) => (QueueWaitMs, HasContext) = saved;
}
