using System.Collections.Concurrent;
using System.Diagnostics;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>The one thread that owns all objects and runs every frame.</summary>
public static class MainThread {
    static readonly ConcurrentQueue<Action> posted = new();
    static int id = Environment.CurrentManagedThreadId;
    static Context? current;

    /// <summary>True on the main thread.</summary>
    public static bool IsCurrent => Environment.CurrentManagedThreadId == id;

    /// <summary>Runs the work on the main thread, in the next Requests stage; any thread, never inside the call.</summary>
    public static void Post(Action work) => posted.Enqueue(work);

    /// <summary>In debug builds: throws on any other thread.</summary>
    [Conditional("DEBUG")]
    public static void Check([CallerMemberName] string call = "") {
        if (!IsCurrent) throw new InvalidOperationException($"{call} belongs to the main thread");
    }

    /// <summary>Makes the calling thread the main one, and brings what follows an await back to it.</summary>
    internal static void Claim() {
        id = Environment.CurrentManagedThreadId;
        SynchronizationContext.SetSynchronizationContext(current = new Context());
    }

    /// <summary>The program has ended: what still waits would find nothing of it, and is dropped.</summary>
    internal static void Release() {
        current = null;
        posted.Clear();
        SynchronizationContext.SetSynchronizationContext(null);
    }

    /// <summary>Runs what was posted until now; what that posts in turn waits for the next frame.</summary>
    internal static void RunPosted() {
        for (int left = posted.Count; left > 0 && posted.TryDequeue(out var work); left--) work.Tell();
    }

    sealed class Context : SynchronizationContext {
        public override void Post(SendOrPostCallback d, object? state) { if (this == current) posted.Enqueue(() => d(state)); }

        public override void Send(SendOrPostCallback d, object? state) {
            if (IsCurrent) { d(state); return; }
            if (this != current) return;
            using var done = new ManualResetEventSlim();
            posted.Enqueue(() => { try { d(state); } finally { done.Set(); } });
            while (!done.Wait(100)) if (this != current) return;
        }
    }
}
