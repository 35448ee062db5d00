namespace Engine.Navigation;

/// <summary>How far a path leads.</summary>
public enum PathStatus {
    /// <summary>To the target.</summary>
    Complete,
    /// <summary>To the reachable place nearest to the target.</summary>
    Partial,
    /// <summary>There is none.</summary>
    None
}
