using Vexmoor.Base;

namespace Vexmoor;

/// <summary>One request. Disposing it gives it back, also from within its own callback.</summary>
public interface IVexaResHandle : IDisposable {
    long GetHandleID();
    object? GetObject();
    T? GetObject<T>() where T : class;

    /// <summary>The opened file of a request for one.</summary>
    MMapPtr GetMMapPtr();

    bool IsFailed { get; }
    bool IsComplete { get; }
    event Action<IVexaResHandle>? OnCancel;
}
