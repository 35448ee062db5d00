using System.Net.Sockets;

namespace Kestrix.Core.IO;

/// <summary>A reusable socket operation that resumes its waiter on a loop.</summary>
sealed class LoopSocketArgs(IExecutor loop) : SocketAsyncEventArgs(true) {
    /// <summary>Await it when the socket says that the operation is pending.</summary>
    public LoopSignal Done { get; } = new(loop);

    protected override void OnCompleted(SocketAsyncEventArgs e) => Done.Set();
}
