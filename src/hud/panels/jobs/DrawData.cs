using System.Numerics;
using Engine.Maths;
using Engine.Native;

namespace HUDUber;

/// <summary>The quads of one image or text. Rectangles count from the draw anchor, both in the units of the panel.</summary>
public struct DrawData {
    /// <summary>Its first quad in this frame.</summary>
    public int m_iSpriteOffset;
    public short m_iSpriteCount;
    public bool m_bIsChar;
    /// <summary>A picture of its own, which stays when words give way.</summary>
    internal bool isMark;
    /// <summary>Of an image the layer of its atlas, of a text its style.</summary>
    public byte m_iAtlas_SDFCfgId;
    public Colour m_kColor;
    public NativeList<Vector4> m_kUvArray, m_kRectArray;
    /// <summary>Which font has each letter.</summary>
    public NativeList<byte> m_kFontIdxArray;
    public int m_iPanelDataId;
    public Vector2 m_kDrawAnchorPos;

    /// <summary>Takes all quads out and keeps the room.</summary>
    internal void Clear() {
        if (!m_kUvArray.IsCreated) (m_kUvArray, m_kRectArray, m_kFontIdxArray) = (new(9), new(9), new(9));
        m_kUvArray.Clear();
        m_kRectArray.Clear();
        m_kFontIdxArray.Clear();
        m_iSpriteCount = 0;
    }

    internal readonly void Add(Vector4 rect, Vector4 uv) {
        m_kRectArray.Add(rect);
        m_kUvArray.Add(uv);
    }

    internal void Dispose() {
        if (!m_kUvArray.IsCreated) return;
        m_kUvArray.Dispose();
        m_kRectArray.Dispose();
        m_kFontIdxArray.Dispose();
    }
}
