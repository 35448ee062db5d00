using System.Runtime.CompilerServices;

namespace Kestrix.Core.IO;

/// <summary>
/// Wakes one waiting piece of asynchronous work on its loop. Any thread may set it; sets between two waits count once.
/// Waiting and waking allocate nothing.
/// </summary>
public sealed class LoopSignal(IExecutor executor) : IRunnable, ICriticalNotifyCompletion {
    static readonly Action s_set = () => { };

    /// <summary>Null: idle. <see cref="s_set"/>: set, nobody waits. Else what waits.</summary>
    Action? _state;
    Action? _resume;

    public void Set() {
        while (true) {
            Action? state = Volatile.Read(ref _state);
            if (state == s_set) return;
            if (state == null) {
                if (Interlocked.CompareExchange(ref _state, s_set, null) == null) return;
            } else if (Interlocked.CompareExchange(ref _state, null, state) == state) {
                _resume = state;
                executor.ExecuteAsync(this);
                return;
            }
        }
    }

    public LoopSignal GetAwaiter() => this;

    public bool IsCompleted => Interlocked.CompareExchange(ref _state, null, s_set) == s_set;

    public void GetResult() { }

    public void OnCompleted(Action continuation) => UnsafeOnCompleted(continuation);

    public void UnsafeOnCompleted(Action continuation) {
        if (Interlocked.CompareExchange(ref _state, continuation, null) == null) return;
        // Set in the meantime.
        Volatile.Write(ref _state, null);
        _resume = continuation;
        executor.ExecuteAsync(this);
    }

    void IRunnable.Run() => _resume!();
}
