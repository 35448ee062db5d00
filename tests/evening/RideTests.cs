/*
 * Plays journeys along the coast in a running game and checks where she, the camera and the veil
 * end up. The tests steer by Lua snippets and simulated keys while App advances the frames. A
 * journey starts with coast.travel or coast.comeBack, and IsThere tells when it is over. Each test
 * opens with run.Start() and closes with run.End(); those that look at run.Errors do so after
 * that, so that errors from the ending count too.
 */
using System.Numerics;
using Client.Base;
using Client.Bay;
using Client.Game;
using Client.Hud;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;
using static Client.Tests.TownScripts;

namespace Client.Tests;

/// <summary>Rides to far places of the coast.</summary>
public sealed class RideTests : IDisposable {
    /// <summary>
    /// xUnit makes a new instance of the class for each test, so no two tests share a run, and
    /// Dispose also clears up after a test that failed before run.End().
    /// </summary>
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    /// <summary>To the miller's door from all sides, without standing against anything on the way.</summary>
    [Fact]
    public void She_finds_her_way_round_the_fence_at_the_mill() {
        run.Start();
        Do("menu.onStart() day.chooseTime(3) coast.travel 'mill'");
        Assert.True(App.RunUntil(IsThere));
        foreach (var (x, z) in ((int, int)[])[(112, 296), (125, 318), (112, 338), (95, 350), (66, 318)]) {
            Do($"local y = TqSpace.GetHighestWalkHeight({x}, {z}) hero.stand({x}, y, {z}, 0)");
            // isThere is a Lua global that outlives the round. Without setting it back, the loop
            // below would end at once on the success of the walk before.
            Do("isThere = false ways.follow(function() return { x = 90, y = 76.2, z = 311.4 } end, 1.9, function() isThere = true end)");
            // last changes only when she is more than 0.6 away from it, and still counts the
            // frames since. So shuffling on the spot counts as standing, while slow progress adds
            // up until it passes 0.6. At 60 such frames the walk fails.
            var (last, still) = (Vector3.Zero, 0);
            for (int frame = 0; frame < 1500 && !Is("isThere"); frame++) {
                App.RunFrames(1);
                var hero = Scene.FindObject("Hero")!.Transform.Position;
                (last, still) = Vector3.Distance(hero, last) > 0.6f ? (hero, 0) : (last, still + 1);
                Assert.True(still < 60, $"from {x}, {z} she stands at {hero}");
            }
            Assert.True(Is("isThere"), $"from {x}, {z} she doesn't get there");
        }
        run.End();
    }

    /// <summary>What stands there never fades: the camera rises until it sees her past that.</summary>
    [Fact]
    public void No_haystack_hides_her() {
        run.Start();
        Do("menu.onStart() coast.travel 'mill'");
        Assert.True(App.RunUntil(IsThere));
        foreach (int side in (ReadOnlySpan<int>)[0, 90, 180, 270]) {
            Do($"""
                local round = math.rad({side})
                assert(hero.stand(103.4 + 2 * math.sin(round), 75.9, 325.6 + 2 * math.cos(round), {side}))
                eye.turnTo({side}, 4)
                eye.lookPast(0)
                """);
            SoonRests();
            // The ray goes from the camera to a point 0.9 above her position, and way.Length()
            // ends it there, so hay behind her doesn't count.
            Vector3 eye = Camera.Main!.Transform.Position, way = Scene.FindObject("Hero")!.Transform.Position + new Vector3(0, 0.9f, 0) - eye;
            var between = Physics.RayCastAll(new(eye, way), way.Length(), UT_Layer.MASK_DEFAULT);
            Assert.DoesNotContain(between, static hit => hit.Collider!.SceneObject.Name == "Hay");
        }
        run.End();
    }

    /// <summary>Also where that leads past half of a round wall.</summary>
    [Fact]
    public void Inside_the_old_tower_the_view_never_springs_back_from_where_the_player_turns_it() {
        run.Start();
        Do("menu.onStart() coast.travel 'tower'");
        Assert.True(App.RunUntil(IsThere));
        // Each key starts from the same place and angle, as the first turn leaves the view
        // somewhere else.
        foreach (var key in (ReadOnlySpan<Key>)[Key.Right, Key.Left]) {
            Do("assert(hero.stand(-320.44, 87.8, 510.89, 0)) eye.turnTo(350, 4)");
            StaysTurned("in the tower", key, 30);
        }
        run.End();
    }

