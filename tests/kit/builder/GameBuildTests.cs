using Builder;
using Format;
using Vexmoor;
using Vexmoor.Base;

namespace Kit.Tests;

/// <summary>What the builder writes for the game, and what its commands say of it.</summary>
public sealed class GameBuildTests : ResourceTest {
    (bool IsWell, string Text) Ask(string command, string[] names, params (string, string)[] options) {
        var output = new MemoryStream();
        bool isWell = Commands.Run(command, names, options.ToDictionary(static o => o.Item1, static o => o.Item2), output);
        return (isWell, System.Text.Encoding.UTF8.GetString(output.ToArray()));
    }

    [Fact]
    public void Commands_list_print_and_check_a_built_game() {
        Put("game/words/hello.txt", "hello");
        Put("game/words/hello@korean.txt", "안녕");
        Put("game/words/hello@ld.txt", "hi");
        Put("game/words/lamp.object.json", """{ "name": "Lamp" }""");
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("game/words/post.object.json", """{ "components": [ { "type": "MeshRenderer", "mesh": "town/post.mesh.json" } ] }""");
        Assert.False(Ask("list", [Vfs]).IsWell);        // nothing was built yet
        Assert.Empty(Build());
        Assert.Equal((true, "Nothing is wrong" + Environment.NewLine), Ask("check", [Vfs]));
        string list = Ask("list", [Path.GetDirectoryName(Vfs)!]).Text;
        Assert.Contains("hello.txt", list);
        Assert.Contains("lamp.prefab", list);
        string pack = Directory.GetFiles(Vfs, "*.bytes").Min()!;
        Assert.Contains("hello.txt", Ask("list", [pack]).Text);
        Assert.Equal("hello", Ask("print", [Vfs, "hello.txt"]).Text);
        Assert.Equal("안녕", Ask("print", [Vfs, "hello.txt"], ("--language", "korean")).Text);
        AssetMetaMapper.LanguageId = 0;
        Assert.Equal("hi", Ask("print", [Vfs, "hello.txt"], ("--quality", "LD")).Text);
        Assert.False(Ask("print", [Vfs, "hello.txt"], ("--quality", "best")).IsWell);
        Assert.Equal("""{ "name": "Lamp" }""", Ask("print", [Vfs, "lamp.prefab"]).Text);
        Assert.False(Ask("print", [Vfs, "lamp.png"]).IsWell);

        File.WriteAllBytes(Path.Combine(Vfs, Tq5Manifest.FileName), new byte[4]);
        Assert.StartsWith("game/words/post.object.json refers to \"town/post.mesh.json\", which doesn't come with it", Ask("check", [Vfs]).Text);
        File.WriteAllBytes(pack, [1, 2, 3]);
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        Assert.Contains("hello.txt: ", Ask("check", [Vfs]).Text);
    }

    [Theory]
    [InlineData("game/a/lamp.txt", "game/b/Lamp.txt", "the game would ask for \"lamp.txt\"")]
    [InlineData("game/a/lamp@klingon.txt", "game/b/x.txt", "\"@klingon\" is neither a language nor a quality")]
    [InlineData("game/@5-lamps/lamp.txt", "game/b/x.txt", "\"@5-lamps\" must be a package")]
    public void Names_that_the_game_could_not_tell_apart_are_faults(string first, string second, string fault) {
        Put(first, "1");
        Put(second, "2");
        Assert.Contains(fault, Assert.Single(Build()).Text);
        Assert.False(Directory.Exists(Vfs));
    }

    [Fact]
    public void A_level_is_read_as_it_was_written() {
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box", "size": [2, 4, 2], "position": [0, 2, 0] } ] }""");
        Put("town/wood.json", """{ "type": "Material", "shader": "Standard", "colours": { "_Color": "#FF0000" }, "numbers": { "_Smooth": 0.5 } }""");
        Put("game/levels/Quay.level.json", """
            { "qualities": ["low"], "grass": { "mesh": "town/post.mesh.json", "material": "town/wood.json" }, "terrain": { "material": "town/wood.json" },
              "sectors": [ { "centre": [10, 0, 10], "size": [20, 4, 20], "subscene": "quay_square", "grass": { "count": 50 },
                             "objects": [ { "mesh": "town/post.mesh.json", "materials": ["town/wood.json"], "position": [5, 0, 5] }, { "mesh": "town/post.mesh.json", "position": [15, 0, 15] } ] },
                           { "centre": [-10, 0, 10], "size": [20, 4, 20], "templates": ["lamp.prefab"] } ] }
            """);
        Start();
        ResMgr.Instance.Init(new VexaResManagerImpl());
        UnmanagedDataView view = default;
        using var request = ResMgr.Instance.CreateUnmanagedDataViewAsync("Quay_core.zksf", found => view = found);
        Run(() => !view.IsNull());
        using (var file = DataFile.FromUnmanagedBuffer(view.pointer, view.length, false))
        using (var layer = file.GetDataLayer(0)) {
            var level = layer.GetRootObject<LevelStreamingData>();
            Assert.Equal(2, level.Sectors.Count);
            Assert.Equal(("quay_square", "quay", 0), (level.Sectors[0].SubsceneName.ToString(), level.Sectors[0].DataFileName.ToString(), level.Sectors[0].DataLayerIndex));
            Assert.Equal(3, level.Bvh[0].Node.Count);
            Assert.Equal(20, level.Bvh[0].Node[0].Extents.X);
        }
        ResMgr.Instance.RecycleUnmanagedDataView(view);
        view = ResMgr.Instance.LoadUnmanagedDataView("quay.vsf");
        using (var file = DataFile.FromUnmanagedBuffer(view.pointer, view.length, false))
        using (var layer = file.GetDataLayer(0)) {
            var square = layer.GetRootObject<SubsceneData>();
            Assert.Equal(2, square.MeshRenderers.Count);
            Assert.Equal(new(10, 2, 10), square.Bvh.Node[0].Center);
            Assert.Equal(new(6, 2, 6), square.Bvh.Node[0].Extents);
            Assert.Equal(50, square.Grass.Grasses.Count);
            var wood = square.MeshRenderers[0].Materials[0];
            // The records name assets by their place in one list.
            var assets = Load("quay_resources.asset").GetAsset<CustomAssets>()!;
            Assert.Equal("Standard", assets.GetAsset<Engine.Graphics.Shader>(wood.ShaderAssetIndex)!.Name);
            Assert.NotNull(assets.GetAsset<Engine.Graphics.Mesh>(square.MeshRenderers[0].MeshData.MeshIndex));
        }
        ResMgr.Instance.RecycleUnmanagedDataView(view);
        ResMgr.Instance.Init(null);
        Assert.Empty(Complaints);
    }
}
