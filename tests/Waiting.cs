using System.Diagnostics;

/// <summary>For what comes in its own time, such as answers of another process.</summary>
static class Waiting {
    /// <summary>Takes step after step until it is so. A test that waits in vain says for what.</summary>
    public static void Until(Func<bool> so, Action step, string what = "it was so") {
        for (long start = Stopwatch.GetTimestamp(); !so(); Thread.Sleep(1)) {
            step();
            Assert.True(Stopwatch.GetElapsedTime(start).TotalSeconds < 30, $"waited in vain until {what}");
        }
    }
}
