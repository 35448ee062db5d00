using System.Numerics;
using Engine;
using Engine.Maths;

namespace Client.Base;

// Shapes on the ground against circles: only x and z count.
public static partial class UT_Math {
    const float WidestCosine = 0.99f;                   // what lies nearer to the axis of a fan counts as 8.1 degrees off

    public static UT_Shape_Circle CreatCircle(float _fRadius, Vector3 _kCener) => new(_fRadius, _kCener);

    public static UT_Shape_Fan CreatFan(float _fAngle, float _fRadius, Vector3 _kCenter, Vector3 _kAxis) => new(_fAngle, _fRadius, _kCenter, _kAxis);

    public static UT_Shape_Rect CreatRect(float _fHalfWidth, float _fHeight, Vector3 _kAxis, Vector3 _kBase) => new(_fHalfWidth, _fHeight, _kAxis, _kBase);

    /// <summary>Whether a shape of any kind reaches a circle.</summary>
    public static bool TestShapeCollision(UT_ShapeBase kShapeBase, UT_Shape_Circle kCircle) {
        switch (kShapeBase) {
            case UT_Shape_Circle circle when circle._eShapeType == ShapeType.ST_CIRCLE: return TestShapeCollision(circle, kCircle);
            case UT_Shape_Rect rect when rect._eShapeType == ShapeType.ST_RECT: return TestShapeCollision(rect, kCircle);
            case UT_Shape_Fan fan when fan._eShapeType == ShapeType.ST_FAN: return TestShapeCollision(fan, kCircle);
        }
        Log.Error("Can't Test Shape With " + kShapeBase._eShapeType);
        return false;
    }

    /// <summary>They overlap; touching is not enough.</summary>
    public static bool TestShapeCollision(UT_Shape_Circle kCircle1, UT_Shape_Circle kCircle2) =>
        Vector2.DistanceSquared(Flat(kCircle1.kCenter), Flat(kCircle2.kCenter)) < Square(kCircle1.fRadius + kCircle2.fRadius);

    public static bool TestShapeCollision(UT_Shape_Fan kFan, UT_Shape_Circle kCircle) {
        Vector2 apex = Flat(kFan.kCenter), axis = Flat(kFan.kAxis), way = Flat(kCircle.kCenter) - apex;
        if (way.LengthSquared() >= Square(kFan.fRadius + kCircle.fRadius)) return false;
        float cosine = Calc.Clamp(Vector2.Dot(way.Normalized(), axis), -WidestCosine, WidestCosine);
        if (MathF.Acos(cosine) * 57.29578f <= kFan.fAngle * 0.5f) return true;
        return Edge(1) || Edge(-1);

        bool Edge(int side) {
            var (s, c) = MathF.SinCos(side * kFan.fAngle * 0.5f / 57.29578f);
            return TestLineCircleCollision(apex, apex + kFan.fRadius * new Vector2(axis.X * c - axis.Y * s, axis.X * s + axis.Y * c), kCircle);
        }
    }

    /// <summary>The rectangle counts as grown by the radius, with square corners.</summary>
    public static bool TestShapeCollision(UT_Shape_Rect kRect, UT_Shape_Circle kCircle) {
        Vector2 axis = Flat(kRect.kAxis), way = Flat(kCircle.kCenter) - Flat(kRect.kBase);
        float along = Vector2.Dot(way, axis), r = kCircle.fRadius;
        return along >= -r && along < r + kRect.fHeight && MathF.Abs(axis.Y * way.X - axis.X * way.Y) < r + kRect.fHalfWidth;
    }

    /// <summary>A line from one point (x, z) to another reaches the circle; touching is enough.</summary>
    public static bool TestLineCircleCollision(Vector2 kLineP0, Vector2 kLineP1, UT_Shape_Circle kCircle) =>
        Vector2.DistanceSquared(NearestOnLine(Flat(kCircle.kCenter), kLineP0, kLineP1), Flat(kCircle.kCenter)) <= Square(kCircle.fRadius);

    /// <summary>The point between two others that is nearest to p; a line without length is its first point.</summary>
    public static Vector2 NearestOnLine(Vector2 p, Vector2 p0, Vector2 p1) {
        var d = p1 - p0;
        float length = d.LengthSquared();
        return length > 0 ? p0 + d * Calc.Clamp(Vector2.Dot(p - p0, d) / length, 0, 1) : p0;
    }

    static Vector2 Flat(Vector3 v) => new(v.X, v.Z);

    static float Square(float a) => a * a;
}
