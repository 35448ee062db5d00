using System.Numerics;
using Client.Scripts;
using Engine;
using Engine.Graphics;
using Engine.Inputs;

namespace Client.Tests;

/// <summary>The scripts of the sample game, as tests ask them. Their parts go by plain names: "hero.x" is that of "bay.hero".</summary>
static class TownScripts {
    const string names = """
        local _ENV = setmetatable({}, { __newindex = _G, __index = function(_, name)
            local one = _G[name]
            if one == nil then return package.loaded["bay." .. name] end
            return one
        end })

        """;

    public static object?[] Do(string lines) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(names + lines);

    public static object?[] Ask(string question) => Do("return " + question);

    public static bool Is(string condition) => Ask(condition) is [true, ..];

    /// <summary>Ordinary frames until it is so.</summary>
    public static void Until(string condition, string? what = null) =>
        Assert.True(App.RunUntil(() => Is(condition)), $"waited in vain until {what ?? condition}");

    /// <summary>
    /// The same for what the game's own clock brings, such as a talk or a few steps: that clock goes as fast as the machine can. Nothing that is
    /// loaded meanwhile may matter.
    /// </summary>
    public static void Soon(string condition, string? what = null) => Waiting.Until(() => Is(condition), Step, what ?? condition);

    /// <summary>Until the camera has come round and stands; how it drifts in a talk is no matter.</summary>
    public static void SoonRests() => Assert.True(Rests(60), $"the camera goes on and on, at {Camera.Main!.Transform.Position}");

    /// <summary>The same; false when it hasn't come to rest after so many seconds of the game.</summary>
    public static bool Rests(double seconds) {
        var (last, still, start) = (Vector3.Zero, 0f, Time.Game);
        while (still < 0.3f && Time.Game - start < seconds) {
            Step();
            var now = Camera.Main!.Transform.Position;
            (last, still) = (now, Vector3.Distance(now, last) < 0.5f * Time.Delta ? still + Time.Delta : 0);
        }
        return still >= 0.3f;
    }

    /// <summary>Just long enough to be noticed.</summary>
    public static void Press(Key key) {
        SimulatedInput.Press(key);
        App.RunFrames(2);
        SimulatedInput.Release(key);
        App.RunFrames(2);
    }

    static int Step() {
        App.RunFrames(1);
        return 1;
    }
}
