/*
 * Checks the light that is worked out beforehand: shadows of the sun's way, light of lamps,
 * probes, the paged file format and the whole output of a level. The first tests use Baker, which
 * puts one wall on level ground, and read single pixels of the resulting pictures. The paging test
 * writes a picture whose colours tell their own place and finds them again through the header. The
 * last test runs LevelLightSource on files in a temporary folder, looks at what it keeps in its
 * cache, and loads the result as the game would.
 */
using System.Numerics;
using System.Text;
using Builder;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Maths;

namespace Kit.Tests;

/// <summary>Stored light on a level ground of 128 metres, with a wall of ten metres from west to east.</summary>
public sealed class LightTests {
    /// <summary>
    /// Pixels along one edge of the pictures. Over 128 metres each covers 2, so pixel n has its
    /// middle at 2n + 1.
    /// </summary>
    const int Side = 64;
    static readonly Bounds whole = Bounds.Between(default, new(128, 100, 128));

    // The sun rises in the south, passes over the middle and sets in the north.
    static readonly SunWay sun = new([new(10, 0), new(89, 0), new(170, 0)]);

    /// <summary>
    /// The wall stands at z 64 and reaches from x 24 to 104. Its two triangles are listed twice,
    /// the second time in reverse order, so that it has a face to both sides.
    /// </summary>
    static LightBaker Baker(params Builder.Lamp[] lamps) {
        Vector3[] corners = [new(-40, 0, 0), new(-40, 10, 0), new(40, 10, 0), new(40, 0, 0)];
        var wall = new Surface(corners, [0, 1, 2, 0, 2, 3, 2, 1, 0, 3, 2, 0]);
        var name = ContentNode.Read("a", "\"wall\""u8.ToArray());
        var piece = new ScenePiece(name, [], new(64, 0, 64), Quaternion.Identity, Vector3.One);
        return new(new(new GroundField(65, 0), whole, [piece], _ => (wall, [])), whole, sun, [.. lamps]);
    }

    /// <summary>
    /// Red and green tell when the sun begins and ceases to reach the place, as shares of its way,
    /// and blue how much sky is seen. The bytes cover -0.1 to 1.1, so a place lit from the very
    /// start or to the very end lies clearly outside 0 to 1.
    /// </summary>
    static (float From, float To, float Sky) At(byte[] pixels, int x, int z) {
        int at = (z * Side + x) * 4;
        return (pixels[at] / 255f * 1.2f - 0.1f, pixels[at + 1] / 255f * 1.2f - 0.1f, pixels[at + 2] / 255f);
    }

    [Fact]
    public void A_wall_takes_the_morning_on_one_side_and_the_evening_on_the_other() {
        byte[] pixels = Baker().Shadows(Side);
        var (from, to, sky) = At(pixels, 32, 36);       // 9 metres behind the wall: 48 degrees of sky are gone
        // The sun has to climb above 48 degrees. On the first half of its way it goes from 10 to
        // 89, so that happens at about (48 - 10) / 79 / 2 = 0.24.
        Assert.InRange(from, 0.18f, 0.3f);
        Assert.Equal(1.1f, to, 0.01f);
        Assert.InRange(sky, 0.5f, 0.95f);
        (from, to, _) = At(pixels, 32, 27);
        Assert.Equal(-0.1f, from, 0.01f);
        // The same distance on the other side: the sun is lost at 180 - 48 = 132 degrees, about
        // 0.5 + (132 - 89) / 81 / 2 = 0.77 of the way.
        Assert.InRange(to, 0.7f, 0.82f);
        // Far from the wall nothing is in the way, so the light has no beginning, no end, and the
        // whole sky.
        Assert.Equal((-0.1f, 1.1f, 1f), (MathF.Round(At(pixels, 32, 2).From, 2), MathF.Round(At(pixels, 2, 2).To, 2), At(pixels, 2, 2).Sky));
    }

