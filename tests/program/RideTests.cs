/*
 * Steers rides along the coast by Lua calls and checks where the hero, the camera and the streamed
 * sectors end up. A ride begins with travel and counts as over once isAway() is false. The helpers
 * ask the process-wide script manager, so run must have been started before any of them is used.
 */
using System.Numerics;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Tests;

/// <summary>Rides to far places of the coast.</summary>
public sealed class RideTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void Who_changes_her_mind_on_the_way_stands_at_the_second_place_with_the_camera() {
        run.Start();
        Do("require('bay.coast').travel 'mill'");
        Assert.True(App.RunUntil(IsThere, 60));
        int sectors = Sectors();
        App.RunFrames(30);
        Assert.Equal(sectors, Sectors());               // nothing comes late, up on the hill either
        Do("require('bay.coast').travel 'tower'");
        // Waits until veil is 1, so that the next order reaches a ride which has already begun.
        Assert.True(App.RunUntil(static () => Is("require('bay.coast').veil == 1"), 10));
        Do("require('bay.coast').travel 'shrine'");
        Assert.True(App.RunUntil(IsThere, 60));
        var hero = Scene.FindObject("Hero")!.Transform.Position;
        // Only x and z are compared, so her height doesn't matter here.
        Assert.InRange(Vector2.Distance(new(hero.X, hero.Z), new(618, -166)), 0, 1);
        Assert.InRange(Vector3.Distance(hero, Camera.Main!.Transform.Position), 0, 12);
        run.End();
        Assert.Empty(run.Errors);
    }

    static int Sectors() {
        var all = new List<LevelStreamingSectorLoader>();
        WorldStreamFacade.Instance.World!.GetAllSectorLoaders(all);
        return all.Count;
    }

    static bool IsThere() => Is("not require('bay.coast').isAway()");
    /// <summary>
    /// Only a boolean true as the first result counts; nil or any other value gives false.
    /// </summary>
    static bool Is(string condition) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("return " + condition) is [true, ..];
    static void Do(string line) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(line);
}
