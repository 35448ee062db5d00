/*
 * Checks flat shapes against circles through UT_Math, and the numbered shapes of UT_ShapeManager:
 * boxes, balls, cylinders and pieces of rings. Those are created for a number, then asked through
 * it for points where a segment passes their surface, or for the nearest point and direction. The
 * manager is static, so Dispose clears it and the shapes of one test don't stay for the next.
 */
using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine.Tests;
using static Client.Stage.UT_ShapeManager;

namespace Client.Tests.Stage;

public sealed class ShapeTests : EngineTest {
    public override void Dispose() {
        Clear();
        base.Dispose();
    }

    [Fact]
    public void Shapes_on_the_ground_meet_circles() {
        // The cases show a rectangle from z 0 to 10 and x -2 to 2, so the 2 is half its width. A
        // circle of radius 1 that touches the near end at z -1 counts, but one that touches the
        // far end at 11 or the side at x -3 does not.
        var rect = UT_Math.CreatRect(2, 10, Vector3.UnitZ, default);
        var narrow = UT_Math.CreatFan(10, 5, default, Vector3.UnitZ);
        // The fan opens 45 degrees to each side. The circle at (3, 2) has its middle outside but
        // is 0.71 from the edge, less than its radius of 1, and so it hits; at (4, 0) the distance
        // is 2.83.
        var wide = UT_Math.CreatFan(90, 5, default, Vector3.UnitZ);
        (UT_ShapeBase Shape, float X, float Z, bool Hits)[] cases = [
            (UT_Math.CreatCircle(1, default), 0, 2, false), (UT_Math.CreatCircle(1, default), 0, 1.99f, true),
            (rect, 0, -1, true), (rect, 0, -1.01f, false), (rect, 0, 10.99f, true), (rect, 0, 11, false), (rect, 2.9f, 5, true), (rect, -3, 5, false),
            (wide, 0, 3, true), (wide, 3, 2, true), (wide, 4, 0, false), (wide, 0, 6, false), (narrow, 0, 3, true), (narrow, 3, 3, false),
        ];
        // The circles are at height 100 and the shapes at 0, so the hits prove that height plays
        // no part.
        foreach (var (shape, x, z, hits) in cases)
            Assert.Equal((x, z, hits), (x, z, UT_Math.TestShapeCollision(shape, UT_Math.CreatCircle(1, new(x, 100, z)))));
        // The line only touches the circle at (0, 1), which counts here, though two touching
        // circles don't count above.
        Assert.True(UT_Math.TestLineCircleCollision(new(-5, 1), new(5, 1), UT_Math.CreatCircle(1, default)));
        Assert.False(UT_Math.TestShapeCollision(new UT_ShapeBase(), UT_Math.CreatCircle(1, default)));
        Assert.Equal("Can't Test Shape With ST_NONE", TakeError());
    }

    /// <summary>
    /// The three intersection methods share this signature, so one table can hold cases for all of
    /// them.
    /// </summary>
    delegate int Query(int id, Vector3 p0, Vector3 p1, out Vector3 hit1, out Vector3 hit2);

