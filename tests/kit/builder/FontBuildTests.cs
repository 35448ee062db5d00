/*
 * Builds font descriptions that share one font file and one list of letters, then reads the
 * results back as the engine and the game would. The constructor starts a headless App and lays
 * out the sources that the tests refer to; each test adds its own descriptions with Put and then
 * calls Build. Fonts from the fonts folder are loaded from fonts.bundle, while those of the game
 * folder are seen through the print command.
 */
using System.Text;
using Builder;
using Engine;
using Engine.Assets;
using Engine.UI;

namespace Kit.Tests;

/// <summary>Font files become fonts: drawn at build time, growing, or both.</summary>
public sealed class FontBuildTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("fonts").FullName;

    public FontBuildTests() {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder + "/out" });
        Directory.CreateDirectory(folder + "/in/fonts");
        File.WriteAllBytes(folder + "/in/fonts/signs.ttf", BuiltInFiles.Bytes("fonts/signs.ttf"));
        // Four letters and a line break. The tests count four glyphs, so the break is not drawn.
        Put("common.txt", "łŁż\r\nไ");
    }

    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    /// <summary>
    /// Names are relative to in/fonts, which is why "../game/" reaches the folder beside it.
    /// </summary>
    void Put(string file, string text) => File.WriteAllText($"{folder}/in/fonts/{file}", text);
    List<Fault> Build() => new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", _ => { }).Run();

    string Print(string name) {
        var output = new MemoryStream();
        Assert.True(Commands.Run("print", [folder + "/out/VFS", name], [], output));
        return Encoding.UTF8.GetString(output.ToArray());
    }

    [Fact]
    public void Fonts_come_out_of_bundles_as_their_files_say() {
        Put("fixed.font.json", """
            { "source": "fonts/signs.ttf", "size": 32, "atlas": [256, 256], "growing": false,
              "bake": "fonts/common.txt", "fallbacks": ["fonts/all.font.json"] }
            """);
        // Leaves "growing" out and so gets a font that can add letters, which makes it useful as
        // the fallback of the fixed one.
        Put("all.font.json", """{ "source": "fonts/signs.ttf", "size": 20, "atlas": [256, 128], "bake": "fonts/common.txt" }""");
        const string marks = """{ "source": "fonts/signs.ttf", "atlas": [256, 256], "growing": false, "bake": "fonts/common.txt", "prebakedLayer": 1 }""";
        Put("marked.font.json", marks);
        Directory.CreateDirectory(folder + "/in/game");
        Put("../game/marked.font.json", marks);
        Assert.Empty(Build());
        var bundle = Bundle.Open(folder + "/out/fonts.bundle")!;
        Font fixedOne = bundle.Load<Font>("fonts/fixed")!, all = bundle.Load<Font>("fonts/all")!, marked = bundle.Load<Font>("fonts/marked")!;
        Assert.Equal((32, false, 4, 256), (fixedOne.Size, fixedOne.IsGrowing, fixedOne.Glyphs.Count, fixedOne.Atlas.Width));
        Assert.NotNull(fixedOne.Find('ł'));
        // Asking to add does nothing for a font that doesn't grow. Resolve below goes on to the
        // fallback, which draws the letter, and tells which font had it.
        Assert.Null(fixedOne.Find('ę', add: true));
        Assert.NotNull(fixedOne.Resolve('ę', out var from));
        Assert.Same(all, from);
        // Both come from the same font file, so their line heights agree once divided by the sizes
        // 32 and 20.
        Assert.Equal(fixedOne.LineHeight / 32, all.LineHeight / 20, 0.001f);
        int baked = all.Find('Ł')!.Area.Y;
        Assert.True(all.Find('ę')!.Area.Y > baked);     // new ones lie above what was drawn
        Assert.Equal((-1, 4), (marked.PrebakedLayer, marked.Glyphs.Count));         // nobody else keeps its letters
        // The same description under game/ keeps its layer 1, where the one in the bundle above
        // has -1.
        Assert.Contains("\"prebakedLayer\":1", Print("marked.asset"));
        // The table lists letters by number; 'ł' is 322.
        Assert.Contains($"{(int)'ł'}", Print(Vexmoor.CustomTMPConst.DataShortName));
    }

    [Fact]
    public void Faults_name_the_place() {
        Put("a.font.json", "{\n\"source\": \"fonts/common.txt\" }");
        Put("b.font.json", "{ \"source\": \"fonts/signs.ttf\", \"atlas\": [64, 64],\n\n \"bake\": \"fonts/common.txt\" }");
        Put("c.font.json", "{ \"source\": \"fonts/signs.ttf\", \"fallbacks\": [\n\"fonts/common.txt\"] }");
        Assert.Equal(["fonts/a.font.json 2", "fonts/b.font.json 3"], Build().Select(static f => $"{f.File} {f.Line}"));
        File.Delete(folder + "/in/fonts/a.font.json");
        File.Delete(folder + "/in/fonts/b.font.json");
        // With the other two gone, the fallback is looked at and its own line named, not the line
        // of "fallbacks".
        Assert.Equal(["fonts/c.font.json 2"], Build().Select(static f => $"{f.File} {f.Line}"));
    }
}
