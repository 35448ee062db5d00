/*
 * Tests particle emitters, trails, lines and bands, first by their counts and bounds without a
 * picture, then by pixels drawn off screen. Most tests build an emitter through Emitter, let
 * App.RunFrames pass time and compare the number of living particles with rate times life. The
 * expected numbers rest on frames of a sixtieth of a second, so changing the frame time of the
 * tests would change them. Bands are also written straight into a TriangleWriter to count their
 * vertices.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public sealed class EffectTests : EngineTest {
    /// <summary>
    /// The object is inactive while the emitter is added and set up, so playing begins with the
    /// wanted values when Active becomes true, not with the defaults.
    /// </summary>
    static ParticleEmitter Emitter(Action<ParticleEmitter>? set = null) {
        var thing = new SceneObject("emitter") { Active = false };
        var emitter = thing.Add<ParticleEmitter>();
        set?.Invoke(emitter);
        thing.Active = true;
        return emitter;
    }

    [Fact]
    public void Particles_come_at_their_rate_and_end_after_their_life() {
        // 60 a second that live half a second make about 30 at a time; the range allows for those
        // just born or just ending.
        var steady = Emitter(e => (e.Rate, e.Lifetime) = (60, new(0.5f)));
        App.RunFrames(120);
        Assert.InRange(steady.Count, 28, 31);
        // Stop ends the making of particles but lets the living ones finish, so IsStopped turns
        // true only after their half second, which 35 frames exceed.
        steady.Stop();
        Assert.False(steady.IsPlaying);
        Assert.False(steady.IsStopped);
        App.RunFrames(35);
        Assert.True(steady.IsStopped);

        // The delay of 0.1 seconds is 6 frames: none are there after 5, all 30 after 10. They end
        // at about 0.4 seconds, frame 24, well before the 40 frames that are run in all.
        var once = Emitter(e => (e.Loops, e.Duration, e.Rate, e.Burst, e.Lifetime, e.StartDelay) = (false, 0.2f, 0, 30, new(0.3f), 0.1f));
        App.RunFrames(5);
        Assert.Equal(0, once.Count);
        App.RunFrames(5);
        Assert.Equal(30, once.Count);
        Assert.True(once.IsPlaying);
        App.RunFrames(30);
        Assert.Equal((true, false), (once.IsStopped, once.IsPlaying));
        once.Play();
        App.RunFrames(8);
        Assert.Equal(30, once.Count);

        // Begun anew, it does not take away what still lives; and what is off does not begin.
        (once.StartDelay, once.Trails, once.TrailTime) = (0, true, 0.5f);
        // With the delay now 0, the new burst of 30 joins the 30 that are still alive, which gives
        // 60.
        once.Stop();
        once.Play();
        App.RunFrames(2);
        Assert.Equal(60, once.Count);
        // Now 30 frames, or 0.5 seconds, after the restart: the particles ended at 0.3, but their
        // trails last 0.5 longer, until about 0.8. The next 32 frames pass that.
        App.RunFrames(28);
        Assert.Equal((0, false, false), (once.Count, once.IsPlaying, once.IsStopped));      // the trails are still there
        App.RunFrames(32);
        Assert.True(once.IsStopped);
        (once.PlayOnEnable, once.SceneObject.Active) = (false, false);
        // Play on an inactive object must not be remembered, and with PlayOnEnable off the
        // activation does not begin it either.
        once.Play();
        once.SceneObject.Active = true;
        Assert.True(once.IsStopped);
    }

    [Fact]
    public void A_restart_draws_the_same_numbers_and_a_warm_start_has_its_particles() {
        var e = Emitter(e => (e.Rate, e.Gravity, e.StartSpeed) = (40, 1, new(1, 5)));
        // Simulate begins from the start each time, so two calls of one second must give equal
        // positions although the speeds are drawn at random between 1 and 5.
        e.Simulate(1);
        var first = e.Particles.ToArray();
        e.Simulate(1);
        Assert.Equal(first.Select(p => p.Position), e.Particles.ToArray().Select(p => p.Position));
        App.RunFrames(10);
        Assert.Equal(first.Length, e.Count);            // it is paused
        // No frame runs before Count is read: the warm start alone has to supply 20 a second over
        // 2 seconds, about 40.
        Assert.InRange(Emitter(e => (e.Prewarm, e.Rate, e.Duration) = (true, 20, 2)).Count, 38, 41);
    }

    // Each of these once took for ever, or left an emitter that never made another particle.
    [Theory]
    [InlineData("a warm start of years")]
    [InlineData("a jump of days")]
    [InlineData("a huge speed")]
    [InlineData("no numbers")]
    [InlineData("endless lives")]
    public void Long_times_end_and_leave_it_as_it_should_be(string case_) {
        // Every case ends at the same count: 20 a second living 2 seconds are 40, and a burst of 7
        // may add to them, hence 38 to 48.
        var e = Emitter(e => {
            (e.Rate, e.Lifetime, e.Burst) = (20, new(2), 7);
            if (case_ == "a warm start of years") (e.Prewarm, e.Duration) = (true, 1e9f);
            // Particles that never end would pile up without limit, so here MaxParticles holds the
            // count at 41, within the common range.
            if (case_ == "endless lives") (e.Prewarm, e.Duration, e.Lifetime, e.MaxParticles) = (true, 1e7f, new(float.PositiveInfinity), 41);
        });
        // 600,000 seconds are almost seven days. Simulate leaves the emitter paused, so Play is
        // needed before the frames below can move it.
        if (case_ == "a jump of days") { e.Simulate(600_000); e.Play(); }
        if (case_ is "a huge speed" or "no numbers") {
            // The odd values must not stay behind in the emitter's clock or its count of particles
            // due, or it could not recover once sensible values return.
            foreach (float odd in case_ == "no numbers" ? (float[])[float.NaN, float.PositiveInfinity] : [1e30f, 1e10f]) {
                (e.Speed, e.Rate, e.Duration, e.StartDelay) = (odd, odd, odd, 0);
                App.RunFrames(3);
            }
            (e.Speed, e.Rate, e.Duration) = (1, 20, 5);
            // Three seconds are longer than a life of two, so the count has settled again when it
            // is checked.
            App.RunFrames(180);
        }
        Assert.InRange(e.Count, 38, 48);
        App.RunFrames(60);
        Assert.InRange(e.Count, 38, 48);
        Assert.True(e.IsPlaying);
    }

    [Fact]
    public void Only_particles_of_the_world_stay_behind() {
        // Without a start speed a particle moves only if its emitter carries it, so the centre of
        // the bounds tells the two kinds apart: 0 against 10.
        var stays = Emitter(e => (e.WorldSpace, e.Rate, e.Burst, e.StartSpeed) = (true, 0, 1, default));
        var follows = Emitter(e => (e.Rate, e.Burst, e.StartSpeed) = (0, 1, default));
        App.RunFrames(1);
        stays.Transform.Position = follows.Transform.Position = new(10, 0, 0);
        App.RunFrames(1);
        Assert.Equal(0, stays.WorldBounds.Centre.X, 0.01f);
        Assert.Equal(10, follows.WorldBounds.Centre.X, 0.01f);
    }

    [Fact]
    public void Thousands_of_particles_allocate_nothing() {
        // 4000 a second living one second stay below the limit of 5000, and 200 frames are over
        // three lives, so all lists have grown to their full size before allocations are measured.
        Emitter(e => (e.MaxParticles, e.Rate, e.Lifetime, e.Trails) = (5000, 4000, new(1), true));
        App.RunFrames(200);
        Assert.Equal(0, LeastAllocated(() => App.RunFrames(30)));
    }

    [Fact]
    public void A_trail_is_as_long_as_its_time_and_a_band_has_its_corners() {
        var trail = new SceneObject("trail").Add<TrailRenderer>();
        trail.Time = 0.5f;
        // At 0.1 a frame, half a second keeps 30 steps, a trail 3 long. Extents are half of that,
        // so 1.5.
        for (int i = 0; i < 60; i++) { trail.Transform.Position += new Vector3(0.1f, 0, 0); App.RunFrames(1); }
        Assert.Equal(1.5f, trail.Bounds.Extents.X, 0.15f);

        var writer = new TriangleWriter();
        ReadOnlySpan<Vector3> corner = [new(0, 0, 0), new(1, 0, 0), new(1, 1, 0)];
        new BandShape(0, 0).Write(writer, corner, 0.2f, 0.2f, Colour.White, Colour.White, null, new(0, 0, -5));
        // Two vertices at each of three points make 6, and two stretches of two triangles make 12
        // indices.
        Assert.Equal((6, 12), (writer.Positions.Count, writer.Indices.Count));
        writer.Clear();
        new BandShape(3, 2).Write(writer, corner, 0.2f, 0.2f, Colour.White, Colour.White, null, new(0, 0, -5));
        Assert.Equal((5 + 2 + 4) * 2, writer.Positions.Count);
        // The eye lies straight in front of the plane of the points, so the width has to spread
        // within that plane and Z stays near 0.
        Assert.All(writer.Positions, p => Assert.True(MathF.Abs(p.Z) < 0.03f));
        writer.Clear();
        new BandShape(0, 0).Write(writer, corner, 0.2f, 2, Colour.White, Colour.White, null, new(0, 0, -5));
        // With a width that changes from 0.2 to 2, each point gets three vertices, and the middle
        // one of each three lies on the line itself.
        Assert.Equal(corner.ToArray(), writer.Positions.Where(static (_, i) => i % 3 == 1));          // so its texture keeps to the line
    }
}

/// <summary>
/// Needs real pixels, so it draws off screen; in a picture of 200 by 200, the pixel at 100, 100
/// shows the origin that the camera faces.
/// </summary>
public sealed class EffectPictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 200, Height = 200 }) {
    [Fact]
    public void Each_look_shows_in_the_picture() {
        new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>().Transform.Position = new(0, 0, -5);
        var e = new SceneObject("spark").Add<ParticleEmitter>();
        (e.Rate, e.Burst, e.Duration, e.StartSpeed, e.StartSize) = (0, 1, 100, default, new(2));
        // The emitter was added to an active object and may have begun with its defaults.
        // Clearing, stopping and playing makes it begin again with the single still particle set
        // above.
        e.Clear();
        e.Stop();
        e.Play();
        var shown = e.SceneObject.Add<ParticleRenderer>();
        shown.Mesh = Asset.BuiltIn<Mesh>("Cube");
        shown.Material = new Material(Shader.Find("Unlit/Colour"));
        shown.Material.SetColour("_Color", new(1, 0, 0));
        foreach (var look in Enum.GetValues<ParticleLook>()) {
            if (look == ParticleLook.Horizontal) continue;          // seen from its edge
            shown.Look = look;
            App.RunFrames(1);
            var picture = Texture2D.CopyOf(RenderTexture.Screen);
            Assert.True(picture.GetPixel(100, 100).R > 0.9f, $"{look} is not seen");
            picture.DestroyNow();
        }
        // Bands turn their faces to the camera, as particles do.
        e.SceneObject.Active = false;
        var line = new SceneObject("line").Add<LineRenderer>();
        (line.Material, line.StartWidth, line.EndWidth) = (shown.Material, 1, 1);
        // Both ends are doubled on purpose: a stretch without length has no direction, and the
        // line must still show at its middle.
        line.SetPoints([new(-1, 0, 0), new(-1, 0, 0), new(1, 0, 0), new(1, 0, 0)]);
        App.RunFrames(1);
        Assert.True(Texture2D.CopyOf(RenderTexture.Screen).GetPixel(100, 100).R > 0.9f, "A line shows its back");
    }

    [Fact]
    public void In_a_canvas_particles_keep_their_trails() {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        var graphic = new SceneObject("sparks", canvas.Transform).Add<ParticleGraphic>();
        var e = new SceneObject("spark", graphic.Transform).Add<ParticleEmitter>();
        (e.Rate, e.StartSpeed, e.Trails) = (60, new(50), true);
        var shown = e.SceneObject.Add<ParticleRenderer>();
        var look = new Material(Shader.Find("Unlit/Colour"));
        shown.Materials = [look, new Material(Shader.Find("Unlit/Colour"))];
        App.RunFrames(20);
        // Two materials must give two parts in the same order; if the trails were left out of the
        // canvas mesh, the second would be missing.
        Assert.Equal(shown.Materials, graphic.Mesh.Parts.Select(static p => p.Material));
    }
}
