using System.Numerics;

namespace Client.UI;

/// <summary>Where an arranged element is, and how it looks.</summary>
public struct UILayoutState(Vector2 anchor, Vector2 anchorPos, float alpha, float scale) {
    const float Unit = 0.01f;                           // what texts keep of a place, which an element works out anew

    /// <summary>The point of its parent that it is held at, as a fraction; also the point of itself.</summary>
    public Vector2 anchor = anchor;
    /// <summary>From there, in units.</summary>
    public Vector2 anchorPos = anchorPos;
    /// <summary>Opacity and size.</summary>
    public float alpha = alpha, scale = scale;

    /// <summary>What differs from another state; with the values of this one.</summary>
    internal readonly UILayoutOverride Against(in UILayoutState other) {
        UILayoutOverride made = default;
        if (!IsSame(anchor, other.anchor)) (made.hasAnchor, made.anchor) = (true, anchor);
        if (Vector2.DistanceSquared(anchorPos, other.anchorPos) >= Unit * Unit) (made.hasAnchorPos, made.anchorPos) = (true, anchorPos);
        if (!IsSame(alpha, other.alpha)) (made.hasAlpha, made.alpha) = (true, alpha);
        if (!IsSame(scale, other.scale)) (made.hasScale, made.scale) = (true, scale);
        return made;
    }

    internal static bool IsSame(Vector2 a, Vector2 b) => Vector2.DistanceSquared(a, b) < 9.9999994e-11f;

    static bool IsSame(float a, float b) => MathF.Abs(a - b) < MathF.Max(0.000001f * MathF.Max(MathF.Abs(a), MathF.Abs(b)), float.Epsilon * 8);
}
