/*
 * Pins down the conventions and edge cases of the maths helpers: rotations, comparisons, angles,
 * smoothing and noise. Expected values are worked out by hand, or a result is turned back and
 * compared with what went in. Degenerate input such as zero vectors, parallel axes and swapped
 * limits has a defined answer here, on which callers may rely.
 */
using System.Numerics;
using Engine.Maths;

namespace Engine.Tests;

public class CalcTests {
    static void Close(Vector3 expected, Vector3 actual, float within = 1e-4f) =>
        Assert.True(Vector3.Distance(expected, actual) <= within, $"expected {expected}, got {actual}");

    [Fact]
    public void Rotations_turn_in_the_left_handed_world() {
        Close(new(0, 0, -1), Quaternion.Euler(0, 90, 0).Turn(new(1, 0, 0)));
        Close(new(0, -1, 0), Quaternion.Euler(90, 0, 0).Turn(new(0, 0, 1)));
        // About Z, then X, then Y.
        Quaternion x = Quaternion.Euler(20, 0, 0), y = Quaternion.Euler(0, 50, 0), z = Quaternion.Euler(0, 0, 70);
        Assert.True(Calc.Same(y * x * z, Quaternion.Euler(20, 50, 70)));
        // The axis needs no unit length, and a zero axis gives no turn instead of NaN.
        Assert.True(Calc.Same(Quaternion.About(new(0, 3, 0), 50), y));
        Assert.Equal(Quaternion.Identity, Quaternion.About(Vector3.Zero, 50));
    }

    [Fact]
    public void Look_turns_z_forward_whatever_is_up() {
        // Not normalized, and some lie along or almost along the up vectors below. There the cross
        // product of forward and up vanishes, yet the result must still be a unit rotation that
        // faces forward.
        Vector3[] directions = [new(0, 0, 1), new(0, 0, -1), new(0, 5, 0), new(0, -1, 0), new(1, 2, -3), new(1e-6f, 0, 0), new(0, 1, 1e-7f)];
        foreach (var forward in directions)
            foreach (var up in new[] { Vector3.UnitY, Vector3.UnitZ, -Vector3.UnitZ, Vector3.Zero, forward }) {
                var look = Quaternion.Look(forward, up);
                Assert.Equal(1, look.Length(), 4);
                Close(Vector3.Normalize(forward), look.Turn(Vector3.UnitZ));
            }
        // Where up is at right angles to forward, it is kept exactly.
        Close(Vector3.UnitY, Quaternion.Look(new(5, 0, 5), new(0, 2, 0)).Turn(Vector3.UnitY));
        Assert.Equal(Quaternion.Identity, Quaternion.Look(Vector3.Zero, Vector3.UnitY));
    }

    [Fact]
    public void Euler_angles_come_back() {
        // Includes 90 and 270, where the turns about Y and Z share one axis and many angles
        // describe the same rotation. So the rotations are compared and not the angles.
        for (int x = 0; x < 360; x += 15)
            for (int y = 0; y < 360; y += 45)
                for (int z = 0; z < 360; z += 45) {
                    var rotation = Quaternion.Euler(x, y, z);
                    var angles = rotation.ToEuler();
                    Assert.True(angles is { X: >= 0 and < 360, Y: >= 0 and < 360, Z: >= 0 and < 360 });
                    var back = Quaternion.Euler(angles.X, angles.Y, angles.Z);
                    // Absolute, because q and -q are the same rotation.
                    Assert.True(MathF.Abs(Quaternion.Dot(rotation, back)) > 0.99999f, $"{x} {y} {z} became {angles}");
                }
        Close(new(0, 270, 0), Quaternion.Euler(0, -90, 0).ToEuler(), 1e-3f);
    }

