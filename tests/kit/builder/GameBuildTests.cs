/*
 * Builds small content folders and checks the result from both sides: through the commands a
 * person would run, and through ResMgr and the data layers that the game reads. Put, Build and
 * Start come from ResourceTest, and Ask runs a command and catches its output. The two long tests
 * follow numbers from the JSON sources into the packed levels, closing each layer before its view
 * is recycled. The others check the texts of faults and how a scene is divided into pieces and
 * objects.
 */
using Builder;
using Client.Content;
using Format;
using Vexmoor;
using Vexmoor.Base;

namespace Kit.Tests;

/// <summary>What the builder writes for the game, and what its commands say of it.</summary>
public sealed class GameBuildTests : ResourceTest {
    (bool IsWell, string Text) Ask(string command, string[] names, params (string, string)[] options) {
        // Commands write bytes to the stream they are given, so the output can be compared as text
        // without touching the console.
        var output = new MemoryStream();
        bool isWell = Commands.Run(command, names, options.ToDictionary(static o => o.Item1, static o => o.Item2), output);
        return (isWell, System.Text.Encoding.UTF8.GetString(output.ToArray()));
    }

    [Fact]
    public void Commands_list_print_and_check_a_built_game() {
        // Three forms of one name: the game asks for "hello.txt", and language and quality decide
        // which of them it gets.
        Put("game/words/hello.txt", "hello");
        Put("game/words/hello@korean.txt", "안녕");
        Put("game/words/hello@ld.txt", "hi");
        Put("game/words/lamp.object.json", """{ "name": "Lamp" }""");
        Put("game/words/lamp_shadow.vtlf", "light has a form of its own");
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("game/words/post.object.json", """{ "components": [ { "type": "MeshRenderer", "mesh": "town/post.mesh.json" } ] }""");
        Assert.False(Ask("list", [Vfs]).IsWell);        // nothing was built yet
        Assert.Empty(Build());
        // The whole output is compared, so one further line from the check would fail here.
        Assert.Equal((true, "Nothing is wrong" + Environment.NewLine), Ask("check", [Vfs]));
        // The command takes the folder above the packed one as well, and further down a single
        // pack.
        string list = Ask("list", [Path.GetDirectoryName(Vfs)!]).Text;
        Assert.Contains("hello.txt", list);
        Assert.Contains("lamp.prefab", list);
        // The smallest name, since the order in which a folder lists its files isn't fixed. The
        // same pack is spoilt at the end.
        string pack = Directory.GetFiles(Vfs, "*.bytes").Min()!;
        Assert.Contains("hello.txt", Ask("list", [pack]).Text);
        Assert.Equal("hello", Ask("print", [Vfs, "hello.txt"]).Text);
        Assert.Equal("안녕", Ask("print", [Vfs, "hello.txt"], ("--language", "korean")).Text);
        Assert.Equal("hi", Ask("print", [Vfs, "hello.txt"], ("--quality", "LD")).Text);
        Assert.False(Ask("print", [Vfs, "hello.txt"], ("--quality", "best")).IsWell);
        // An object file changes its ending to .prefab on the way, but its text stays as it was.
        Assert.Equal("""{ "name": "Lamp" }""", Ask("print", [Vfs, "lamp.prefab"]).Text);
        Assert.False(Ask("print", [Vfs, "lamp.png"]).IsWell);

        // With four zero bytes for a manifest, nothing tells any longer that the town's mesh is
        // delivered, so the check names the object that refers to it.
        File.WriteAllBytes(Path.Combine(Vfs, Tq5Manifest.FileName), new byte[4]);
        Assert.StartsWith("game/words/post.object.json refers to \"town/post.mesh.json\", which doesn't come with it", Ask("check", [Vfs]).Text);
        // Three bytes can't hold the pack's files, and the check has to name the file that can't
        // be read instead of stopping.
        File.WriteAllBytes(pack, [1, 2, 3]);
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        Assert.Contains("hello.txt: ", Ask("check", [Vfs]).Text);
    }

