using System.Numerics;
using System.Runtime.InteropServices;
using Engine.Maths;

namespace Client.Hud;

/// <summary>
/// The picture or the text of a word on its way.
/// Its quads lie in a pool: for each its part of the texture, then its corners around the anchor.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
unsafe struct DrawData {
    /// <summary>The most quads, and their numbers in the pool.</summary>
    public const int MostQuads = 16, PoolSize = MostQuads * 2;

    public byte iDrawCount;
    public bool bIsLetter, bIsFollow;
    public int eHudType, iStyleId;
    public float fPassTime, fScale;
    public EPriorityType eWordPriority;
    public int iTimeOrder, iTargetPriority;
    /// <summary>Its first quad in the mesh of this frame; -1: there is no room for it.</summary>
    public int iPrimOffset;
    public Vector2 kOriginUIOffset, kOriginOffsetDir, kPathOffset, kRandOffset;
    public Vector3 kTargetPos, kOriginWorldPos, kOriginWorldOffset;
    public Colour kColor;
    public long iUid;

    public void Init(bool isLetter, AddDrawData from, MotionPath path, EPriorityType priority, int timeOrder) {
        var direction = path.isFixedDir ? path.fixedDir : new Vector2(from.originDir.X, from.originDir.Y);
        float length = path.isFixedDir ? direction.Length() : from.originDir.Length();
        var start = path.GetRandOffset();
        this = new() {
            bIsLetter = isLetter, bIsFollow = path.isFollowEntity, eHudType = from.type, iStyleId = from.styleId, fScale = 1,
            eWordPriority = priority, iTimeOrder = timeOrder, iTargetPriority = from.iTargetPriority, iUid = from.Uid,
            kOriginOffsetDir = length > 1e-5f ? direction / length : default, kRandOffset = new(start.X, start.Y),
            kTargetPos = from.originWorldPos, kOriginWorldPos = from.originWorldPos + from.originOffset, kOriginWorldOffset = from.originOffset
        };
    }

    /// <summary>Adds a quad, if there is still room for one.</summary>
    public void AddUV(Vector4* pool, int index, Vector4 uv, float x0, float y0, float width, float height, float scale) {
        if (iDrawCount >= MostQuads) return;
        var quad = pool + index * PoolSize + 2 * iDrawCount++;
        quad[0] = uv;
        quad[1] = new Vector4(x0, y0, x0 + width, y0 + height) * scale;
    }

    public readonly void Move(float x, float y, Vector4* pool, int index) {
        var quad = pool + index * PoolSize;
        for (int k = 0; k < iDrawCount; k++) quad[2 * k + 1] += new Vector4(x, y, x, y);
    }

    /// <summary>Takes over another one with its quads.</summary>
    public void Copy(in DrawData other, Vector4* pool, int index, int otherIndex) {
        this = other;
        new Span<Vector4>(pool + otherIndex * PoolSize, 2 * iDrawCount).CopyTo(new(pool + index * PoolSize, PoolSize));
    }

    public readonly float GetOffsetX(float scale) => kOriginUIOffset.X + (kRandOffset.X + kPathOffset.X) * scale;
    public readonly float GetOffsetY(float scale) => kOriginUIOffset.Y + (kRandOffset.Y + kPathOffset.Y) * scale;
}
