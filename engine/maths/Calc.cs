using System.Numerics;

namespace Engine.Maths;

/// <summary>Calculations with numbers, vectors and rotations. All angles are in degrees.</summary>
public static class Calc {
    const float ToRadians = MathF.PI / 180, ToDegrees = 180 / MathF.PI;
    const float SameDistance = 9.99999944e-11f;

    extension(Quaternion q) {
        /// <summary>Turns about Z, then X, then Y.</summary>
        public static Quaternion Euler(float x, float y, float z) =>
            Quaternion.CreateFromYawPitchRoll(y * ToRadians, x * ToRadians, z * ToRadians);

        /// <summary>Turns about an axis of any length; a zero axis gives identity.</summary>
        public static Quaternion About(Vector3 axis, float angle) {
            axis = UnitOf(axis);
            return axis != Vector3.Zero ? Quaternion.CreateFromAxisAngle(axis, angle * ToRadians) : Quaternion.Identity;
        }

        /// <summary>Turns Z to forward and Y as near to up as it can be; a zero forward gives identity.</summary>
        public static Quaternion Look(Vector3 forward, Vector3 up) {
            forward = UnitOf(forward);
            if (forward == Vector3.Zero) return Quaternion.Identity;
            var right = Vector3.Cross(UnitOf(up), forward);
            float width = right.Length();
            if (!(width > 1e-6f)) return Shortest(forward);
            right /= width;
            var above = Vector3.Cross(forward, right);
            return Quaternion.CreateFromRotationMatrix(new(
                right.X, right.Y, right.Z, 0, above.X, above.Y, above.Z, 0, forward.X, forward.Y, forward.Z, 0, 0, 0, 0, 1));
        }

        /// <summary>The angles for Euler, each from 0 up to 360.</summary>
        public Vector3 ToEuler() {
            if (!(q.LengthSquared() > 1e-30f)) return Vector3.Zero;
            q = Quaternion.Normalize(q);
            float sinX = 2 * (q.W * q.X - q.Y * q.Z);
            float forwardX = 2 * (q.X * q.Z + q.W * q.Y), forwardZ = 1 - 2 * (q.X * q.X + q.Y * q.Y);
            float cosX = MathF.Sqrt(forwardX * forwardX + forwardZ * forwardZ);
            float x = MathF.Atan2(sinX, cosX), y, z;
            if (cosX > 3e-4f) {
                y = MathF.Atan2(forwardX, forwardZ);
                z = MathF.Atan2(2 * (q.X * q.Y + q.W * q.Z), 1 - 2 * (q.X * q.X + q.Z * q.Z));
            } else {
                // Straight up or down Y and Z turn about the same line: all of it goes to Y.
                y = MathF.Atan2(2 * (q.W * q.Y - q.X * q.Z), 1 - 2 * (q.Y * q.Y + q.Z * q.Z));
                z = 0;
            }
            return new(Positive(x * ToDegrees), Positive(y * ToDegrees), Positive(z * ToDegrees));
        }

        /// <summary>The vector, turned.</summary>
        public Vector3 Turn(Vector3 v) => Vector3.Transform(v, q);
    }

    // However short or long the vector is; zero for zero and for what is no number.
    static Vector3 UnitOf(Vector3 v) {
        var size = Vector3.Abs(v);
        float largest = MathF.Max(size.X, MathF.Max(size.Y, size.Z));
        if (!(largest > 0) || !float.IsFinite(largest)) return Vector3.Zero;
        return Vector3.Normalize(v / largest);
    }

    // For a forward along "up", where any roll would do.
    static Quaternion Shortest(Vector3 forward) {
        var axis = Vector3.Cross(Vector3.UnitZ, forward);
        var turn = new Quaternion(axis, 1 + forward.Z);
        return turn.LengthSquared() > 1e-10f ? Quaternion.Normalize(turn) : new(0, 1, 0, 0);
    }

