using System.Numerics;

namespace TqSceneSpace;

/// <summary>Height values, tolerant comparisons, small geometry tests and the walks over the cell grid.</summary>
public static partial class SpaceCommon {
    /// <summary>How far beside a grid corner the walk tests probe, so that nobody slips between two blocked cells.</summary>
    public const float DEFAULT_CROSS_POINT_WIDTH = 0.05f;

    private const float TOLERANCE = 0.001f;

    private static readonly Random ms_kRandom = new((int)DateTime.Now.Ticks);

    /// <summary>Tells whether the caller runs on the main thread; without it nobody does.</summary>
    public static Func<bool>? CheckMainThreadCallback;

    public static bool IsMainThread() => CheckMainThreadCallback?.Invoke() ?? false;

    // Height values count steps of 5 cm above −500 m.

    public static float NormalizeValueToHeight(int heightValue) =>
        heightValue * SceneSpaceStatic.HEIGHT_PRECISE + SceneSpaceStatic.HEIGHT_BASE;

    public static int HeightToNormalizeValue(float height) {
        if (height < SceneSpaceStatic.HEIGHT_BASE) return 0;
        if (height > SceneSpaceStatic.MAX_HEIGHT) return SceneSpaceStatic.MAX_HEIGHT_NORMALIZE_VALUE;
        return (int)((height - SceneSpaceStatic.HEIGHT_BASE) * SceneSpaceStatic.HEIGHT_PRECISE_INV + 0.5f);
    }

    public static int HeightRangeToNormalizeValue(float heightRange) {
        if (heightRange < 0) return 0;
        if (heightRange > SceneSpaceStatic.MAX_HEIGHT - SceneSpaceStatic.HEIGHT_BASE) return SceneSpaceStatic.MAX_HEIGHT_NORMALIZE_VALUE;
        return (int)(heightRange * SceneSpaceStatic.HEIGHT_PRECISE_INV + 0.5f);
    }

    /// <summary>An offset may be negative, and is cut off instead of rounded.</summary>
    public static int HeightOffsetToNormalizeValue(float heightRange) => (int)(heightRange * SceneSpaceStatic.HEIGHT_PRECISE_INV);

    public static int Random(int max) => ms_kRandom.Next(max);
    public static int Random(int min, int max) => ms_kRandom.Next(min, max);
    public static float Random(float max) => ms_kRandom.NextSingle() * max;
    public static float Random(float min, float max) => (max - min) * ms_kRandom.NextSingle() + min;

    public static float Lerp(float a, float b, float t) => (b - a) * t + a;

    /// <summary>Steps back over a grid line, just inside the cell before it.</summary>
    public static float GridStepBack(float grid, int step) => step > 0 ? grid - TOLERANCE : grid - step;

    public static int FixedValue(float value) => (int)(value * 1000);

    /// <summary>Limits a to the range; the bounds may come in either order.</summary>
    public static float Clamp(float a, float start, float end) =>
        start <= end ? MathF.Min(MathF.Max(a, start), end) : MathF.Min(MathF.Max(a, end), start);

    public static bool FloatEquals(float a, float b) => MathF.Abs(a - b) < TOLERANCE;
    public static bool FloatEquals(Vector2 a, Vector2 b) => FloatEquals(a.X, b.X) && FloatEquals(a.Y, b.Y);
    public static bool FloatEquals(Vector3 a, Vector3 b) => FloatEquals(a.X, b.X) && FloatEquals(a.Y, b.Y) && FloatEquals(a.Z, b.Z);
    public static bool AngleEquals(float a, float b, float diff) => MathF.Abs(a - b) < diff;

    public static Vector2 XY(Vector3 a) => new(a.X, a.Y);
    public static int Floor(float a) => (int)MathF.Floor(a);

    public static bool IsCollinear(IntVector2 a, IntVector2 b, IntVector2 c) =>
        (a.X - c.X) * (b.Y - a.Y) == (c.Y - a.Y) * (a.X - b.X);

    public static bool IsCollinear(Vector2 a, Vector2 b, Vector2 c) =>
        MathF.Abs((b.X - a.X) * (c.Y - a.Y) - (b.Y - a.Y) * (c.X - a.X)) < TOLERANCE;

    public static bool IsOnLineSegment(IntVector2 point, IntVector2 a, IntVector2 b) {
        IntVector2 low = IntVector2.Min(a, b);
        IntVector2 high = IntVector2.Max(a, b);
        return (b.X - a.X) * (point.Y - a.Y) == (b.Y - a.Y) * (point.X - a.X)
            && point.X >= low.X && point.X <= high.X && point.Y >= low.Y && point.Y <= high.Y;
    }

    public static bool IsInRange(Vector2 pos, Vector2 min, Vector2 max) =>
        pos.X >= min.X && pos.X <= max.X && pos.Y >= min.Y && pos.Y <= max.Y;

    /// <summary>Appends a path point, in place of the last one where the path goes on along the same line.</summary>
    public static void AddSmoothPosition(List<SpacePosition> list, SpacePosition position) {
        if (list.Count >= 2) {
            SpacePosition last = list[^1];
            SpacePosition previous = list[^2];
            if (MathF.Abs((position.Y - last.Y) * (last.X - previous.X) - (position.X - last.X) * (last.Y - previous.Y)) < TOLERANCE) {
                list[^1] = position;
                return;
            }
        }
        list.Add(position);
    }

    /// <summary>The same rule, on the cells of the points.</summary>
    public static void AddGridSmoothPosition(List<SpacePosition> list, SpacePosition position) {
        if (list.Count >= 2) {
            IntVector2 last = list[^1].GridPos;
            IntVector2 previous = list[^2].GridPos;
            IntVector2 next = position.GridPos;
            if ((previous.Y - last.Y) * (next.X - last.X) == (next.Y - last.Y) * (previous.X - last.X)) {
                list[^1] = position;
                return;
            }
        }
        list.Add(position);
    }
}
