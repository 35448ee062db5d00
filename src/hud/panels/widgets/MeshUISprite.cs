using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace HUDUber;

/// <summary>The picture of an image, and how it stretches. A sprite covers its whole texture.</summary>
public sealed partial class MeshUISprite {
    /// <summary>One quad, or pieces between borders that keep their width.</summary>
    public enum Type { None, Cell, Grid3Horizontal, Grid3Vertical, Grid9, Texture }

    /// <summary>Where it lies in its atlas, 0 to 1.</summary>
    public Rect UvRect;
    [Stored] public Sprite? m_kSprite;
    /// <summary>Equal names share one place in the atlas.</summary>
    [Stored] public string m_sSpriteName = "";
    public Type m_eType { get; internal set; }

    /// <summary>Pixels: left, bottom, right, top.</summary>
    internal Vector4 m_kPadding, m_kBorder;
    /// <summary>The four grid lines in the atlas.</summary>
    internal readonly Vector2[] m_kUVScratch = new Vector2[4];

    internal bool IsGrid => m_eType is Type.Grid3Horizontal or Type.Grid3Vertical or Type.Grid9;

    internal void Copy(MeshUISprite src) {
        m_kSprite = src.m_kSprite;
        m_sSpriteName = src.m_sSpriteName;
        UvRect = src.UvRect;
        m_eType = src.m_eType;
        m_kPadding = src.m_kPadding;
        m_kBorder = src.m_kBorder;
        src.m_kUVScratch.CopyTo(m_kUVScratch, 0);
    }

    /// <summary>Works out how the sprite stretches.</summary>
    internal void Init() {
        Vector4 outer = m_kSprite?.OuterUV ?? default, inner = m_kSprite?.InnerUV ?? default;
        bool left = inner.X > outer.X, bottom = inner.Y > outer.Y;
        m_eType = (left, bottom) switch { (true, true) => Type.Grid9, (true, _) => Type.Grid3Horizontal, (_, true) => Type.Grid3Vertical, _ => Type.Cell };
        if (m_eType == Type.Cell) return;
        (m_kPadding, m_kBorder) = (m_kSprite!.Padding, m_kSprite.Border);
        m_kUVScratch[0] = new(outer.X, outer.Y);
        m_kUVScratch[1] = new(inner.X, inner.Y);
        m_kUVScratch[2] = new(inner.Z, inner.W);
        m_kUVScratch[3] = new(outer.Z, outer.W);
        foreach (ref var line in m_kUVScratch.AsSpan()) line = UvRect.Position + line * UvRect.Size;
    }
}
