/*
 * Breaks the cost of script calls into the engine down into small pieces and reports the
 * nanoseconds of each. A headless app and one Lua state hold the objects twice, as the usual
 * binding and as the one of BoundByHand, next to two bare native functions. The pieces are
 * compiled into Lua functions that repeat a statement 1000 times, with the names it uses held in
 * locals so that lookups of globals stay out of the figure. The best time of many rounds counts,
 * less that of the empty loop.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Client.Scripts;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using static Client.Scripts.Lua;

namespace Bench;

public static unsafe class Scratch {
    /// <summary>
    /// Does no work, so its figure is the bare cost of going from Lua to managed code and back.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Nothing(nint s) => 0;
    /// <summary>
    /// Serves as an __index function in the script below, adding one push from the registry to the
    /// bare call.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Third(nint s) { lua_rawgeti(s, Registry, 15); return 1; }

    [Bench("scratch", "pieces")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        using var ours = new LuaEnv();
        var random = new RandomSource(1);
        var box = new SceneObject("box");
        ours.Global.Set("random", random);
        ours.Global.Set("box", box);
        // Has to come before the scripts, which read hand_random and hand_box as globals when they
        // are loaded.
        using var bound = new BoundByHand(ours.State, random, box);
        // The globals table stays at the bottom of the stack during the loop, where index -3 finds
        // it once name and function are pushed; the settop after the loop removes it.
        lua_rawgeti(ours.State, Registry, Globals);
        foreach (var (name, f) in new (string, nint)[] { ("nothing", (nint)(delegate* unmanaged[Cdecl]<nint, int>)&Nothing), ("third", (nint)(delegate* unmanaged[Cdecl]<nint, int>)&Third) }) {
            Push.Text(ours.State, name);
            lua_pushcclosure(ours.State, (delegate* unmanaged[Cdecl]<nint, int>)f, 0);
            lua_rawset(ours.State, -3);
        }
        lua_settop(ours.State, 0);
        // The tables answer a missing key in different ways: by a Lua function, a native one, a
        // plain table, or a function that tries getters first. For metao the getters in a are
        // empty, so x falls through to b and gives 1.
        ours.DoString("""
            meta = setmetatable({}, {__index = function() return 1 end})
            metac = setmetatable({}, {__index = third})
            local a, b = {}, { x = 1 }
            metao = setmetatable({}, {__index = function(o, k) local g = a[k] if g then return g(o) end return b[k] end})
            metat = setmetatable({}, {__index = b})
            range = random.range
            """);
        (string, string, LuaFunction)[] all = [.. new[] {
            ("empty", ""), ("managed nothing", "nothing()"), ("math.max", "max(1, 2)"), ("lua function", "f()"), ("index by table", "sum = metat.x"), ("index lua function", "sum = meta.x"), ("index managed", "sum = metac.x"),
            ("index like ours", "sum = metao.x"), ("get method", "sum = random.range"), ("get hand method", "sum = hand_random.range"), ("get layer", "sum = box.layer"), ("set layer", "box.layer = 3"), ("call range", "range(random, 2.0, 2.0)"), ("call hand range", "hrange(hand_random, 2.0, 2.0)")
        }.Select(c => (c.Item1, c.Item2, (LuaFunction)ours.DoString($"local random, hand_random, box, hand_box, nothing, max, meta, metac, metao, metat, range, hrange, f = random, hand_random, box, hand_box, nothing, math.max, meta, metac, metao, metat, range, hand_random.range, function() end return function() local sum = 0 for i = 1, 1000 do {c.Item2} end return 1.0 end")[0]!))];
        // With ONLY set to a piece's name, that piece first runs 400,000 times on its own. A name
        // not in the list makes First throw.
        if (Environment.GetEnvironmentVariable("ONLY") is { } only) {
            var one = all.First(a => a.Item1 == only).Item3;
            for (int i = 0; i < 400000; i++) one.Ask<double>();
        }
        var best = new double[all.Length];
        // Starts at one second, far above a real round, because a start of zero would win each
        // Math.Min.
        Array.Fill(best, 1);
        // The rounds are the outer loop, so the pieces take turns and a slow spell of the machine
        // does not fall on one alone.
        for (int r = 0; r < 3000; r++)
            for (int i = 0; i < all.Length; i++) {
                long start = System.Diagnostics.Stopwatch.GetTimestamp();
                all[i].Item3.Ask<double>();
                best[i] = Math.Min(best[i], System.Diagnostics.Stopwatch.GetElapsedTime(start).TotalSeconds);
            }
        // The difference is in seconds for 1000 turns, so 1e6 makes it nanoseconds for one: 25 µs
        // less 5 µs of empty loop gives 20.0 ns.
        for (int i = 0; i < all.Length; i++) report.Line($"{all[i].Item1}: {(best[i] - best[0]) * 1e6:0.0} ns");
        App.Stop();
    }
}
