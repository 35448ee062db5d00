using System.Numerics;
using Engine.Maths;
using Engine.Native;

namespace Client.Hud;

/// <summary>The sprites of one element: quads around its anchor, in units of the canvas. Four numbers mean left, bottom, right, top.</summary>
public struct CellData : ICell, ISpriteQuads {
    public byte MAX_DRAW_COUNT, DrawCount;
    /// <summary>It hangs at the head, not at the place of its owner.</summary>
    public bool bIsOverHead;
    public int primOffset;
    public float scale;
    public int size;
    /// <summary>Where its anchor is on the canvas; jobs write it.</summary>
    public Vector2 originUIOffset;
    public Vector3 targetPos;
    public NativeList<Vector4> mUvs, mPss;
    public NativeList<Colour> mColor;
    public bool isInScreen;
    /// <summary>Less than 1 while it gives way to somebody's face.</summary>
    internal float alpha;
    /// <summary>How far from its place it hangs on the canvas, to stay in the picture.</summary>
    internal Vector2 shift;

    /// <summary>Empties it, with room for so many quads.</summary>
    public void Init(byte uvCount) {
        if (!mUvs.IsCreated) (mUvs, mPss, mColor) = (new(1), new(1), new(1));
        (MAX_DRAW_COUNT, scale, size, DrawCount, bIsOverHead) = (uvCount, 1, 0, 0, false);
    }

    /// <summary>Adds a quad, if there is still room for one.</summary>
    public void AddUV(Vector4 uv, Vector4 vertex, Colour color) {
        if (DrawCount >= MAX_DRAW_COUNT) return;
        if (DrawCount >= mUvs.Count) {
            mUvs.Add(uv);
            mPss.Add(vertex);
            mColor.Add(color);
        } else (mUvs[DrawCount], mPss[DrawCount], mColor[DrawCount]) = (uv, vertex, color);
        DrawCount++;
    }

    public readonly float GetOffsetX() => originUIOffset.X;
    public readonly float GetOffsetY() => originUIOffset.Y;

    void ISpriteQuads.AddRect(Vector2 min, Vector2 max, Vector2 uvMin, Vector2 uvMax) =>
        AddUV(new(uvMin, uvMax.X, uvMax.Y), new(min, max.X, max.Y), Colour.White);

    readonly int ICell.Quads => DrawCount;
    readonly bool ICell.IsOverHead => bIsOverHead;
    void ICell.Place(Vector3 at, Vector2 beside, int firstQuad, float shown) {
        targetPos = at;
        shift = beside;
        primOffset = firstQuad;
        alpha = shown;
        isInScreen = shown > 0;
    }

    void ICell.Dispose() {
        mUvs.Dispose();
        mPss.Dispose();
        mColor.Dispose();
    }
}
