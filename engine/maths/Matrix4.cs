using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Maths;

/// <summary>A 4 x 4 matrix for column vectors: 64 bytes, column by column, as files, jobs and the GPU have it.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct Matrix4 : IEquatable<Matrix4> {
    /// <summary>The columns. C3 holds the translation.</summary>
    public Vector4 C0, C1, C2, C3;

    /// <summary>A matrix of four columns.</summary>
    public Matrix4(Vector4 c0, Vector4 c1, Vector4 c2, Vector4 c3) => (C0, C1, C2, C3) = (c0, c1, c2, c3);

    /// <summary>One number by its place in memory: row = element % 4, column = element / 4.</summary>
    public float this[int element] {
        readonly get {
            ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)element, 16u, nameof(element));
            return Unsafe.Add(ref Unsafe.As<Matrix4, float>(ref Unsafe.AsRef(in this)), element);
        }
        set {
            ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)element, 16u, nameof(element));
            Unsafe.Add(ref Unsafe.As<Matrix4, float>(ref this), element) = value;
        }
    }

    /// <summary>One number by row and column, both from 0.</summary>
    public float this[int row, int column] {
        readonly get {
            ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)row, 4u, nameof(row));
            return this[column * 4 + row];
        }
        set {
            ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)row, 4u, nameof(row));
            this[column * 4 + row] = value;
        }
    }

    /// <summary>Changes nothing.</summary>
    public static Matrix4 Identity => new(Vector4.UnitX, Vector4.UnitY, Vector4.UnitZ, Vector4.UnitW);

    /// <summary>Scales, then turns, then moves.</summary>
    public static Matrix4 Pose(Vector3 position, Quaternion rotation, Vector3 scale) {
        float x = rotation.X, y = rotation.Y, z = rotation.Z, w = rotation.W;
        float x2 = x + x, y2 = y + y, z2 = z + z;
        float xx = x * x2, yy = y * y2, zz = z * z2, xy = x * y2, xz = x * z2, yz = y * z2, wx = w * x2, wy = w * y2, wz = w * z2;
        return new(
            new Vector4(1 - (yy + zz), xy + wz, xz - wy, 0) * scale.X,
            new Vector4(xy - wz, 1 - (xx + zz), yz + wx, 0) * scale.Y,
            new Vector4(xz + wy, yz - wx, 1 - (xx + yy), 0) * scale.Z,
            new Vector4(position, 1));
    }

    /// <summary>A camera's projection; the angle is in degrees.</summary>
    public static Matrix4 Perspective(float verticalAngle, float aspect, float near, float far) {
        float height = 1 / MathF.Tan(verticalAngle * (MathF.PI / 360)), depth = 1 / (near - far);
        return new(
            new(height / aspect, 0, 0, 0),
            new(0, height, 0, 0),
            new(0, 0, (far + near) * depth, -1),
            new(0, 0, 2 * far * near * depth, 0));
    }

    /// <summary>A projection without perspective.</summary>
    public static Matrix4 Orthographic(float left, float right, float bottom, float top, float near, float far) {
        float width = 1 / (right - left), height = 1 / (top - bottom), depth = 1 / (far - near);
        return new(
            new(2 * width, 0, 0, 0),
            new(0, 2 * height, 0, 0),
            new(0, 0, -2 * depth, 0),
            new(-(right + left) * width, -(top + bottom) * height, -(far + near) * depth, 1));
    }

    // The base library counts in rows, so its matrix of the same memory is the transposed one: factors swap places.
    readonly Matrix4x4 Rows => Unsafe.BitCast<Matrix4, Matrix4x4>(this);
    static Matrix4 Of(Matrix4x4 rows) => Unsafe.BitCast<Matrix4x4, Matrix4>(rows);

    /// <summary>Both one after the other; b acts first.</summary>
    public static Matrix4 operator *(Matrix4 a, Matrix4 b) => Of(b.Rows * a.Rows);
    /// <summary>The vector, transformed.</summary>
    public static Vector4 operator *(Matrix4 m, Vector4 v) => Vector4.Transform(v, m.Rows);

    /// <summary>The point, transformed; translation included.</summary>
    public readonly Vector3 Point(Vector3 p) => Vector3.Transform(p, Rows);
    /// <summary>The direction, transformed; without translation.</summary>
    public readonly Vector3 Direction(Vector3 d) => Vector3.TransformNormal(d, Rows);

    /// <summary>Undoes this one. All zeros when nothing can, as with a scale of 0.</summary>
    public readonly Matrix4 Inverse => Matrix4x4.Invert(Rows, out var inverse) ? Of(inverse) : default;
    /// <summary>Rows and columns swapped.</summary>
    public readonly Matrix4 Transposed => Of(Matrix4x4.Transpose(Rows));

    /// <summary>The determinant of the upper 3 x 3 part: negative when the matrix mirrors.</summary>
    public readonly float Determinant3 => Vector3.Dot(C0.AsVector3(), Vector3.Cross(C1.AsVector3(), C2.AsVector3()));

    /// <summary>The rotation that the columns show: C2 is forward, C1 up.</summary>
    public readonly Quaternion Rotation => Quaternion.Look(C2.AsVector3(), C1.AsVector3());
    /// <summary>The lengths of the columns.</summary>
    public readonly Vector3 Scale => new(C0.AsVector3().Length(), C1.AsVector3().Length(), C2.AsVector3().Length());

    /// <summary>Exactly equal.</summary>
    public static bool operator ==(Matrix4 a, Matrix4 b) => a.Rows == b.Rows;
    /// <summary>Not exactly equal.</summary>
    public static bool operator !=(Matrix4 a, Matrix4 b) => a.Rows != b.Rows;
    /// <inheritdoc/>
    public readonly bool Equals(Matrix4 other) => Rows.Equals(other.Rows);
    /// <inheritdoc/>
    public override readonly bool Equals(object? other) => other is Matrix4 m && Equals(m);
    /// <inheritdoc/>
    public override readonly int GetHashCode() => HashCode.Combine(C0, C1, C2, C3);
    /// <summary>The four columns.</summary>
    public override readonly string ToString() => $"[{C0} {C1} {C2} {C3}]";
}
