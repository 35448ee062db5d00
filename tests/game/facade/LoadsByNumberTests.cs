/*
 * Tests loading by number: a request returns an id at once, the load runs on over frames, and its
 * callback waits in a queue until AsyncLoadCallBackUpdate hands it out. The tests therefore first
 * run frames until a handler is done, and then call that update themselves. They cover the limit
 * per update, failed loads, and loads given up by their owner, by a cleared or restarted engine or
 * by a closed Lua environment.
 */
using Client.Content;
using Client.Game;
using Client.Scripts;
using Engine;
using Engine.Scenes;
using Kit.Tests;

namespace Client.Tests;

/// <summary>Loads by number, as scripts do them.</summary>
public sealed class LoadsByNumberTests : ResourceTest {
    [Fact]
    public void Completed_loads_are_handed_out_so_many_a_frame_and_in_order() {
        for (int i = 0; i < 6; i++) Put($"game/sign{i}.txt", $"text {i}");
        Put("game/lamp.object.json", """{ "name": "Lamp" }""");
        Start();
        var loader = UT_ResourceLoadManager.Instance;
        var seen = new List<long>();
        var ids = Enumerable.Range(0, 6).Select(i => loader.LoadUObjectToID($"sign{i}.txt", seen.Add)).ToList();
        loader.LoadUObjectAsync("sign0.txt", static _ => throw new InvalidOperationException("a torn sign"));       // stops nobody else
        long missing = loader.LoadUObjectToID("nowhere.txt", seen.Add);
        long dropped = loader.LoadUObjectToID("sign0.txt", _ => Assert.Fail("its load was given back"));
        loader.UnLoadUObjectByID(dropped);
        Run(() => ids.All(id => loader.GetIDHandler(id)!.IsDone));
        Run(2);
        // All loads are done, yet nobody has been told, since finishing a load merely queues its
        // callback.
        Assert.Empty(seen);

        loader.SetResMaxCallback(4);
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
        // Four callbacks are due, but the one that throws uses up a turn without adding to the
        // list. If it is among them, three are seen.
        Assert.True(seen.Count is 3 or 4);
        loader.SetResMaxCallback(40);
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
        // A load that fails is answered as well, and its data is null. Sorting works because later
        // requests get higher numbers.
        Assert.Equal([.. ids, missing], seen.Order());
        Assert.Equal("text 3", loader.GetDataObjById(ids[3]));
        Assert.Null(loader.GetDataObjById(missing));
        Assert.Null(loader.GetIDObject(0));

        long lamp = 0;
        long asked = loader.PoolLoadUObjectAsync("lamp.prefab", id => lamp = id, true);
        // The update has to be called while waiting, or the callback would never come.
        Run(() => { UT_ResourceLoadManager.AsyncLoadCallBackUpdate(); return lamp == asked; });
        UT_ResourceUtils.SetIDPosition(lamp, 1, 2, 3);
        UT_ResourceUtils.SetIDPositionOffset(lamp, 1, 0, 0);
        // The offset is added to the position: (1, 2, 3) and (1, 0, 0) make (2, 2, 3).
        Assert.Equal(new(2, 2, 3), ((SceneObject)loader.GetIDObject(lamp)!).Transform.Position);

        bool answered = false;
        loader.PoolLoadUObjectAsync("nowhere.prefab", _ => answered = true, true);
        Run(() => { UT_ResourceLoadManager.AsyncLoadCallBackUpdate(); return answered; });
        Complaints.Clear();
    }

    [Fact]
    public void Whoever_asks_without_a_game_is_told_why_nothing_comes() {
        Put("game/sign.txt", "text");
        Assert.Empty(Build());
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        UT_ResourceLoadManager.Instance.LoadUObjectAsync("sign.txt", static _ => { });
        Assert.Contains("write \"GameScripts\" in place of \"SceneScripts\"", Assert.Single(Complaints));
    }

    /// <summary>The program or a showcase may end between the moment when a load is done and the one when its callback is due.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Nobody_hears_of_loads_that_were_given_up_with_all_others(bool endsRun) {
        Put("game/sign.txt", "text");
        Start();
        var loader = UT_ResourceLoadManager.Instance;
        var heard = new List<string>();
        loader.LoadUObjectAsync("sign.txt", _ => heard.Add("object"));
        long last = loader.LoadUObjectToID("sign.txt", _ => heard.Add("number"));
        Run(() => loader.GetIDHandler(last)!.IsDone);
        Run(2);
        // Both loads are done and their callbacks queued at this point. Either way of giving up
        // has to empty that queue, or the update below would call them.
        if (endsRun) {
            App.Stop();
            StartEngine();
            RuntimeConst.SetFolders(Vfs, Folder + "/patch");
            Resources.Init();
        } else Resources.ClearAllHandles();
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
        Assert.Empty(heard);
    }

    [Fact]
    public void Scripts_that_have_ended_hear_of_no_load() {
        Put("game/sign.txt", "text");
        Start();
        var heard = new List<long>();
        long own = UT_ResourceLoadManager.Instance.LoadUObjectToID("sign.txt", heard.Add);
        ScriptTypes.Add(Client.Game.Exports.Types);
        var env = new LuaEnv();
        long asked = Convert.ToInt64(env.DoString("return UT_ResourceLoadManager.Instance:LoadUObjectToID('sign.txt', function() end)", "test.lua")[0]);
        // Closed before the load is done, so its callback would lead into a Lua state that no
        // longer exists. The load asked for from C# is still answered.
        env.Dispose();
        Run(() => UT_ResourceLoadManager.Instance.GetIDHandler(asked)!.IsDone);
        Run(2);
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
        Assert.Equal([own], heard);
        Assert.Empty(Complaints);
    }

    /// <summary>Whoever hears how far it is may have enough of it.</summary>
    [Fact]
    public void A_scene_given_back_as_it_comes_is_told_to_nobody() {
        Put("game/pier.scene.json", """{ "objects": [ { "name": "Pier" } ] }""");
        Start();
        var heard = new List<long>();
        long pier = 0;
        // The callback for progress gives the scene back by its own number. It reads the variable,
        // so it relies on being called after the request has returned.
        pier = UT_ResourceLoadManager.Instance.LoadSceneToID("pier", 0, _ => UT_ResourceLoadManager.Instance.UnLoadUObjectByID(pier), (id, _) => heard.Add(id));
        Run(() => UT_ResourceLoadManager.Instance.GetIDHandler(pier) == null);
        Run(2);
        Assert.Empty(heard);
    }
}
