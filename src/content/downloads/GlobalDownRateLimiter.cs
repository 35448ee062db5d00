using System.Diagnostics;

namespace ZkAsset;

/// <summary>
/// Every download reports its bytes here. Normally they are only counted. With a budget switched on, priorities share it in
/// each time window by their own weight, and a download that overdrew its share is held until the window ends.
/// </summary>
public sealed class GlobalDownRateLimiter {
    readonly Lock lockObj = new();
    readonly Dictionary<int, ulong> bytesInThisWindowPerPriority = [];
    float timeWindow = 1;                               // seconds
    ulong limitBps;
    long totalBytesDownloaded;
    ulong remainingDownloadBytes;
    Stopwatch? sw;
    float curRttThresholdMs;

    public static GlobalDownRateLimiter Instance { get; } = new();

    /// <summary>True: bytes are counted and nobody waits.</summary>
    public static bool CloseNetLimit { get; set; } = true;

    public void Init(ulong lBps, float tWin) {
        lock (lockObj) {
            limitBps = lBps;
            timeWindow = tWin;
            sw = Stopwatch.StartNew();
        }
    }

    /// <summary>Announces bytes that are still to come, once for each file.</summary>
    public void AddRemainingDownloadBytes(long bytes) => ChangeRemaining(bytes);
    public void UpdateRemainingDownloadBytes(long bytes) => ChangeRemaining(-bytes);
    public void GetRemainingDownloadBytes(out ulong bytes) { lock (lockObj) bytes = remainingDownloadBytes; }

    public long GetTotalDownloadedBytes() => Interlocked.Read(ref totalBytesDownloaded);

    public void SetLimitKBps(ulong newLimitBps) => SetLimitBps(newLimitBps * 1024);
    public void SetLimitBps(ulong newLimit) { lock (lockObj) limitBps = newLimit; }
    public ulong GetLimitBps() => limitBps;

    public void SetDownRtt(long milliseconds) => curRttThresholdMs = milliseconds;
    public float GetCurDownRtt() => curRttThresholdMs;

    /// <summary>Counts a received block; done when the download may go on.</summary>
    public ValueTask WaitIfNeeded(long chunkBytes, int priority, bool limit) {
        UpdateRemainingDownloadBytes(chunkBytes);
        Interlocked.Add(ref totalBytesDownloaded, chunkBytes);
        if (CloseNetLimit || !limit) return default;
        double delay = Spend(chunkBytes, priority);
        return delay > 0 ? new ValueTask(Task.Delay((int)(delay * 1000))) : default;
    }

    // The seconds until the end of the window for a priority that has used up its share, else 0.
    double Spend(long chunkBytes, int priority) {
        lock (lockObj) {
            if (sw == null) return 0;                   // no budget was ever set
            bytesInThisWindowPerPriority.TryGetValue(priority, out ulong used);
            bytesInThisWindowPerPriority[priority] = used += (ulong)chunkBytes;
            double elapsed = sw.Elapsed.TotalSeconds;
            if (elapsed >= timeWindow) {
                BeginWindow(sw);
                return 0;
            }
            long weights = 0;
            foreach (int each in bytesInThisWindowPerPriority.Keys) weights += each;
            double share = (double)priority / (weights == 0 ? 1 : weights);
            return used > (ulong)(share * limitBps * timeWindow) ? timeWindow - elapsed : 0;
        }
    }

    // A priority that received nothing during a whole window no longer takes part.
    void BeginWindow(Stopwatch watch) {
        watch.Restart();
        foreach (var (priority, bytes) in bytesInThisWindowPerPriority) {
            if (bytes == 0) bytesInThisWindowPerPriority.Remove(priority);
            else bytesInThisWindowPerPriority[priority] = 0;
        }
    }

    void ChangeRemaining(long bytes) {
        lock (lockObj) remainingDownloadBytes = (ulong)Math.Max(0, (long)remainingDownloadBytes + bytes);
    }
}