    [Fact]
    public void Lamps_light_what_is_near_and_windows_one_side_alone() {
        // A white lamp that shines all round, and a red one with a direction, which stands for a
        // window facing east. Both reach 12 metres.
        var baker = Baker(new Builder.Lamp(new(20, 3, 20), Vector3.One, 12), new Builder.Lamp(new(100, 2, 20), new(1, 0, 0), 12, Vector3.UnitX));
        byte[] pixels = baker.LampLight(Side);
        // Takes a place in metres and gives one colour channel of the pixel that covers it.
        int Light(float x, float z, int channel) => pixels[((int)(z / 2) * Side + (int)(x / 2)) * 4 + channel];
        Assert.True(Light(20, 20, 1) > Light(25, 20, 1) && Light(25, 20, 1) > 0);
        // 14 metres from the lamp and so beyond its reach, where the light must be exactly 0 and
        // not merely faint.
        Assert.Equal(0, Light(34, 20, 1));
        Assert.Equal((true, 0), (Light(104, 20, 0) > 0, Light(95, 20, 0)));
        // The probe is 5 metres east of the white lamp, so its light leans towards negative x.
        var probe = baker.Probe(new(new(25, 2, 20), Vector3.One), true);
        Assert.True(probe[0].X < 0 && probe[0].W > 0, "the light comes from the west");
        // The same probe with lamps left out holds nothing at all.
        Assert.Equal(default, baker.Probe(new(new(25, 2, 20), Vector3.One), false)[0]);
    }

    [Fact]
    public void Close_to_a_bright_lamp_its_light_keeps_its_colour() {
        // The middle of pixel (10, 10) is at (21, 21), right below the lamp, where its light is
        // far more than a byte can hold.
        byte[] pixels = Baker(new Builder.Lamp(new(21, 2, 21), new(9, 3, 0.9f), 12)).LampLight(Side);
        int at = (10 * Side + 10) * 4;
        // Below 255 the channel was not cut off. Cutting each channel by itself would spoil the
        // ratio of 9 to 3 that the next check asks for.
        Assert.InRange(pixels[at], 200, 254);
        Assert.Equal(pixels[at] / 3f, pixels[at + 1], 1f);
    }

    [Fact]
    public void Pages_lie_as_their_header_says() {
        var pixels = new byte[256 * 256 * 4];
        // Red holds the column and green the row, so any pixel found in the file tells where it
        // came from.
        for (int i = 0; i < pixels.Length; i += 4) (pixels[i], pixels[i + 1]) = ((byte)(i / 4 % 256), (byte)(i / 4 / 256));
        var (header, file) = LightPages.Write("a.vtlf", 256, pixels);
        Assert.Equal(2, header.MipMapCount);
        Assert.Null(header.FaultBeside(header));
        for (int level = 0; level < 2; level++) {
            var info = header.GetPageInfo(level);
            // Page 3 of the third row, and in it block 7 of the sixth row, with four bytes to a
            // block.
            int at = header.GetPageOffset(level, info.fullPageCountX * 2 + 3, info.pageBlockCount * 4) + (5 * info.pageBlockCountX + 7) * 4;
            // At level 0 that is column 3 * 32 + 7 = 103. Level 1 is half as wide, so its column
            // 103 is made of columns 206 and 207, which is why the number is doubled and may be
            // off by one.
            Assert.Equal((3 * 32 + 7) << level, file[at], 1f);
            Assert.Equal((2 * 32 + 5) << level, file[at + 1], 1f);
        }
        // The second level is 128 pixels wide and the last thing in the file.
        Assert.Equal(file.Length, header.MipMapOffsets[1] + 128 * 128 * 4);
    }

