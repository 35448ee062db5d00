/*
 * Runs Lua scripts in scenes made up on the spot and checks that a scene that starts again finds
 * everything as it was at first. Put writes scenes, scripts and assets into a bundle file and
 * opens it, and the scene "yard" then starts the script module "plant" through its SceneScripts
 * component. The scripts act on the engine's shared state, such as assets, global shader values,
 * layer names and settings, so tests destroy the object that holds the scripts when they are done.
 */
using System.Text;
using Client.Game;
using Client.Scripts;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Motion;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests.Lua;

/// <summary>Scripts of a scene that runs without the game.</summary>
public sealed class AloneTests : EngineTest {
    void Put(params (string Name, string Text)[] scripts) {
        var bundle = new BundleWriter("alone");
        // Loading this scene runs whatever text the test passes under the name "plant". A test
        // that loads it must therefore supply that script.
        bundle.Add("yard.scene.json", "yard", typeof(Scene), """
            { "objects": [ { "name": "Ground" }, { "name": "Scripts", "components": [ { "type": "SceneScripts", "module": "plant" } ] } ] }
            """u8);
        bundle.Add("meadow.scene.json", "meadow", typeof(Scene), """{ "objects": [] }"""u8);
        foreach (var (name, text) in scripts) bundle.Add(name, "scripts/" + name, typeof(TextAsset), Encoding.UTF8.GetBytes(text));
        bundle.Add("wood.json", "wood", typeof(Material), """{ "shader": "Standard", "numbers": { "_Gloss": 0.25 } }"""u8);
        // One light of intensity 2 and one child, both read back by the long script below.
        bundle.Add("leaf.object.json", "leaf", typeof(ObjectTemplate), """{ "components": [ { "type": "Light", "intensity": 2 } ], "children": [ {} ] }"""u8);
        bundle.Add("states.json", "states", typeof(MotionController), """{ "states": [ { "name": "Idle" } ] }"""u8);
        bundle.Add("play.json", "play", typeof(Timeline), """{ "tracks": [ { "type": "CameraTrack", "clips": [ { "start": 1, "duration": 2 } ] } ] }"""u8);
        // A fresh name for each call keeps one bundle from overwriting another that may still be
        // open.
        string file = $"{TemporaryFolder}/{Guid.NewGuid()}";
        using (var to = File.Create(file)) bundle.Save(to);
        Bundle.Open(file);
    }

    [Fact]
    public void Objects_glide_there_too_and_an_empty_script_is_one() {
        Areas.Join();
        // The empty module must load through require like any other, or the lines after it would
        // never run.
        Put(("hollow", ""), ("glide", """
            require "hollow"
            mover = SceneObject("Mover")
            mover:add(AutoSmoothPosition):Set(5, 0, 0, 0.5)
            """));
        var scripts = new SceneObject("Scripts").Add<SceneScripts>();
        scripts.Module = "glide";
        // Ten frames of 0.1 make one second, twice the time the glide is given, so it must have
        // arrived.
        App.RunFrames(10, 0.1f);
        Assert.Equal(5, Scene.FindObject("Mover")!.Transform.Position.X, 1e-3f);
        scripts.SceneObject.DestroyNow();
    }

    [Fact]
    public void A_scene_that_begins_anew_has_nothing_twice() {
        Areas.Join();
        // The script renames the scene's own ground. If the scene were not built afresh, the
        // second run would find no "Ground" and fail. The flag moves to the persistent scene,
        // which outlives a reload, so it has to be removed separately.
        Put(("plant", """
            local ground = Scene.findObject("Ground")
            SceneObject("Tree", ground.transform)
            SceneObject("Bird")
            ground.name = "Wood"
            SceneObject("Flag").scene = Scene.persistent
            """));
        Scene.Load("yard")!.Finish();
        App.RunFrames(2);
        var first = Scene.FindObject("Wood/Tree");
        Assert.NotNull(first);
        // This key makes the scene begin anew, which the old tree shows by being gone.
        SimulatedInput.Press(Key.R);
        App.RunFrames(10);
        Assert.False(first.Alive());
        // The three roots are the renamed ground, the scripts' object and the bird. A flag left
        // over from the first run would make the last number 2.
        Assert.Equal((1, 3, 1), (Scene.FindObject("Wood")!.Transform.ChildCount, Scene.Active.RootCount,
            Scene.FindAll<Transform>().Count(static one => one.Name == "Flag")));
        Scene.FindObject("Scripts").DestroyNow();
    }

