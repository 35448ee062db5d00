using System.Globalization;
using System.Numerics;
using Engine.Graphics;

namespace Client.Base;

/// <summary>Numbers and curves of play.</summary>
public static partial class UT_Math {
    /// <summary>What counts as no difference in play.</summary>
    public const float Epsilon = 0.001f;
    const float m_fLogNegligibleResidual = -4.6051702f;     // the logarithm of the hundredth that damping leaves

    // ---- distances, and what counts as the same ----

    public static float ComputeLineLengthXZ(Vector3 kPoint1, Vector3 kPoint2) => MathF.Sqrt(ComputeLineLengthXZSqr(kPoint1, kPoint2));

    public static float ComputeLineLengthXZ(int iPoint1_X, int iPoint1_Y, int iPoint2_X, int iPoint2_Y) {
        float x = iPoint1_X - iPoint2_X, y = iPoint1_Y - iPoint2_Y;
        return MathF.Sqrt(x * x + y * y);
    }

    public static float ComputeLineLengthXZSqr(Vector3 kPoint1, Vector3 kPoint2) {
        float x = kPoint1.X - kPoint2.X, z = kPoint1.Z - kPoint2.Z;
        return x * x + z * z;
    }

    /// <summary>How much nearer to the main camera the first point is than the second, along its view; 0 without a camera.</summary>
    public static float ComputeZDiffInCameraSpace(Vector3 kPoint1, Vector3 kPoint2) =>
        Camera.Main is { } camera ? camera.WorldToView.Direction(kPoint1).Z - camera.WorldToView.Direction(kPoint2).Z : 0;

    public static bool IsPostionEqual(Vector3 kLeft, Vector3 kRight) {
        var apart = Vector3.Abs(kLeft - kRight);
        return apart.X < 0.00001 && apart.Y < 0.00001 && apart.Z < 0.00001;
    }

    public static bool IsEqual(float fA, float fB) => MathF.Abs(fA - fB) <= float.Epsilon;
    public static bool Approximately(float a, float b, float epsilon = Epsilon) => MathF.Abs(a - b) < epsilon;

    public static bool Approximately(Vector3 a, Vector3 b, float epsilon = Epsilon) =>
        Approximately(a.X, b.X, epsilon) && Approximately(a.Y, b.Y, epsilon) && Approximately(a.Z, b.Z, epsilon);

    public static bool InRange(int iValue, int iMin, int iMax, bool bCloseLeft = true, bool bCloseRight = true) =>
        iMin < iValue && iValue < iMax || bCloseLeft && iValue == iMin || bCloseRight && iValue == iMax;

    public static bool InRange(float fValue, float fMin, float fMax, bool bCloseLeft = true, bool bCloseRight = true) =>
        fMin < fValue && fValue < fMax || bCloseLeft && IsEqual(fValue, fMin) || bCloseRight && IsEqual(fValue, fMax);

    // ---- texts: 0 for whatever isn't such a number ----

    public static int ParseInt(string? kNumberStr) => int.TryParse(kNumberStr, NumberStyles.Integer, CultureInfo.InvariantCulture, out int number) ? number : 0;
    public static uint ParseUInt(string? kNumberStr) =>
        uint.TryParse(kNumberStr, NumberStyles.Integer, CultureInfo.InvariantCulture, out uint number) ? number : 0;
    public static long ParseLong(string? kNumberStr) =>
        long.TryParse(kNumberStr, NumberStyles.Integer, CultureInfo.InvariantCulture, out long number) ? number : 0;
    public static ulong ParseULong(string? kNumberStr) =>
        ulong.TryParse(kNumberStr, NumberStyles.Integer, CultureInfo.InvariantCulture, out ulong number) ? number : 0;

    public static float ParseFloat(string? kNumberStr) =>
        float.TryParse(kNumberStr, NumberStyles.Float | NumberStyles.AllowThousands, CultureInfo.InvariantCulture, out float number)
        && float.IsFinite(number) ? number : 0;

    // ---- whole numbers; products wrap ----

    public static bool GetDigitalOnBinaryPos(uint uiValue, int iPos) => iPos is >= 0 and < 32 && (uiValue >> iPos & 1) != 0;

    /// <summary>False, and nothing is set, when there is no such bit.</summary>
    public static bool SetDigitalOnBinaryPos(ref uint uiValue, int iPos, bool bValue) {
        if (iPos is < 0 or >= 32) return false;
        uiValue = bValue ? uiValue | 1u << iPos : uiValue & ~(1u << iPos);
        return true;
    }

    public static int Factorial(int n) {
        int product = 1;
        for (int i = 2; i <= n && product != 0; i++) product *= i;
        return product;
    }

    /// <summary>How many ways there are to take n out of m.</summary>
    public static int C_M_N(int m, int n) {
        int divisor = Factorial(m - n) * Factorial(n);
        return divisor == 0 ? 0 : Factorial(m) / divisor;
    }

