using System.Numerics;
using Engine.Maths;

namespace Client.Hud;

/// <summary>A letter in its place.</summary>
public sealed class MCharData {
    /// <summary>Left, bottom, right, top.</summary>
    public Vector4 vertex;
    public Vector2 uvBottomLeft, uvTopLeft, uvTopRight, uvBottomRight;
    public Colour color;
    /// <summary>Which of several fonts it comes from.</summary>
    public byte fontIdx;
}