    [Fact]
    public void Lines_go_into_shapes_and_out_of_them() {
        // The box reaches from y 0 to 2. The other one is given a quarter turn about z, so its
        // length of 4 lies along x, from 8 to 12, and it is 2 high.
        int box = CreateBox(new(0, 1, 0), new(2), Quaternion.Identity), turned = CreateBoxLua(10, 0, 0, 2, 4, 2, 0, 0, MathF.Sqrt(0.5f), MathF.Sqrt(0.5f));
        // By the cases below the ball has its middle at (0, 1, 0) and a radius of 1. The pillar
        // stands on the origin and is 3 high: the axis gives the direction, and its length of 7
        // doesn't matter.
        int ball = CreateSphereLua(0, 0, 0, 1, 0, 0, 0, 1), pillar = CreateCylinder(default, new(0, 7, 0), 1, 3);
        // A box without thickness is met once, at its plane. One with NaN as its size still gets a
        // number but is never hit.
        int flat = CreateBox(default, new(2, 0, 2), Quaternion.Identity), wrong = CreateBox(default, new(float.NaN), Quaternion.Identity);
        int noAxis = CreateCylinder(default, default, 1, 3);
        // A hit is a passage through the surface, told in order from P0, and unused hits are zero.
        // The steep segment in the pillar falls 1 of its 5 units before the bottom, so it leaves
        // at x 0.01 / 5 = 0.002. The one from (-3, 1, 0) to (0, 5, 0) is at height 3.67 when it
        // reaches the side, above the top at 3.
        Query inBox = GetBoxSegmentIntersection, inBall = GetSphereSegmentIntersection, inPillar = GetCylinderSegmentIntersection;
        (Query Ask, int Id, Vector3 P0, Vector3 P1, int Count, Vector3 Hit1, Vector3 Hit2)[] cases = [
            (inBox, box, new(-3, 1, 0), new(3, 1, 0), 2, new(-1, 1, 0), new(1, 1, 0)),
            (inBox, box, new(0, 1, 0), new(0, 1, 3), 1, new(0, 1, 1), default),
            (inBox, box, new(0, 1, 0), new(0.5f, 1, 0), 0, default, default),              // wholly inside
            (inBox, box, new(-3, 1, 0), new(-1, 1, 0), 0, default, default),               // ends on the surface
            (inBox, box, new(-3, 2, 0), new(3, 2, 0), 0, default, default),                // in the plane of the top
            (inBox, box, new(-3, 2.5f, 0), new(3, 2.5f, 0), 0, default, default),
            (inBox, turned, new(8, 5, 0), new(8, -5, 0), 2, new(8, 1, 0), new(8, -1, 0)),  // it lies on its side now
            (inBox, flat, new(0, 3, 0), new(0, -3, 0), 1, default, default),
            (inBox, wrong, new(0, 3, 0), new(0, -3, 0), 0, default, default),
            (inBox, ball, new(0, 3, 0), new(0, -3, 0), 0, default, default),               // not a box
            (inBall, ball, new(-3, 1, 0), new(3, 1, 0), 2, new(-1, 1, 0), new(1, 1, 0)),
            (inBall, ball, new(-3, 2, 0), new(3, 2, 0), 1, new(0, 2, 0), default),         // only touches
            (inBall, ball, new(0, 1, 0), new(0, 1, 0.5f), 0, default, default),
            (inBall, ball, new(0, 1, 0), new(0, 1, 0), 0, default, default),
            (inBall, ball, new(0, 1.995f, 0), new(0, 2.005f, 0), 1, new(0, 2, 0), default),         // one small step out of it
            (inPillar, pillar, new(0.99f, 1, 0), new(1.01f, 1, 0), 1, new(1, 1, 0), default),
            (inPillar, pillar, new(0, 1, 0), new(0.01f, -4, 0), 1, new(0.002f, 0, 0), default),     // from its middle, nearly along the axis
            (inPillar, pillar, new(0, 5, 0), new(0, -5, 0), 2, new(0, 3, 0), default),
            (inPillar, pillar, new(2, 5, 0), new(2, -5, 0), 0, default, default),
            (inPillar, pillar, new(-3, 1, 0), new(3, 1, 0), 2, new(-1, 1, 0), new(1, 1, 0)),
            (inPillar, pillar, new(-3, 1, 0), new(0, 5, 0), 0, default, default),
            (inPillar, pillar, new(-3, 2, 0), new(0, 5, 0), 0, default, default),
            (inPillar, noAxis, new(-3, 1, 0), new(3, 1, 0), 0, default, default),
            (inPillar, 999, new(-3, 1, 0), new(3, 1, 0), 0, default, default),
        ];
        for (int i = 0; i < cases.Length; i++) {
            var c = cases[i];
            int count = c.Ask(c.Id, c.P0, c.P1, out var hit1, out var hit2);
            // A NaN in a hit makes the comparison false, so it fails the case too.
            bool isRight = count == c.Count && Vector3.Distance(hit1, c.Hit1) < 1e-4f && Vector3.Distance(hit2, c.Hit2) < 1e-4f;
            Assert.True(isRight, $"case {i}: {count} {hit1} {hit2}");
        }
    }

    [Fact]
    public void A_full_ring_has_no_gap_behind() {
        // The point straight behind is where the angles of 180 and -180 meet, and rounding there
        // differs with the direction; therefore all whole degrees are tried. The distance of 3
        // lies midway between the inner radius 2 and the outer radius 4.
        for (int degrees = 0; degrees < 360; degrees++) {
            var (y, x) = MathF.SinCos(degrees * MathF.PI / 180);
            int ring = CreateFanRing(default, 4, 2, new(x, y), 360);
            Assert.True(IsPointInFanRing(ring, new(-3 * x, -3 * y), out _, out _), $"{degrees}");
            GetFanRingShortestDirection(ring, new(-x, -y), out var back);
            Assert.True(Vector2.Distance(new(-x, -y), back) < 1e-5f, $"{degrees}: {back}");
        }
    }

