using System.Runtime.CompilerServices;

namespace Kestrix.Core.IO;

/// <summary>
/// Wakes one piece of asynchronous work on its loop. Any thread may set it; sets between two waits count once.
/// Waiting and waking allocate nothing.
/// </summary>
sealed class LoopSignal(IExecutor loop) : IRunnable, ICriticalNotifyCompletion {
    static readonly Action set = () => { };

    /// <summary>Null: idle. <see cref="s_set"/>: set, and nobody waits. Else what waits.</summary>
    Action? state;
    Action? resume;

    public void Set() {
        while (true) {
            // Starts with a full fence: what the setter wrote before is visible to whoever it wakes or finds awake.
            Action? state = Interlocked.CompareExchange(ref this.state, set, null);
            if (state == null || state == set) return;
            if (Interlocked.CompareExchange(ref this.state, null, state) != state) continue;
            Post(state);
            return;
        }
    }

    public LoopSignal GetAwaiter() => this;

    public bool IsCompleted => Interlocked.CompareExchange(ref state, null, set) == set;

    public void GetResult() { }

    public void OnCompleted(Action continuation) => UnsafeOnCompleted(continuation);

    public void UnsafeOnCompleted(Action continuation) {
        if (Interlocked.CompareExchange(ref state, continuation, null) == null) return;
        // Set in the meantime.
        Volatile.Write(ref state, null);
        Post(continuation);
    }

    /// <summary>Lets the loop's other work run before the same piece of work goes on.</summary>
    public Turn NextTurn() => new(this);

    void Post(Action continuation) {
        resume = continuation;
        loop.ExecuteAsync(this);
    }

    void IRunnable.Run() => resume!.Tell();

    public readonly struct Turn(LoopSignal signal) : ICriticalNotifyCompletion {
        public Turn GetAwaiter() => this;

        public bool IsCompleted => false;

        public void GetResult() { }

        public void OnCompleted(Action continuation) => signal.Post(continuation);

        public void UnsafeOnCompleted(Action continuation) => signal.Post(continuation);
    }
}
