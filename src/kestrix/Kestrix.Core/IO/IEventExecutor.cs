namespace Kestrix.Core.IO;

/// <summary>An executor with one thread of its own.</summary>
public interface IEventExecutor : IExecutor {
    /// <summary>Whether the calling thread is the executor's.</summary>
    bool InEventLoop { get; }
}
