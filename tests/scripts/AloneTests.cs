using System.Text;
using Client.Game;
using Client.Scripts;
using Engine;
using Engine.Assets;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests.Lua;

/// <summary>Scripts of a scene that runs without the game.</summary>
public sealed class AloneTests : EngineTest {
    void Put(params (string Name, string Text)[] scripts) {
        var bundle = new BundleWriter("alone");
        bundle.Add("yard.scene.json", "yard", typeof(Scene), """
            { "objects": [ { "name": "Ground" }, { "name": "Scripts", "components": [ { "type": "SceneScripts", "module": "plant" } ] } ] }
            """u8);
        foreach (var (name, text) in scripts) bundle.Add(name, "scripts/" + name, typeof(TextAsset), Encoding.UTF8.GetBytes(text));
        string file = $"{TemporaryFolder}/{Guid.NewGuid()}";
        using (var to = File.Create(file)) bundle.Save(to);
        Bundle.Open(file);
    }

    [Fact]
    public void Objects_glide_there_too_and_an_empty_script_is_one() {
        Areas.Join();
        Put(("hollow", ""), ("glide", """
            require "hollow"
            mover = SceneObject("Mover")
            mover:add(AutoSmoothPosition):Set(5, 0, 0, 0.5)
            """));
        var scripts = new SceneObject("Scripts").Add<SceneScripts>();
        scripts.Module = "glide";
        App.RunFrames(10, 0.1f);
        Assert.Equal(5, Scene.FindObject("Mover")!.Transform.Position.X, 1e-3f);
        scripts.SceneObject.DestroyNow();
    }

    [Fact]
    public void A_scene_that_begins_anew_has_nothing_twice() {
        Areas.Join();
        Put(("plant", """
            local ground = Scene.findObject("Ground")
            SceneObject("Tree", ground.transform)
            SceneObject("Bird")
            ground.name = "Wood"
            """));
        Scene.Load("yard")!.Finish();
        App.RunFrames(2);
        var first = Scene.FindObject("Wood/Tree");
        Assert.NotNull(first);
        SimulatedInput.Press(Key.R);
        App.RunFrames(10);
        Assert.False(first.Alive());
        Assert.Equal((1, 3), (Scene.FindObject("Wood")!.Transform.ChildCount, Scene.Active.RootCount));
        Scene.FindObject("Scripts").DestroyNow();
    }

    [Fact]
    public void A_plain_picture_shows_what_scripts_hand_it() {
        Areas.Join();
        using var env = new LuaEnv();
        var (picture, texture) = (new SceneObject("Picture").Add<RawImage>(), new Engine.Graphics.Texture2D(4, 4));
        env.Global.Set("picture", picture);
        env.Global.Set("texture", texture);
        env.DoString("RawImageExtensions.SetTextureFromObject(picture, texture) RawImageExtensions.WaitLoadTexture(77, picture)");
        Assert.Same(texture, picture.Texture);
        env.DoString("RawImageExtensions.SetTextureFromObject(picture, 'no picture')");
        Assert.Null(picture.Texture);
    }
}
