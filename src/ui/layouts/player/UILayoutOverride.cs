using System.Numerics;

namespace Client.UI;

/// <summary>What a player has changed of an element. Parts without their mark are zero, and count for nothing.</summary>
public struct UILayoutOverride {
    public bool hasAnchor;
    public Vector2 anchor;
    public bool hasAnchorPos;
    public Vector2 anchorPos;
    public bool hasAlpha;
    public float alpha;
    public bool hasScale;
    public float scale;

    /// <summary>Whether anything is changed.</summary>
    public readonly bool HasAny() => hasAnchor || hasAnchorPos || hasAlpha || hasScale;
}