    /// <summary>
    /// The second file is a harmless x.txt unless the fault lies in the pair. Two files in
    /// different folders clash because the game asks by file name, without the folder and in small
    /// letters.
    /// </summary>
    [Theory]
    [InlineData("game/a/lamp.txt", "game/b/Lamp.txt", "the game would ask for \"lamp.txt\"")]
    [InlineData("game/a/lamp@klingon.txt", "game/b/x.txt", "\"@klingon\" is neither a language nor a quality")]
    [InlineData("game/@5-lamps/lamp.txt", "game/b/x.txt", "\"@5-lamps\" must be a package")]
    [InlineData("My island/stone.txt", "game/b/x.txt", "no patch could bring \"My island.bundle\"")]
    [InlineData("videos/Ausflug-grün.mp4", "game/b/x.txt", "no patch could bring \"Videos/Ausflug-grün.mp4\"")]
    [InlineData("scripts/town/boat .lua", "game/b/x.txt", "no patch could bring \"boat .lua\"")]
    [InlineData("scripts/boat.lua", "scripts/Boat.lua", "in small letters it has the name of scripts/Boat.lua")]
    public void Names_that_the_game_could_not_tell_apart_or_take_are_faults(string first, string second, string fault) {
        // Both texts are Lua comments, so where the files are scripts, their contents give no
        // second fault.
        Put(first, "--1");
        Put(second, "--2");
        Assert.Contains(fault, Assert.Single(Build()).Text);
        // A fault in a name stops the build before anything is written for the game.
        Assert.False(Directory.Exists(Vfs));
    }

