/*
 * Checks the static helpers of RD_Utils that the rest of the stage calls: ticking visuals, facts
 * about units, convex hulls, the shear that straightens leaning figures, property blocks and the
 * lookup of render features. A blur switch on a camera is checked beside them. Most tests build
 * scene objects, call a helper and read the result back through RD_Utils or the object itself. As
 * the helpers keep static state, Dispose resets it with UnInit after each test.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor;

namespace Stage.Tests.Render;

public sealed class FacadeTests : EngineTest {
    sealed class Visual : RD_VisibleBase {
        /// <summary>
        /// Shared by all visuals, so the order among them can be read. It outlives a test, hence
        /// the Clear in Dispose.
        /// </summary>
        public static readonly List<string> Ticks = [];
        /// <summary>
        /// Runs inside Tick, after the name is noted, so a test can change the registrations while
        /// the round is under way.
        /// </summary>
        public Action? Then;
        public override void Tick(float deltaTime) { Ticks.Add(SceneObject.Name); Then?.Invoke(); }
    }

    public override void Dispose() {
        RD_Utils.UnInit();
        Visual.Ticks.Clear();
        base.Dispose();
    }

    static Visual Make(string name) {
        var visual = new SceneObject(name).Add<Visual>();
        RD_Utils.RegisterVisibleAnimator(visual);
        return visual;
    }

    [Fact]
    public void Every_visual_ticks_once_whoever_comes_or_goes_meanwhile() {
        var (a, b, c, d) = (Make("a"), Make("b"), Make("c"), Make("d"));
        // A second registration of the same visual mustn't give it a second tick.
        RD_Utils.RegisterVisibleAnimator(a);
        // During its own tick c removes d, which has had its turn, and b, which hasn't. Visuals
        // tick from the last to the first, so d and c are noted, b is left out and a must still
        // come.
        c.Then = () => { RD_Utils.UnRegisterVisibleAnimator(d); RD_Utils.UnRegisterVisibleAnimator(b); };
        RD_Utils.TickAnimators(0.1f);
        Assert.Equal("d c a", string.Join(' ', Visual.Ticks));
        // Destroyed without being unregistered, so the next round has to leave it out by itself.
        // Then c removes d and b once more, which changes nothing.
        a.SceneObject.DestroyNow();
        Visual.Ticks.Clear();
        RD_Utils.TickAnimators(0.1f);
        Assert.Equal("c", string.Join(' ', Visual.Ticks));
    }

    [Fact]
    public void Units_take_the_two_graphs_in_turns_and_keep_what_others_have_set() {
        // The choice alternates with each new unit: 1 and 3 get the same, 2 the other.
        for (int id = 1; id <= 3; id++) RD_Utils.UpdateUnitInfo(id, null, false, false);
        Assert.Equal(RD_Utils.GetUnitInfo(1).playableChoice, RD_Utils.GetUnitInfo(3).playableChoice);
        Assert.NotEqual(RD_Utils.GetUnitInfo(1).playableChoice, RD_Utils.GetUnitInfo(2).playableChoice);
        // Set before the next UpdateUnitInfo, which must not reset it.
        RD_Utils.SetUnitShearEnable(2, true);
        RD_Utils.UpdateUnitInfo(2, new SceneObject("Two").Transform, true, true);
        Assert.True(RD_Utils.GetUnitInfo(2).bEnableShear);
        RD_Utils.UpdateUnitInfo(3, new SceneObject("Three") { Transform = { Position = new(3, 4, 0) } }.Transform, false, false);
        // The local player stands at the origin, so unit 3 at (3, 4, 0) is 5 away. Unit 1 has no
        // transform and 99 is unknown; both give 0.
        Assert.Equal((5, 0, 0), (RD_Utils.GetDisFromLocalPlayer(3), RD_Utils.GetDisFromLocalPlayer(1), RD_Utils.GetDisFromLocalPlayer(99)));
        for (int id = 1; id <= 3; id++) RD_Utils.RemoveUnitInfo(id);
        Assert.Equal(default, RD_Utils.GetUnitInfo(2));
    }

    /// <summary>
    /// Points are "x,z" pairs. Points inside and repeated ones fall away, while one on a side
    /// stays: 1,1 in the last case lies between 4,4 and 0,0. If all lie on one line, only the two
    /// ends are left.
    /// </summary>
    [Theory]
    [InlineData("0,0 2,0 2,2 0,2 1,1", "0,0 2,0 2,2 0,2")]
    [InlineData("0,0 1,0 2,0 2,2 0,2", "0,0 1,0 2,0 2,2 0,2")]          // a point on a side belongs to it
    [InlineData("0,0 1,1 2,2 3,3", "0,0 3,3")]                          // all on one line
    [InlineData("1,1 1,1 1,1 1,1", "1,1")]
    [InlineData("0,0 0,0 4,0 4,4 1,1", "0,0 4,0 4,4 1,1")]
    public void The_hull_is_what_lies_round_all_points(string points, string hull) {
        static Vector3 Point(string[] p) => new(float.Parse(p[0]), 7, float.Parse(p[1]));
        static List<Vector3> Read(string text) => [.. text.Split(' ').Select(static p => Point(p.Split(',')))];
        var found = RD_Utils.GetConvexHull(Read(points))!;
        // The sets compare without regard to order. The next two checks add that the hull begins
        // with the expected point and that no point comes twice, which a set would hide.
        Assert.Equal(Read(hull).ToHashSet(), found.ToHashSet());
        Assert.Equal(Read(hull)[0], found[0]);
        Assert.Equal(Read(hull).Count, found.Count);
    }

    [Fact]
    public void Figures_lean_for_every_camera_also_one_that_looks_straight_down() {
        var camera = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
        // At 90 and -90 the camera's up is level, so its dot product with the world's up is about
        // 0, and a plain division by it would give no finite shear.
        foreach (float pitch in (float[])[0, 30, 89, 90, -90]) {
            camera.Transform.EulerAngles = new(pitch, 20, 0);
            RD_Utils.TickAnimators(0);
            RD_Utils.CalculateShearMatrix(Vector3.UnitY);
            Assert.True(float.IsFinite(RD_Utils.shearMatrix[2, 1]), $"pitch {pitch}");
            Assert.True(float.IsFinite(RD_Utils.Vinv_Shear_V_Matrix.Determinant3));
        }
    }

    [Theory]
    [InlineData(-20), InlineData(0), InlineData(4), InlineData(30), InlineData(70)]
    public void Figures_that_lean_back_are_drawn_as_if_they_stood_upright(float pitch) {
        var camera = new SceneObject("Eye") { Tag = "MainCamera", Transform = { EulerAngles = new(pitch, 0, 0) } }.Add<Camera>();
        RD_Utils.TickAnimators(0);
        var leans = Quaternion.Euler(15, 0, 0).Turn(Vector3.UnitY);
        RD_Utils.CalculateShearMatrix(leans);
        // How far an axis comes towards the camera for each unit it rises in the picture.
        float Slope(Vector3 axis) => Vector3.Dot(axis, -camera.Transform.Forward) / Vector3.Dot(axis, camera.Transform.Up);
        // The shear adds depth in proportion to height, so it has to make up the difference
        // between both slopes. At pitch 0 the upright slope is 0 and the leaning one is tan 15°,
        // about 0.27 in size, which the shear must cancel.
        Assert.Equal(Slope(Vector3.UnitY), Slope(leans) + RD_Utils.shearMatrix[2, 1], 1e-3f);
    }

    [Fact]
    public void Only_one_blur_is_on() {
        var (soft, fast) = (new URP_DualKawaseBlur_Feature { Active = false }, new URP_RadialBlur_Feature { Active = false });
        RenderPipeline.Current = new() { Paths = [new() { Features = [soft, fast] }] };
        var control = new SceneObject("Eye").Add<Camera>().SceneObject.Add<URP_RenderFeatureControl>();
        control.Init();
        control.SetEffectActive(9, true);
        Assert.Equal((true, false), (soft.Active, fast.Active));
        // Turning 10 on is enough to turn 9 off; nobody switches the first blur off by hand.
        control.SetEffectActive(10, true);
        Assert.Equal((false, true), (soft.Active, fast.Active));
        control.SetEffectActive(14, true);
        control.SetEffectActive(9, false);
        Assert.Equal((false, false), (soft.Active, fast.Active));
    }

    [Fact]
    public void What_one_renderer_has_for_itself_can_be_given_to_the_next() {
        var (one, other) = (new SceneObject("One").Add<MeshRenderer>(), new SceneObject("Other").Add<MeshRenderer>());
        RD_Utils.SetColorPropertyBlock(one, (ValueName)"_BaseColor", new(1, 0, 0));
        RD_Utils.SetFloatPropertyBlock(one, (ValueName)"_Alpha", 0.5f);
        // Copied before the alpha of the first renderer goes to 1, so the other must keep 0.5. The
        // colour shows that setting the alpha didn't empty the block.
        other.Values.CopyFrom(RD_Utils.GetMaterialPropertyBlock());
        RD_Utils.SetFloatPropertyBlock(one, (ValueName)"_Alpha", 1);
        Assert.Equal((new Colour(1, 0, 0), 0.5f), (other.Values.GetColour("_BaseColor"), other.Values.GetFloat("_Alpha")));
    }

    [Fact]
    public void A_feature_is_found_by_its_name_only_as_what_it_is() {
        var (outline, again) = (new AuraUV2OutlineRenderFeature { Name = "Outline" }, new RenderObjectsFeature { Name = "Again" });
        RenderPipeline.Current = new() { Paths = [new() { Features = [outline, again] }] };
        // "Again" exists, but as another kind of feature, so this lookup gives null and not a
        // feature of the wrong type.
        Assert.Equal((outline, null), (RD_Utils.getAuraRendererFeature("Outline"), RD_Utils.getAuraRendererFeature("Again")));
        Assert.Equal((again, null), (RD_Utils.getRenderObjectsRendererFeature("Again"), RD_Utils.getRenderObjectsRendererFeature("None")));
    }
}
