using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>Ground whose hills hide what lies behind them: the main camera leaves that out of static worlds.</summary>
public sealed unsafe class Hills {
    static readonly float* room = (float*)NativeMemory.Alloc(Horizon.Columns * Horizon.Steps, sizeof(float));
    static Hills? current;
    static int shownAt;                                 // the last frame that had them in its picture
    static (Hills Hills, Matrix4 WorldToView, Matrix4 Projection) lookedAt;
    static Horizon last;

    readonly float[][] lowest;                          // each next level has half as many cells a side
    readonly float cell;
    readonly Vector3 corner;

    /// <summary>The lowest height in each cell of a square that has a power of two of them a side, row by row from a corner on.</summary>
    public Hills(float[] heights, float cell, Vector3 corner) {
        (this.cell, this.corner) = (cell, corner);
        int side = (int)MathF.Sqrt(heights.Length);
        lowest = new float[BitOperations.Log2((uint)side) + 1][];
        lowest[0] = heights;
        for (int level = 1; level < lowest.Length; level++) {
            float[] finer = lowest[level - 1], here = lowest[level] = new float[finer.Length / 4];
            int wide = side >> level;
            for (int i = 0; i < here.Length; i++) {
                int from = i / wide * 4 * wide + i % wide * 2, next = from + 2 * wide;
                here[i] = MathF.Min(MathF.Min(finer[from], finer[from + 1]), MathF.Min(finer[next], finer[next + 1]));
            }
        }
    }

    /// <summary>They are drawn now: the next picture counts on them.</summary>
    public void Show() => (current, shownAt) = (this, Time.Frame);

    internal static Horizon From(Camera camera) {
        if (current == null || Time.Frame - shownAt > 1 || camera != Camera.Main) return default;
        var now = (current, camera.WorldToView, camera.Projection);
        if (now != lookedAt) (lookedAt, last) = (now, new(current, now.WorldToView, now.Projection, room));
        return last;
    }

    internal static void Forget() => (current, lookedAt, last) = (null, default, default);

    /// <summary>The lowest ground round places in a row, each a step from the one before.</summary>
    internal void Lowest(Vector2 place, Vector2 step, Span<float> into) {
        int level = Math.Clamp((int)MathF.Ceiling(MathF.Log2(step.Length() / cell)), 0, lowest.Length - 1), wide = 1 << lowest.Length - 1 - level;
        float[] here = lowest[level];
        float scale = 1 / (cell * (1 << level)), x = (place.X - corner.X) * scale, z = (place.Y - corner.Z) * scale;
        step *= scale;
        for (int i = 0; i < into.Length; i++, x += step.X, z += step.Y)
            into[i] = x >= 0 && z >= 0 && x < wide && z < wide ? here[(int)z * wide + (int)x] + corner.Y : float.MinValue;
    }
}
