/*
 * Checks what stays alive between a LuaEnv and the program: listeners, timers, wrapped objects,
 * functions and their memory. The constructor makes a fresh env for each test, as xUnit builds a
 * new instance per test. Tests pass objects in with Global.Set, run Lua with DoString, then drop
 * references or end the env and look at what is left. Several end env themselves and Dispose ends
 * it again, so LuaEnv.Dispose must bear a second call.
 */
using System.Runtime.CompilerServices;
using System.Text;
using BriskMemoryAnalyzer;
using Client.Base;
using Client.Game;
using Client.Scripts;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using GlobalEvent;
using Vexmoor.Base;

namespace Client.Tests.Lua;

/// <summary>What scripts and the program hold of each other, and what is left of it when the scripts end.</summary>
public class LifeTests : EngineTest {
    LuaEnv env;

    public LifeTests() {
        Areas.Join();
        env = new();
    }

    public override void Dispose() {
        env.Dispose();
        base.Dispose();
    }

    [Fact]
    public void Listeners_timers_and_callbacks_end_with_their_scripts() {
        int warnings = 0;
        Log.Written += (_, _, kind) => { if (kind == LogKind.Warning) warnings++; };
        GlobalEventManager.Init(8);
        var button = new SceneObject("button").Add<Engine.UI.Button>();
        // The button, App and the managers outlive each env, so a listener that outlasted its
        // script would be heard in the next run and push the count above 4.
        for (int run = 0; run < 50; run++) {
            env.Global.Set("button", button);
            env.Global.Set("count", (Action)(() => heard++));
            env.DoString("""
                local function listen() count() end
                App.focusChanged:add(listen)
                App.focusChanged:add(listen)
                App.focusChanged:remove(listen)
                App.quitRequested:add(function() return false end)
                button.clicked:add(listen)
                TimerManager.Instance:AddTimer(listen, 0, -1, false)
                GlobalEventManager.RegisterEvent(3, listen)
                """);
            heard = 0;
            App.ReportFocus(run % 2 == 1);
            button.Clicked.Raise();
            TimerManager.Instance.OnTick();
            GlobalEventManager.DispatchEvent(3);
            // One call each from focus, click, timer and event 3. The focus listener was added
            // twice and removed once, so one is left.
            Assert.Equal(4, heard);
            env.Dispose();
            env = new(env.Translator);
        }
        heard = 0;
        App.ReportFocus(true);
        button.Clicked.Raise();
        TimerManager.Instance.OnTick();
        GlobalEventManager.DispatchEvent(3);
        Assert.Equal((0, 0), (heard, warnings));
        GlobalEventManager.UnInit();
        App.Quit();
        App.RunFrames(1);
        Assert.False(App.IsStarted);                    // those that would refuse are gone
    }
    int heard;

    [Fact]
    public void What_scripts_drop_leaves_the_program_in_time() {
        // Each list is a few bytes to the scripts, and 8 KB here.
        env.Global.Set("make", (Func<List<int>>)(static () => [.. new int[2_000]]));
        // These 200,000 tables stay reachable and give the Lua collector much to walk, so the
        // dropped lists must be found in spite of a large heap.
        env.DoString("config = {} for i = 1, 200000 do config[i] = { i } end");
        long most = 0;
        var make = (LuaFunction)env.DoString("return function() for i = 1, 100 do local list = make() end end")[0]!;
        for (int frame = 0; frame < 300; frame++) {
            make.Run();
            env.Tick();
            most = Math.Max(most, env.Translator.Count);
        }
        // 300 frames of 100 lists make the 30,000, so a lower peak means that releases keep up
        // while the frames run. The lower bound shows that the lists were counted at all.
        Assert.InRange(most, 1, 12_000);                // of 30,000
    }

    [Fact]
    public void What_the_program_drops_leaves_the_scripts_in_time() {
        // Appending i makes each string a different one, so each returned closure holds about 100
        // KB of its own until the program lets go of its LuaFunction.
        var make = (LuaFunction)env.DoString("return function(i) local text = ('x'):rep(100000) .. i return function() return text end end")[0]!;
        env.SetMemoryLimit(60 << 20);
        for (int i = 0; i < 1500; i++) make.Call(i);    // 150 MB, and no frame between them
        // This limit is out of reach: 4,000 calls make about 400 MB, and getting below 300 MB
        // needs releases. The L keeps 2 << 30 from overflowing an int.
        env.SetMemoryLimit(2L << 30);
        for (int frame = 0; frame < 4000; frame++) {
            make.Call(frame);
            env.Tick();
        }
        // The program's collector works beside the frames, which took no time here.
        Waiting.Until(() => { env.Tick(); return env.Memory < 300 << 20; });
    }

