/*
 * Projects the four corners of an element to pixels and tests the box around them against one
 * panel after another, until one hides it. The element arrays share one index, the two block
 * arrays another. Run writes only its own entry of occluded, so elements don't depend on each
 * other.
 */
using System.Numerics;
using Engine;
using Engine.Jobs;
using Engine.Native;
using Engine.Maths;

namespace Client.UI;

/// <summary>Finds out which elements lie wholly behind a panel.</summary>
struct JobCheckOccTransform : IItemJob {
    public NativeArray<Vector4> localRects, blockRects; // left, right, bottom, top: of elements in their own space, of panels in pixels
    public NativeArray<Matrix4> localToWorlds;
    public NativeArray<float> blockDepths;
    public NativeArray<byte> occluded;
    public Matrix4 worldToCamera, projection;
    public Rect pixelRect;

    public readonly void Run(int index) {
        var (rect, place) = (localRects[index], worldToCamera * localToWorlds[index]);
        Vector2 low = new(float.MaxValue), high = new(float.MinValue);
        for (int i = 0; i < 4; i++) {
            var clip = projection * (place * new Vector4(i < 2 ? rect.X : rect.Y, i % 2 == 0 ? rect.Z : rect.W, 0, 1));
            var pixel = pixelRect.Position + pixelRect.Size * (new Vector2(clip.X, clip.Y) / clip.W * 0.5f + new Vector2(0.5f));
            (low, high) = (Vector2.Min(low, pixel), Vector2.Max(high, pixel));
        }
        // The view looks along -Z, so the minus makes a distance; the element's origin stands for
        // all of it.
        float depth = -(place * new Vector4(0, 0, 0, 1)).Z;
        bool isHidden = false;
        for (int i = 0; i < blockRects.Length && !isHidden; i++) {
            var block = blockRects[i];
            // One panel alone must contain the box: two that cover half each hide nothing.
            // Touching edges count as inside, equal depth doesn't count as behind.
            isHidden = depth > blockDepths[i] && low.X >= block.X && high.X <= block.Y && low.Y >= block.Z && high.Y <= block.W;
        }
        occluded[index] = isHidden ? (byte)1 : (byte)0;
    }
}
