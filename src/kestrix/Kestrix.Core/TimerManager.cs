namespace Kestrix.Core;

/// <summary>Each thread's own timers. The main thread's are ticked by its polls; nobody ticks the others.</summary>
public static class TimerManager {
    public static readonly bool UseTimingWheel = Environment.GetEnvironmentVariable("KESTRIX_USE_TIMING_WHEEL") == "1";

    [ThreadStatic] static ITimerManager? s_threadLocalTimerManager;

    public static ITimerManager Instance => s_threadLocalTimerManager ??= Create(UseTimingWheel);

    internal static ITimerManager Create(bool useTimingWheel) {
        ITimerManager manager = useTimingWheel ? new TimingWheelTimerManager() : new SyncTimerManager();
        manager.SetOwnerThread(Environment.CurrentManagedThreadId);
        return manager;
    }
}
