/*
 * Turns sample records into file bytes with DataFileWriter and has DataFileText write them out as
 * text. The samples serve two tests: one compares the text of whole files, the other damages
 * copies of them at random. The remaining tests build files whose offsets lead in a circle or to
 * far too many entries, where the writer has to stop by itself.
 */
namespace Format.Tests;

public class DataFileTextTests {
    /// <summary>
    /// One sample for each extension; a new one in DataFileText.Extensions needs its sample here,
    /// or the comparison of the keys fails. Lists and inner records are filled so that damage can
    /// also strike the offsets leading to them.
    /// </summary>
    static readonly Dictionary<string, RecordSource> samples = new() {
        [".zksf"] = new LevelStreamingData.Source {
            Sectors = [new() { SubsceneName = "yard", PrefabNames = ["a", "b"], DataFileName = "town" }], Qualities = ["low", "high"],
            Bvh = [new() { Node = [new() { LeftNode = -1, RightNode = -1 }] }],
            GrassStreamingConfigData = new() { MeshDatas = [new()], MaterialDatas = [new()] }
        },
        [".vsf"] = new SubsceneData.Source {
            MeshRenderers = [new() { Key = "a", Parent = new() { Key = "b" }, Materials = [new() { FloatProperties = new() { ["_x"] = 1 } }] }],
            Lights = [new()], Cameras = [new()], Terrains = [new()], SimpleMotions = [new() { MotionEvents = [new() { ObjectKey = "a" }] }],
            Grass = new() { Grasses = [new()], GrassChunkData = [new() { GrassCount = 1 }], GrassLayerData = [new()] }
        },
        [".vgdf"] = new GPUDrivenTerrainData.Source {
            terrainAssetData = { terrainName = "hills", minMaxHeightMipmap = [new()] }, terrainSetterData = { color = [new()], metallic = [1] }
        },
        [".vtmpf"] = new CustomTMP_CoreManifest.Source {
            fontAssets = [new() {
                glyphTable = new() { ['a'] = new() { characterData = new(), glyphData = new() { metrics = new(), glyphRect = new() } } }
            }]
        },
        [".vskf"] = new Skeleton.Source { boneNames = ["hip"], parentboneIDs = [-1], bindPose = [new()], initLocalMatrix = [new()] },
        [".vacf"] = new AnimationClipInfo.Source { boneNames = ["hip"], curves = [new() { scaleCurve = [new() { keys = [new(), new()] }] }], clipName = "run" }
    };

    [Fact]
    public void Every_kind_has_a_text() {
        Assert.Equal(DataFileText.Extensions.Order(), samples.Keys.Order());
        var text = new StringWriter();
        // The extension is in capitals on purpose: case must not matter. The null root makes a
        // second layer, which has to be reported as empty.
        DataFileText.Write(".ZKSF", DataFileWriter.Write(samples[".zksf"], null!), text);
        Assert.StartsWith("Layer 0\n\tOffset -- ", text.ToString());
        Assert.Contains("\tSubsceneName -- StringOffset:\n", text.ToString());
        Assert.EndsWith("Layer 1\n\tempty\n", text.ToString().ReplaceLineEndings("\n"));
        Assert.Throws<ArgumentException>(() => DataFileText.Write(".png", [], text));
    }

    /// <summary>Thousands of damaged files: an error or some text, never a read outside the file or one without an end.</summary>
    [Fact]
    public void Damaged_files_give_an_error_or_some_text() {
        // The fixed seed repeats the same damage in each run. Six kinds with 700 rounds make 4200
        // files.
        var random = new Random(7);
        int errors = 0;
        foreach (var (extension, root) in samples) {
            byte[] whole = DataFileWriter.Write(root);
            for (int i = 0; i < 700; i++) {
                // One file in seven is also cut short, to at least one byte, so that there is
                // always a place to damage.
                byte[] bytes = whole[..(i % 7 == 0 ? random.Next(1, whole.Length) : whole.Length)];
                for (int change = random.Next(1, 4); change > 0; change--) {
                    int at = random.Next(bytes.Length);
                    // Half the time, where four bytes fit, a whole number is replaced at a
                    // multiple of four, so 13 becomes 12. Values from -2 up to the file's length
                    // look like likely offsets and counts and get further than wild ones.
                    // Otherwise a single bit flips.
                    if (at + 4 <= bytes.Length && random.Next(2) == 0) BitConverter.TryWriteBytes(bytes.AsSpan(at & ~3), random.Next(-2, whole.Length));
                    else bytes[at] ^= (byte)(1 << random.Next(8));
                }
                // Only these two exceptions count as a refusal; any other one fails the test.
                try { DataFileText.Write(extension, bytes, TextWriter.Null); }
                catch (Exception e) when (e is IndexOutOfRangeException or FormatException) { errors++; }
            }
        }
        Assert.True(errors > 1000, $"only {errors} were refused");
    }

    [Fact]
    public void An_object_that_is_its_own_parent_has_an_end() {
        var own = new MeshRendererData.Source { Key = "own" };
        own.Parent = own;
        var text = new StringWriter();
        DataFileText.Write(".vsf", DataFileWriter.Write(new SubsceneData.Source { MeshRenderers = [own] }), text);
        Assert.Contains("…", text.ToString());
    }

    [Fact]
    public void Lists_that_all_lead_to_the_same_ones_are_refused_soon() {
        // The one glyph and the one font are shared, so the file stays small, yet following its
        // lists would give 2000 times 2000, or four million, characters. The writer has to give up
        // on that instead of writing them all out.
        var glyph = new CustomTMP_TMPCharacterUnionData.Source { characterData = new() };
        var font = new CustomTMP_TMPFontAssetData.Source { glyphTable = Enumerable.Range(0, 2000).ToDictionary(static i => (uint)i, _ => glyph) };
        byte[] file = DataFileWriter.Write(new CustomTMP_CoreManifest.Source { fontAssets = [.. Enumerable.Repeat(font, 2000)] });
        Assert.Throws<FormatException>(() => DataFileText.Write(".vtmpf", file, TextWriter.Null));
    }
}
