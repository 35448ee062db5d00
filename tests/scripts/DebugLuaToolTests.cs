/*
 * Checks the functions that DebugLuaTool adds to Lua's debug table: counts of created tables and
 * of created and freed strings by place, sorted prints, and a call probe. The constructor
 * registers them in a fresh environment and collects each log line with its kind, which the tests
 * then compare.
 */
using Client.Scripts;
using Engine;
using Engine.Tests;

namespace Client.Tests.Lua;

public class DebugLuaToolTests : EngineTest {
    readonly LuaEnv env = new();
    readonly List<(string Text, LogKind Kind)> lines = [];

    public DebugLuaToolTests() {
        DebugLuaTool.RegisterPinFunc(env.State);
        Log.Written += (text, _, kind) => lines.Add((text, kind));
    }

    public override void Dispose() {
        env.Dispose();
        DebugLuaTool.UnregisterPinFunc(0);
        base.Dispose();
    }

    [Fact]
    public void The_busiest_places_are_told() {
        env.DoString("""
            debug.debugLogAllocTab(3)
            for i = 1, 4 do
                local t = {}
            end
            for i = 1, 3 do local t = {} end
            debug.debugLogAllocTab(0)
            for i = 1, 9 do local t = {} end
            """, "busy.lua");
        Assert.Equal(":busy.lua:3|次数:4", Assert.Single(lines).Text["lua new table-------------：".Length..]);
        env.DoString("debug.debugLogAllocString(2) for i = 1, 3 do local s = 'n' .. i end debug.debugLogAllocString(0)", "texts.lua");
        Assert.Contains("texts.lua:1|次数:3", lines[1].Text);
        env.DoString("debug.debugLogFreeString(1)\nfor i = 1, 2 do for j = 1, 2 do local s = 'gone' .. 5 end collectgarbage() end");
        Assert.Contains(lines, static l => l.Text.StartsWith("lua free string-------------：") && l.Text.Contains("gone5|次数:2"));
    }

    /// <summary>
    /// The tables may take memory that the collected strings had. Freeing them while freed strings
    /// are counted must not make the tool take them for text.
    /// </summary>
    [Fact]
    public void Only_texts_are_told_as_freed_texts() {
        env.DoString("""
            debug.debugLogAllocString(9) for i = 1, 2000 do local s = 'n' .. i end collectgarbage()
            local kept = {} for i = 1, 2000 do kept[i] = { i } end
            debug.debugLogFreeString(1) debug.debugLogAllocString(0) kept = nil collectgarbage()
            """);
        Assert.Empty(Errors);
    }

    /// <summary>
    /// In the second case the word debug outweighs error.
    /// </summary>
    [Theory]
    [InlineData("'a', 'b', 3", "LUA: a\tb\t3", LogKind.Info)]
    [InlineData("'debug error'", "LUA: debug error", LogKind.Info)]
    [InlineData("'fatal'", "LUA: fatal", LogKind.Error)]
    public void Prints_are_sorted_by_their_words(string values, string line, LogKind kind) {
        env.DoString($"debug.print({values})");
        Assert.Equal((line, kind), Assert.Single(lines));
        Errors.Clear();
    }

    [Fact]
    public void Probes_give_their_last_arguments_back() =>
        Assert.Equal(["b", "c"], env.DoString("return debug.debugLogLuaCallCFunc(2, 'a', 'b', 'c')"));
}
