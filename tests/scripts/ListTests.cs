/*
 * Checks that a list of exported types can be added while a LuaEnv already runs, and that envs
 * opened before and after it behave alike. Lamp, Beam and Shining go out through Exports; the test
 * adds that list, then sends the same script through Run in both envs.
 */
using System.Numerics;
using Client.Scripts;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests.Lua;

[Export(typeof(Lamp), typeof(Beam))]
[Export(typeof(Shining), Into = typeof(SceneObject))]
static partial class Exports;

public class Lamp : UIEvent<bool> {
    public string Name { get; set; } = "";
    public Beam Beam { get; set; }
    /// <summary>
    /// { 0, 0, 4 } has length 4: times the lamp's own beam of 3 gives 12, times a passed beam of 1
    /// gives 4.
    /// </summary>
    public float Reach(Vector3 place, Beam? other = null) => place.Length() * (other ?? Beam).Length;
}

public struct Beam(Colour colour, float length) {
    public Colour Colour = colour;
    public float Length = length;
}

static class Shining {
    public static void Shine(SceneObject sceneObject, Beam beam) => sceneObject.Name += beam.Colour.ToHex() + beam.Length;
}

/// <summary>An assembly above the scripts has a list of its own, which comes while they run.</summary>
public class ListTests : EngineTest {
    [Fact]
    public unsafe void A_late_list_builds_on_the_classes_of_lower_ones() {
        using var env = new LuaEnv();
        var lamp = new Lamp();
        env.Global.Set("lamp", lamp);
        // Until the list is added, Name reads as nil. Making a SceneObject opens its class first,
        // so shine has to reach a class already in use.
        Assert.Equal([null], env.DoString("SceneObject('opens the class') return lamp.Name"));

        ScriptTypes.Add(Exports.Types);
        ScriptTypes.Add(Exports.Types);                 // as when the game starts again
        Run(env);
        using var next = new LuaEnv();
        next.Global.Set("lamp", lamp);
        Run(next);

        // The name Lamp already belongs to another type, so Add throws and names both.
        ScriptType[] same = [new("Lamp", typeof(Shining), null)];
        Assert.Contains($"{typeof(Lamp)} and {typeof(Shining)} as \"Lamp\"", Assert.Throws<InvalidOperationException>(() => ScriptTypes.Add(same)).Message);
    }

    static void Run(LuaEnv env) => env.DoString("""
        lamp.Name, lamp.Beam = "north", { "#ff0000", 3 }
        assert(lamp.Name == "north" and lamp.Beam.Colour == Colour(1, 0, 0))
        assert(lamp:Reach({ 0, 0, 4 }) == 12 and lamp:Reach({ 0, 0, 4 }, Beam("#ffffff", 1)) == 4 and Lamp().Beam.Length == 0)
        local on
        lamp:add(function(value) on = value end)
        lamp:raise(true)
        assert(on == true)
        local box = SceneObject("box")
        box:shine(Beam("#0000ff", 5))
        assert(box.name:find("^box.*5$"))
        """, "test.lua");
}
