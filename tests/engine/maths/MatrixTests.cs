/*
 * Fixes the conventions of Matrix4: its storage order, the order of multiplication, the inverse of
 * a pose and the depth range of projections. Points with simple coordinates are sent through the
 * matrices and compared with results worked out by hand.
 */
using System.Numerics;
using Engine.Maths;

namespace Engine.Tests;

public class MatrixTests {
    static void Close(Vector3 expected, Vector3 actual, float within = 1e-4f) =>
        Assert.True(Vector3.Distance(expected, actual) <= within, $"expected {expected}, got {actual}");

    [Fact]
    public void A_matrix_lies_column_by_column_and_its_right_factor_acts_first() {
        var move = Matrix4.Pose(new(1, 2, 3), Quaternion.Identity, Vector3.One);
        Assert.Equal((1f, 2f, 3f), (move[12], move[13], move[14]));
        // Two indices mean row, then column, so [2, 3] is the same cell as [14].
        Assert.Equal((1f, 3f), (move[0, 3], move[2, 3]));
        var turn = Matrix4.Pose(Vector3.Zero, Quaternion.Euler(0, 90, 0), new(2, 2, 2));

        Close(new(1, 2, 1), (move * turn).Point(new(1, 0, 0)));         // turned to -Z, doubled, then moved
        // The other order: (0, 0, 0) moves to (1, 2, 3), doubles to (2, 4, 6), then turns to (6,
        // 4, -2).
        Close(new(6, 4, -2), (turn * move).Point(new(0, 0, 0)));
        // A direction is turned and scaled but not moved.
        Close(new(0, 0, -2), (move * turn).Direction(new(1, 0, 0)));
        move[2, 3] = 9;
        Assert.Equal(9, move.C3.Z);
    }

    [Fact]
    public void A_pose_can_be_undone_and_read_back() {
        var rotation = Quaternion.Euler(30, 200, 45);
        var pose = Matrix4.Pose(new(4, -5, 6), rotation, new(1, 2, 3));
        Close(new(7, 8, 9), pose.Inverse.Point(pose.Point(new(7, 8, 9))));
        Close(new(1, 2, 3), pose.Scale);
        // Absolute, as a quaternion and its negative are one rotation.
        Assert.True(MathF.Abs(Quaternion.Dot(rotation, pose.Rotation)) > 0.999999f);
        Assert.Equal(6, pose.Determinant3, 4);
        // A mirroring scale shows as a negative determinant.
        Assert.True(Matrix4.Pose(default, rotation, new(-1, 1, 1)).Determinant3 < 0);
        // A pose flattened to nothing cannot be undone; the answer is the zero matrix, not NaN.
        Assert.Equal(default, Matrix4.Pose(new(1, 2, 3), rotation, Vector3.Zero).Inverse);
    }

    [Fact]
    public void Projections_look_along_minus_z_with_depth_from_minus_to_plus_w() {
        var projections = new[] {
            (Matrix4.Perspective(90, 2, 0.5f, 100), 0.5f, 100f),
            (Matrix4.Orthographic(-2, 2, -1, 1, 0.5f, 100), 0.5f, 100f),
        };
        foreach (var (projection, near, far) in projections) {
            var front = projection * new Vector4(0, 0, -near, 1);
            var back = projection * new Vector4(0, 0, -far, 1);
            Assert.Equal(-1, front.Z / front.W, 4);
            Assert.Equal(1, back.Z / back.W, 4);
        }
        // At 90 degrees the view is 10 high on either side at distance 10, and 20 wide with aspect
        // 2, so this point is the very corner.
        var corner = Matrix4.Perspective(90, 2, 0.5f, 100) * new Vector4(20, 10, -10, 1);
        Assert.Equal((1f, 1f), (MathF.Round(corner.X / corner.W, 4), MathF.Round(corner.Y / corner.W, 4)));
    }
}
