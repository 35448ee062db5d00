using System.Numerics;

namespace Client.Base;

/// <summary>Kinds of flat shapes.</summary>
public enum ShapeType { ST_NONE, ST_CIRCLE, ST_RECT, ST_FAN }

/// <summary>A shape on the ground that is tested against circles. Heights don't count.</summary>
public class UT_ShapeBase {
    public ShapeType _eShapeType;
}

/// <summary>A circle.</summary>
public sealed class UT_Shape_Circle : UT_ShapeBase {
    public Vector3 kCenter;
    public float fRadius;

    public UT_Shape_Circle() => _eShapeType = ShapeType.ST_CIRCLE;

    public UT_Shape_Circle(float _fRadius, Vector3 _kCener) : this() => (fRadius, kCenter) = (_fRadius, _kCener);
}

/// <summary>A sector of a circle. Its axis has length 1 and no height; the angle is the whole opening, in degrees.</summary>
public sealed class UT_Shape_Fan : UT_ShapeBase {
    public Vector3 kCenter, kAxis;
    public float fRadius, fAngle;

    public UT_Shape_Fan() => _eShapeType = ShapeType.ST_FAN;

    public UT_Shape_Fan(float _fAngle, float _fRadius, Vector3 _kCenter, Vector3 _kAxis) : this() {
        fAngle = _fAngle;
        fRadius = _fRadius;
        kCenter = _kCenter;
        kAxis = _kAxis;
    }
}

/// <summary>A rectangle that begins at the middle of its near edge and runs along its axis, whose length is 1.</summary>
public sealed class UT_Shape_Rect : UT_ShapeBase {
    public Vector3 kBase, kAxis;
    public float fHalfWidth, fHeight;

    public UT_Shape_Rect() => _eShapeType = ShapeType.ST_RECT;

    public UT_Shape_Rect(float _fHalfWidth, float _fHeight, Vector3 _kAxis, Vector3 _kBase) : this() {
        fHalfWidth = _fHalfWidth;
        fHeight = _fHeight;
        kAxis = _kAxis;
        kBase = _kBase;
    }
}
