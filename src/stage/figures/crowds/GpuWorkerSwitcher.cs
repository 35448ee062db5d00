using System.Diagnostics;

namespace Client.Stage;

/// <summary>Hands work over to the thread for flat people, and waits for it. Each wait is for the last hand-over, never for one before.</summary>
static class GpuWorkerSwitcher {
    /// <summary>Seconds that a frame may wait.</summary>
    public const float LongestWait = 0.002f;

    static CharacterGpuWorker? _worker;
    static long handedOver;
    static long finished;
    static readonly Action _doFinish = static () => Interlocked.Increment(ref finished);

    public static void Init() => _worker ??= new();

    public static void UnInit() {
        _worker?.Dispose();
        _worker = null;
    }

    public static void PostWorker(Action action) => _worker?.Post(action);

    /// <summary>Behind everything that was posted so far.</summary>
    public static void SetFinish() {
        if (_worker == null) return;
        handedOver++;
        _worker.Post(_doFinish);
    }

    /// <summary>Whether everything before the last mark is done.</summary>
    public static bool WaitFinish(float seconds) {
        long start = Stopwatch.GetTimestamp();
        var spin = new SpinWait();
        while (Interlocked.Read(ref finished) < handedOver) {
            if (Stopwatch.GetElapsedTime(start).TotalSeconds > seconds) return false;
            spin.SpinOnce(-1);
        }
        return true;
    }
}