    // Rounding must not turn 0 into 359.99999.
    static float Positive(float angle) => angle >= 0 ? angle : angle > -1e-4f ? 0 : angle + 360;

    /// <summary>The vector with length 1; zero for lengths up to 0.00001.</summary>
    public static Vector3 Normalized(this Vector3 v) {
        float length = v.Length();
        return length > 0.00001f ? v / length : Vector3.Zero;
    }
    /// <summary>The vector with length 1; zero for lengths up to 0.00001.</summary>
    public static Vector2 Normalized(this Vector2 v) {
        float length = v.Length();
        return length > 0.00001f ? v / length : Vector2.Zero;
    }

    /// <summary>The angle between two directions, 0 to 180; 0 for a zero vector.</summary>
    public static float Angle(Vector3 a, Vector3 b) {
        (a, b) = (UnitOf(a), UnitOf(b));
        return MathF.Atan2(Vector3.Cross(a, b).Length(), Vector3.Dot(a, b)) * ToDegrees;
    }

    /// <summary>From a to b along an arc; t is held to 0..1.</summary>
    public static Vector3 Slerp(Vector3 a, Vector3 b, float t) {
        t = Clamp(t, 0, 1);
        float lengthA = a.Length(), lengthB = b.Length();
        if (lengthA < 1e-5f || lengthB < 1e-5f) return Vector3.Lerp(a, b, t);
        Vector3 from = a / lengthA, to = b / lengthB;
        float dot = Clamp(Vector3.Dot(from, to), -1, 1);
        if (dot > 0.99999f) return Vector3.Lerp(a, b, t);
        // Across: opposite directions have no arc of their own, so any right angle will do.
        var across = to - from * dot;
        if (dot < -0.99999f) across = Vector3.Cross(from, MathF.Abs(from.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX);
        var (sin, cos) = MathF.SinCos(MathF.Acos(dot) * t);
        return (from * cos + Vector3.Normalize(across) * sin) * Lerp(lengthA, lengthB, t);
    }

    /// <summary>Equal but for rounding: squared distance below 9.99999944e-11.</summary>
    public static bool Same(Vector3 a, Vector3 b) => Vector3.DistanceSquared(a, b) < SameDistance;
    /// <summary>Equal but for rounding: squared distance below 9.99999944e-11.</summary>
    public static bool Same(Vector2 a, Vector2 b) => Vector2.DistanceSquared(a, b) < SameDistance;
    /// <summary>Equal but for rounding: squared distance below 9.99999944e-11.</summary>
    public static bool Same(Vector4 a, Vector4 b) => Vector4.DistanceSquared(a, b) < SameDistance;
    /// <summary>Equal but for rounding: squared distance below 9.99999944e-11.</summary>
    public static bool Same(Colour a, Colour b) => Vector4.DistanceSquared(a, b) < SameDistance;
    /// <summary>Equal but for rounding: dot product above 0.999999.</summary>
    public static bool Same(Quaternion a, Quaternion b) => Quaternion.Dot(a, b) > 0.999999f;

    /// <summary>Equal but for rounding: closer than the larger of 1e-6 of the larger number and 8 smallest floats.</summary>
    public static bool Near(float a, float b) => MathF.Abs(b - a) < MathF.Max(1e-6f * MathF.Max(MathF.Abs(a), MathF.Abs(b)), float.Epsilon * 8);

    /// <summary>The value held between min and max. An empty range gives min.</summary>
    public static float Clamp(float value, float min, float max) => value < min || max < min ? min : value > max ? max : value;
    /// <summary>The value held between min and max. An empty range gives min.</summary>
    public static int Clamp(int value, int min, int max) => value < min || max < min ? min : value > max ? max : value;

    /// <summary>The value, or another one when it is endless or no number: one bad frame must not stay in what is kept.</summary>
    internal static float Finite(float value, float otherwise) => float.IsFinite(value) ? value : otherwise;
    /// <summary>The value, or another one when it is endless or no number: one bad frame must not stay in what is kept.</summary>
    internal static double Finite(double value, double otherwise) => double.IsFinite(value) ? value : otherwise;

    /// <summary>All three are numbers, and none is endless.</summary>
    internal static bool IsFinite(Vector3 v) => float.IsFinite(v.X) && float.IsFinite(v.Y) && float.IsFinite(v.Z);

    /// <summary>From a to b; t is held to 0..1.</summary>
    public static float Lerp(float a, float b, float t) => a + (b - a) * Clamp(t, 0, 1);
    /// <summary>The value moved towards the target by at most step.</summary>
    public static float Approach(float value, float target, float step) =>
        MathF.Abs(target - value) <= step ? target : value + MathF.Sign(target - value) * step;
    /// <summary>The value moved towards the target by at most step.</summary>
    public static Vector3 Approach(Vector3 value, Vector3 target, float step) {
        float distance = Vector3.Distance(value, target);
        return distance <= step || distance == 0 ? target : value + (target - value) * (step / distance);
    }

    /// <summary>
    /// Moves the value softly to the target, like a critically damped spring that never swings past it. The caller keeps the speed; time is about how long
    /// it takes.
    /// </summary>
    public static float Smooth(float value, float target, ref float speed, float time, float delta) {
        var velocity = new Vector3(speed, 0, 0);
        float result = Smooth(new Vector3(value, 0, 0), new(target, 0, 0), ref velocity, time, delta).X;
        speed = velocity.X;
        return result;
    }
    /// <summary>
    /// Moves the value softly to the target, like a critically damped spring that never swings past it. The caller keeps the speed; time is about how long
    /// it takes.
    /// </summary>
    public static Vector3 Smooth(Vector3 value, Vector3 target, ref Vector3 speed, float time, float delta) {
        if (!(delta > 0)) return value;
        float stiffness = 2 / MathF.Max(0.0001f, time), fade = MathF.Exp(-stiffness * delta);
        var away = value - target;
        var pull = (speed + away * stiffness) * delta;
        var result = target + (away + pull) * fade;
        if (Vector3.Dot(away, result - target) < 0) {
            speed = Vector3.Zero;
            return target;
        }
        speed = (speed - pull * stiffness) * fade;
        return result;
    }

    /// <summary>Perlin noise: soft random hills, 0 to 1, always the same at the same place.</summary>
    public static float Noise(float x, float y) {
        float left = MathF.Floor(x), low = MathF.Floor(y), fx = x - left, fy = y - low;
        int ix = unchecked((int)(long)left), iy = unchecked((int)(long)low);
        float u = fx * fx * fx * (fx * (fx * 6 - 15) + 10), v = fy * fy * fy * (fy * (fy * 6 - 15) + 10);
        float bottom = Slope(ix, iy, fx, fy), top = Slope(ix, iy + 1, fx, fy - 1);
        bottom += (Slope(ix + 1, iy, fx - 1, fy) - bottom) * u;
        top += (Slope(ix + 1, iy + 1, fx - 1, fy - 1) - top) * u;
        return Clamp(0.5f + (bottom + (top - bottom) * v) * 0.70710678f, 0, 1);
    }

    // The height that a corner of the grid gives a point: its slope has length 1 and one of eight directions.
    static float Slope(int cornerX, int cornerY, float x, float y) {
        uint hash = unchecked((uint)cornerX * 0x9E3779B1u ^ (uint)cornerY * 0x85EBCA77u);
        hash = unchecked((hash ^ hash >> 15) * 0x2C1B3C6Du);
        hash ^= hash >> 13;
        float a = (hash & 1) == 0 ? x : -x, b = (hash & 2) == 0 ? y : -y;
        return (hash & 12) switch { 0 => a, 4 => b, _ => (a + b) * 0.70710678f };
    }
}
