using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Client;

/// <summary>
/// What a thread has had of a processor, so that figures hold also while others work on the machine.
/// Where the system doesn't tell, all time counts.
/// </summary>
static partial class OwnTime {
    const int OfThread = 3;

    /// <summary>In seconds; only differences mean something.</summary>
    public static unsafe double Now {
        get {
            if (!OperatingSystem.IsLinux()) return Stopwatch.GetTimestamp() / (double)Stopwatch.Frequency;
            var time = stackalloc nint[2];
            _ = ClockGetTime(OfThread, time);
            return time[0] + time[1] * 1e-9;
        }
    }

    [LibraryImport("libc", EntryPoint = "clock_gettime")] private static unsafe partial int ClockGetTime(int clock, nint* time);
}
