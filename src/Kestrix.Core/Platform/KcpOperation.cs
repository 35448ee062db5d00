/*
 * Describes one piece of work for a KCP connection as a value: its kind, its bytes and the
 * callback that gets the bytes back through Release.
 */
namespace Kestrix.Core.Platform;

enum OperationType {
    Send,
    Input,
    TimerUpdate,
    CleanupBuffers,
    GracefulClose,
    ForceClose,
}

/// <summary>What other threads want of a KCP connection. <c>Context</c> takes the data back, exactly once.</summary>
readonly record struct KcpOperation(OperationType Type, ArraySegment<byte> Data, Action<ArraySegment<byte>>? Context) {
    public static KcpOperation CreateSend(ArraySegment<byte> data, Action<ArraySegment<byte>>? release) => new(OperationType.Send, data, release);

    /// <summary>
    /// Several inputs can share one array; the receive loop gives a release only to the last slice,
    /// so the array outlives the earlier ones.
    /// </summary>
    public static KcpOperation CreateInput(ArraySegment<byte> data, Action<ArraySegment<byte>>? release) => new(OperationType.Input, data, release);

    public static KcpOperation CreateTimerUpdate() => new(OperationType.TimerUpdate, default, null);

    /// <summary>
    /// Queued behind the inputs that still use the array, so that releasing it comes after them.
    /// </summary>
    public static KcpOperation CreateCleanupBuffers(ArraySegment<byte> data, Action<ArraySegment<byte>> release) => new(OperationType.CleanupBuffers, data, release);

    public static KcpOperation CreateGracefulClose() => new(OperationType.GracefulClose, default, null);

    public static KcpOperation CreateForceClose() => new(OperationType.ForceClose, default, null);

    public void Release() => Context?.Invoke(Data);
}
