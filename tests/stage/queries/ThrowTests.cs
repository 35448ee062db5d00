/*
 * Checks the parabola of a throw, movement on a surface, the ray through the middle of the picture
 * and the skill indicator. All of them ask the physics for ground, so the constructor registers
 * the layers and then lays a large block whose top is at y 0. Tests add further blocks as walls or
 * steps and read the results from transforms, line points and out values.
 */
using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Game.Collider;
using static Client.Stage.SkillIndicatorCom;

namespace Client.Tests.Stage;

public sealed class ThrowTests : EngineTest {
    readonly SceneObject ground;

    public ThrowTests() {
        SceneLayers.Register();
        ground = Block(new(0, -0.5f, 0), new(200, 1, 200));
    }

    /// <summary>
    /// The block goes on the ground layer, so queries with MASK_GROUND can find it.
    /// </summary>
    static SceneObject Block(Vector3 place, Vector3 size) {
        var block = new SceneObject("Block") { Layer = UT_Layer.ID_GROUND };
        block.Transform.Position = place;
        block.Add<BoxCollider>().Size = size;
        return block;
    }

    [Fact]
    public void A_throw_shows_where_it_lands_and_how_it_flies() {
        var line = new SceneObject("Throw").Add<LC_Parabola>();
        line.lineRenderer = line.SceneObject.Add<LineRenderer>();
        var mark = new SceneObject("Mark") { Active = false };
        // No mark has been given yet, and no line is drawn.
        line.SetParabola(default, new(0, 1, 1), 10, -10, 0);
        Assert.Equal(0, line.lineRenderer.PointCount);
        line.m_kRangeGfxTrans = mark.Transform;
        line.SetParabola(new(0, 1, 0), new(0, 3, 3), 14.1421356f, -10, 0);        // 10 up and 10 ahead each second
        // From height 1 the throw is down when 1 + 10t - 5t² = 0, at t = 2.095, which is 20.95
        // ahead.
        Assert.InRange(line.endPos.Z, 20, 21.5f);
        Assert.Equal((true, 0.1f), (mark.Active, mark.Transform.Position.Y));
        Assert.Equal(line.endPos, line.lineRenderer.GetPoint(line.lineRenderer.PointCount - 1));
        float second = line.lineRenderer.GetPoint(1).Z;
        // The same throw with 50 as its last argument puts its points about half as far apart.
        line.SetParabola(new(0, 1, 0), new Vector3(0, 1, 1).Normalized(), 14.1421356f, -10, 0, 50);
        Assert.InRange(line.lineRenderer.GetPoint(1).Z, second * 0.4f, second * 0.7f);
        line.SetParabola(new(0, 1, 0), Vector3.UnitZ, 5, -10, 0);       // it would land at 2.2 m
        // The throw before, 5 ahead for 0.447 seconds, is too short to be taken: the end stays in
        // the range of the earlier throw.
        Assert.InRange(line.endPos.Z, 20, 21.5f);
        line.OnRelease();
        Assert.Equal(0, line.lineRenderer.PointCount);
        Assert.Throws<ArgumentException>(() => line.SetRangeGfx(77, false));
    }

    [Fact]
    public void Somebody_walks_on_a_surface_and_finds_one() {
        Assert.True(PS_Physics.SetPosOnSurface(
            new(3, 0.3f, 0), Vector3.UnitZ, 1, UT_Layer.MASK_GROUND,
            out float x, out float y, out float z, out _, out _, out _, out float w));
        // y is rounded because it comes from a ray hit; w is 1 for a rotation that turns nothing.
        Assert.Equal(new Vector4(3, 0, 0, 1), new(x, MathF.Round(y, 5), z, w));
        // The step rises by 0.2, but the result stays on the ground: only the part along the
        // surface counts.
        Assert.True(PS_Physics.MoveOnSurface(
            new(0, 0, 0), Vector3.UnitY, new(1, 0.2f, 0), 2, UT_Layer.MASK_GROUND,
            out x, out y, out z, out _, out _, out _, out _));
        Assert.Equal(new Vector3(1, 0, 0), new(x, y, z));
        ground.Active = false;
        Assert.False(PS_Physics.SetPosOnSurface(default, Vector3.UnitZ, 1, UT_Layer.MASK_GROUND, out _, out _, out _, out _, out _, out _, out _));
        // Without ground the answer is false and the starting place comes back, so a caller can
        // use the out values either way.
        Assert.False(PS_Physics.MoveOnSurface(new(4, 5, 6), Vector3.UnitY, default, 2, UT_Layer.MASK_GROUND, out x, out y, out z, out _, out _, out _, out _));
        Assert.Equal(new Vector3(4, 5, 6), new(x, y, z));
    }

