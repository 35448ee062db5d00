namespace TQ5.EdgeGuard;

/// <summary>What happens to an endpoint that isn't listed.</summary>
public enum EdgeMode {
    /// <summary>No connection is made.</summary>
    Enforce = 0,
    /// <summary>It is only counted.</summary>
    Observe = 1
}
