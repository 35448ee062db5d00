/*
 * Runs terrain tools off-screen and compares what they leave behind with figures worked out by
 * hand. The ramp test goes from points to lines to terrain heights, and its later steps build on
 * the ground the earlier ones left. The layer test watches a material shared by two objects, and
 * the depth test reads pixels back after each camera move. The last test opens a view of the atlas
 * levels after their source textures are gone.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.GPUDrivenTerrain;
using Vexmoor.MeshTerrain;

namespace Stage.Tests;

public sealed class TerrainToolsTests : EngineTest {
    public TerrainToolsTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 32, Height = 32 }) { }

    /// <summary>
    /// The ground spans x -50 to 50 and z 0 to 100 in the world, and lies at height 20, which is
    /// why untouched places read 20 in the tests.
    /// </summary>
    static TerrainCurveRampTool Ramp(CurveType type, params Vector3[] points) {
        var ground = new SceneObject("ground");
        ground.Transform.Position = new(-50, 20, 0);
        ground.Add<Terrain>().terrainData = new(101, new(100, 200, 100));
        var tool = ground.Add<TerrainCurveRampTool>();
        tool.currentRamp.curveType = type;
        tool.currentRamp.points = [.. points.Select(static p => new CurveRampPoint { position = p })];
        return tool;
    }

    [Theory]
    [InlineData(CurveType.Linear, 3, 41)]
    [InlineData(CurveType.CatmullRom, 3, 41)]
    [InlineData(CurveType.CatmullRom, 4, 121)]
    [InlineData(CurveType.CatmullRom, 1, 0)]
    public void A_way_leads_evenly_through_its_points(CurveType type, int points, int count) {
        // Points lie 12 apart along z from 10. Three points give 41 places over 24 units, so a
        // step of 0.6; four give 121 over 36, a step of 0.3. A single point gives empty lines, so
        // the loop with its division by count - 1 does not run.
        var tool = Ramp(type, [.. Enumerable.Range(0, points).Select(static i => new Vector3(0, 50, i * 12 + 10))]);
        tool.UpdateSplineGeometry();
        Assert.Equal((count, count, count), (tool.GetSplinePoints().Count, tool.GetOuterLineA().Count, tool.GetInnerLineB().Count));
        for (int i = 0; i < count; i++) {
            Assert.Equal(i * (points - 1) * 12f / (count - 1) + 10, tool.GetSplinePoints()[i].Z, 0.01f);
            // At width 1 the flat top reaches 3 to each side and the slope ends at 5. The heights
            // below rest on these two numbers.
            Assert.Equal((-5f, 3f), (MathF.Round(tool.GetOuterLineA()[i].X, 3), MathF.Round(tool.GetInnerLineB()[i].X, 3)));
        }
    }

    /// <summary>High above the ground, and steep: the nearest place of the way is the one below or above.</summary>
    [Fact]
    public void A_ramp_is_as_high_as_its_way_and_ends_softly() {
        var tool = Ramp(CurveType.Linear, new(0, 100, 20), new(0, 150, 80));
        // The width grows from 1 to 2 along the way, so the flat part widens from 3 to 6 and the
        // foot from 5 to 10.
        tool.currentRamp.points[1].width = 2;
        tool.UpdateSplineGeometry();
        tool.ApplyRampToTerrain();
        (float X, float Z, float Height)[] heights = [
            (0, 20, 100), (0, 50, 125), (0, 80, 150), (3, 20, 100), (4, 20, 60), (5, 20, 20),
            (5, 79, 149.17f), (7, 79, 115), (11, 79, 20), (-3, 50, 125), (0, 91, 20),
        ];
        // At (4, 20) the place is halfway down the side: (100 + 20) / 2 = 60. At z 79 the way is
        // 100 + 50 * 59 / 60 = 149.17 high and the width about 1.98, so x 7 is some 0.26 of the
        // way down to 20, giving 115. The way ends at z 80 and its foot at 90, so z 91 is bare
        // ground.
        foreach (var (x, z, height) in heights)
            Assert.Equal(height, tool.GetOriginalTerrainHeightAtPosition(new(x, 0, z)), 0.6f);
        // Just past the edge at x 50 there is no terrain to read, and the answer is 0 rather than
        // the ground's 20.
        Assert.Equal(0, tool.GetOriginalTerrainHeightAtPosition(new(51, 0, 50)));
        Assert.True(float.IsNaN(tool.GetHeightAtPosition(default, [])));
        foreach (var point in tool.currentRamp.points) (point.width, point.position) = (2, point.position with { Y = 40 });
        tool.ApplyRampToTerrain();                      // over the old one: its whole width counts
        // Width 2 puts the edge of the top at 6 and the foot at 10; 8 is the middle of the slope,
        // so 30 between 20 and 40. The old ramp was 125 high here, so the new one must also lower
        // ground.
        foreach (var (x, height) in new[] { (-11f, 20f), (-8, 30), (-6, 40), (0, 40), (6, 40), (8, 30), (11, 20) })
            Assert.Equal(height, tool.GetOriginalTerrainHeightAtPosition(new(x, 0, 50)), 0.6f);
        (int Z, float Width)[] points = [(20, 1), (40, 1), (60, 1), (80, 2)];
        tool.currentRamp.points = [.. points.Select(static p => new CurveRampPoint { position = new(0, 60, p.Z), width = p.Width })];
        tool.ApplyRampToTerrain();                      // other points: narrow but for the end
        // At z 50 the width is 1 and x 6 lies beyond the foot at 5, so the 40 of the ramp before
        // stays. At z 80 the width is 2 and x 6 is still on the top.
        Assert.Equal((40, 60), (tool.GetOriginalTerrainHeightAtPosition(new(6, 0, 50)), tool.GetOriginalTerrainHeightAtPosition(new(6, 0, 80))));
        tool.ClearRamp();
        tool.ApplyRampToTerrain();
        Assert.Empty(tool.GetSplinePoints());
    }

    [Fact]
    public void A_mesh_gets_its_layers_while_it_is_there() {
        var plain = new SceneObject("mesh");
        var material = plain.Add<MeshRenderer>().Material = new(Shader.Find("Standard"));
        // The setter is added while the object sleeps, so its textures are in place before it
        // first wakes.
        plain.Active = false;
        var setter = plain.Add<TerrainSetter>();
        setter.sourceTextures = [new(4, 4), new(4, 4), new(4, 4), new(4, 4)];
        // The second round shows that switching off leaves the setter able to fill the material
        // again.
        for (int round = 0; round < 2; round++) {
            plain.Active = true;
            Assert.Equal(4, Assert.IsType<TextureArray>(material.GetTexture("_SplatArr")).LayerCount);
            Assert.Null(material.GetTexture("_NormalArr"));
            Assert.Equal(Enumerable.Repeat(-1f, 16), material.GetFloats("_TerrainHeightWeight"));
            plain.Active = false;
            Assert.Null(material.GetTexture("_SplatArr"));
        }
        plain.Active = true;
        var hill = new SceneObject("hill");
        hill.Add<MeshRenderer>().Material = material;
        hill.Add<TerrainSetter>().sourceTextures = [new(4, 4)];
        // The textures were given after the setter was added to an active object; switching it off
        // and on makes it take them up. The material is shared, so the one layer of the hill now
        // replaces the four of the mesh.
        hill.Active = false;
        hill.Active = true;
        Assert.Equal(1, Assert.IsType<TextureArray>(material.GetTexture("_SplatArr")).LayerCount);
        hill.DestroyNow();                              // the other ground is still there
        Assert.Equal(4, Assert.IsType<TextureArray>(material.GetTexture("_SplatArr")).LayerCount);
    }

    /// <summary>
    /// Each block of the world has a height of its own. Whatever the way there, the picture has the blocks round the place that
    /// is looked at.
    /// </summary>
    [Fact]
    public void A_picture_from_above_follows_the_view() {
        const int size = 24;
        var shader = Asset.Parse<Shader>("""
            #shader Heights
            #cull off
            varying float tall;
            #pass PrebakerDepth
            #vertex
            void main() { vec3 place = toWorld(vertexPosition); tall = place.y / 50; gl_Position = toClip(place); }
            #fragment
            void main() { pixel = vec4(tall); }
            """);
        // Blocks run from -6 to 5 both ways, wide enough for the four by four window round each
        // place visited below.
        for (int x = -6; x < 6; x++) for (int z = -6; z < 6; z++) {
            var slab = new SceneObject("slab").Add<MeshRenderer>();
            (slab.Mesh, slab.Material) = (Asset.BuiltIn<Mesh>("Cube"), new(shader));
            slab.Transform.Position = new((x + 0.5f) * size, HeightOf(x, z) - 0.5f, (z + 0.5f) * size);
            slab.Transform.LocalScale = new(size, 1, size);
        }
        var feature = new ScrollingDepthRenderFeature();
        RenderPipeline.Current.Paths[0].Features.Add(feature);
        var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        eye.Transform.Rotation = Quaternion.Euler(90, 0, 0);
        var (near, far) = (eye.Near, eye.Far);
        // Single steps in all four directions, a diagonal one and a jump of three blocks. The
        // picture is carried over from stop to stop, so a block wrongly kept from an earlier stop
        // would show.
        foreach (var (x, z) in new[] { (0, 0), (1, 0), (2, 0), (2, 1), (2, 0), (2, -1), (1, -1), (0, 0), (-3, 2), (-2, 2), (-2, 3) }) {
            eye.Transform.Position = new(x * size, 80, z * size);
            App.RunFrames(1);
            var picture = Assert.IsType<RenderTexture>(ShaderValues.Global.GetTexture("_ScollingDepthTexture"));
            var relocated = ShaderValues.Global.GetVector("m_ScrollingIndex");
            var read = picture.ReadAsync();
            read.Finish();
            for (int column = x - 2; column < x + 2; column++) for (int row = z - 2; row < z + 2; row++) {
                // The picture is 1024 wide and holds four by four tiles of 256; the 128 aims at
                // the middle of a tile. Pixels are 16 bits, hence the times 2.
                int px = Place(column, relocated.X) * 256 + 128, py = Place(row, relocated.Y) * 256 + 128;
                Assert.Equal(HeightOf(column, row) / 50, BitConverter.ToUInt16(read.Result!, (py * 1024 + px) * 2) / 65535f, 0.001f);
            }
        }
        var stays = ShaderValues.Global.GetVector("m_ScrollingIndex");
        foreach (int up in (int[])[0, 30]) {            // looks at nothing of the ground
            eye.Transform.Rotation = Quaternion.Euler(-up, 0, 0);
            App.RunFrames(1);
            Assert.Equal(stays, ShaderValues.Global.GetVector("m_ScrollingIndex"));
        }
        Assert.Equal((near, far, false), (eye.Near, eye.Far, eye.Orthographic));

        // A step in x adds 3 and a step in z 0.2, at most 2.2 over all rows, so no two blocks are
        // equally high. Divided by 50, neighbours in z differ by 0.004, well above the tolerance
        // of 0.001.
        static float HeightOf(int x, int z) => 2 + (x + 6) * 3 + (z + 6) * 0.2f;
        // Wraps a block to its tile, 0 to 3. The second remainder is for negative numbers: index
        // -5 with 0 gives -3 % 4 = -3, then 1.
        static int Place(int index, float relocated) => ((index - (int)relocated + 2) % 4 + 4) % 4;
    }

    /// <summary>The pictures of the layers go as soon as they are in the atlas; whoever wants to see them later does.</summary>
    [Fact]
    public void The_view_of_the_layers_may_open_long_after_the_terrain_was_made() {
        using var resources = new GPUDrivenTextureResourceManager();
        Colour[] colours = [new(1, 0, 0), new(0, 0, 1)];
        var levels = colours.Select((colour, i) => {
            // Level 0 is 8 wide and red, level 1 is 4 wide and blue, so a swapped or missing level
            // shows in the colours.
            var level = new Texture2D(8 >> i, 8 >> i, linear: true);
            level.SetPixels([.. Enumerable.Repeat(colour, level.Width * level.Height)]);
            level.Upload();
            resources.AddTexture(GPUDrivenTextureType.AtlasMipmaps, level);
            return level;
        }).ToArray();
        var setter = new GPUDrivenTerrainSetterController { resourceManager = resources, atlasMipmaps = [.. levels], atlasMipCount = levels.Length };
        setter.Start(new Material(Shader.Find("Standard")));
        setter.OnEnable();
        Assert.All(levels, static level => Assert.False(level.Alive()));
        // Opened after the source levels are destroyed, so the colours compared next cannot come
        // from them.
        var view = new SceneObject("view").Add<GPUDrivenTerrainAtlasUIView>();
        Assert.Equal(colours, GPUDrivenTerrainSetterController.GlobalAtlasMipmaps!.Select(static level => Texture2D.CopyOf(level!).GetPixel(1, 1)));
        view.Enabled = false;
        setter.OnDisable();
    }
}
