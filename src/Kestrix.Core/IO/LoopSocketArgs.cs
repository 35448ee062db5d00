using System.Net.Sockets;

namespace Kestrix.Core.IO;

/// <summary>A reusable socket operation that resumes its waiter on a loop, or without one on the thread where it completes.</summary>
sealed class LoopSocketArgs(IExecutor? loop) : SocketAsyncEventArgs(true) {
    /// <summary>Await it when the socket says that the operation is pending.</summary>
    public LoopSignal Done { get; } = new(loop ?? Inline.Executor);

    protected override void OnCompleted(SocketAsyncEventArgs e) => Done.Set();

    sealed class Inline : IExecutor {
        public static readonly Inline Executor = new();

        public void ExecuteAsync(IRunnable task) => task.Run();

        public void ExecuteAsync(Action callback) => callback();
    }
}
