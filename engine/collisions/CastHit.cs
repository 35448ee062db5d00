namespace Engine.Collisions;

/// <summary>Where a ray or probe met a collider. All empty on a miss.</summary>
public struct CastHit {
    /// <summary>Where they touch.</summary>
    public Vector3 Point;
    /// <summary>Out of the surface.</summary>
    public Vector3 Normal;
    /// <summary>From the start; of a probe the way of its middle.</summary>
    public float Distance;
    /// <summary>What was met.</summary>
    public Collider? Collider;
}
