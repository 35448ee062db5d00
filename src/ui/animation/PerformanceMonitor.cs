using System.Diagnostics;
using Engine;

namespace UIAnimation;

/// <summary>What the animations of the interface cost in each frame, in microseconds.</summary>
public static class PerformanceMonitor {
    static readonly Stopwatch stopwatch = new();
    static int frameCount;

    /// <summary>So far in this frame, but for what the clock still holds.</summary>
    public static float timePerFrame { get; set; }
    /// <summary>All frames together.</summary>
    public static float totalTime { get; set; }
    /// <summary>Of the frames until now.</summary>
    public static float averageTimePerFrame => frameCount > 0 ? totalTime / frameCount : 0;

    /// <summary>The clock goes on.</summary>
    public static void StartProfiling(string name = "") => stopwatch.Start();
    /// <summary>The clock stands.</summary>
    public static void EndProfiling() => stopwatch.Stop();
    /// <summary>Whether the clock runs.</summary>
    public static bool IsProfiling() => stopwatch.IsRunning;
    /// <summary>Counts time that was measured elsewhere.</summary>
    public static void AddTime(float time) => timePerFrame += time;
    /// <summary>It has none.</summary>
    public static string GetPerformanceName() => "";

    /// <summary>Ends the frame, and tells what it cost.</summary>
    public static void UpdatePerformance() {
        timePerFrame += (float)stopwatch.Elapsed.TotalMicroseconds;
        stopwatch.Reset();
        frameCount++;
        UIAnimationExternalDependency.TimePerFrame.Tell(timePerFrame);
        totalTime += timePerFrame;
        UIAnimationExternalDependency.AverageTimePerFrame.Tell(averageTimePerFrame);
        timePerFrame = 0;
    }
}
