/*
 * Completes a task whose continuations run asynchronously, not inside the completing call.
 */
namespace Kestrix.Core.IO;

/// <summary>Signals once that something has ended.</summary>
sealed class TaskCompletionSource() : TaskCompletionSource<int>(TaskCreationOptions.RunContinuationsAsynchronously) {
    public bool TryComplete() => TrySetResult(0);

    /// <summary>
    /// Throws if the task has already completed.
    /// </summary>
    public void Complete() => SetResult(0);

    public override string ToString() => $"TaskCompletionSource[status: {Task.Status}]";
}