    [Fact]
    public void A_piece_of_a_ring_knows_who_is_near() {
        // The direction has a length of 9, so it need not be a unit vector. Of the 90 degrees, 45
        // lie on each side of it.
        int ring = CreateFanRing(default, 4, 2, new(0, 9), 90);
        // From (3, 0) the nearest point is on the slanting side, at 3 * 0.707 = 2.12 from the
        // middle, which is (1.5, 1.5). The smooth answer for (0, -1) is the middle of the inner
        // arc at distance 3, although the inner corner is nearer at 2.80.
        float d = MathF.Sqrt(0.5f);
        (Vector2 P, bool Smooth, float Distance, Vector2 Nearest)[] cases = [
            (default, false, 2, new(0, 2)), (new(0, 3), false, 0, new(0, 3)), (new(0, 1), false, 1, new(0, 2)), (new(0, 6), false, 2, new(0, 4)),
            (new(3, 0), false, 3 * d, new(1.5f, 1.5f)), (new(-3, 0), false, 3 * d, new(-1.5f, 1.5f)), (new(0, -1), true, 3, new(0, 2)),
        ];
        foreach (var (p, smooth, distance, nearest) in cases) {
            Assert.Equal(distance, GetPointToFanRingShortestDistance(ring, p, smooth, out var point), 1e-4f);
            Assert.True(Vector2.Distance(nearest, point) < 1e-4f, $"{p}: {point}");
        }
        Assert.Equal(2, GetFanRingSegmentIntersection(ring, new(0, 9), default, out var far, out var near));
        Assert.Equal((4, 2), (far.Y, near.Y));
        // At height 2.5 the line passes between the arcs and crosses the two slanting sides, at x
        // -2.5 and 2.5.
        Assert.Equal(2, GetFanRingSegmentIntersection(ring, new(-9, 2.5f), new(9, 2.5f), out var left, out _));
        Assert.Equal(-2.5f, left.X, 1e-4f);
        // Straight behind, both sides are equally far; the left one is the answer.
        GetFanRingShortestDirection(ring, new(0, -1), out var back);
        Assert.True(Vector2.Distance(new(-d, d), back) < 1e-4f);
        Assert.True(UpdateFanRing(ring, new(10, 0), new(1, 0)) && IsPointInFanRing(ring, new(13, 0), out _, out _));
        // An unknown number gives -1 and hands the point back unchanged.
        Assert.Equal(-1, GetPointToFanRingShortestDistance(ring + 1, new(1, 2), true, out var same));
        Assert.Equal(new(1, 2), same);
    }

    [Fact]
    public void Numbers_are_given_once_and_a_used_shape_remembers_nothing() {
        int box = CreateBox(default, new(8), Quaternion.Identity), ball = CreateSphere(default, 1);
        Assert.Equal(box + 1, ball);
        Assert.True(ReleaseShape(box));
        Assert.False(ReleaseShape(box) || UpdateBox(box, default, default, Quaternion.Identity));
        // The number of the released box is not given again, so an old number can't lead to a new
        // shape.
        Assert.Equal(ball + 1, CreateBox(default, new(1), Quaternion.Identity));
        // Half of size 1; a remainder of the released box would show 4.
        Assert.Equal(new(0.5f), ((Box)GetShape(ball + 1)!).extends);
        // The 7 that was in the list is gone from the answer.
        Assert.Equal([ball + 1, ball], GetAllShapesID([7]));
        Clear();
        Assert.Null(GetShape(ball));
        // Counting goes on after Clear, so numbers from before it stay invalid.
        Assert.Equal(ball + 2, CreateSphere(default, 1));
        // Creating, asking and releasing must run without allocating. The release belongs to the
        // round, so that its shape can be used again by the next.
        Assert.Equal(0, LeastAllocated(() => {
            int id = CreateBox(default, new(1), Quaternion.Identity);
            GetBoxSegmentIntersection(id, new(-3, 0, 0), new(3, 0, 0), out _, out _);
            ReleaseShape(id);
        }));
    }
}