    [Fact]
    public void Who_knows_of_an_owner_keeps_none_of_his_callbacks() {
        var owner = Ask();
        Waiting.Until(() => {
            GC.Collect();
            GC.WaitForPendingFinalizers();
            env.Tick();
            return env.DoString("collectgarbage() return next(held)")[0] == null;
        });
        Assert.False(owner!.HasEnded);
        env.Dispose();
        Assert.True(owner.HasEnded);

        // Not inlined, so that the test's own frame doesn't keep the delegate alive. The keys of
        // held are weak and done is cleared, so town lives only as long as the delegate made from
        // done.
        [MethodImpl(MethodImplOptions.NoInlining)]
        ICanEnd? Ask() {
            env.DoString("held = setmetatable({}, { __mode = 'k' }) local town = {} held[town] = 1 function done() return town end");
            var owner = Calls.OwnerOf(env.Global.Get<Action>("done"));
            env.DoString("done = nil");
            return owner;
        }
    }

    [Fact]
    public void An_asset_that_scripts_have_replaced_comes_back() {
        Use("usual");
        env.DoString("RenderPipeline.current = RenderPipeline()");
        GC.Collect();
        env.Dispose();
        Assert.Equal("usual", RenderPipeline.Current.Name);
        RenderPipeline.Current = null;

        [MethodImpl(MethodImplOptions.NoInlining)]
        static void Use(string name) => RenderPipeline.Current = new() { Name = name };
    }

    [Fact]
    public void Finalisers_may_use_the_program_when_the_state_ends() {
        var box = new SceneObject("box");
        env.Global.Set("box", box);
        int before = env.Translator.Count;
        // The finaliser runs as the state closes and is the first here to ask for box.transform,
        // so the translator can meet a new object in the midst of closing and must still end at 0.
        env.DoString("setmetatable({}, { __gc = function() lid.name = 'closed' box.transform.name = 'x' end }) lid = SceneObject('lid')");
        var lid = Scene.FindObject("lid")!;
        env.Dispose();
        Assert.Equal(("closed", 0), (lid.Name, env.Translator.Count));
        Assert.True(before > 0);
    }

    [Fact]
    public void Workers_give_back_but_never_call() {
        var function = (LuaFunction)env.DoString("return function() return 5 end")[0]!;
        var table = (LuaTable)env.DoString("return { 1, 2 }")[0]!;
        Parallel.For(0, 4, _ => {
            if (MainThread.IsCurrent) return;
            Assert.Throws<InvalidOperationException>(function.Run);
            Assert.Throws<InvalidOperationException>(() => table.Length);
        });
        Waiting.OnOtherThread(function.Dispose);
        env.Tick();
        // Assert.Throws takes the exact type only, so this tells a disposed function from a call
        // on the wrong thread, though ObjectDisposedException derives from
        // InvalidOperationException.
        Assert.Throws<ObjectDisposedException>(function.Run);
        Assert.Equal(2, table.Length);
    }

    [Fact]
    public void A_state_that_has_ended_is_left_alone() {
        env.Dispose();
        env.SetMemoryLimit(5);
        env.FullGc();
        env.Tick();
        Assert.Null(new UT_BriskMemoryScanner().ScanRegistry(env));
    }

    [Fact]
    public void Awkward_scripts_are_read_and_called() {
        Assert.Equal([5], env.DoString([.. Encoding.UTF8.Preamble, .. "return 5"u8]));
        var many = (LuaFunction)env.DoString("return function(...) return select('#', ...) end")[0]!;
        Assert.Contains("no room", Assert.Throws<LuaException>(() => many.Call(new object?[1_100_000])).Message);
        Assert.Equal([3], many.Call(1, 2, 3));

        // Scripts that forbid unknown globals.
        env.DoString("""
            setmetatable(_G, {
                __index = function(_, name) error('undefined ' .. name) end,
                __newindex = function(_, name) error('new ' .. name) end
            })
            """);
        // Get and Set must go past the metatable: a plain read of an absent name would raise
        // 'undefined', and a plain write 'new'.
        Assert.Null(env.Global.Get<LuaFunction>("FinalUpdate"));
        env.Global.Set("ResVersion", "1.2");
        Assert.Equal(["1.2"], env.DoString("return ResVersion"));

        env.Global.Set("list", new List<int> { 1, 2 });
        // 4294967297 is 2^32 + 1, which cut to 32 bits would be 1 and hit the first item; 0 lies
        // before the first, as scripts count from 1.
        foreach (string code in new[] { "list[4294967297] = 99", "list:removeAt(4294967297)", "list[0] = 1" })
            Assert.Throws<LuaException>(() => env.DoString(code));
        Assert.Equal([1, 2], env.DoString("return list[1], #list"));
    }
}
