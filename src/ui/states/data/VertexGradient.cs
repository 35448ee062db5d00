using Engine;
using Engine.Maths;

namespace Client.UI;

/// <summary>A colour for each corner of a letter.</summary>
[Stored]
partial struct VertexGradient {
    public int ColorMode;
    public Colour TopLeft, TopRight, BottomLeft, BottomRight;
}
