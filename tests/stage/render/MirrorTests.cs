/*
 * Checks the rules around mirrors without looking at their pixels: how large a picture is, which
 * floor is mirrored, what is left when a mirror goes, and which planes are registered. The tests
 * build a few scene objects, let a frame run where the mirror has to act by itself, and then read
 * its state, the global shader values or the manager's list.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;

namespace Stage.Tests.Render;

public sealed class MirrorTests : EngineTest {
    /// <summary>
    /// The quality gives the longer side and the other follows the screen: High has 1024 * 1080 /
    /// 1920 = 576, and Middle on an upright screen 512 * 1080 / 1920 = 288.
    /// </summary>
    [Theory]
    [InlineData(ReflectionQuality.High, 1920, 1080, 1024, 576)]
    [InlineData(ReflectionQuality.Low, 1920, 1080, 256, 144)]
    [InlineData(ReflectionQuality.Middle, 1080, 1920, 288, 512)]
    public void A_mirrored_picture_has_the_form_of_the_whole(ReflectionQuality quality, int width, int height, int wide, int tall) =>
        Assert.Equal((wide, tall), ReflectionRendererFeature.GetTextureSize(quality, width, height));

    [Fact]
    public void The_nearest_floor_is_mirrored_and_all_goes_when_it_is_switched_off() {
        var eye = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
        eye.Transform.Position = new(0, 5, 0);
        var shared = new SceneObject("Mirrors") { Transform = { Position = new(0, 3, 0) } }.Add<RD_SharedPlaneReflection>();
        App.RunFrames(1, 1 / 60f);
        // Without an anchor the object's own place counts.
        Assert.Equal(3, shared.PickClosestAnchor().Y);
        var far = new SceneObject("Far") { Transform = { Position = new(40, 0, 0) } }.Add<RD_ReflectionAnchor>();
        var near = new SceneObject("Near") { Transform = { Position = new(2, 1, 0) } }.Add<RD_ReflectionAnchor>();
        near.heightOffset = 0.5f;
        // The offset is added to the anchor's height, 1 + 0.5. Near is about 4 metres from the eye
        // and far about 40.
        Assert.Equal(new Vector3(2, 1.5f, 0), shared.PickClosestAnchor());
        near.Enabled = false;
        Assert.Equal(far.WorldPosition, shared.PickClosestAnchor());
        Assert.Equal((Math.Max(1, Screen.Width >> 2), Math.Max(1, Screen.Height >> 2)), (shared.Picture!.Width, shared.Picture.Height));
        shared.m_settings.m_IsReflectionEnabled = false;
        App.RunFrames(1, 1 / 60f);
        Assert.Null(shared.Picture);
        // The eye is the one camera that may be left once the mirror is off.
        Assert.Single(Camera.All);
    }

    [Fact]
    public void A_mirror_takes_what_it_told_the_shaders_along() {
        var wall = new SceneObject("Wall").Add<RD_PlanarReflections>();
        wall.m_settings.m_GlassSwitch = true;
        App.RunFrames(1, 1 / 60f);
        Assert.Equal(1, ShaderValues.Global.GetFloat("_SwitchGlassMap"));
        wall.SceneObject.DestroyNow();
        Assert.Equal(0, ShaderValues.Global.GetFloat("_SwitchGlassMap"));       // a floor that is seen later has no panes
    }

    [Fact]
    public void Only_what_has_a_surface_mirrors() {
        // It stays enabled but has no renderer, so it must not appear among the planes.
        var bare = new SceneObject("Bare").Add<ReflectionPlane>();
        var pool = new SceneObject("Pool");
        pool.Add<MeshRenderer>();
        var plane = pool.Add<ReflectionPlane>();
        Assert.Same(plane, Assert.Single(ReflectionManager.Instance.Planes));
        pool.Active = false;
        Assert.Empty(ReflectionManager.Instance.Planes);
        Assert.True(bare.Enabled);
    }
}
