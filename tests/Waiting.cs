using System.Diagnostics;
using System.Runtime.CompilerServices;

/// <summary>
/// For what comes in its own time: from another thread, a server, another process. Each wait has an end, and a test that waits in vain says for what.
/// </summary>
static class Waiting {
    /// <summary>Only a test that fails waits so long. Long, since others may keep the machine busy.</summary>
    public static readonly TimeSpan Longest = TimeSpan.FromMinutes(3);

    /// <summary>Polls until it is so. After a poll that had nothing to do there is a pause.</summary>
    public static void Until(Func<bool> so, Func<int> poll, [CallerArgumentExpression(nameof(so))] string what = "") {
        for (long start = Stopwatch.GetTimestamp(); !so();) {
            if (poll() == 0) Thread.Sleep(1);
            if (Stopwatch.GetElapsedTime(start) > Longest) Assert.Fail($"waited in vain until {what}");
        }
    }

    /// <summary>Takes step after step until it is so.</summary>
    public static void Until(Func<bool> so, Action step, [CallerArgumentExpression(nameof(so))] string what = "") =>
        Until(so, () => { step(); return 0; }, what);

    public static void Until(Func<bool> so, [CallerArgumentExpression(nameof(so))] string what = "") => Until(so, static () => 0, what);

    /// <summary>Until somebody sets it. Whoever holds a worker up waits so, too: a test that has failed lets nobody go.</summary>
    public static void Comes(this ManualResetEventSlim signal, [CallerArgumentExpression(nameof(signal))] string what = "") =>
        Assert.True(signal.Wait(Longest), $"waited in vain for {what}");

    /// <summary>Without an end, a wait may do the task's work itself, on the test's thread.</summary>
    public static void Ends(this Task task, [CallerArgumentExpression(nameof(task))] string what = "") =>
        Assert.True(task.Wait(Longest), $"waited in vain for the end of {what}");

    public static T Ends<T>(this Task<T> task, [CallerArgumentExpression(nameof(task))] string what = "") {
        Ends((Task)task, what);
        return task.Result;
    }

    /// <summary>Does it on a thread of its own, and comes back when it is over.</summary>
    public static void OnOtherThread(Action work) => Task.Factory.StartNew(work, TaskCreationOptions.LongRunning).Ends("the other thread");

    public static T OnOtherThread<T>(Func<T> work) => Task.Factory.StartNew(work, TaskCreationOptions.LongRunning).Ends("the other thread");

    /// <summary>Gives back what the process ended with; one that goes on is killed.</summary>
    public static int Ends(this Process process) {
        if (process.WaitForExit(Longest)) return process.ExitCode;
        string what = $"waited in vain for the end of {process.StartInfo.FileName} {string.Join(' ', process.StartInfo.ArgumentList)}";
        process.Kill(true);
        Assert.Fail(what);
        return -1;
    }

    /// <summary>The next line that the process tells.</summary>
    public static string Line(this Process process) => process.StandardOutput.ReadLineAsync().Ends($"a line of {process.StartInfo.FileName}")
        ?? throw new EndOfStreamException($"{process.StartInfo.FileName} {string.Join(' ', process.StartInfo.ArgumentList)} ended without a word");
}