    [Fact]
    public void Who_changes_her_mind_on_the_way_stands_at_the_second_place_with_the_camera() {
        run.Start();
        // Weak references, since a list of the people themselves would keep them in memory and the
        // check at the end could not succeed. The world they leave is the first upvalue of the Lua
        // function people.signature: debug.getupvalue returns a name and a value, and select(2,
        // ...) drops the name.
        var left = new List<WeakReference>();
        ((TownWorld)Ask("select(2, debug.getupvalue(people.signature, 1))")[0]!).Left += one => left.Add(new(one));
        Do("menu.onStart() day.chooseTime(3)");         // noon, which stays
        Until("people.isWhole()");
        Do("coast.travel 'mill'");
        Assert.True(App.RunUntil(IsThere));
        int sectors = Sectors();
        App.RunFrames(30);
        Assert.Equal(sectors, Sectors());               // nothing comes late, up on the hill either
        Assert.All(RD_FakerPointLight.FakePointLights, static lantern => Assert.InRange(lantern.Intensity, 0, 0.6f));       // nor shines as if it were evening
        Do("coast.travel 'tower'");
        Assert.True(App.RunUntil(static () => Is("coast.veil == 1")));
        Do("coast.travel 'shrine'");
        Assert.True(App.RunUntil(IsThere));
        var hero = Scene.FindObject("Hero")!.Transform.Position;
        // The numbers become Lua source, where a decimal comma would be an error, hence the
        // invariant culture. Squared distances are compared: she must be less than one unit away
        // in x and z.
        string isNear = FormattableString.Invariant($"(at.x - {hero.X}) ^ 2 + (at.z - {hero.Z}) ^ 2 < 1");
        Assert.True(Is($"(function() local at = coast.stops.shrine.view return {isNear} end)()"));
        Assert.InRange(Vector3.Distance(hero, Camera.Main!.Transform.Position), 0, 12);

        // With nobody in the list the check below would hold without proving anything.
        Assert.NotEmpty(left);
        Assert.True(App.RunUntil(() => {                // neither the scripts nor the program hold on to whoever is out of sight
            // Both collectors have to run, as an object can be held from C# and from Lua. What the
            // Lua collection lets go is only found dead by the next GC.Collect(), so one round may
            // not be enough.
            GC.Collect();
            GC.WaitForPendingFinalizers();
            LA_LuaManager.Instance.GetLuaGlobalEnv()!.FullGc();
            return left.All(static one => !one.IsAlive);
        }), $"{left.Count(static one => one.IsAlive)} of {left.Count} who have left are still in memory");

        GameMain.Instance!.RestartGame(false);
        App.RunFrames(2);
        Assert.True(App.RunUntil(static () => Scene.FindObject("Veil") != null));
        Assert.Equal(1, Veil);                          // nobody sees a town without land
        Assert.True(App.RunUntil(static () => Veil == 0));
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Also on a machine that makes five pictures a second, and when the game ends before the coast has come.</summary>
    [Fact]
    public void On_the_coast_stairs_carry_her_the_sea_brings_her_back_and_her_place_is_kept() {
        run.Start();
        Do("menu.onStart()");
        Do("coast.travel 'cove'");
        Assert.True(App.RunUntil(static () => Is("coast.veil == 1")));
        // While the veil is at 1, neither these keys nor a direct map.open() may bring up a
        // window. After the arrival the same call has to show the map.
        foreach (Key key in (ReadOnlySpan<Key>)[Key.M, Key.J, Key.I]) Press(key);
        Do("map.open()");
        Assert.True(Is("windows.top() == nil"), "something opens over the dark page");
        Assert.True(App.RunUntil(IsThere));
        App.RunFrames(30);
        Do("map.open()");
        Assert.Equal(4, MapObjMgr.singleton.GetMapView(2)!.Renderer!.BgMesh!.GetMeshVertexData().Vertices.Length);       // its land is there with it
        Do("map.leave()");
        Stand(-418, 18);
        Do("eye.turnTo(180)");
        SimulatedInput.Press(Key.W);
        Assert.True(App.RunUntil(static () => Is("hero.veil > 0")), Place);
        SimulatedInput.Release(Key.W);
        Assert.True(App.RunUntil(static () => Is("hero.veil == 0 and hero.speed < 0.2")), Place);
        Assert.True(Is("hero.y > -0.6"), Place);

        Do("coast.travel 'mill'");
        Assert.True(App.RunUntil(IsThere));
        Stand(91, 311);
        Do("eye.turnTo(0)");
        SimulatedInput.Press(Key.W);
        // A frame of 0.2 seconds makes five pictures a second. W stays down all the while, so a
        // speed under 0.2 means that something stops her, not that the key was let go.
        Waiting.Until(static () => Is("hero.y > 77.2 and hero.speed < 0.2"), static () => App.RunFrames(1, 0.2f), "the stairs have carried her to the door");
        SimulatedInput.Release(Key.W);
        Until("hero.speed == 0", "she stands");
        var before = Scene.FindObject("Hero")!.Transform.Position;
        run.End();

        // This run ends without menu.onStart(), and the place kept from the run before has to
        // survive it.
        run.Start();
        App.RunFrames(12, 1);
        Until("people.count(false) > 5", "people are at the quay behind the title");
        run.End();
        run.Start();
        Assert.True(App.RunUntil(static () => IsThere() && Is("hero.z > 300")), Place);
        Do("menu.onStart()");
        App.RunFrames(2);
        Assert.True(Vector3.Distance(before, Scene.FindObject("Hero")!.Transform.Position) < 0.2f, $"she is at {Place}, and was at {before}");
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void Who_stands_in_a_boat_can_take_it() {
        run.Start();
        Do("menu.onStart() local at = Scene.findObject('Boat 1').transform.position hero.put(at.x, at.y + 1, at.z)");
        Until("things.canUse()", "the boat can be taken");
        Press(Key.E);
        Assert.True(Is("coast.goal == 'cove'"));
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Neither who runs over the edge, nor who was left there on another evening.</summary>
    [Fact]
    public void Nobody_is_caught_at_the_foot_of_a_cliff() {
        run.Start();
        Do("menu.onStart()");
        (bool, int, int, float)[] falls = [(false, 646, -222, 2.5f), (true, 646, -222, 2.5f), (true, 638, -232, 4.9f)];
        // Below height she counts as fallen, above 20 as up again. After the first fall ways.go
        // leads her back; after the other two W has to do it, with the view turned round from 180
        // to 0.
        foreach (var (byKey, x, z, height) in falls) {
            Stand(x, z);
            Do("eye.turnTo(180)");
            SimulatedInput.Press(Key.W);
            Assert.True(App.RunUntil(() => Is($"hero.y < {height}")), Place);
            SimulatedInput.Release(Key.W);
            Assert.True(App.RunUntil(static () => Is("hero.speed == 0")), Place);
            Do("eye.turnTo(0)");
            if (byKey) SimulatedInput.Press(Key.W); else Do("ways.go(Vector3(622, 52, -176))");
            Assert.True(App.RunUntil(static () => Is("hero.y > 20")), Place);
            SimulatedInput.Release(Key.W);
        }
        // Here she doesn't fall but is brought straight to a place at height 0.9, and must still
        // end up above 20.
        Do("coast.comeBack(646.5, 0.9, -245.5, 0)");
        Assert.True(App.RunUntil(IsThere));
        Assert.True(Is("hero.y > 20"), Place);
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>It is switched off once it hides nothing.</summary>
    static float Veil => Scene.FindObject("Veil")!.GetBelow<Image>()?.Colour.A ?? 0;

    static void Stand(int x, int z) {
        Do($"coast.comeBack({x}, TqSpace.GetHighestWalkHeight({x}, {z}), {z}, 0)");
        Assert.True(App.RunUntil(IsThere));
    }

    /// <summary>
    /// As a message this is read after the wait beside it, since C# evaluates arguments from left
    /// to right, so it tells where she was when the wait ended.
    /// </summary>
    static string Place => (string)Ask("('%.1f %.1f %.1f'):format(hero.x, hero.y, hero.z)")[0]!;

    static int Sectors() {
        var all = new List<LevelStreamingSectorLoader>();
        WorldStreamFacade.Instance.World!.GetAllSectorLoaders(all);
        return all.Count;
    }

    /// <summary>
    /// Says only that she isn't away, not which place she reached; where that matters, hero.z or
    /// the like has to be asked as well.
    /// </summary>
    static bool IsThere() => Is("not coast.isAway()");
}
