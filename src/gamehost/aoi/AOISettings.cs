using System.Numerics;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>What an area of interest starts with.</summary>
public sealed class AOISettings {
    /// <summary>Half the side of the square round its owner. 0 switches the area off.</summary>
    public float Radius;

    /// <summary>Says who is seen. Without one it is everybody in range.</summary>
    public AOIFilter? Filter;
}

/// <summary>Asked once when an actor comes into range; true lets it be seen. It must not change the world.</summary>
public delegate bool AOIFilter(in AOIFilterParam subject);

/// <summary>The actor that a filter judges.</summary>
public readonly record struct AOIFilterParam(Vector3 Pos, string ActorId, object? UserData);
