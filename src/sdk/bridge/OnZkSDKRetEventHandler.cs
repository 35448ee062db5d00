using Engine;

namespace Zk;

/// <summary>Hears of results of the platform's services.</summary>
public delegate void OnZkSDKRetEventHandler<T>(T result);

static class RetEventCalls {
    /// <summary>Everybody hears of it, also those after one that fails.</summary>
    public static void Tell<T>(this OnZkSDKRetEventHandler<T>? listeners, T result) => listeners.Each(one => one(result));
}