    [Fact]
    public void The_middle_of_the_picture_finds_the_nearest_who_is_not_left_out() {
        var camera = new SceneObject("Eye").Add<Camera>();
        camera.Transform.Position = new(0, 1, 0);
        void Stand(long id, float z) {
            var owner = new SceneObject("Owner").Add<CP_ColliderBase>();
            owner.Transform.Position = new(0, 1, z);
            new SceneObject("Body", owner.Transform).Add<SphereCollider>();
            // Puts the body exactly at its owner, in the line of sight of the camera, which also
            // is at height 1.
            owner.Transform.Child(0).LocalPosition = default;
            owner.Build(id, 0, false, false, 0);
        }
        // Too large for an int, so the number is cut if it passes through 32 bits on its way.
        const long far = 1L << 40;
        Stand(far, 9);
        Stand(5, 5);
        // -1 stands for no hit at all, while 0 is a hit on something that is no unit.
        long Find(int layers, bool unitOnly, long ignore) =>
            PS_Physics.CameraCenterRayCastLua(camera, 50, layers, unitOnly, out long id, out _, out _, out _, ignore) ? id : -1;
        Assert.Equal((5, far, 5), (Find(-1, true, 0), Find(-1, true, 5), Find(-1, false, far)));
        // Stands in front of both units. With 5 left out, the wall and 5 use up the two hits, so
        // the unit at 9 is not reached.
        Block(new(0, 1, 2), new(1));
        Assert.Equal((0, 5, -1), (Find(-1, false, 0), Find(-1, true, 0), Find(-1, true, 5)));       // a wall: only two are looked at
    }

    [Fact]
    public void An_indicator_stands_on_the_ground_where_it_can_reach() {
        foreach (var (role, type, isPc, mode) in new[] {
            (GfxRole.Info, m_SelectorType.Fan, true, FollowMode.FollowUnitWithInputDir), (GfxRole.Info, m_SelectorType.Fan, false, FollowMode.FollowInput),
            (GfxRole.Info, m_SelectorType.DragCircle, true, FollowMode.FollowInput), (GfxRole.Bg, m_SelectorType.Fan, true, FollowMode.FollowUnit)
        }) Assert.Equal(mode, _ResolveFollowMode(role, type, isPc));

        var caster = new SceneObject("Caster").Transform;
        caster.Position = new(1, 0, 0);
        var indicator = new SceneObject("Indicator").Add<SkillIndicatorCom>();
        var (red, blue) = (new SceneObject("Red"), new SceneObject("Blue"));
        (indicator.m_kRedRoot, indicator.m_kBlueRoot) = (red, blue);
        // Without a target the indicator stands at its caster.
        indicator.Init(caster, default, 8, new(1, 4, 1), (int)m_SelectorType.DragCircle, 0, GfxRole.LockArrowIn, false, default);
        Assert.Equal(caster.Position, indicator.Transform.Position);
        Assert.Equal((false, true, 5), (red.Active, blue.Active, indicator.Transform.LocalScale.Y));
        // Its top is at height 3 and it covers x 8.5 to 9.5, the place where the reach of the
        // caster ends.
        Block(new(9, 1.5f, 0), new(1, 3, 4));
        // Looking straight up, the mouse ray meets no ground, so the place has to come from the
        // target passed to Init.
        new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>().Transform.Forward = Vector3.UnitY;     // the mouse is on the sky
        // The target is 12 from the caster at x 1, but the reach is 8, so the indicator stops at x
        // 9, on top of the block. Being 3 higher also raises its scale in y from 5 to 8.
        indicator.Init(caster, default, 8, new(1, 4, 1), (int)m_SelectorType.DragCircle, 0, GfxRole.LockArrowIn, false, new(13, 0, 0));
        App.RunFrames(1);
        indicator.SetCancelState(true);
        Assert.Equal((new(9, 3, 0), true, false, 8), (indicator.Transform.Position, red.Active, blue.Active, indicator.Transform.LocalScale.Y));
        indicator.SetDragging(false);
        App.RunFrames(1);
        Assert.Equal(new(9, 3, 0), indicator.Transform.Position);           // it waits there for the skill
        // The indicator outlives its caster here, and the following frames must run without an
        // exception.
        caster.SceneObject.Destroy();
        App.RunFrames(2);
    }
}
