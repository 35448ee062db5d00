/*
 * Places the listed panels on the canvas, orders them and writes their quads into the shared
 * vertex arrays. MeshUIJobManager.OnDraw chains the three in that order: PanelCalcParallel fills
 * the clip and canvas places, PanelDataComparer sorts the index list by them, and
 * MeshUIDrawParallel reads the places for its corners. They work through raw pointers, so the
 * arrays must stay put until the job handle has been waited for.
 */
using System.Numerics;
using Engine.Jobs;
using Engine.Maths;

namespace HUDUber;

/// <summary>Finds each panel's place on the canvas.</summary>
unsafe struct PanelCalcParallel : IItemJob {
    public PanelData* m_pPanelDataArray;
    public int* m_pPanelDataIdxArray;
    public Matrix4 MainCameraVP;
    public Vector2 HalfCanvasSize;
    public float ClipBorder;

    public readonly void Run(int index) {
        ref var panel = ref m_pPanelDataArray[m_pPanelDataIdxArray[index]];
        var p = MainCameraVP * new Vector4(panel.m_kWorldPos, 1);
        var clip = p.W == 0 ? default : new Vector3(p.X, p.Y, p.Z) / p.W;
        // Comparisons with NaN are false, so the comparer would take such a depth as equal to
        // whatever it met. A depth of 2 sorts as far away and fails the depth test below.
        if (float.IsNaN(clip.Z)) clip.Z = 2;            // it is nowhere: behind the others, and out of the picture
        (panel.m_kClipSpacePos, panel.m_kScreenPos) = (clip, new Vector2(clip.X, clip.Y) * HalfCanvasSize);
        // The border applies to both axes in clip units: with 1.1 a panel at 1.05 still counts as
        // in the picture.
        panel.m_bInScreen = MathF.Abs(clip.X) <= ClipBorder && MathF.Abs(clip.Y) <= ClipBorder && MathF.Abs(clip.Z) <= 1;
    }
}

/// <summary>By priority, then back to front. Nearly equal depths count as equal, so that neighbours don't flicker.</summary>
unsafe struct PanelDataComparer : IComparer<int> {
    const float SameDepth = 0.001f;

    public PanelData* m_pPanelDataArray;

    public readonly int Compare(int a, int b) {
        ref var first = ref m_pPanelDataArray[a];
        ref var second = ref m_pPanelDataArray[b];
        // The operands are swapped to sort downwards: priorities 5 and 2 give 2.CompareTo(5) = -1,
        // so the 5 comes first.
        if (first.m_iPriority != second.m_iPriority) return second.m_iPriority.CompareTo(first.m_iPriority);
        float deeper = second.m_kClipSpacePos.Z - first.m_kClipSpacePos.Z;
        // Depths 0.5 and 0.9 give 0.4, hence 1, and the second, farther panel is drawn first.
        return deeper >= SameDepth ? 1 : deeper <= -SameDepth ? -1 : 0;
    }
}

/// <summary>Writes the corners of all quads: left-bottom, left-top, right-top, right-bottom.</summary>
unsafe struct MeshUIDrawParallel : IItemJob {
    public Vector3* m_pVertexArray;
    public Vector4* m_pUvArray;
    public Colour* m_pColorArray;
    public PanelData* m_pPanelDataArray;
    public DrawData* m_pDrawDataArray;
    public int* m_pDrawDataIdxArray;

    public readonly void Run(int index) {
        ref var draw = ref m_pDrawDataArray[m_pDrawDataIdxArray[index]];
        ref var panel = ref m_pPanelDataArray[draw.m_iPanelDataId];
        var origin = panel.m_kScreenPos + panel.m_kScale * draw.m_kDrawAnchorPos;
        // Both corners of a rectangle are moved and scaled at once: (0, 0, 10, 20) at origin (100,
        // 50) with scale 2 becomes (100, 50, 120, 90).
        var (at, scale) = (new Vector4(origin, origin.X, origin.Y), new Vector4(panel.m_kScale, panel.m_kScale.X, panel.m_kScale.Y));
        Vector4* rects = draw.m_kRectArray.Pointer, uvs = draw.m_kUvArray.Pointer;
        byte* fonts = draw.m_bIsChar ? draw.m_kFontIdxArray.Pointer : null;
        // A style of -1 tells an image from a text in the vertex data.
        float style = draw.m_bIsChar ? draw.m_iAtlas_SDFCfgId : -1;
        var colour = draw.m_kColor;
        colour.A *= draw.isMark ? panel.marksAlpha : panel.alpha;
        // Items run in parallel, so the sprite ranges of the listed records must not overlap.
        // Offset 3 starts at vertex 12.
        int v = 4 * draw.m_iSpriteOffset;
        for (int k = 0; k < draw.m_iSpriteCount; k++, v += 4) {
            var (box, uv) = (at + scale * rects[k], uvs[k]);
            float page = fonts == null ? draw.m_iAtlas_SDFCfgId : fonts[k];
            m_pVertexArray[v] = new(box.X, box.Y, 0);
            m_pVertexArray[v + 1] = new(box.X, box.W, 0);
            m_pVertexArray[v + 2] = new(box.Z, box.W, 0);
            m_pVertexArray[v + 3] = new(box.Z, box.Y, 0);
            m_pUvArray[v] = new(uv.X, uv.Y, page, style);
            m_pUvArray[v + 1] = new(uv.X, uv.W, page, style);
            m_pUvArray[v + 2] = new(uv.Z, uv.W, page, style);
            m_pUvArray[v + 3] = new(uv.Z, uv.Y, page, style);
            m_pColorArray[v] = m_pColorArray[v + 1] = m_pColorArray[v + 2] = m_pColorArray[v + 3] = colour;
        }
    }
}