    public static int PowerInt(int iBase, int iTop) {
        int power = 1;
        for (; iTop > 0; iTop >>= 1, iBase *= iBase) if ((iTop & 1) != 0) power *= iBase;
        return power;
    }

    public static int ABS(int iA) => iA < 0 ? -iA : iA;

    /// <summary>The number of digits; 0 below zero.</summary>
    public static int GetNumLength(int iNum) {
        if (iNum == 0) return 1;
        int length = 0;
        for (; iNum > 0; iNum /= 10) length++;
        return length;
    }

    /// <summary>The codes of a square's four sides after turns of 90 degrees; any other angle leaves them.</summary>
    public static int[]? ComputeRotateChunkSide(int[]? kChunkCode, int iAngle) =>
        kChunkCode is not { Length: 4 } c ? kChunkCode : (iAngle % 360) switch {
            90 => [c[3], c[0], c[1], c[2]],
            180 => [c[2], c[3], c[0], c[1]],
            270 => [c[1], c[2], c[3], c[0]],
            _ => c
        };

    // ---- curves and planes ----

    /// <summary>A point of the curve from p0 to p3 that p1 and p2 pull at; t runs from 0 to 1.</summary>
    public static Vector3 CalculateBezierPoint(float t, Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3) {
        float rest = 1 - t;
        return rest * rest * rest * p0 + 3 * rest * rest * t * p1 + 3 * rest * t * t * p2 + t * t * t * p3;
    }

    public static Vector3 CalculateBezierPoint(float t, Vector3 p0, Vector3 p1, Vector3 p2) {
        float rest = 1 - t;
        return rest * rest * p0 + 2 * rest * t * p1 + t * t * p2;
    }

    public static Vector3 CalculateBezierPoint(float t, Vector3 p0, Vector3 p1) => p0 + (p1 - p0) * t;

    /// <summary>The curve from the first point to the last that all others pull at, in so many times as many points.</summary>
    public static Vector3[] CalculateSmoothCurvePoint(Vector3[] arrayToCurve, float smoothness) {
        if (arrayToCurve.Length == 0) throw new ArgumentException("A curve needs points", nameof(arrayToCurve));
        var curve = new Vector3[arrayToCurve.Length * (int)MathF.Round(MathF.Max(smoothness, 1))];
        var between = new Vector3[arrayToCurve.Length];
        for (int i = 0; i < curve.Length; i++) {
            float t = curve.Length == 1 ? 0 : i / (float)(curve.Length - 1);
            arrayToCurve.CopyTo(between, 0);
            for (int left = between.Length - 1; left > 0; left--)
                for (int k = 0; k < left; k++) between[k] = Vector3.Lerp(between[k], between[k + 1], t);
            curve[i] = between[0];
        }
        return curve;
    }

    /// <summary>How far a point is from the endless line through two others.</summary>
    public static float GetPointToLineDistance(Vector2 kLineP0, Vector2 kLineP1, Vector2 kPoint) {
        if (kLineP0.X == kLineP1.X) return MathF.Abs(kPoint.X - kLineP0.X);
        float width = kLineP1.X - kLineP0.X, slope = (kLineP1.Y - kLineP0.Y) / width, offset = (kLineP0.Y * kLineP1.X - kLineP0.X * kLineP1.Y) / width;
        return MathF.Abs(slope * kPoint.X - kPoint.Y + offset) / MathF.Sqrt(slope * slope + 1);
    }

    public static Vector3 ProjectVectorOnPlane(Vector3 kPlaneNormal, Vector3 kVector) => kVector - kPlaneNormal * Vector3.Dot(kPlaneNormal, kVector);

    /// <summary>Where a ray meets a plane, and how far along it; a plane behind the origin counts too. Beside the plane it stays at its origin.</summary>
    public static Vector3 RayCastPlane(Vector3 rayOrigin, Vector3 rayDir, Vector3 planeNormal, Vector3 planePoint, float epsilon, out float enter) {
        float length = rayDir.Length();
        var ahead = length > 0.00001f ? rayDir / length : default;
        float slant = Vector3.Dot(planeNormal, ahead);
        enter = MathF.Abs(slant) < epsilon ? 0 : Vector3.Dot(planeNormal, planePoint - rayOrigin) / slant;
        return rayOrigin + ahead * enter;
    }

    /// <summary>How much of a way to go in this step, so that a hundredth is left after dampTime seconds.</summary>
    public static float Damp(float delta, float dampTime, float deltaTime, float epsilon = Epsilon) {
        if (dampTime < epsilon || MathF.Abs(delta) < epsilon) return delta;
        return deltaTime < epsilon ? 0 : (float)(1 - Math.Exp(m_fLogNegligibleResidual * deltaTime / dampTime)) * delta;
    }

    public static Vector3 Damp(Vector3 delta, float dampTime, float deltaTime, float epsilon = Epsilon) =>
        new(Damp(delta.X, dampTime, deltaTime, epsilon), Damp(delta.Y, dampTime, deltaTime, epsilon), Damp(delta.Z, dampTime, deltaTime, epsilon));
}
