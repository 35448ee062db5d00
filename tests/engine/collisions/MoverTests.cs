/*
 * Sends a CharacterMover over ground, stairs and slopes and against walls, and checks where its
 * feet end up. Walker makes one with its origin at the feet; Walk moves it through the frame loop
 * at a fixed rate and returns its place. A second Walk starts where the last one ended, so the
 * numbers within a test build on each other. Upright walls stop its centre 0.4 before them, which
 * is where values like 2.1 and 4.6 come from.
 */
using System.Numerics;
using Engine.Collisions;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class MoverTests : CollisionTest {
    static CharacterMover Walker(Vector3 place) {
        var mover = new SceneObject("walker").Add<CharacterMover>();
        mover.Transform.Position = place;
        mover.SceneObject.Add<CapsuleCollider>().Centre = new(0, 1, 0);         // its own is no obstacle
        return mover;
    }

    static Vector3 Walk(CharacterMover mover, Vector3 velocity, float seconds, int rate = 60) {
        void Step() => mover.Move(velocity);
        // Move is called once a frame from the Update stage. The removal below matters: a Step
        // left behind would go on moving the walker during the next Walk.
        FrameLoop.Add(FrameStage.Update, Step);
        App.RunFrames((int)(seconds * rate), 1f / rate);
        FrameLoop.Remove(FrameStage.Update, Step);
        return mover.Transform.Position;
    }

    static void Ground() => Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(60, 1, 60));

    [Fact]
    public void It_walks_climbs_stairs_and_comes_down_again() {
        Ground();
        // The tops rise from 0.17 to 0.85 in steps 0.3 deep, and the block behind continues at
        // 0.85 until z = 6.65.
        for (int i = 0; i < 5; i++) Thing<BoxCollider>(new(0, 0.085f + 0.17f * i, 2 + 0.3f * i), b => b.Size = new(2, 0.17f, 0.3f));
        Thing<BoxCollider>(new(0, 0.425f, 5), b => b.Size = new(2, 0.85f, 3.3f));
        var mover = Walker(default);
        var at = Walk(mover, new(0, 5, 3), 1);                                  // the height of a velocity doesn't count
        Assert.InRange(at.Y, 0.3f, 0.9f);
        at = Walk(mover, new(0, 0, 3), 0.7f);
        Assert.Equal(0.85f, at.Y, 0.01f);
        Assert.Equal(5.1f, at.Z, 0.1f);
        at = Walk(mover, new(0, 0, 3), 2);
        Assert.Equal(0, at.Y, 0.01f);
        // Climbing costs no way: 3 m/s for 1 + 0.7 + 2 s make 11.1.
        Assert.Equal(11.1f, at.Z, 0.1f);
    }

    [Fact]
    public void Walls_stop_it_and_it_slides_along_them() {
        Ground();
        Thing<BoxCollider>(new(0, 1, 3), b => b.Size = new(20, 2, 1));
        Thing<BoxCollider>(new(5.5f, 1, 0), b => b.Size = new(1, 2, 20));
        Thing<BoxCollider>(new(-4, 0.25f, 0), b => b.Size = new(1, 0.5f, 4));   // too high to climb
        var mover = Walker(default);
        Assert.Equal(2.1f, Walk(mover, new(0, 0, 3), 2).Z, 0.03f);
        // Pressed against the wall it loses only the part of the velocity towards it: x still
        // gains 2 m in the second.
        var at = Walk(mover, new(2, 0, 2), 1);
        Assert.Equal(2, at.X, 0.05f);
        Assert.Equal(2.1f, at.Z, 0.03f);
        at = Walk(mover, new(2, 0, 2), 3);                                      // into the corner
        Assert.Equal(4.6f, at.X, 0.03f);
        Assert.Equal(2.1f, at.Z, 0.03f);
        mover.Transform.Position = default;
        at = Walk(mover, new(-3, 0, 0), 2);
        Assert.Equal(-3.1f, at.X, 0.03f);
        Assert.Equal(0, at.Y, 0.01f);
    }

    [Fact]
    public void Slopes_carry_it_unless_they_are_steep() {
        Thing<MeshCollider>(default, m => m.Mesh = Field(40, (_, z) => z > 0 ? z * 0.5f : 0));
        Thing<MeshCollider>(new(100, 0, 0), m => m.Mesh = Field(40, (_, z) => z > 0 ? z * 2 : 0));
        var at = Walk(Walker(new(0.3f, 0, -2)), new(0, 0, 3), 3);
        Assert.InRange(at.Y - at.Z * 0.5f, -0.01f, 0.1f);
        Assert.True(at.Z > 5);
        at = Walk(Walker(new(100.3f, 0, -2)), new(0, 0, 3), 3);
        // Free to climb, it would be at about 14 by now; the steep slope may lift it by no more
        // than 0.35.
        Assert.InRange(at.Y, -0.01f, 0.35f);
    }

    // Along a wall at the flattest angles the gap to it must not get lost: pressed against it again, it would pass.
    [Theory]
    [InlineData("box", 60)]
    [InlineData("box", 144)]
    [InlineData("box", 30)]
    [InlineData("mesh", 60)]
    [InlineData("mesh", 30)]
    public void Nobody_walks_through_a_wall(string kind, int rate) {
        Ground();
        if (kind == "box") Thing<BoxCollider>(new(0, 1, 3), b => b.Size = new(50, 4, 1));
        else Thing<MeshCollider>(new(0, 0, 2.5f), m => { m.Mesh = Field(40, static (_, _) => 0); m.Transform.LocalEulerAngles = new(-90, 0, 0); });
        // At 0.05 degrees and 60 frames a second the walker nears the wall by only 0.09 mm in a
        // frame.
        foreach (float degrees in (float[])[0.05f, 0.1f, 0.2f, 0.5f, 2, 10]) {
            var mover = Walker(new(-8, 0, 1));
            var (sin, cos) = MathF.SinCos(degrees * MathF.PI / 180);
            Walk(mover, new(0, 0, 6), 0.5f, rate);
            for (int i = 0; i < 3; i++) {
                var at = Walk(mover, new(cos * (i % 2 == 0 ? 6 : -6), 0, sin * 6), 1, rate);
                at = Walk(mover, new(0, 0, 6), 0.5f, rate);
                Assert.Equal(2.1f, at.Z, 0.03f);
                Assert.Equal(0, at.Y, 0.01f);
            }
            mover.SceneObject.DestroyNow();
        }
    }

    [Theory]
    [InlineData("box")]
    [InlineData("mesh")]
    public void Ground_lifts_out_whom_it_has_swallowed(string kind) {
        // Either way the surface is at 0, with 4 m of solid below it or, for the mesh, a single
        // layer of triangles.
        if (kind == "box") Thing<BoxCollider>(new(0, -2, 0), b => b.Size = new(60, 4, 60));
        else Thing<MeshCollider>(default, m => m.Mesh = Field(40, static (_, _) => 0));
        foreach (float deep in (float[])[0.05f, 0.3f, 0.4f, 0.8f, 1, 1.7f]) {
            var mover = Walker(new(0.3f, -deep, 0.2f));
            Assert.Equal(0, Walk(mover, new(1, 0, 0), 0.5f).Y, 0.01f);
            mover.SceneObject.DestroyNow();
        }
    }

    [Fact]
    public void Fast_walks_over_steep_hills_never_leave_the_world() {
        float Height(float x, float z) => 6 * MathF.Sin(x * 0.5f) * MathF.Cos(z * 0.6f) + 2 * MathF.Sin(x * 1.7f + z);
        Thing<MeshCollider>(default, m => m.Mesh = Field(120, Height));
        // A fixed seed, so that the walks are the same in each run.
        var random = new Random(5);
        for (int walk = 0; walk < 12; walk++) {
            // Starts at 12, above the highest possible hill of 6 + 2.
            var mover = Walker(new(random.Next(-20, 20) + 0.3f, 12, random.Next(-20, 20) + 0.2f));
            for (int i = 0; i < 12; i++) {
                float way = random.NextSingle() * MathF.Tau;
                var at = Walk(mover, new(MathF.Cos(way) * 12, 0, MathF.Sin(way) * 12), 1, 30);
                // The field ends at 60; past 55 it may have walked over the edge, and its height
                // says nothing.
                if (MathF.Max(MathF.Abs(at.X), MathF.Abs(at.Z)) > 55) break;
                // The ground stays between -8 and 8, so below -9 it must have fallen through.
                Assert.InRange(at.Y, -9, 12);
            }
            mover.SceneObject.DestroyNow();
        }
    }

    [Fact]
    public void It_stands_still_where_it_stands() {
        Thing<MeshCollider>(default, m => m.Mesh = Field(40, static (x, z) => z * 0.7f + x * 0.3f));
        // Turned by 20 degrees, the box's side meets the x axis at 0.5 / cos 20° = 0.53; a walker
        // at 0.6 has its middle beyond the edge.
        Thing<BoxCollider>(new(100, 0, 0), b => { b.Size = new(1, 1, 1); b.Transform.LocalEulerAngles = new(0, 20, 0); });
        foreach (var place in (Vector3[])[new(0.3f, 1, 0.2f), new(100.6f, 0.6f, 0)]) {             // on a slope, and on the edge of a box
            var mover = Walker(place);
            // The first second lets it settle; only movement after that counts.
            var before = Walk(mover, default, 1);
            Assert.True(Vector3.Distance(before, Walk(mover, default, 5)) < 0.01f, $"{before} became {mover.Transform.Position}");
        }
    }

    [Fact]
    public void Without_ground_it_falls_and_lands() {
        Ground();
        var mover = Walker(new(0, 5, 0));
        // Half a second of free fall is 9.81 * 0.5² / 2 = 9.81 / 8, about 1.23 m.
        Assert.Equal(5 - 9.81f / 8, Walk(mover, default, 0.5f).Y, 0.15f);
        Assert.Equal(0, Walk(mover, default, 2).Y, 0.01f);
        mover.Transform.Position = new(0, -0.1f, 0);    // a little too deep: it comes up again
        Assert.Equal(0, Walk(mover, new(1, 0, 0), 0.5f).Y, 0.01f);
    }
}
