namespace Kestrix.Core.Platform;

enum OperationType {
    Send,
    Input,
    TimerUpdate,
    GracefulClose,
    ForceClose,
}

/// <summary>What other threads want of a KCP connection. <c>Context</c> takes the data back, exactly once.</summary>
readonly record struct KcpOperation(OperationType Type, ArraySegment<byte> Data = default, Action<ArraySegment<byte>>? Context = null) {
    public void Release() => Context.Tell(Data);
}
