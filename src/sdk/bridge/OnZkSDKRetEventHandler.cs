using Engine;

namespace Zk;

/// <summary>Hears of results of the platform's services.</summary>
public delegate void OnZkSDKRetEventHandler<T>(T result);

static class RetEventCalls {
    /// <inheritdoc cref="Calls.Tell{T}(Action{T}, T, object)"/>
    public static void Tell<T>(this OnZkSDKRetEventHandler<T>? listeners, T result, object? by = null) => listeners.Each(one => one(result), by);
}