    [Fact]
    public void Small_differences_count_as_equal() {
        // The limit for a usable length lies between these two: the shorter vector becomes zero,
        // the longer one a unit vector.
        Assert.Equal(Vector3.Zero, new Vector3(0.00001f, 0, 0).Normalized());
        Assert.Equal(Vector3.UnitX, new Vector3(0.0001f, 0, 0).Normalized());
        Assert.True(Calc.Same(new Vector3(1, 1, 1), new(1.000009f, 1, 1)));
        Assert.False(Calc.Same(new Vector3(1, 1, 1), new(1.00002f, 1, 1)));
        // The tolerance grows with the values: half a unit passes at a million, while 1e-30 is too
        // far from zero.
        Assert.True(Calc.Near(1e6f, 1e6f + 0.5f));
        Assert.False(Calc.Near(0, 1e-30f));
        // With the limits swapped, the lower one wins from either side.
        Assert.Equal(5, Calc.Clamp(3f, 5, 1));
        Assert.Equal(5, Calc.Clamp(9f, 5, 1));
    }

    [Fact]
    public void Angles_and_arcs() {
        Assert.Equal(90, Calc.Angle(new(2, 0, 0), new(0, 5, 0)), 4);
        Assert.Equal(180, Calc.Angle(Vector3.UnitX, -Vector3.UnitX), 4);
        Assert.Equal(0, Calc.Angle(Vector3.Zero, Vector3.UnitX));
        // Lengths are blended apart from directions: 1 and 3 meet at 2, on the diagonal.
        Close(new Vector3(1, 0, 1) / MathF.Sqrt(2) * 2, Calc.Slerp(new(1, 0, 0), new(0, 0, 3), 0.5f));
        // Opposite vectors leave the plane of the turn open, so only the length is checked.
        Assert.Equal(1, Calc.Slerp(Vector3.UnitY, -Vector3.UnitY, 0.5f).Length(), 4);
        Close(new(0, 0, 3), Calc.Slerp(new(1, 0, 0), new(0, 0, 3), 7));
    }

    [Fact]
    public void Smooth_reaches_its_target_and_never_passes_it() {
        float value = 0, speed = 0, last = 0;
        for (int i = 0; i < 300; i++) {
            value = Calc.Smooth(value, 10, ref speed, 0.3f, 1 / 60f);
            // The previous value is the lower bound, so a step back fails just like one past the
            // target.
            Assert.InRange(value, last, 10);
            last = value;
        }
        Assert.Equal(10, value, 3);
        speed = 1000;
        // At this speed the step would shoot past 10; it must stop there and clear the speed.
        Assert.Equal(10, Calc.Smooth(9, 10, ref speed, 0.3f, 0.1f));
        Assert.Equal(0, speed);

        // The way does not depend on the frame rate.
        var (coarse, fine, coarseSpeed, fineSpeed) = (Vector3.Zero, Vector3.Zero, Vector3.Zero, Vector3.Zero);
        // Both ways cover half a second, in 10 steps of 0.05 and 100 of 0.005.
        for (int i = 0; i < 10; i++) coarse = Calc.Smooth(coarse, Vector3.One, ref coarseSpeed, 0.5f, 0.05f);
        for (int i = 0; i < 100; i++) fine = Calc.Smooth(fine, Vector3.One, ref fineSpeed, 0.5f, 0.005f);
        Close(coarse, fine, 1e-3f);
    }

    [Fact]
    public void Noise_is_soft_and_fills_its_range() {
        float least = 1, most = 0;
        for (float x = -40; x < 40; x += 0.17f)
            for (float y = -40; y < 40; y += 0.19f) {
                float here = Calc.Noise(x, y);
                (least, most) = (MathF.Min(least, here), MathF.Max(most, here));
                // Bounds the slope: a step of 0.001 may change the noise by 0.01 at most.
                Assert.InRange(MathF.Abs(Calc.Noise(x + 0.001f, y) - here), 0, 0.01f);
            }
        Assert.InRange(least, 0, 0.1f);
        Assert.InRange(most, 0.9f, 1);
    }
}
