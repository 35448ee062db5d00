using System.Diagnostics;
using System.Runtime.CompilerServices;

/// <summary>For what comes in its own time: from another thread, a server, another process. A test that waits in vain says for what.</summary>
static class Waiting {
    /// <summary>Only a test that fails waits so long. Long, since others may keep the machine busy.</summary>
    public static readonly TimeSpan Longest = TimeSpan.FromMinutes(2);

    /// <summary>Takes step after step until it is so.</summary>
    public static void Until(Func<bool> so, Action? step, [CallerArgumentExpression(nameof(so))] string what = "") {
        for (long start = Stopwatch.GetTimestamp(); !so(); Thread.Sleep(1)) {
            step?.Invoke();
            if (Stopwatch.GetElapsedTime(start) > Longest) Assert.Fail($"waited in vain until {what}");
        }
    }

    public static void Until(Func<bool> so, [CallerArgumentExpression(nameof(so))] string what = "") => Until(so, null, what);
}
