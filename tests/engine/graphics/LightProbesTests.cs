/*
 * Checks that things take their light from stored probes at the place where they stand. Probes
 * builds a file in memory with LightProbes.Write, Read turns it back into an asset, and a test
 * hands that to SceneEnvironment.Current.Probes. At then moves the cube and the camera together,
 * runs frames and gives the colour in the middle of the picture. New probes take effect over
 * several frames, so a test that compares settled light calls ChangeAll after a change.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>A small cube is seen from above, on a ground with a roof in the east and a red lamp in the far east.</summary>
public sealed class LightProbesTests : EngineTest {
    readonly MeshRenderer cube;
    readonly Camera eye;

    public LightProbesTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 32, Height = 32 }) {
        var air = SceneEnvironment.Current;
        (air.Ambient, air.SkyColour, air.GroundColour) = (AmbientKind.Flat, new(0.5f, 0.5f, 0.5f), new(0.5f, 0.5f, 0.5f));
        // With a half height of 0.2 and a square picture the camera sees 0.4 units across, so the
        // middle pixel shows the cube's top and not its edge.
        eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Clear) = (true, 0.2f, CameraClear.Colour);
        eye.Transform.Rotation = Quaternion.Euler(90, 0, 0);
        cube = new SceneObject("cube").Add<MeshRenderer>();
        (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), new(Shader.Find("Standard")));
    }

    // 5 points along x, 10 metres apart: two under the open sky, one under a roof, and beyond it a finer grid with the lamp.
    static byte[] Probes(bool hasLamp) {
        // Three equal rows lie at z = -step, 0 and step, so the cube at z = 0 is on the middle
        // one. Without a lamp the array of lamp numbers is empty.
        static ProbeGrid Grid(float x, float step, byte[] sky, bool hasLamp) {
            var lamps = new Half[hasLamp ? sky.Length * ProbeGrid.LampNumbers : 0];
            for (int i = 3; i < lamps.Length; i += ProbeGrid.LampNumbers) lamps[i] = (Half)0.5f;
            return new() { Corner = new(x, -step), Step = step, Width = sky.Length / 3, Depth = 3, Heights = new Half[sky.Length], Sky = sky, Lamps = lamps };
        }
        // From x = 0 in steps of 10 the roof, with sky 0, is at x = 20; x = 15 is halfway to the
        // open point at 10.
        byte[] row = [255, 255, 0, 255, 255];
        List<ProbeGrid> grids = [Grid(0, 10, [.. row, .. row, .. row], false)];
        // Starts at 32 with a step of 2, so its five columns end at x = 40 and x = 36 is the
        // middle one.
        if (hasLamp) grids.Add(Grid(32, 2, [.. Enumerable.Repeat((byte)255, 15)], true));
        return LightProbes.Write(grids);
    }

    static LightProbes Read(byte[] file) => (LightProbes)AssetData.Read("a.bytes", typeof(LightProbes), file).Create();

    Colour At(float x, float y = 1, int frames = 2) {
        cube.Transform.Position = new(x, y, 0);
        eye.Transform.Position = new(x, y + 3, 0);
        App.RunFrames(frames);
        return Texture2D.CopyOf(RenderTexture.Screen).GetPixel(16, 16);
    }

    /// <summary>
    /// The first frame lets the new probes be noticed. Without it IsChanging could still be false
    /// and the wait would end at once.
    /// </summary>
    static void ChangeAll() {
        App.RunFrames(1);
        Waiting.Until(static () => !Surroundings.IsChanging, static () => App.RunFrames(1));
    }

    [Fact]
    public void Things_are_lit_as_the_place_is_where_they_stand() {
        var lamp = new SceneObject("lamp").Add<Light>();
        (lamp.Kind, lamp.Colour, lamp.Range, lamp.Bake) = (LightKind.Point, new(0, 0, 1), 3, new() { Kind = BakeKind.Baked, IsBaked = true });
        lamp.Transform.Position = new(36, 2.5f, 0);
        Colour open = At(5), byLamp = At(36);
        Assert.True(byLamp.B > open.B + 0.1f, "without probes a baked lamp is live for things");

        var air = SceneEnvironment.Current;
        (LightProbes day, LightProbes dusk) = (Read(Probes(false)), Read(Probes(true)));
        air.Probes = dusk;
        App.RunFrames(1);
        float before = At(20, frames: 1).G;
        // Follows the fall in green frame by frame: a single step of 0.2 or more would be a
        // visible jump.
        for (float last = before; Surroundings.IsChanging; last = before) {
            before = At(20, frames: 1).G;
            Assert.True(last - before < 0.2f, "it comes slowly");
        }
        Colour roof = At(20), half = At(15);
        Assert.True(roof.G < open.G * 0.8f && half.G > roof.G + 0.02f && half.G < open.G - 0.02f, $"{roof} under the roof, {half} at its edge, {open} outside");
        Assert.Equal(open, At(5));
        Assert.Equal(open, At(20, y: 20));              // over the roof
        // The live lamp is blue and the stored one red, so more red with unchanged blue shows that
        // the one has replaced the other and isn't added to it.
        var red = At(36);
        Assert.True(red.R > open.R + 0.1f && Math.Abs(red.B - open.B) < 0.01f, $"{red}: the stored lamp shines in place of the live one");

        cube.Enabled = false;
        App.RunFrames(1);
        cube.Enabled = true;
        Assert.Equal(red, At(36));                      // it comes back to where it was

        // While nothing moves or changes, the renderer's version must stand still too.
        int version = cube.OwnVersion;
        App.RunFrames(3);
        Assert.Equal(version, cube.OwnVersion);
        air.Probes = day;
        ChangeAll();
        Assert.True(At(36).R < red.R - 0.1f);
        dusk.DestroyNow();
        // Destroyed while still set as the current probes: the light has to return to what it was
        // without them, with the baked lamp live again.
        day.DestroyNow();                               // its world has gone
        ChangeAll();
        Assert.Equal(open, At(20));
        Assert.Equal(byLamp, At(36));
    }

    [Fact]
    public void Other_light_comes_to_all_things_at_the_same_pace() {
        var (day, dusk) = (Read(Probes(false)), Read(Probes(true)));
        // The first stood under the open sky until now, the last moves all the time.
        float[] red = [.. new[] { 0, 0, 0.12f }.Select(step => {
            // Each run starts from settled day, then takes 40 frames of dusk. The third run swaps
            // between x = 36 and 36.12, so a moving thing must not get ahead of a resting one or
            // fall behind it.
            SceneEnvironment.Current.Probes = day;
            At(36, frames: 1);
            ChangeAll();
            SceneEnvironment.Current.Probes = dusk;
            for (int i = 0; i < 40; i++) At(36 + i % 2 * step, frames: 1);
            return At(36, frames: 1).R;
        })];
        Assert.True(red.Max() - red.Min() < 0.03f, string.Join(", ", red));
    }

    [Fact]
    public void Broken_files_are_refused() {
        byte[] whole = Probes(true);
        Assert.Equal(2, Read(whole).Grids.Count);
        // Cuts the file after 0, 7, 14 and so on bytes. Assert.Throws wants exactly this type, so
        // running past the end with another exception fails as well.
        for (int length = 0; length < whole.Length; length += 7) Assert.Throws<InvalidDataException>(() => Read(whole[..length]));
        // A count this large must be refused as bad data, and not end in an overflow or a failed
        // allocation.
        BitConverter.TryWriteBytes(whole.AsSpan(24), int.MaxValue);     // points along x
        Assert.Throws<InvalidDataException>(() => Read(whole));
    }
}