    /// <summary>What the game reads is all there, for each set.</summary>
    [Fact]
    public void A_level_tells_of_its_light() {
        string root = Directory.CreateTempSubdirectory("level").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = root });
        try {
            void Write(string name, string text) => File.WriteAllText(Path.Combine(root, name), text);
            Write("hut.mesh.json", """
                { "shapes": [
                    { "shape": "Box", "size": [4, 3, 4], "position": [0, 1.5, 0] },
                    { "shape": "Box", "size": [1, 1, 0.1], "position": [0, 1.5, -2.05], "part": 1 } ] }
                """);
            Write("house.mesh.json", """{ "light": 2, "shapes": [ { "shape": "Box", "size": [4, 3, 4], "position": [0, 1.5, 0] } ] }""");
            Write("wall.json", """{ "type": "Material", "shader": "Standard" }""");
            Write("window.json", """{ "type": "Material", "shader": "Standard", "colours": { "_Glow": "#FFB45A" } }""");
            const string text = "{ \"sun\": [[10, -60], [50, 0], [10, 60]], \"sets\": { \"day\": {}, \"dusk\": { \"lamps\": true } } }";
            Write("a.level.json", "{}");
            string cache = Path.Combine(root, ".cache"), kept = Path.Combine(cache, "a.level.json.things");
            var names = ContentNode.Read("names", "[\"hut.mesh.json\", \"wall.json\", \"window.json\", \"house.mesh.json\"]"u8.ToArray()).List;
            // With -1 in all these fields a renderer has no light yet, so whatever the checks find
            // later was filled in by Make.
            static Format.MeshRendererData.Source Unlit() =>
                new() { LightmapSTIndex = -1, SHCoefficientsIndex = -1, SubsceneLightmapID = -1, InstanceGroupID = -1, SimpleMotionID = -1 };
            (Source, Format.SubsceneData.Source) Make(string text) {
                var source = new Source(root, "a.level.json", cacheFolder: cache);
                var data = new Format.SubsceneData.Source { MeshRenderers = [Unlit(), Unlit()] };
                // In the order of the renderers: the hut is the first, the house the second. The
                // hut's window is on its low z side, facing the house 3 metres away.
                ScenePiece[] pieces = [
                    new(names[0], [names[1], names[2]], new(64, 0, 64), Quaternion.Identity, Vector3.One),
                    new(names[3], [names[1]], new(64, 0, 57), Quaternion.Identity, Vector3.One)
                ];
                var node = ContentNode.Read("light", Encoding.UTF8.GetBytes(text));
                new LevelLightSource(source, "game/a", node).Make(new GroundField(65, 0), whole, [(data, pieces)], []);
                return (source, data);
            }
            Make(text);
            var made = File.GetLastWriteTimeUtc(kept);
            // The checks below look at this second run, which could use what the first one kept,
            // so they also show that kept light is complete.
            var (source, data) = Make(text);
            Assert.Equal(made, File.GetLastWriteTimeUtc(kept));                     // which takes long
            // Only the sun differs, and that must be enough for the kept file to be written again.
            Make(text.Replace("[50, 0]", "[60, 0]"));
            Assert.NotEqual(made, File.GetLastWriteTimeUtc(kept));                  // another sun has other shadows

            // The hut's mesh asks for no light of its own, so it gets coefficients instead of a
            // lightmap.
            Assert.Equal((2, 16, 0), (data.NumLightmapSet, data.SHCoefficients!.Count, data.MeshRenderers![0].SHCoefficientsIndex));
            // A mesh with charts has a lightmap instead; at dusk the window shines on it.
            var lit = data.MeshRenderers[1];
            Assert.Equal((0, 0, -1, 2), (lit.LightmapSTIndex, lit.SubsceneLightmapID, lit.SHCoefficientsIndex, data.LightmapScaleOffset!.Count));
            // One lightmap for each set: by day no lamp is lit and the plain picture serves.
            Assert.Equal(["a_unlit.png", "a_things_0_lamps.png"], data.LightmapSets!.Select(static s => Assert.Single(s.LightMaps!)));
            // A name without a matching output would be a picture that the game cannot load.
            Assert.All(data.LightmapSets!.SelectMany(static s => s.LightMaps!.Concat(s.ShadowMaps!)),
                name => Assert.Contains(source.Outputs, o => o.Path == "game/" + name));
            var output = source.Outputs.Find(static o => o.Path == "a_light.json")!;
            var light = Assert.IsType<LevelLight>(Engine.Assets.AssetData.Read(output.Path, typeof(LevelLight), output.Data).Create());
            // Create gives the empty object and Fill its values, so nothing can be read from it
            // before this.
            Engine.Assets.AssetData.Read(output.Path, typeof(LevelLight), output.Data).Fill(light, Engine.Assets.LoadTime.Endless);
            Assert.Equal(["day", "dusk"], light.sets);
            // The ground follows the sets in the same order, dark by day and lit by lamps at dusk.
            Assert.Equal(["game/a_dark.vtlf", "game/a_lamps.vtlf"],
                light.terrain.terrainLightmapInfo!.Select(static i => i.LightmapDataHeader!.blockBytesPath));
            using var manager = new TerrainLightmapManager(light.terrain);
            manager.ApplyLightMap(1);
            Assert.Equal(2, manager.LightmapVTLoaders!.Count);
            light.DestroyNow();
        } finally {
            App.Stop();
            Directory.Delete(root, true);
        }
    }
}
