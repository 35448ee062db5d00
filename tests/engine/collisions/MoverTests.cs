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

    static Vector3 Walk(CharacterMover mover, Vector3 velocity, float seconds) {
        void Step() => mover.Move(velocity);
        FrameLoop.Add(FrameStage.Update, Step);
        App.RunFrames((int)(seconds * 60));
        FrameLoop.Remove(FrameStage.Update, Step);
        return mover.Transform.Position;
    }

    static void Ground() => Thing<BoxCollider>(new(0, -0.5f, 0), b => b.Size = new(60, 1, 60));

    [Fact]
    public void It_walks_climbs_stairs_and_comes_down_again() {
        Ground();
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
        Assert.InRange(at.Y, -0.01f, 0.35f);
    }

    [Fact]
    public void Without_ground_it_falls_and_lands() {
        Ground();
        var mover = Walker(new(0, 5, 0));
        Assert.Equal(5 - 9.81f / 8, Walk(mover, default, 0.5f).Y, 0.15f);
        Assert.Equal(0, Walk(mover, default, 2).Y, 0.01f);
        mover.Transform.Position = new(0, -0.1f, 0);    // a little too deep: it comes up again
        Assert.Equal(0, Walk(mover, new(1, 0, 0), 0.5f).Y, 0.01f);
    }
}
