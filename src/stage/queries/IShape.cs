using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>A shape that <see cref="UT_ShapeManager"/> keeps.</summary>
public interface IShape;

/// <summary>A box that is turned as one likes.</summary>
public sealed class Box : IShape {
    /// <summary>Its middle, and half its edges.</summary>
    public Vector3 center, extends;
    public Matrix4 worldToLocal, localToWorld;
}

/// <summary>From the middle of its lower end along an axis of length 1.</summary>
public sealed class Cylinder : IShape {
    public Vector3 lowerEndPoint, axis;
    public float radius, height;
}

/// <summary>A ball.</summary>
public sealed class Sphere : IShape {
    public Vector3 center;
    public float radius;
}

/// <summary>A flat piece of a ring round a direction of length 1; the angle is its whole opening, in degrees.</summary>
public sealed class FanRing : IShape {
    public Vector2 center;
    public float outerRadius, innerRadius;
    public Vector2 forward;
    public float angle;
    /// <summary>The ends of its two straight edges, from the inside to the outside.</summary>
    public Vector2 leftStart, leftEnd, rightStart, rightEnd;
}
