using Engine;

namespace orvel.libvlc.Core;

/// <summary>Work for the main thread.</summary>
public static class ApplicationExtensions {
    /// <summary>At once on the main thread, else in its next frame.</summary>
    public static void InvokeOnMainThread(Action? action) {
        if (action == null) return;
        if (MainThread.IsCurrent) action(); else EngineMainThreadDispatcher.Instance.Enqueue(action);
    }
}
