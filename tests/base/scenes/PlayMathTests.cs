/*
 * Tables of inputs and expected results for the math helpers, with most weight on the edges: zero,
 * negative numbers, overflow and text that is no number. The helpers are static and the tests keep
 * nothing between them. Most checks line up several calls in one array, so an expected value
 * belongs to the call at the same position.
 */
using System.Numerics;
using Client.Base;

namespace Base.Tests;

public sealed class PlayMathTests {
    [Fact]
    public void Numbers_of_play() {
        // When the elapsed time equals the damping time, 1% is left over: 10 * 0.99 = 9.9. No
        // elapsed time moves nothing, while a tiny amount or a damping time of 0 is passed on
        // whole.
        Assert.Equal([9.9f, 0, 0.0005f, 3], new[] {
            UT_Math.Damp(10, 0.5f, 0.5f), UT_Math.Damp(10, 0.5f, 0), UT_Math.Damp(0.0005f, 1, 1), UT_Math.Damp(3, 0, 1)
        }, static (a, b) => MathF.Abs(a - b) < 1e-5f);
        Assert.Equal([true, false, false, true], new[] {
            UT_Math.InRange(5, 5, 10), UT_Math.InRange(5, 5, 10, false), UT_Math.InRange(10, 5, 10, true, false),
            UT_Math.InRange(5f, 5f, 10f)
        });
        Assert.Equal([1, 5, 0, 10], new[] {
            UT_Math.GetNumLength(0), UT_Math.GetNumLength(12345), UT_Math.GetNumLength(-7),
            UT_Math.GetNumLength(int.MaxValue)
        });
        // Overflow wraps silently: 13! is 6227020800, of which 1932053504 remains in an int. From
        // 34! on the product holds 32 factors of two, so it stays 0.
        Assert.Equal([10, 0, 1, 1, unchecked((int)6227020800), 0], new[] {
            UT_Math.C_M_N(5, 2), UT_Math.C_M_N(100, 50), UT_Math.Factorial(0), UT_Math.Factorial(-3),
            UT_Math.Factorial(13), UT_Math.Factorial(int.MaxValue)
        });
        Assert.Equal([1, -8, 0], new[] { UT_Math.PowerInt(3, -1), UT_Math.PowerInt(-2, 3), UT_Math.PowerInt(2, int.MaxValue) });
        // C# takes shift counts modulo 32, so without a range check position 32 would read bit 0
        // of 5 and give true.
        Assert.Equal([true, false, false, false], new[] { 2, 1, 32, -1 }.Select(static bit => UT_Math.GetDigitalOnBinaryPos(5, bit)));
        uint bits = 5;
        Assert.Equal((true, false, 7u), (UT_Math.SetDigitalOnBinaryPos(ref bits, 1, true), UT_Math.SetDigitalOnBinaryPos(ref bits, 32, true), bits));
        Assert.Equal([0, 0, -12], new[] { "12a", null, "-12" }.Select(UT_Math.ParseInt));
        // 1e99 is too large for a float and yields 0, not infinity.
        Assert.Equal([1.5f, 0, 0], new[] { "1.5", "1;5", "1e99" }.Select(UT_Math.ParseFloat));
    }

    [Fact]
    public void Sides_of_a_square_turn_with_it() {
        int[] sides = [1, 2, 3, 4];
        // 450 is a full turn and a quarter, so the last side moves to the front once; 270 does
        // that three times. Angles that are negative or no multiple of 90, and full turns, return
        // the given array itself.
        Assert.Equal([4, 1, 2, 3], UT_Math.ComputeRotateChunkSide(sides, 450)!);
        Assert.Equal([2, 3, 4, 1], UT_Math.ComputeRotateChunkSide(sides, 270)!);
        foreach (int odd in (int[])[-90, 45, 360]) Assert.Same(sides, UT_Math.ComputeRotateChunkSide(sides, odd));
    }

    [Fact]
    public void Curves_and_planes() {
        Vector3[] way = [default, new(3, 0, 0)];
        Assert.Equal([0, 1, 2, 3], UT_Math.CalculateSmoothCurvePoint(way, 2.5f).Select(static p => MathF.Round(p.X, 4)));
        Assert.Equal(way, UT_Math.CalculateSmoothCurvePoint(way, 0.2f));
        // The direction is normalised, so enter is a true distance: the plane lies at y = -2, five
        // below the start at 3 and thus behind the ray. A ray parallel to the plane gives back its
        // start.
        Assert.Equal(new(0, -2, 0), UT_Math.RayCastPlane(new(0, 3, 0), new(0, 2, 0), Vector3.UnitY, new(7, -2, 7), 0.001f, out float enter));
        Assert.Equal(-5, enter);
        Assert.Equal(new(0, 3, 0), UT_Math.RayCastPlane(new(0, 3, 0), Vector3.UnitX, Vector3.UnitY, default, 0.001f, out enter));
        Assert.Equal([5, MathF.Sqrt(2)], new[] {
            UT_Math.GetPointToLineDistance(new(1, 0), new(1, 9), new(6, 3)),
            UT_Math.GetPointToLineDistance(default, new(1, 1), new(2, 0))
        }, static (a, b) => MathF.Abs(a - b) < 1e-5f);
    }
}