    /// <summary>By the names that the game asks for, and what each of the files says.</summary>
    [Fact]
    public void A_level_is_read_as_it_was_written() {
        // Two wide, four high and raised by 2, so it stands on the ground from 0 to 4. The bounds
        // checked below follow from this.
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box", "size": [2, 4, 2], "position": [0, 2, 0] } ] }""");
        Put("town/sign.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("town/wood.json", """
            { "type": "Material", "shader": "Standard", "colours": { "_Color": "#FF0000" }, "numbers": { "_Gloss": 0.5 },
              "textures": { "_MainTex": "town/100.png" }, "vectors": { "_MainTex_ST": [8, 8, 0, 0] } }
            """);
        Put("game/a/Lamp.object.json", """{ "name": "Lamp" }""");
        // 33 by 33 heights span 32 quads, one for each metre. Columns 0 to 15 are at the bottom
        // and 16 to 32 at the top, so the whole rise lies between metres 15 and 16.
        byte[] cliff = [.. Enumerable.Range(0, 33 * 33).SelectMany(static i => new byte[] { (byte)(i % 33 < 16 ? 0 : 255), 0, 0, 255 })];
        Put("game/levels/hills.png", Engine.Graphics.Png.Write(cliff, 33, 33));
        // Every byte of a picture has the same value, so each layer can be told by a single number
        // in the atlas.
        foreach (byte colour in new byte[] { 100, 200 }) Put($"town/{colour}.png", Engine.Graphics.Png.Write([.. Enumerable.Repeat(colour, 2 * 2 * 4)], 2, 2));
        // Leaves out what has a default: the first sector names no layer, and two of its objects
        // name no quality. The capital in the file's name is there to show that built names are in
        // small letters.
        Put("game/levels/Quay.level.json", """
            { "qualities": ["Low", "High"], "grass": { "mesh": "town/post.mesh.json", "material": "town/wood.json" },
              "terrain": { "size": [32, 10, 32], "material": "town/wood.json",
                           "heights": "game/levels/hills.png", "layers": ["town/100.png", "town/200.png"] },
              "sectors": [ { "centre": [10, 0, 10], "size": [20, 4, 20], "subscene": "quay_square", "grass": { "count": 50 },
                             "objects": [ { "mesh": "town/post.mesh.json", "materials": ["town/wood.json"], "position": [5, 0, 5] },
                                          { "mesh": "town/post.mesh.json", "position": [15, 0, 15] },
                                          { "mesh": "town/sign.mesh.json", "position": [10, 1, 10], "quality": 1,
                                            "turn": { "seconds": 4 }, "move": { "by": [0, 1, 0], "seconds": 2 } } ] },
                           { "centre": [-10, 0, 10], "size": [20, 4, 20], "layer": "near", "templates": ["", "game/a/Lamp.object.json"] } ] }
            """);
        Start();
        ResMgr.Instance.Init(new VexaResManagerImpl());
        UnmanagedDataView view = default;
        // Asked for with the capital, and answered later through the callback, so frames have to
        // run until the view is filled. The other views are loaded at once.
        using var request = ResMgr.Instance.CreateUnmanagedDataViewAsync("Quay_core.zksf", found => view = found);
        Run(() => !view.IsNull());
        using (var layer = Open(view)) {
            var level = layer.GetRootObject<LevelStreamingData>();
            Assert.Equal(["Low", "High"], level.Qualities.Select(static q => (string)q));
            // A sector says where its subscene lies: here layer 0 of the file "quay", which is
            // opened further down as quay.vsf.
            Assert.Equal(("quay_square", "quay", 0),
                (level.Sectors[0].SubsceneName.ToString(), level.Sectors[0].DataFileName.ToString(), level.Sectors[0].DataLayerIndex));
            // An empty template keeps its place in the list as an empty name.
            Assert.Equal(["", "lamp.prefab"], level.Sectors[1].PrefabNames.Select(static p => (string)p));
            // One tree for each streaming layer that has sectors.
            Assert.Equal([false, true, false, true, false], level.Bvh.Select(static tree => tree.IsValid));
            // The trees follow the order tiny, near, mid, far, spe. Sector 1 asked for near, which
            // is tree 1; sector 0 named none and is in tree 3, far.
            Assert.Equal((1, 0), (level.Bvh[1].Node[0].DataIndex, level.Bvh[3].Node[0].DataIndex));
            // Extents are half sizes: 20 metres wide gives 10.
            Assert.Equal(10, level.Bvh[1].Node[0].Extents.X);
            Assert.Equal("post", List("quay_resources.asset").GetAsset<Engine.Graphics.Mesh>(level.GrassStreamingConfigData.MeshDatas[0].MeshIndex)!.Name);
        }
        ResMgr.Instance.RecycleUnmanagedDataView(view);

        view = ResMgr.Instance.LoadUnmanagedDataView("quay.vsf");
        using (var layer = Open(view)) {
            var square = layer.GetRootObject<SubsceneData>();
            // The mask has a bit for each quality with assets of its own: 1 for Low and 2 for High
            // make 3.
            Assert.Equal((3, 50, 3u), (square.MeshRenderers.Count, square.Grass.Grasses.Count, square.AssetQualityMask));
            var posts = square.Bvh.Node.Single(static n => n.DataIndex == 0);
            // The post stands at (5, 0, 5) and its box is raised by 2, which puts the centre at
            // (5, 2, 5); half of its size (2, 4, 2) is (1, 2, 1).
            Assert.Equal((new(5, 2, 5), new(1, 2, 1)), (posts.Center, posts.Extents));
            // Records name assets by their place in one list, which each quality fills further.
            var assets = new List<Engine.EngineObject?>();
            List("quay_square_low_resources.asset").ApplyTo(assets);
            var wood = square.MeshRenderers[0].Materials[0];
            // Tiling given as a vector stays one, with its 8 in X, and isn't turned into a texture
            // scale.
            Assert.Equal((8f, 0), (wood.VectorProperties.Single(static v => v.Key == "_MainTex_ST").Value.X, wood.TextureScales.Count));
            Assert.Equal(("Standard", "post"), (assets[wood.ShaderAssetIndex]!.Name, assets[square.MeshRenderers[0].MeshData.MeshIndex]!.Name));
            // The sign was asked for from quality 1 on. After the low list its place is past the
            // end or empty, and the high list fills it without moving the others.
            int sign = square.MeshRenderers[2].MeshData.MeshIndex;
            Assert.True(sign >= assets.Count || assets[sign] == null);
            List("quay_square_high_resources.asset").ApplyTo(assets);
            Assert.Equal("sign", assets[sign]!.Name);

            var motion = square.SimpleMotions.Single();
            // The source gives no axis, so the sign turns about Y. Index 2 is its place among the
            // sector's three objects.
            Assert.Equal((4f, Axis.Y, 2f, 2), (motion.RotationDuration, motion.RotationAxis, motion.MotionDuration, motion.RenderIndices.Single()));
            unsafe {
                // Curves run from 0 to 1 over the duration: a quarter of a turn is 90 degrees. The
                // move is half done at 0.25 and fully out at 0.5, which leaves the second half for
                // the way back.
                float At(AnimationCurveData curve, float time) => AnimationCurveData.Evaluate(new(curve.Offset), curve.Offset.Buffer, time);
                Assert.Equal((90f, 0.5f, 1f, 0f),
                    (At(motion.RotationCurve, 0.25f), At(motion.MotionCurveY, 0.25f), At(motion.MotionCurveY, 0.5f), At(motion.MotionCurveX, 0.5f)));
            }
        }
        ResMgr.Instance.RecycleUnmanagedDataView(view);
        // This command reads a packed file by its full path, so the path is asked of the asset's
        // meta data.
        string told = Ask("motions", [((StoredFileMeta)AssetMetaMapper.Instance.GetAssetMeta("quay.vsf", true)!).VFSFullPath]).Text;
        Assert.Contains("sign 2: turns about Y in 4 s, moves in 2 s", told);
        // The row at half time agrees with the curves: 180 degrees, and moved by 1 along Y alone.
        Assert.Contains("0.5   180.00     0.00     1.00     0.00", told);

        view = ResMgr.Instance.LoadUnmanagedDataView("quay_terrain.vgdf");
        using (var layer = Open(view)) {
            var terrain = layer.GetRootObject<GPUDrivenTerrainData>().terrainAssetData;
            var assets = List("quay_terrain_resources.asset");
            Assert.Equal("quay_terrain", terrain.terrainName);
            // Indices in the terrain's records count in the terrain's own list of assets, not in
            // the one used for the square.
            int picture = terrain.terrainMaterial.TextureProperties.Single(static p => p.Key == "_HeightMap").Value.TextureIndex;
            Assert.Equal("HeightMap", assets.GetAsset<Engine.Graphics.Texture2D>(picture)!.Name);
            // Patches of 8 metres: the cliff lies in the second of four, and a mesh of wider quads misses it.
            var maps = terrain.minMaxHeightMipmap.Select(map => assets.GetAsset<Engine.Graphics.Texture2D>(map.TextureIndex)!).ToList();
            // 32 metres in patches of 8 give 4, and each further map halves that down to a single
            // patch.
            Assert.Equal([4, 2, 1], maps.Select(static map => map.Width));
            // Red is the lowest and green the highest height of a patch. Patch 1 covers heights 8
            // to 16 and so has both 0 and 1; patch 0 is all low, and patches 2 and 3 are all high.
            Assert.Equal([(0, 0, 0), (0, 1, 0), (1, 1, 0), (1, 1, 0)],
                Enumerable.Range(0, 4).Select(x => maps[0].GetPixel(x, 0)).Select(static p => (p.R, p.G, p.B)));
            // The single patch spans the whole cliff. Blue grows with what a coarser mesh misses:
            // 0 in the finest map, above 0.4 here.
            Assert.True(maps[2].GetPixel(0, 0) is { R: 0, G: 1, B: > 0.4f });
            // The pictures of the layers side by side, down to a pixel for each.
            var layers = layer.GetRootObject<GPUDrivenTerrainData>().terrainSetterData;
            var atlas = layers.atlasMipmaps.Select(map => assets.GetAsset<Engine.Graphics.Texture2D>(map.TextureIndex)!).ToList();
            Assert.Equal((2, 2, 2), (layers.atlasMipCount, atlas.Count, layers.uvScale.Count));
            // Every fourth byte is the red of the next pixel: two pixels for each picture, then
            // empty space. In the smaller map each picture has shrunk to one.
            Assert.Equal([100, 100, 200, 200, 0], Enumerable.Range(0, 5).Select(x => (int)atlas[0].Pixels[x * 4]));
            Assert.Equal([100, 200, 0, 0], Enumerable.Range(0, 4).Select(x => (int)atlas[1].Pixels[x * 4]));
        }
        ResMgr.Instance.RecycleUnmanagedDataView(view);
        // The manager is shared by the whole process, so it is emptied before another test sets it
        // up.
        ResMgr.Instance.Init(null);
        Assert.Empty(Complaints);

        // Gives the first layer of a view. The file object is closed on return, while the layer is
        // the caller's to dispose.
        static DataLayer Open(UnmanagedDataView view) {
            using var file = DataFile.FromUnmanagedBuffer(view.pointer, view.length, false);
            return file.GetDataLayer(0);
        }

        static CustomAssets List(string name) => Load(name).GetAsset<CustomAssets>()!;
    }

    /// <summary>A scene at its place on a ground: each thing comes as far away as its size says, and what lives or can be touched as objects.</summary>
    [Fact]
    public void A_scene_becomes_sectors_of_a_larger_world() {
        // Sizes far apart, 8 metres and 0.2, so that house and cup fall into different streaming
        // layers.
        Put("town/house.mesh.json", """{ "shapes": [ { "shape": "Box", "size": [6, 8, 6], "position": [0, 4, 0] } ] }""");
        Put("town/cup.mesh.json", """{ "shapes": [ { "shape": "Box", "size": 0.2 } ] }""");
        Put("town/wood.json", """{ "type": "Material", "shader": "Standard" }""");
        // One object for each outcome: a camera stage that the level doesn't take, a house that is
        // drawn and can be touched, a cup that is only drawn and a door with a tag.
        Put("town/yard.scene.json", """
            { "objects": [ { "name": "Stage", "components": [ { "type": "Camera" } ] },
                           { "name": "House", "position": [10, 0, 0],
                             "components": [ { "type": "MeshRenderer", "mesh": "town/house.mesh.json", "material": "town/wood.json" },
                                             { "type": "MeshCollider", "mesh": "town/house.mesh.json" } ],
                             "children": [
                               { "name": "Cup", "position": [0, 1, -4],
                                 "components": [ { "type": "MeshRenderer", "mesh": "town/cup.mesh.json", "material": "town/wood.json" } ] },
                               { "name": "Door", "tag": "Door",
                                 "components": [ { "type": "MeshRenderer", "mesh": "town/cup.mesh.json", "material": "town/wood.json" } ] } ] } ] }
            """);
        // The yard lies at (20, 10) at a height of 7 and is turned by 90 degrees, so a mistake in
        // any of the three shows in the position checked below.
        Put("game/a/flat.ground.json", """
            { "corner": [-64, -64], "size": 128, "lowest": -10, "highest": 90, "shore": [[-200, -50], [200, -50]],
              "places": { "Yard": { "at": [20, 10], "radius": 25, "height": 7, "turn": 90 } },
              "roads": { "Lane": { "width": 3, "points": [[-60, 0], [-20, 0]] } } }
            """);
        Put("game/a/land.level.json", """
            { "ground": "game/a/flat.ground.json", "scenes": { "Yard": "town/yard.scene.json" },
              "terrain": { "size": [128, 100, 128], "material": "town/wood.json", "layers": ["grass", "sand"] },
              "growth": [ { "mesh": "town/house.mesh.json", "materials": ["town/wood.json"], "road": "Lane", "apart": 20, "beside": 2, "solid": 1 } ] }
            """);
        Assert.Empty(Build());
        string Dump(string name) => Ask("print", [Vfs, name]).Text;
        // The template keeps what can't be a mere piece. One child at the top means that the stage
        // is gone, one component that the house's look went to a sector, and one child below that
        // the cup did too, while the tagged door stayed.
        using var template = System.Text.Json.JsonDocument.Parse(Dump("land_yard.prefab"));
        var house = Assert.Single(template.RootElement.GetProperty("children").EnumerateArray());
        var collider = Assert.Single(house.GetProperty("components").EnumerateArray());
        var door = Assert.Single(house.GetProperty("children").EnumerateArray());
        Assert.Equal(("House", "MeshCollider", "Door"),
            (house.GetProperty("name").GetString(), collider.GetProperty("type").GetString(), door.GetProperty("name").GetString()));

        Start();
        ResMgr.Instance.Init(new VexaResManagerImpl());
        var view = ResMgr.Instance.LoadUnmanagedDataView("land_core.zksf");
        var pieces = ResMgr.Instance.LoadUnmanagedDataView("land.vsf");
        using (var file = DataFile.FromUnmanagedBuffer(view.pointer, view.length, false))
        using (var data = DataFile.FromUnmanagedBuffer(pieces.pointer, pieces.length, false))
        using (var layer = file.GetDataLayer(0)) {
            var level = layer.GetRootObject<LevelStreamingData>();
            // The yard gives a sector for its cup and one for its house, and the growth along the
            // road gives the last. The two without a subscene bring templates instead, which the
            // next line names.
            Assert.Equal(["land_yard_tiny", "land_yard_mid", "", "", "land_mid_m1_0"], level.Sectors.Select(static s => s.SubsceneName.ToString()));
            Assert.Equal(["land_yard.prefab", "land_near_m1_0.prefab"], level.Sectors.SelectMany(static s => s.PrefabNames.Select(static p => (string)p)));
            // Layer 1 belongs to the second subscene, where the house is.
            using var mid = data.GetDataLayer(1);
            var place = mid.GetRootObject<SubsceneData>().MeshRenderers[0].Position;
            // In the scene the house stands 10 along X. The turn by 90 degrees makes that 10 back
            // along Z, so from (20, 7, 10) it comes to (20, 7, 0).
            Assert.Equal((20f, 7f, 0f), (place.X, MathF.Round(place.Y, 1), MathF.Round(place.Z, 3)));
        }
        ResMgr.Instance.RecycleUnmanagedDataView(view);
        ResMgr.Instance.RecycleUnmanagedDataView(pieces);

        // Who saves the scene with another blank in it waits for nothing: the land is made of what the scene says.
        var states = States();
        // A line break inside the JSON alters the bytes of the file but nothing that it says.
        Put("town/yard.scene.json", File.ReadAllText(Folder + "/in/town/yard.scene.json").Replace("{ \"objects\"", "{\n  \"objects\""));
        var told = new List<string>();
        Assert.Empty(new ContentBuild(Folder + "/in", Folder + "/out", Folder + "/cache", "", told.Add).Run());
        // Six sources were put: two meshes, a material, a scene, a ground and a level. The scene
        // alone is read again.
        Assert.Contains("1 of 6 files", told[^1]);
        // Equal times of writing show that no packed file was written anew, which equal contents
        // wouldn't show.
        Assert.Equal(states, States());
        // A stray file beside the packs has to go at the next build that has something new to
        // write, which the note provides.
        File.WriteAllText(Vfs + "/of-an-older-build", "");
        Put("game/a/note.txt", "new");
        Assert.Empty(Build());
        Assert.False(File.Exists(Vfs + "/of-an-older-build"));

        // When each packed file was last written, by its path. The built-in patch list is left
        // out, so it may change between builds.
        Dictionary<string, DateTime> States() =>
            Directory.GetFiles(Vfs, "*", SearchOption.AllDirectories)
                .Where(static f => !f.EndsWith(PatchMetaContainer.BuiltInFileName, StringComparison.Ordinal))
                .ToDictionary(static f => f, File.GetLastWriteTimeUtc);
    }

    /// <summary>Pieces are only what stands there, wholly: scripts find the rest, and it turns, hides and stretches as in the scene alone.</summary>
    [Fact]
    public void A_scene_is_in_a_level_as_it_is_alone() {
        // The inside of a component without its braces, so that objects below can add "enabled" or
        // "shadows" to the same look.
        const string look = """ "type": "MeshRenderer", "mesh": "town/box.mesh.json", "material": "town/wood.json" """;
        // Objects are named in several ways: outright, through a transform, and put together from
        // "Flag " and a number. The last can be known by its beginning alone, and still "Flag 2"
        // has to stay an object.
        Put("scripts/yard/mill.lua",
            """require "yard.tools" Scene.findObject("Sails").transform:find("Hub") for i = 1, 2 do Scene.findObject("Flag " .. i) end""");
        // Reached through the require in mill.lua. The call has no brackets and gives a path, so
        // both Roof and Vane have to stay.
        Put("scripts/yard/tools.lua", """vane = Scene.findObject "Roof/Vane" """);
        byte[] scene = System.Text.Encoding.UTF8.GetBytes($$"""
            { "objects": [ { "name": "Scripts", "components": [ { "type": "SceneScripts", "module": "yard.mill" } ] },
                           { "name": "Sails", "components": [ { {{look}} } ] }, { "name": "Flag 2", "components": [ { {{look}} } ] },
                           { "name": "Roof", "components": [ { {{look}} } ], "children": [ { "name": "Vane", "components": [ { {{look}} } ] } ] },
                           { "name": "Wheel", "components": [ { {{look}} }, { "type": "Spin" } ], "children": [ { "name": "Bucket", "components": [ { {{look}} } ] } ] },
                           { "name": "Large wheel", "scale": [2, 2, 2], "components": [ { {{look}} }, { "type": "Spin" } ] },
                           { "name": "Small wheel", "components": [ { {{look}} }, { "type": "Spin" } ] },
                           { "name": "Off", "components": [ { {{look}}, "enabled": false } ] },
                           { "name": "Shade", "components": [ { {{look}}, "shadows": "Only" } ] },
                           { "name": "Block", "components": [ { "type": "MeshRenderer", "mesh": "Cube", "material": "Standard" } ] },
                           { "name": "Long", "scale": [1, 1, 4], "components": [ { {{look}} } ],
                             "children": [ { "name": "Across", "rotation": [0, 30, 0], "components": [ { {{look}} } ] }, { "name": "Along", "components": [ { {{look}} } ] } ] } ] }
            """);
        // Collects the names that the scene's scripts mention. PlacedScene needs them to know
        // which objects can't be dissolved into pieces. No build is run here.
        var said = SaidNames.Of(new Source(Folder + "/in", "land.level.json"), Engine.ContentNode.Read("yard.scene.json", scene));
        var placed = new PlacedScene("yard.scene.json", scene, "yard", default, 0, null, said);
        using var template = System.Text.Json.JsonDocument.Parse(placed.Template);
        // Besides what scripts name, these stay: a wheel whose bucket has to turn with it, a
        // scaled wheel, since a turning piece would lose its scale, a look that is switched off
        // and a block of built-in parts. Long stays for its child Across, which is turned under a
        // stretched parent and so has a skewed form that no piece can have.
        Assert.Equal(["Scripts", "Sails", "Flag 2", "Roof", "Wheel", "Large wheel", "Off", "Block", "Long"],
            template.RootElement.GetProperty("children").EnumerateArray().Select(static o => o.GetProperty("name").GetString()));
        // Long counts in both lists: its own look becomes a piece, while the object remains to
        // carry Across.
        Assert.Equal(4, placed.Pieces.Count);           // a wheel, a shade, what is long and what lies along it
        Assert.Single(placed.Pieces, static p => p.IsOnlyShadow);
    }

    /// <summary>
    /// Each level has one mistake, and the text has to help with it by naming what would be
    /// accepted. A level without "qualities" has a single one, number 0, so asking for 1 gives
    /// "from 0 to 0".
    /// </summary>
    [Theory]
    [InlineData("""{ "ground": "game/levels/flat.ground.json", "terrain": { "layers": ["grass", "tar"] } }""", "expected one of sand, grass")]
    [InlineData("""{ "ground": "game/levels/flat.ground.json", "terrain": { "layers": [] }, "scenes": { "Yrad": "x" } }""", "the ground has no place \"Yrad\"; it has Yard")]
    [InlineData("""{ "ground": "game/levels/flat.ground.json", "terrain": { "layers": [] }, "growth": [ { "mesh": "town/post.mesh.json", "materials": [], "apart": 9, "road": "Lane" } ] }""", "there is no road \"Lane\"")]
    [InlineData("""{ "sectors": [ { "templates": ["game/a/nothing.object.json"] } ] }""", "there is no \"game/a/nothing.object.json\"")]
    [InlineData("""{ "sectors": [ { "layer": "high" } ] }""", "expected one of tiny, near, mid, far, spe")]
    [InlineData("""{ "sectors": [ { "subscene": "x", "objects": [ { "mesh": "town/post.mesh.json", "quality": 1 } ] } ] }""", "expected a quality from 0 to 0")]
    [InlineData("""{ "sectors": [ { "subscene": "x", "objects": [ { "mesh": "town/post.mesh.json", "scale": [2, 2, 2], "turn": { "seconds": 1 } } ] } ] }""", "\"scale\" would be lost")]
    [InlineData("""{ "sectors": [ { "subscene": "x", "grass": { } } ] }""", "the level itself must have a \"grass\"")]
    [InlineData("""{ "sectors": [ ] }""", "expected at least one sector")]
    public void Faults_in_a_level_are_named(string level, string fault) {
        // The mesh and the ground are sound and present in all cases, so the level itself is the
        // one source of faults.
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        // Has a place named Yard and no roads, which is what the misspelt "Yrad" and the road
        // "Lane" run into.
        Put("game/levels/flat.ground.json", """
            { "corner": [0, 0], "size": 64, "lowest": 0, "highest": 9, "shore": [[0, 0], [9, 0]],
              "places": { "Yard": { "at": [9, 9], "radius": 5 } } }
            """);
        Put("game/levels/quay.level.json", level);
        // Exactly one fault: a mistake must not bring others after it that would hide the cause.
        Assert.Contains(fault, Assert.Single(Build()).Text);
    }
}
