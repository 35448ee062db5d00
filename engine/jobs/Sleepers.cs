using System.Runtime.InteropServices;
using Engine.Native;

namespace Engine.Jobs;

/// <summary>Where workers sleep. The kernel wakes several in one call, which takes a fraction of what the base library's own way does.</summary>
static unsafe partial class Sleepers {
    const int FutexCall = 202, WaitPrivate = 128, WakePrivate = 129, BatchScheduling = 3;

    static readonly bool hasFutex = OperatingSystem.IsLinux() && RuntimeInformation.ProcessArchitecture == Architecture.X64;
    static readonly SemaphoreSlim others = new(0);      // on other systems
    static readonly int* calls = (int*)NativeHeap.Allocate(64, alignment: 64);

    /// <summary>
    /// A worker begins with it. On a machine where all processors are busy the system would else put him in the place of whoever has just woken him,
    /// and the main thread would stand still for a fifth of a frame.
    /// </summary>
    public static void GiveWay() {
        int priority = 0;
        if (hasFutex) _ = SetScheduler(0, BatchScheduling, &priority);
    }

    public static void Wait() {
        if (!hasFutex) { others.Wait(); return; }
        while (true) {
            int now = Volatile.Read(ref *calls);
            if (now == 0) _ = Futex(FutexCall, calls, WaitPrivate, 0, 0, 0, 0);
            else if (Interlocked.CompareExchange(ref *calls, now - 1, now) == now) return;
        }
    }

    public static void Wake(int count) {
        if (!hasFutex) { others.Release(count); return; }
        Interlocked.Add(ref *calls, count);
        _ = Futex(FutexCall, calls, WakePrivate, count, 0, 0, 0);
    }

    [LibraryImport("libc", EntryPoint = "syscall")]
    private static partial nint Futex(nint call, int* address, int what, int value, nint time, nint second, int last);
    [LibraryImport("libc", EntryPoint = "sched_setscheduler")] private static partial int SetScheduler(int thread, int how, int* priority);
}
