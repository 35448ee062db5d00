/*
 * Calls code that may throw and hands each exception to Log.Exception, so the caller carries on;
 * the Raise overloads catch around each handler, since invoking the whole delegate would stop at
 * the first throw.
 */
namespace Engine;

/// <summary>Errors are logged, the rest goes on.</summary>
internal static class Safely {
    /// <summary>
    /// The step runs on the calling thread before this returns; what it did before throwing stays
    /// done.
    /// </summary>
    public static void Run(Action step) {
        try { step(); } catch (Exception e) { Log.Exception(e); }
    }

    /// <summary>Calls every handler of an event, also those after one that fails.</summary>
    public static void Raise(Action? handlers) {
        // An event without subscribers is null.
        if (handlers == null) return;
        foreach (var handler in Delegate.EnumerateInvocationList(handlers))
            try { handler(); } catch (Exception e) { Log.Exception(e); }
    }

    public static void Raise<T>(Action<T>? handlers, T value) {
        if (handlers == null) return;
        foreach (var handler in Delegate.EnumerateInvocationList(handlers))
            try { handler(value); } catch (Exception e) { Log.Exception(e); }
    }

    /// <summary>
    /// Delegates are immutable, so a handler that subscribes or unsubscribes meanwhile changes only
    /// later raises.
    /// </summary>
    public static void Raise<T, U>(Action<T, U>? handlers, T first, U second) {
        if (handlers == null) return;
        foreach (var handler in Delegate.EnumerateInvocationList(handlers))
            try { handler(first, second); } catch (Exception e) { Log.Exception(e); }
    }
}
