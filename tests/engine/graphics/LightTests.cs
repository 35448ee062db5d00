/*
 * Checks light, shadow, lightmaps, fog, sky and the life of cameras and render features by
 * measuring brightness in a picture of a small scene. The constructor sets up a camera that looks
 * down, a sun, a white floor and a cube; a test changes some of it, runs frames and compares
 * places on the floor. Brightness finds the pixel of a place in the world and reads it from the
 * last picture drawn, so a change counts only after a frame has been run.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>A cube stands on a white floor; the picture is taken from above.</summary>
public sealed class LightTests : EngineTest {
    readonly Camera eye;
    readonly Light sun;
    readonly MeshRenderer floor;

    public LightTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 320, Height = 240 }) {
        Gpu.SaveWork = false;
        eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        eye.Transform.SetPose(new(0, 12, 0), Quaternion.Euler(90, 0, 0));
        sun = new SceneObject("sun").Add<Light>();
        sun.Shadows = true;
        sun.Transform.EulerAngles = new(45, 90, 0);     // shines along +X and down
        floor = Thing("Quad", new(0, 0, 0), new(40, 40, 1), Quaternion.Euler(90, 0, 0));
        // The cube covers x from -1 to 1 and its top is at 2. With the sun at 45 degrees its
        // shadow lies on the floor from x = 1 to x = 3, which is why the tests take (2, 0, 0) as
        // shade and (-3, 0, 0) as light.
        Thing("Cube", new(0, 1, 0), new(2, 2, 2), Quaternion.Identity);
    }

    static MeshRenderer Thing(string mesh, Vector3 place, Vector3 size, Quaternion turn) {
        var thing = new SceneObject(mesh).Add<MeshRenderer>();
        (thing.Transform.Position, thing.Transform.LocalScale, thing.Transform.Rotation) = (place, size, turn);
        thing.Mesh = Asset.BuiltIn<Mesh>(mesh);
        thing.Material = new Material(Shader.Find("Standard"));
        return thing;
    }

    /// <summary>
    /// Projects the place with the camera as it stands now, but reads the picture as it was last
    /// drawn. If the camera has moved since, the pixel belongs to another place. The result is the
    /// mean of red, green and blue.
    /// </summary>
    float Brightness(Vector3 place) {
        var at = eye.WorldToScreen(place);
        using var copy = new Copied(Texture2D.CopyOf(RenderTexture.Screen));
        var c = copy.Texture.GetPixel((int)at.X, (int)at.Y);
        // Set the variable to a file path to look at a picture. Each call writes the same file
        // again, so the one from the last call remains.
        if (Environment.GetEnvironmentVariable("KEEP_PICTURE") is { } path) File.WriteAllBytes(path, copy.Texture.ToPng());
        return (c.R + c.G + c.B) / 3;
    }

    /// <summary>
    /// Lets a using statement destroy the copy when Brightness returns or throws, so that many
    /// readings don't pile up textures.
    /// </summary>
    readonly record struct Copied(Texture2D Texture) : IDisposable { public void Dispose() => Texture.DestroyNow(); }

    [Fact]
    public void The_sun_casts_a_shadow_on_the_side_away_from_it() {
        App.RunFrames(1);
        float shade = Brightness(new(2, 0, 0)), light = Brightness(new(-3, 0, 0));
        Assert.True(shade < light * 0.8f, $"{shade} in the shadow, {light} in the sun");
        Assert.Equal(light, Brightness(new(0, 0, 4)), 0.02f);

        // The floor alone stops taking shadows; the shaded place must then be as bright as the
        // open floor.
        floor.TakesShadows = false;
        App.RunFrames(1);
        Assert.Equal(light, Brightness(new(2, 0, 0)), 0.02f);
    }

    [Theory]
    [InlineData(20)]
    [InlineData(90)]
    [InlineData(200)]
    public void Shadows_reach_far(float height) {
        eye.Transform.Position = new(0, height, 0);
        // Narrows the view as the camera rises: 40 at a height of 20, about 8.9 at 90 and 4 at
        // 200. The picture so covers nearly the same piece of floor, and the same places can be
        // measured.
        eye.FieldOfView = 800 / height;
        App.RunFrames(1);
        Assert.True(Brightness(new(2, 0, 0)) < Brightness(new(-3, 0, 0)) * 0.8f);
        Assert.Equal(Brightness(new(-3, 0, 0)), Brightness(new(4, 0, 3)), 0.02f);
    }

    [Fact]
    public void Cameras_that_have_gone_leave_no_shadow_maps_behind() {
        App.RunFrames(1);
        long before = Gpu.LastFrame.TargetBytes;
        // Each round draws a camera with shadows, then without them, then destroys it. Five rounds
        // make a leak add up, and the bytes must come back to exactly the first count.
        for (int i = 0; i < 5; i++) {
            var other = new SceneObject("other").Add<Camera>();
            App.RunFrames(1);
            other.Shadows = false;
            App.RunFrames(1);
            other.SceneObject.DestroyNow();
            App.RunFrames(1);
        }
        Assert.Equal(before, Gpu.LastFrame.TargetBytes);
        eye.Shadows = false;
        App.RunFrames(1);
        // Also proves that the count includes shadow maps: without them at most half of the bytes
        // may be left.
        Assert.InRange(Gpu.LastFrame.TargetBytes, 0, before / 2);
    }

    [Fact]
    public void Baked_light_comes_out_of_the_lightmap_alone() {
        // The floor is 40 wide and its middle is at x = 0, so the black pixel covers x below 0 and
        // the grey one x above 0. Point filtering keeps the border sharp.
        var map = new Texture2D(2, 1) { Filter = TextureFilter.Point };
        map.SetPixels([Colour.Black, new(0.6f, 0.6f, 0.6f)]);
        map.Upload();
        // The second entry has no picture; it serves the check of empty entries at the end.
        SceneEnvironment.Current.Lightmaps = [new() { Colour = map }, new()];
        sun.Bake = new() { Kind = BakeKind.Baked, IsBaked = true };
        // Merging a single mesh gives the floor one of its own, into which the second set of
        // texture coordinates can be written.
        floor.Mesh = Mesh.Merge([new(floor.Mesh, 0, Matrix4.Identity, default)]);
        floor.Mesh.Set<Vector2>(VertexData.Uv1, floor.Mesh.Uv);
        floor.LightmapIndex = 0;
        // The baked lamp hangs right above the place measured at z = 3, which must stay black. The
        // live one is 7 units away along z with a range of 2, so it can't brighten that place.
        foreach (var (z, kind) in (ReadOnlySpan<(float, BakeKind)>)[(-4, BakeKind.Live), (3, BakeKind.Baked)]) {
            var lamp = new SceneObject("lamp").Add<Light>();
            (lamp.Kind, lamp.Range, lamp.Intensity, lamp.Transform.Position) = (LightKind.Point, 2, 4, new(-4, 1, z));
            lamp.Bake = new() { Kind = kind, IsBaked = true };
        }
        App.RunFrames(1);
        Assert.Equal(0, Brightness(new(-4, 0, 3)), 0.01f);
        App.RunFrames(60);                              // without a graphics card shorter programs are in use by now
        Assert.Equal(0, Brightness(new(-4, 0, 3)), 0.01f);
        Assert.Equal(0.6f, Brightness(new(5, 0, 3)), 0.01f);
        Assert.InRange(Brightness(new(2, 0, 0)), 0.2f, 0.5f);           // live things cast their shadow into it
        // A scale of 0 and an offset of 0.9 send the whole floor to u = 0.9, in the grey pixel, so
        // the place that was black now shows 0.6.
        floor.LightmapScaleOffset = new(0, 0, 0.9f, 0);
        App.RunFrames(1);
        Assert.Equal(0.6f, Brightness(new(-4, 0, 3)), 0.01f);
        // Index 1 is the entry without a picture and 7 is past the end of the two. With either the
        // floor must be lit as if it had no lightmap, and not turn black or fail.
        foreach (int empty in (int[])[1, 7]) {
            floor.LightmapIndex = empty;
            App.RunFrames(1);
            Assert.True(Brightness(new(-4, 0, 3)) > 0.7f);
        }
    }

    [Fact]
    public void Sky_and_lamps_reach_only_as_far_into_a_corner_as_its_lightmap_says() {
        var mask = new Texture2D(2, 1) { Filter = TextureFilter.Point };
        // The two pixels differ in their last two numbers. The left one counts for x below 0, the
        // right one for x above 0.
        mask.SetPixels([new(0, 1, 0, 0), new(0, 1, 1, 1)]);             // a corner, and the open
        mask.Upload();
        SceneEnvironment.Current.Lightmaps = [new() { ShadowMask = mask, HoldsTimes = true }];
        sun.Enabled = false;
        floor.Mesh = Mesh.Merge([new(floor.Mesh, 0, Matrix4.Identity, default)]);
        floor.Mesh.Set<Vector2>(VertexData.Uv1, floor.Mesh.Uv);
        App.RunFrames(1);
        // Measured before the floor has a lightmap. The open pixel must later give the same value,
        // and the corner 40 to 80 percent of it.
        float plain = Brightness(new(5, 0, 3));
        floor.LightmapIndex = 0;
        App.RunFrames(1);
        float corner = Brightness(new(-4, 0, 3));
        Assert.Equal(plain, Brightness(new(5, 0, 3)), 0.01f);
        Assert.InRange(corner, plain * 0.4f, plain * 0.8f);
        // The lamp hangs at x = 0, so the places at x = -4 and x = 4 are both 5 units away. Its
        // channel 3 is 0 in the corner pixel and 1 in the open one, so only the mask can make the
        // difference between them.
        var lamp = new SceneObject("lamp").Add<Light>();
        (lamp.Kind, lamp.Range, lamp.Intensity, lamp.Transform.Position) = (LightKind.Point, 12, 9, new(0, 3, 3));
        lamp.Bake = new() { Kind = BakeKind.Mixed, IsBaked = true, Channel = 3 };
        App.RunFrames(1);
        Assert.Equal(corner, Brightness(new(-4, 0, 3)), 0.01f);
        Assert.True(Brightness(new(4, 0, 3)) > plain + 0.03f);
    }

    [Fact]
    public void A_lamp_lights_what_is_near() {
        sun.Enabled = false;
        App.RunFrames(1);
        float dark = Brightness(new(3, 0, 3));
        var lamp = new SceneObject("lamp").Add<Light>();
        (lamp.Kind, lamp.Range, lamp.Intensity, lamp.Transform.Position) = (LightKind.Point, 4, 4, new(3, 1, 3));
        App.RunFrames(1);
        Assert.True(Brightness(new(3, 0, 3)) > dark + 0.1f);
        // This place is about 9.3 units from the lamp, well beyond its range of 4, so nothing may
        // be added.
        Assert.Equal(dark, Brightness(new(-4, 0, -3)), 0.01f);
    }

    /// <summary>And doesn't make all of the puddle shine.</summary>
    [Fact]
    public void A_puddle_mirrors_a_lamp_as_a_small_light() {
        sun.Enabled = false;
        eye.Transform.Position = new(-14, 12, 14);      // a puddle stands there
        // Lamp, camera and measured place are on one upright line, so the mirrored lamp is seen
        // straight below. The second place is 0.7 units to the side, where a small reflection has
        // already ended.
        var lamp = new SceneObject("lamp").Add<Light>();
        (lamp.Kind, lamp.Range, lamp.Intensity, lamp.Transform.Position) = (LightKind.Point, 30, 4, new(-14, 8, 14));
        foreach (var (name, value) in (ReadOnlySpan<(string, float)>)[("_isRain", 1), ("_RainMaskIntensity", 1), ("_RainDistortionIntensity", 0)])
            ShaderValues.Global.SetFloat(name, value);
        App.RunFrames(1);
        float mirrored = Brightness(new(-14, 0, 14)), beside = Brightness(new(-13.3f, 0, 14));
        // Cleared before the check, so that a failure doesn't leave rain in the global values.
        ShaderValues.Global.Clear();
        Assert.True(beside < mirrored * 0.7f, $"{mirrored} where the lamp is mirrored, {beside} beside it");
    }

    // Draws another camera in the middle of a picture, as a mirror does.
    sealed class Mirror(Camera other, int position) : RenderFeature {
        /// <summary>
        /// A negative position draws the other camera at once, while the passes of the outer view
        /// are still being gathered; otherwise this feature becomes a pass and draws it in Draw.
        /// The other camera uses the same pipeline and so comes here too: returning early for it
        /// keeps it from drawing itself without end.
        /// </summary>
        protected internal override void AddPasses(RenderView view) {
            if (view.Camera == other) return;
            if (position < 0) other.Render(); else { Position = position; view.Add(this); }
        }
        protected internal override void Draw(RenderView view, CommandList commands) { if (view.Camera != other) other.Render(); }
    }

    [Theory]
    [InlineData(-1)]
    [InlineData(PassPosition.First)]
    [InlineData(PassPosition.BeforeOpaque)]
    [InlineData(PassPosition.BeforeTransparent)]
    public void A_mirror_takes_no_light_from_the_picture_it_is_in(int position) {
        // Puts 16 lamps near the floor's measured place and 24 in front of the mirror's camera,
        // 300 units away. The two views need different lamps, so if the inner one left its lists
        // behind, the outer picture would change.
        for (int i = 0; i < 40; i++) {
            var lamp = new SceneObject("lamp").Add<Light>();
            (lamp.Kind, lamp.Range, lamp.Intensity) = (LightKind.Point, 4, 4);
            lamp.Transform.Position = i < 16 ? new(3, 1, 3) : new(300, 1, 0);
        }
        RenderPipeline.Current = new() { Hdr = true, NeedsDepth = true };
        App.RunFrames(1);
        Vector3[] places = [new(3, 0, 3), new(2, 0, 0), new(-3, 0, 0)];
        var before = places.Select(Brightness).ToArray();
        var other = new SceneObject("mirror").Add<Camera>();
        (other.Enabled, other.Target) = (false, new(64, 64));
        other.Transform.SetPose(new(300, 3, 0), Quaternion.Euler(90, 0, 0));
        RenderPipeline.Current.Paths[0].Features.Add(new Mirror(other, position));
        // Goes through both ways to draw: first a whole frame, then the camera by itself. The
        // values must be exactly equal, as nothing in the outer scene has changed.
        for (int i = 0; i < 2; i++) {
            if (i == 0) App.RunFrames(1); else eye.Render();
            Assert.Equal(before, places.Select(Brightness));
        }
    }

    [Fact]
    public void What_is_flattened_is_lit_as_before() {
        App.RunFrames(1);
        float light = Brightness(new(-3, 0, 0));
        // A scale of 0 along the quad's normal gives a matrix without an inverse. The normal must
        // still come out right, or the floor would lose its light.
        floor.Transform.LocalScale = new(40, 40, 0);
        App.RunFrames(1);
        Assert.Equal(light, Brightness(new(-3, 0, 0)), 0.01f);
        // Now the same flattening goes into the vertices, so Merge has to deal with the matrix
        // that has no inverse.
        floor.Mesh = Mesh.Merge([new(floor.Mesh, 0, Matrix4.Pose(default, Quaternion.Identity, new(1, 1, 0)), default)]);
        App.RunFrames(1);
        Assert.Equal(light, Brightness(new(-3, 0, 0)), 0.01f);
        Assert.Equal(0, Mesh.Merge([]).VertexCount);
    }

    [Fact]
    public void Fog_takes_over_with_distance() {
        // The camera is 12 above the floor and the fog is full at 12, so the floor at the
        // picture's left edge must be nearly pure blue.
        var air = new SceneObject("air").Add<SceneEnvironment>();
        (air.Fog, air.FogColour, air.FogStart, air.FogEnd) = (true, new Colour(0, 0, 1), 0, 12);
        App.RunFrames(1);
        var copy = Texture2D.CopyOf(RenderTexture.Screen);
        var c = copy.GetPixel(5, 120);
        Assert.True(c.B > 0.95f && c.R < 0.1f, $"{c}");
    }

    [Fact]
    public void A_sky_lights_what_is_below_it_from_the_first_picture_on_and_as_it_changes() {
        var air = new SceneObject("air").Add<SceneEnvironment>();
        (air.FogColour, sun.Enabled) = (new Colour(0.8f, 0.8f, 0.8f), false);
        // This sky paints itself in the fog colour, so a change of FogColour is a change of the
        // sky. The sun is off, which leaves the sky to light the floor.
        air.Sky = new(new Shader("air.glsl", """
            #shader Air
            #cull off
            #depth less-equal off
            #pass Forward
            #vertex
            void main() { gl_Position = toClip(toWorld(vertexPosition)); }
            #fragment
            void main() { pixel = vec4(light.fogColour.rgb, 1); }
            """));
        App.RunFrames(1);
        float first = Brightness(new(-3, 0, 0));
        Assert.InRange(first, 0.5f, 1);
        App.RunFrames(5);
        // The first picture must already have the final light: five frames later it may not have
        // drifted.
        Assert.Equal(first, Brightness(new(-3, 0, 0)), 0.01f);
        // Half the sky colour should give about half the light; the frames that follow leave time
        // for the sky to be taken in again.
        air.FogColour = new(0.4f, 0.4f, 0.4f);
        App.RunFrames(5);
        Assert.InRange(Brightness(new(-3, 0, 0)), first * 0.3f, first * 0.7f);
    }

    [Fact]
    public void What_lies_over_a_coarse_picture_can_be_sharp() {
        RenderPipeline.Current = new() { Scale = 0.1f };
        var over = new SceneObject("over").Add<Camera>();
        over.Transform.SetPose(eye.Transform.Position, eye.Transform.Rotation);
        (over.Clear, over.Order, over.Layers, over.FullSize) = (CameraClear.Depth, 1, 1 << 8, true);
        (eye.Layers, eye.Clear, eye.Background) = (0, CameraClear.Colour, new(0, 0, 0));
        Thing("Quad", new(3, 0, 0), new(0.18f, 40, 1), Quaternion.Euler(90, 0, 0)).SceneObject.Layer = 8;      // three pixels wide
        App.RunFrames(1);
        Assert.True(Brightness(new(3, 0, 0)) > 0.3f);
        // The strip's 0.18 units are three pixels, so a pixel is 0.06 units. At a scale of 0.1 a
        // pixel would be 0.6 units wide and the strip would smear over these places, 0.2 from its
        // middle.
        Assert.Equal(0, Brightness(new(3.2f, 0, 0)), 0.01f);
        Assert.Equal(0, Brightness(new(2.8f, 0, 0)), 0.01f);
    }

    /// <summary>
    /// Writes down the calls it gets, in order, so that a test can compare the whole life of a
    /// feature with a list.
    /// </summary>
    sealed class Recorder : RenderFeature {
        public readonly List<string> Seen = [];
        protected internal override void OnCreated() => Seen.Add("created");
        protected internal override void OnDestroyed() => Seen.Add("destroyed");
        protected internal override void Draw(RenderView view, CommandList commands) => Seen.Add("draw");
        protected internal override void Finish(RenderView view) => Seen.Add("finish");
    }

    [Fact]
    public void Features_live_as_long_as_their_pipeline_and_draw_for_each_camera() {
        var feature = new Recorder();
        RenderPipeline.Current = new() { Paths = [new() { Features = [feature] }], Scale = 0.5f };
        App.RunFrames(1);
        feature.Active = false;
        App.RunFrames(1);
        RenderPipeline.Current = null;
        // Two frames have run, but there is one draw and one finish: the scene has a single
        // camera, and in the second frame the feature was not active. Taking the pipeline away
        // destroys the feature.
        Assert.Equal(["created", "draw", "finish", "destroyed"], feature.Seen);
        Assert.True(Brightness(new(-3, 0, 0)) > 0.3f);
    }
}
