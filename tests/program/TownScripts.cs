using System.Numerics;
using Client.Base;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;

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

    /// <summary>However long it takes on a busy machine: a frame of the game would have to end sooner.</summary>
    public static object?[] Do(string lines) {
        var env = LA_LuaManager.Instance.GetLuaGlobalEnv()!;
        int usual = env.Patience;
        env.Patience = 240_000;
        try {
            return env.DoString(names + lines);
        } finally {
            env.Patience = usual;
        }
    }

    public static object?[] Ask(string question) => Do("return " + question);

    public static bool Is(string condition) => Ask(condition) is [true, ..];

    /// <summary>All of it is so. The first that isn't is named.</summary>
    public static void Holds(params ReadOnlySpan<string> conditions) {
        foreach (string one in conditions) Assert.True(Is(one), $"it isn't so that {one}");
    }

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

    /// <summary>When the camera has come round, what stands there still takes a moment to fade.</summary>
    public static bool StaysHidden(Func<bool> isHidden) {
        Soon("not eye.isElsewhere()", "the camera is back from a lantern that was lit");
        SoonRests();
        for (double since = Time.Game; isHidden(); App.RunFrames(1)) if (Time.Game - since > 1) return true;
        return false;
    }

    /// <summary>By anything that hasn't faded, and is more than a post.</summary>
    public static bool IsHidden(Vector3 place) {
        Vector3 eye = Camera.Main!.Transform.Position, way = place + new Vector3(0, 1.4f, 0) - eye;
        var aside = Vector3.Normalize(new(way.Z, 0, -way.X)) * 0.2f;
        return IsCovered(eye + aside, way) && IsCovered(eye - aside, way);
    }

    static bool IsCovered(Vector3 eye, Vector3 way) {
        int walls = UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_OBSTRUCT;
        return Physics.RayCastAll(new(eye, way), way.Length() - 0.4f, walls).Exists(static hit =>
            HideOcclusionModel.GetBindingFromTransform(hit.Collider!.Transform)?.SceneObject.GetBelow<MeshRenderer>() is not { } model
            || model.Values.GetFloat("_Occlude_FadeHalf_Intansity") > 0.1f || !model.Values.HasKeyword("_OCCLUDE_FADEHALF_ON"));
    }

    /// <summary>Just long enough to be noticed.</summary>
    public static void Press(Key key) {
        SimulatedInput.Press(key);
        App.RunFrames(2);
        SimulatedInput.Release(key);
        App.RunFrames(2);
    }

    /// <summary>Taps an arrow key: each time the view stays as it is then, or goes on that way, and she is in the picture so many frames later.</summary>
    public static void StaysTurned(string where, Key key, int frames) {
        App.RunFrames(60, 1 / 30f);
        for (int tap = 0; tap < 8; tap++) {
            SimulatedInput.Press(key);
            App.RunFrames(5, 1 / 30f);
            SimulatedInput.Release(key);
            App.RunFrames(1, 1 / 30f);
            double turned = Convert.ToDouble(Ask("eye.yaw")[0]);
            App.RunFrames(frames, 1 / 30f);
            string onward = key == Key.Left ? "<" : ">", limit = key == Key.Left ? "1" : "-1";
            Assert.True(Is($"eye.yaw - {turned} {onward} {limit} and eye.shown.away > 1.2"), $"{where} the view turns back from {turned}, or she isn't seen");
        }
    }

    static int Step() {
        App.RunFrames(1);
        return 1;
    }
}
