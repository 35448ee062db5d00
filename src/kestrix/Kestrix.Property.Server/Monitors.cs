/*
 * Keeps figures about properties and about calls in two process-wide managers, each created on
 * first use. The getters hand out the live dictionaries, and Reset empties these in place, so a
 * reader who still holds them sees them go empty. Neither the getters nor Reset look at Enabled.
 */
using System.Collections.Concurrent;
using Kestrix.Logging;

namespace Kestrix.Property.Server;

public sealed class PropertyMonitorInfo;

public sealed class RpcMonitorInfo;

/// <summary>A place for figures about properties. A game host switches it on, reads it and empties it.</summary>
public sealed class PropertyMonitorManager {
    static readonly Lazy<PropertyMonitorManager> s_instance = new(() => new PropertyMonitorManager());

    /// <summary>
    /// Plain dictionaries: unlike the figures for calls, these mustn't be changed by several
    /// threads at once.
    /// </summary>
    readonly Dictionary<string, PropertyMonitorInfo> _propertyInfos = [];
    readonly Dictionary<string, Dictionary<uint, string>> _entityPropertyNames = [];

    PropertyMonitorManager() { }

    public static PropertyMonitorManager Instance => s_instance.Value;

    public static bool Enabled { get; set; }

    /// <summary>The figures themselves, not a copy.</summary>
    public Dictionary<string, PropertyMonitorInfo> GetMonitorInfos() => _propertyInfos;

    public void Reset() {
        _propertyInfos.Clear();
        _entityPropertyNames.Clear();
        Log.Info("MonitorManager Reset data successfully.");
    }
}

/// <summary>
/// Copies of this struct share the same three dictionaries.
/// </summary>
public readonly record struct RpcMonitorSummary(
    ConcurrentDictionary<string, RpcMonitorInfo> CallClientInfos, ConcurrentDictionary<string, RpcMonitorInfo> CallAoiDynRpcInfos,
    ConcurrentDictionary<ushort, RpcMonitorInfo> CallAoiRawRpcInfos);

/// <summary>The same for calls, from any thread.</summary>
public sealed class RpcMonitorManager {
    static readonly Lazy<RpcMonitorManager> s_instance = new(() => new RpcMonitorManager());

    readonly RpcMonitorSummary summary = new([], [], []);

    RpcMonitorManager() { }

    public static RpcMonitorManager Instance => s_instance.Value;

    public static bool Enabled { get; set; }

    public RpcMonitorSummary GetMonitorSummary() => summary;

    public void Reset() {
        // Cleared one after the other, not in one step: a call recorded meanwhile by another
        // thread may remain.
        summary.CallClientInfos.Clear();
        summary.CallAoiDynRpcInfos.Clear();
        summary.CallAoiRawRpcInfos.Clear();
    }
}
