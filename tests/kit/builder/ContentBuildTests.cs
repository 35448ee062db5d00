/*
 * Puts source files into a temporary folder, runs ContentBuild on them and checks the bundles, the
 * messages, the faults and the notes. Some tests open the bundles again in a headless engine,
 * others run the build several times on the same cache to see what is made anew. Put and Build do
 * the file work, and PutTown writes the sample that two of the tests share. The engine runs from
 * the constructor to Dispose, with the build's output as its shipped folder.
 */
using Builder;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;

namespace Kit.Tests;

/// <summary>
/// A component for the samples, with one stored member of each kind: a plain number, an asset, and
/// a link to a component elsewhere in the same file. Sources write the names with a small first
/// letter, so renaming a member here breaks the JSON below.
/// </summary>
public sealed class Lamp : Component {
    [Stored] public float Brightness { get; set; } = 1;
    [Stored] public Texture? Glass;
    [Stored] public Lamp? Next;
}

/// <summary>A folder of source files becomes bundles that the engine opens.</summary>
public sealed class ContentBuildTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("content").FullName;
    /// <summary>
    /// What the last Build reported. It is cleared at the start of each Build, so a test that makes
    /// its own ContentBuild adds to it instead.
    /// </summary>
    readonly List<string> told = [];

    public ContentBuildTests() => App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder + "/out" });

    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    void Put(string path, string text) => Put(path, System.Text.Encoding.UTF8.GetBytes(text));

    void Put(string path, byte[] data) {
        string full = Path.Combine(folder, "in", path);
        Directory.CreateDirectory(Path.GetDirectoryName(full)!);
        File.WriteAllBytes(full, data);
    }

    List<Fault> Build(string types = "") {
        told.Clear();
        // A test may build before it has put anything, so the source folder is made here.
        Directory.CreateDirectory(folder + "/in");
        return new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", types, told.Add).Run();
    }

    void PutTown() {
        // The two lamps cover three ways to refer to something: a path for the picture, "#b" for
        // the object with that id, and the bare name "White" for a built-in texture.
        Put("town/street.scene.json", """
            { "objects": [ { "components": [ { "type": "Lamp", "brightness": 3, "glass": "pictures/glass.png", "next": "#b" },
                                             { "type": "MeshRenderer", "mesh": "town/post.mesh.json", "material": "town/post.json" } ],
                             "children": [ { "id": "b", "components": [ { "type": "Lamp", "glass": "White" } ] } ] } ] }
            """);
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("town/post.json", """{ "type": "Material", "shader": "town/wood.glsl" }""");
        // The grain function comes from the included file, so a change there has to reach this
        // shader although its own text stays the same.
        Put("town/wood.glsl", """
            #shader Town/Wood
            #keyword LIGHTMAP_ON
            #include "grain.glsl"
            #pass Forward
            #vertex
            void main() { gl_Position = vec4(0); }
            #fragment
            void main() { pixel = grain(); }

            """);
        Put("town/grain.glsl", "vec4 grain() { return vec4(1); }\n");
        // The width of 8 and the Clamp from the settings file beside the picture are what the
        // engine test looks for later.
        Put("pictures/glass.png", new Texture2D(8, 4).ToPng());
        Put("pictures/glass.png.json", """{ "wrap": "Clamp" }""");
        // Files under builtin are asked for without that folder and without their ending, so this
        // one is "Words/Hello".
        Put("builtin/Words/Hello.txt", "hello");
    }

    [Theory]
    [InlineData("isle/yard", new[] { "builtin", "isle", "isle.yard.scene", "scripts", "town" })]
    [InlineData("town", new[] { "builtin", "isle", "isle.yard.scene", "other", "other.far.scene", "scripts", "town", "town.scene" })]     // all of the sample game
    public void A_game_takes_along_what_its_first_script_can_reach(string first, string[] bundles) {
        // The scene named in the comment must not count as reached, or the bundles of other would
        // turn up in the first case.
        Put("scripts/launch.lua", $"require 'bay.start' Scene.load '{first}' -- not 'other/far'");
        // A name that is put together while the script runs can't be known, so its fixed beginning
        // has to bring the files under isle/boats. The block comment and the function's name,
        // Boat, must bring nothing.
        Put("scripts/bay/start.lua", "--[[ 'town' ]] function Boat(name) return Asset.load('isle/boats/' .. name, ObjectTemplate) end");
        Put("town.scene.json", """{ "objects": [] }""");
        // This scene is the only thing that leads to the town folder in the first case, and it
        // needs just the post.
        Put("isle/yard.scene.json", """{ "objects": [ { "components": [ { "type": "MeshRenderer", "mesh": "town/post.mesh.json" } ] } ] }""");
        // Scenes get bundles of their own, so in the first case the isle bundle exists because of
        // this file.
        Put("isle/boats/red.object.json", """{ "name": "Red" }""");
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("town/never.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("other/far.scene.json", """{ "objects": [] }""");
        Put("other/boat.object.json", """{ "name": "Boat" }""");
        Assert.Empty(new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", told.Add, onlyReached: folder + "/user").Run());
        // Sorted by plain character codes, as a directory lists its files in no fixed order.
        Assert.Equal(bundles,
            Directory.GetFiles(folder + "/out", "*.bundle").Select(static f => Path.GetFileNameWithoutExtension(f)).Order(StringComparer.Ordinal));
        using var town = new FileStream(folder + "/out/town.bundle", FileMode.Open);
        // The bundle is searched as text for the name of the unused mesh. In the first case it
        // must be missing although its bundle is built, which shows that files are picked one by
        // one and not by folder.
        Assert.Equal(first == "town", new StreamReader(town).ReadToEnd().Contains("never"));
    }

    [Fact]
    public void Files_become_bundles_that_the_engine_opens() {
        PutTown();
        Assert.Empty(Build());
        // The scene uses things from several bundles, so they are opened before it is loaded.
        foreach (string file in Directory.GetFiles(folder + "/out", "*.bundle")) Assert.NotNull(Bundle.Open(file));
        Scene.Load("town/street")!.Finish();
        // This must be the outer lamp, as the inner one has neither a brightness of 3 nor a next
        // lamp.
        var lamp = Scene.Find<Lamp>()!;
        Assert.Equal((3f, 8, TextureWrap.Clamp, "White"), (lamp.Brightness, lamp.Glass!.Width, lamp.Glass.Wrap, lamp.Next!.Glass!.Name));
        // A box has 6 faces of 2 triangles with 3 indices each, which makes 36.
        Assert.Equal(("Town/Wood", 36),
            (lamp.SceneObject.Get<MeshRenderer>()!.Material!.Shader.Name, lamp.SceneObject.Get<MeshRenderer>()!.Mesh!.IndexCount(0)));
        Assert.Same(Shader.Find("Town/Wood"), lamp.SceneObject.Get<MeshRenderer>()!.Material!.Shader);
        // A fresh engine has none of the bundles that were opened above, so the built-in text has
        // to be found without opening one by hand.
        App.Stop();
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder + "/out" });
        Assert.Equal("hello", Asset.BuiltIn<TextAsset>("Words/Hello")!.Text);
        // The warm-up list refers to Town/Wood, which lies in this bundle, so it is opened before
        // the lists are read.
        Bundle.Open(folder + "/out/town.bundle");
        Assert.Equal(["Copy", "UI/Default", "UI/Text"], Asset.BuiltIn<ShaderVariants>("Shader/Start")!.Variants.Select(static v => v.Shader!.Name));
        var all = Asset.BuiltIn<ShaderVariants>("Shader/WarmUp")!;
        // The sample shader appears twice in the list: once with two keywords, joined here by a
        // space, and once with a single one.
        Assert.Equal(["LIGHTMAP_ON LIGHTMAP", "engine_VALUES"],
            all.Variants.Where(static v => v.Shader!.Name == "Town/Wood").Select(static v => string.Join(' ', v.Keywords)));
        Assert.Single(all.Programs);
    }

    [Fact]
    public void Only_what_has_changed_is_made_again() {
        PutTown();
        Build();
        // PutTown writes eight files, and they go into the bundles builtin, pictures, town and
        // town.street.scene.
        Assert.Contains(told, static t => t.Contains("8 of 8 files and 4 bundles"));
        Assert.Empty(Build());
        // A build with nothing to do reports nothing at all, not a line with zeros.
        Assert.Empty(told);

        Put("town/grain.glsl", "vec4 grain() { return vec4(0.5); }\n");        // the shader that includes it too, but no other bundle
        Build();
        // The two files are the changed one and the shader that includes it, and both lie in the
        // town bundle.
        Assert.Contains(told, static t => t.Contains("2 of 8 files and 1 bundles"));
        // Removing the settings changes the picture they belong to, so glass.png is made again
        // without having been touched. With the material below that gives 2 of the 7 files left.
        File.Delete(folder + "/in/pictures/glass.png.json");
        Put("town/post.json", """{ "type": "Material", "shader": "Standard" }""");
        Build();
        Assert.Contains(told, static t => t.Contains("2 of 7 files and 3 bundles"));           // the list of shaders, too
        Build("other classes");                                                 // texts are checked again, the result is the same
        // Zero bundles: a file that is checked again but comes out the same doesn't cause its
        // bundle to be written.
        Assert.Contains(told, static t => t.Contains("3 of 7 files and 0 bundles"));

        File.Delete(folder + "/in/town/street.scene.json");
        Build();
        // A bundle whose source is gone must be deleted, or the engine would go on finding the old
        // scene.
        Assert.False(File.Exists(folder + "/out/town.street.scene.bundle"));
    }

    [Fact]
    public void All_faults_are_told_in_one_run() {
        // The line breaks in this text matter, since each fault is expected on its own line: 2 for
        // the brightness, 3 for the picture, 4 for the script.
        Put("a.scene.json", """
            { "objects": [ { "components": [
                { "type": "Lamp", "brightnes": 2,
                  "glass": "nowhere.png" },
                { "type": "SceneScripts", "module": "isle.nothere" } ] } ] }
            """);
        Put("b.json", "{ \"type\": \"Material\",\n \"shader\": \"Standrd\" }");
        Put("c.json", "{ \"type\": \"Material\", \"shader\": \"Standard\",\n \"numbers\": { \"_Glos\": 1 } }");
        Put("scripts/isle/there.lua", "x = = 1");
        // Faults come back ordered by file and then by line, whatever kind of check found them.
        string[] expected = [
            "a.scene.json 2 Lamp has no \"brightnes\"",
            "a.scene.json 3 expected a Texture: there is no \"nowhere.png\"",
            "a.scene.json 4 expected a script: there is no \"scripts/isle/nothere.lua\"",
            "b.json 2 expected a Shader: there is no \"Standrd\"",
            "c.json 2 the shader \"Standard\" has no \"_Glos\": write \"_Gloss\"",
            "scripts/isle/there.lua 1 unexpected symbol"
        ];
        var told = Build().ConvertAll(static f => $"{f.File} {f.Line} {f.Text}");
        // Compared first because Zip stops at the shorter list, and a missing or extra fault would
        // slip through.
        Assert.Equal(expected.Length, told.Count);
        // Just the beginnings are compared, as a message may go on, for instance with a suggested
        // name.
        foreach (var (start, text) in expected.Zip(told)) Assert.StartsWith(start, text);
    }

    [Fact]
    public void What_only_loses_itself_is_told_with_each_build_and_the_rest_is_built() {
        // The third line has a word where the column wants a count. That costs one row and not the
        // build, so it is a note.
        Put("ui/shop.txt", "#= <thing> <price:count>\nLantern 3\nRope five");
        Put("isle/x.lua", "return 1");
        Put("isle/yard.scen.json", "{ \"objects\": [] }");
        // The second round finds nothing changed, yet the notes must come again and not vanish
        // with the cached work. Notes belong to the ContentBuild object, so each round makes a new
        // one.
        for (int i = 0; i < 2; i++) {
            var build = new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", told.Add);
            Assert.Empty(build.Run());
            Assert.Equal([("isle/x.lua", 1), ("isle/yard.scen.json", 1), ("ui/shop.txt", 3)], build.Notes.Select(static n => (n.File, n.Line)));
        }
        Assert.True(File.Exists(folder + "/out/ui.bundle"));
    }

    [Theory]
    [InlineData("a.object.json", "{ \"components\": [\n { \"type\": \"Lamp\",\n \"brightnes\": 2 } ] }", 3, "Lamp has no \"brightnes\"")]
    [InlineData("a.object.json", "{ \"components\": [\n { \"type\": \"Lamp\",\n \"brightness\": \"2\" } ] }", 3, "expected a number")]
    [InlineData("a.object.json", "{ \"components\": [\n { \"type\": \"Lantern\" } ] }", 2, "no component \"Lantern\"")]
    [InlineData("a.object.json", "{ \"components\": [ { \"type\": \"Lamp\",\n \"glass\": \"a.png\" } ] }", 2, "expected a Texture: there is no \"a.png\"")]
    [InlineData("a.object.json", "{ \"components\": [ { \"type\": \"Lamp\",\n \"glass\": \"a.object.json\" } ] }", 2, "\"a.object.json\" gives ObjectTemplate")]
    [InlineData("a.object.json", "{ \"components\": [ { \"type\": \"Lamp\",\n \"next\": \"#b\" } ] }", 2, "no object of this file has the id \"b\"")]
    [InlineData("a.object.json", "{ \"components\": [ { \"type\": \"Lamp\",\n \"next\": \"#b\" } ], \"children\": [ { \"id\": \"b\" } ] }", 2, "\"#b\" has no Lamp")]
    [InlineData("a.scene.json", "{ \"object\": [] }", 1, "expected { \"objects\"")]
    [InlineData("a.json", "{ \"type\":\n \"Nothing\" }", 2, "no asset class \"Nothing\"")]
    [InlineData("a.json", "{ \"type\": \"Material\",\n \"quue\": 1 }", 2, "Material has no \"quue\"")]
    [InlineData("a.json", "{ \"type\": \"Material\",\n \"shader\": \"Standrd\" }", 2, "expected a Shader: there is no \"Standrd\": write \"Standard\"")]
    [InlineData("a.json", "{ \"type\": \"Material\", \"shader\": \"Standard\",\n \"colours\": { \"_Colr\": \"#FFF\" } }", 2, "the shader \"Standard\" has no \"_Colr\": write \"_Color\"")]
    [InlineData("a.json", "{ \"type\": \"Material\", \"shader\": \"Standard\",\n \"colours\": { \"_Gloss\": \"#FFF\" } }", 2, "\"_Gloss\" of the shader \"Standard\" belongs under \"numbers\"")]
    [InlineData("a.json", "{ \"type\": \"Material\",\n \"queue\": 1 ", 1, "never closed")]
    [InlineData("a.mesh.json", "{ \"shapes\": [\n { \"shape\": \"Blob\" } ] }", 2, "expected Box")]
    [InlineData("a.glsl", "#shader A\n#qeue 4\n", 2, "")]
    [InlineData("a.png", "no picture", 1, "no PNG or JPEG")]
    [InlineData("a.png.json", "{ }", 1, "there is no picture \"a.png\"")]
    public void A_fault_is_named_with_file_and_line_and_nothing_is_written(string file, string text, int line, string expected) {
        // A sound file beside the broken one: a single fault must keep this from being written
        // too.
        Put("good.txt", "good");
        Put(file, text);
        var fault = Assert.Single(Build());
        Assert.Equal((file, line), (fault.File, fault.Line));
        Assert.Contains(expected, fault.Text);
        // Either outcome will do, no output folder or an empty one.
        Assert.False(Directory.Exists(folder + "/out") && Directory.GetFiles(folder + "/out").Length > 0);
        File.Delete(Path.Combine(folder, "in", file));
        // With the broken file gone the same cache must give a clean build, so a fault may not be
        // remembered.
        Assert.Empty(Build());
    }
}
