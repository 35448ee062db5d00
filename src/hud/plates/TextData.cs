using System.Numerics;
using Engine.Maths;
using Engine.Native;

namespace Client.Hud;

/// <summary>One text of somebody's plate: a quad for each letter around its origin, in units of the canvas, and one for the ground behind them.</summary>
public struct TextData : ICell {
    /// <summary>At most so many grounds; letters have no limit but that of <see cref="DrawCount"/>.</summary>
    public byte MAX_DRAW_COUNT;
    public byte DrawCount;
    /// <summary>It hangs at the head, not at the place of its owner.</summary>
    public bool bIsOverHead;
    public int primOffset;
    public float scale;
    /// <summary>Of its letters.</summary>
    public int size;
    /// <summary>Where its origin is on the canvas; jobs write it.</summary>
    public Vector2 originUIOffset;
    public Vector3 targetPos;
    public Vector4 backgroundOffset;
    /// <summary>Four for each quad.</summary>
    public NativeList<Vector3> mUvs;
    /// <summary>Left, bottom, right, top.</summary>
    public NativeList<Vector4> mPss;
    public NativeList<Colour> mColors;
    public bool isInScreen;
    /// <summary>From the anchor to the origin.</summary>
    public Vector3 kUIPosOffset;
    /// <summary>Less than 1 while it gives way to somebody's face.</summary>
    internal float alpha;
    /// <summary>How far from its place it hangs on the canvas, to stay in the picture.</summary>
    internal Vector2 shift;

    /// <summary>Empties it.</summary>
    public void Init(byte uvSize) {
        if (!mUvs.IsCreated) (mUvs, mPss, mColors) = (new(4 * uvSize), new(uvSize), new(uvSize));
        (MAX_DRAW_COUNT, scale, size, DrawCount) = (uvSize, 1, 0, 0);
        mUvs.Clear();
        mPss.Clear();
        mColors.Clear();
    }

    /// <summary>Adds a plain ground, if it may have one more. The numbers tell the shader that it is no letter.</summary>
    public void AddBackground(Vector4 vertex, Colour color) {
        if (DrawCount >= MAX_DRAW_COUNT) return;
        mPss.Add(vertex);
        for (int i = 0; i < 4; i++) mUvs.Add(Vector3.One);
        mColors.Add(color);
        DrawCount++;
    }

    public readonly void Move(float x, float y) { foreach (ref var quad in mPss.Span[..DrawCount]) quad += new Vector4(x, y, x, y); }

    public readonly float GetOffsetX() => originUIOffset.X;
    public readonly float GetOffsetY() => originUIOffset.Y;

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
        mColors.Dispose();
    }
}