    [Fact]
    public void Nothing_that_scripts_have_changed_or_asked_for_is_there_when_they_begin_anew() {
        Areas.Join();
        // The function look gathers one reading from each thing the script is about to change and
        // puts them in a line of text. That line is added to a setting before any change, so each
        // run records what it found on arrival. The changes follow, to the assets themselves and
        // not to copies, and the assert makes sure that they show in the readings. The last line
        // asks for a second scene, which is still on its way when the next run begins.
        Put(("plant", """
            local wood, cube, white = Asset.load("wood", Material), Asset.load("Cube", Mesh), Asset.load("White", Texture)
            local leaf, states, play = Asset.load("leaf", ObjectTemplate), Asset.load("states", MotionController), Asset.load("play", Timeline)
            local page, values, usual = Asset.load("UI/Button", ObjectTemplate), ShaderValues.global, RenderPipeline.current
            local function look()
                local copy = leaf:instantiate()
                local text = table.concat({
                    wood.shader.name, wood.queue, wood:getFloat "_Gloss", tostring(wood:hasKeyword "WET"), cube.vertexCount,
                        cube.positions[1].x, white.wrapU, white:getPixel(0, 0).r,
                    copy.transform.childCount, copy:get(Light).intensity, tostring(copy:get(Camera)), page:instantiate():getBelow(Label, true).fontSize,
                    #states.states, states.states[1].speed, #play.tracks, play.tracks[1].clips[1].start,
                    values:getFloat "_Wind", tostring(values:hasKeyword "STORM"), Layers.name(30), usual.scale, #Scene.all }, " ")
                copy:destroyNow()
                return text
            end
            Settings.setText("seen", Settings.getText "seen" .. look() .. "\n")
            wood.shader, wood.queue = Asset.load("Sprite", Shader), 2800
            wood:setFloat("_Gloss", 1)
            wood:setKeyword("WET", true)
            local all = cube.positions
            all[1] = { 9, 9, 9 }
            cube.positions = all
            cube:computeNormals()
            white.wrapU = "Clamp"
            white:setPixel(0, 0, "#000")
            SceneObject("Hat", leaf.root.transform)
            leaf.root:get(Light).intensity = 7
            leaf.root:add(Camera)
            page.root:getBelow(Label, true).fontSize = 99
            states.states[1].speed = 5
            states.states:add(MotionState())
            play.tracks[1].clips[1].start = 5
            play.tracks:add(play.tracks[1])
            values:setFloat("_Wind", 3)
            values:setKeyword("STORM", true)
            Layers.setName(30, "Boats")
            usual.scale = 0.5
            assert(look() ~= Settings.getText "seen":match "[^\n]+")
            Scene.load("meadow", "Add")
            """));
        int errors = 0;
        // An error in a script is logged and does not reach the test, so it has to be counted
        // here. A failed assert in the script shows up this way.
        Log.Written += (_, _, kind) => { if (kind == LogKind.Exception) errors++; };
        Scene.Load("yard")!.Finish();
        App.RunFrames(1);
        long kept = 0;
        for (int i = 0; i < 3; i++) {
            Scene.Load("yard")!.Finish();
            App.RunFrames(1);
            // The number of loaded assets is taken after the first new beginning. Two more must
            // not raise it, or each run would leave something behind.
            if (i == 0) kept = Asset.Loaded<Asset>().Count;
        }
        Assert.Equal((0, kept), (errors, Asset.Loaded<Asset>().Count));
        string[] seen = Settings.GetText("seen").Split('\n', StringSplitOptions.RemoveEmptyEntries);
        // One load before the loop and three in it give four lines, and all must read the same.
        Assert.Equal((4, 1), (seen.Length, seen.Distinct().Count()));
        // Gloss comes from the bundle's own file, which names no queue, so 2000 is what the
        // material has without one. Equal lines alone would not show that the first reading was
        // right.
        Assert.StartsWith("Standard 2000 0.25 false ", seen[0]);
        App.RunFrames(20);
        // Yard and one meadow. The requests of the three earlier runs must have been dropped, or
        // there would be more scenes.
        Assert.Equal(2, Scene.All.Count);               // the last ones still get what they want
        Scene.FindObject("Scripts")!.DestroyNow();
        // Destroying the scripts' object is enough to undo their changes, without another load.
        Assert.Equal((0, ""), (ShaderValues.Global.GetFloat("_Wind"), Layers.Name(30)));
    }

    [Fact]
    public void A_plain_picture_shows_what_scripts_hand_it() {
        Areas.Join();
        using var env = new LuaEnv();
        var (picture, texture) = (new SceneObject("Picture").Add<RawImage>(), new Engine.Graphics.Texture2D(4, 4));
        env.Global.Set("picture", picture);
        env.Global.Set("texture", texture);
        // The second call must leave the texture set by the first one in place.
        env.DoString("RawImageExtensions.SetTextureFromObject(picture, texture) RawImageExtensions.WaitLoadTexture(77, picture)");
        Assert.Same(texture, picture.Texture);
        // Something that is no texture clears the picture and raises no error.
        env.DoString("RawImageExtensions.SetTextureFromObject(picture, 'no picture')");
        Assert.Null(picture.Texture);
    }
}
