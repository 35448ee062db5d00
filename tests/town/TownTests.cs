/*
 * Plays the whole game and checks how she walks, what she sees and hears, what keys and clicks
 * mean, and what is kept from one run to the next. A test starts its Run, mostly puts her
 * somewhere by Lua, lets frames pass or waits for a condition, and ends the run. Lua locals end
 * with their snippet, so whatever a later question needs is a global there, such as Said or Meant.
 * TownPlaces and TownScripts give the places and the helpers that run and ask Lua; the helpers at
 * the end find labels, click and walk.
 */
using System.Globalization;
using System.Numerics;
using Client.Base;
using Client.Game;
using Client.Hud;
using Client.Scripts;
using Client.Stage;
using Client.UI;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.Sounds;
using Engine.UI;
using static Client.Tests.TownPlaces;
using static Client.Tests.TownScripts;

namespace Client.Tests;

public sealed class TownTests : IDisposable {
    /// <summary>
    /// xUnit makes a new object for each test, so none plays on in the run of another. Dispose is
    /// called after a failed test as well.
    /// </summary>
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    /// <summary>Goes ashore, some steps towards the town, and away in the middle of a walk. Her day goes on, too, which isn't that of the town.</summary>
    [Fact]
    public void The_player_comes_back_to_where_and_when_she_was() {
        run.Start();
        Assert.True(App.RunUntil(() => Scene.FindAll<RD_VisibleBase>().Count > 10), "nobody lives in the town");
        Press(Key.Enter);
        Do("day.chooseTime(3) day.chooseTime(1)");                     // noon, and on from there
        WalkTo("hero.z > -5");
        Until("hero.speed == 0", "she stands");
        // Hero reads the scene whenever it is asked, so the place has to be kept before the run
        // ends.
        var before = Hero;
        // A number above 0 has to lead back to a unit whose transform is that of the figure or
        // lies above it. Otherwise whoever looks up the number gets somebody else.
        Assert.All(Scene.FindAll<RD_VisibleBase>().Where(static figure => figure.GetUuid() > 0),
            static figure => Assert.True(IsBelow(figure.Transform, RD_Utils.GetUnitInfo(figure.GetUuid()).kTransform),
                $"{RD_Utils.GetUnitInfo(figure.GetUuid()).kTransform?.Path ?? "nobody"} has number {figure.GetUuid()} of {figure.Transform.Path}"));
        run.End();

        run.Start();
        // Squares are compared: 4 means within 2 m. The numbers are written invariantly, since a
        // decimal comma would be a syntax error or a second value in Lua.
        string isThere = FormattableString.Invariant($"(hero.x - {before.X}) ^ 2 + (hero.z - {before.Z}) ^ 2 < 4");
        Until(isThere, "she is where she was");         // beside whoever stands there now
        // She left some time after noon. The clock has gone on from there instead of starting anew
        // or taking the hour of the town.
        Assert.InRange(Convert.ToSingle(Ask("day.hour")[0]), 12.4f, 13.5f);
        // Puts her on the quay while the title is shown. When the picture has come to rest she
        // must be seen on the pier all the same.
        Do("hero.stand(9, 1.5, 1.5, 150)");
        SoonRests();
        Assert.True(Is("folk.of.neighbour.thing and not folk.of.neighbour.thing.since"), "a bell that she has still to find rings on the title");
        Assert.True(Camera.Main!.Transform.Position.Z < -15, "the title doesn't show the bay");
        Assert.True(Vector3.Distance(new(2, 1.35f, -9), Hero) < 0.1f, $"the title doesn't show her on the pier, but at {Hero}");
        Press(Key.Enter);
        Until("arrival.veil < 1", "she is seen");
        // As soon as the veil begins to lift the camera has to be with her already, not still on
        // its way from the view of the title.
        Assert.InRange(Vector3.Distance(Hero, Camera.Main.Transform.Position), 0, 8);
        run.End();
        Assert.True(run.Errors.Count == 0, string.Join("\n", run.Errors));
    }

    /// <summary>Those who stroll over the market come by beside her, also where she stands in the middle of their way. They go no faster for it.</summary>
    [Fact]
    public void Nobody_walks_through_her() {
        run.Start();
        Do($"menu.onStart() day.chooseTime(4) hero.stand({MiddleOfTheMarket}, 0)");
        Until("market.isWhole()");
        // Holds those who were seen coming, 2 to 3 m before her, and haven't passed yet. Only
        // these count for the least distance.
        var ahead = new HashSet<AutoSmoothPosition>();
        // The offset of each one in the frame before, from which the speed follows.
        var last = new Dictionary<AutoSmoothPosition, float>();
        int passed = 0;
        float least = float.MaxValue, fastest = 0;
        const float frame = 1 / 30f;                    // in slower ones each of them is asked every time
        Waiting.Until(() => passed >= 2, () => {
            App.RunFrames(1, frame);
            foreach (var one in Scene.FindAll<AutoSmoothPosition>()) {
                var way = one.Transform.Position - Hero;
                // Speed along x is the way since the last frame divided by its length: 0.05 m in
                // 1/30 s is 1.5 m/s. Whoever is seen for the first time has no earlier offset and
                // is left out.
                if (MathF.Abs(way.X) < 3 && last.TryGetValue(one, out float x)) fastest = MathF.Max(fastest, MathF.Abs(way.X - x) / frame);
                last[one] = way.X;
                if (way.X is > -3 and < -2) ahead.Add(one);                     // whoever was nearer stood where she came
                if (!ahead.Contains(one)) continue;
                least = MathF.Min(least, new Vector2(way.X, way.Z).Length());
                // Remove is true only for somebody who was noted ahead, so each approach counts
                // once.
                if (way.X is > 1 and < 3 && ahead.Remove(one)) passed++;
            }
        }, "somebody comes by");
        Assert.True(least > 0.7f, $"somebody comes as near as {least} m");
        Assert.True(fastest < 3, $"somebody comes by at {fastest} m/s");
        run.End();
    }

    /// <summary>Also when that was asked before there was a body; and another skin is another body.</summary>
    [Fact]
    public void Everybody_moves_as_fast_as_he_was_asked_to() {
        run.Start();
        // The pace is asked for right after the figure is made, before its body can be relied on
        // to be there.
        Do("walker = figure.make { skin = 'fair', head = 'head_fair' } walker:play('Walking', 0.5)");
        // Reads the parameter from the body itself: that the walker remembers 0.5 isn't enough, it
        // has to arrive there.
        const string isSlow = "walker.isReady and walker.visual:GetParameter_Float(Animator.idOf 'Pace') == 0.5";
        Until(isSlow);
        // The new skin brings a new body that knows nothing of the pace, so it has to be told
        // again.
        Do("walker:wear('skin', 'dark')");
        Until(isSlow);
        Do("walker:close()");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>The weather of a new evening stays until that of the town changes, whatever hour she chooses.</summary>
    [Fact]
    public void Another_hour_brings_no_other_weather() {
        run.Start();
        // A plain table plays the town, with another weather than she has: "mist" if it rains,
        // else "rain". Following it and choosing the night must leave her weather alone. Only a
        // change in the table itself, to "storm" further down, may bring a new one.
        Do("""
            menu.onStart()
            before, town = day.weather, { Hour = 18, IsShared = false }
            town.Weather = before == "rain" and "mist" or "rain"
            day.follow(town)
            day.goOn(true)
            day.chooseTime(5)                           -- night
            """);
        // Ten frames of 0.1 s give the weather a second in which it could wrongly change.
        App.RunFrames(10, 0.1f);
        Holds("day.hour == 22", "day.weather == before");
        Do("town.Weather = 'storm'");
        Soon("day.weather == 'storm'");
        run.End();
    }

    [Fact]
    public void Between_two_walls_that_are_too_close_she_stands_still() {
        run.Start();
        Do($"menu.onStart() hero.stand({Quay}, 0)");
        // The walls are 0.4 thick with their middles at z 1.6 and 2.44, so their faces are at 1.8
        // and 2.24. That leaves 0.44 between them, and she can be pushed to and fro.
        foreach (float side in (ReadOnlySpan<float>)[-0.4f, 0.44f]) {
            var wall = new SceneObject("wall") { Layer = UT_Layer.ID_SCENEOBJECT };
            wall.Transform.Position = new(8, 2, 2 + side);
            wall.Add<BoxCollider>().Size = new(2, 3, 0.4f);
        }
        // Rounded to millimetres, so that a smaller tremble doesn't count as a step.
        const string where = "('%.3f %.3f'):format(hero.x, hero.z)";
        Do($"at, since = {where}, Time.game");
        // The function begins its clock anew whenever the text has changed and is true after more
        // than a second without a change.
        Soon($"(function() if at ~= {where} then at, since = {where}, Time.game end return Time.game - since > 1 end)()", "she stands still");
        run.End();
    }

    /// <summary>Else the best pictures keep a fast machine busy with frames that nobody sees.</summary>
    [Fact]
    public void No_grade_of_the_picture_has_frames_without_end() {
        run.Start();
        for (int grade = 1; grade <= 5; grade++) {
            Do($"quality.choose({grade})");
            // Either limit is enough: a frame rate of its own or the wait for the screen.
            Assert.True(App.FrameRate > 0 || Gpu.VerticalSync > 0, $"grade {grade}");
        }
        run.End();
    }

    /// <summary>
    /// A key that goes down and up within one frame throws a stone; and a frame as long as a fall ends it in the water, not on the ground below.
    /// </summary>
    [Fact]
    public void On_a_slow_machine_a_tap_throws_and_the_sea_stops_a_fall() {
        run.Start();
        Do($"menu.onStart() hero.stand({EdgeOfThePier}, 90) eye.turnTo(90)");
        Until("keys.leads", "she is led");
        Scene.Find<LC_Parabola>()!.endPos = Hero;           // the aim before was at her feet
        // Both come before the next frame, so no frame ever sees the key held. The throw has to
        // follow from its having gone down and up.
        SimulatedInput.Press(Key.Q);
        SimulatedInput.Release(Key.Q);
        App.RunFrames(3, 0.1f);
        Assert.Equal([false, "Throw", true], Ask("stones.isAiming, hero.act, eye.aside > 0"));       // her back doesn't hide how it flies
        SimulatedInput.Press(Key.W);
        // Three long frames take her towards the edge but not over it, so the fall below begins
        // with the jump.
        App.RunFrames(3, 0.25f);
        Assert.True(Hero.Y > 1, "she walks off the pier");
        SimulatedInput.Press(Key.Space);
        float lowest = 2;
        for (int i = 0; i < 12; i++) {
            // The height is looked at after each long frame, 3 s in all, as she is brought back
            // later and the end alone would tell nothing.
            App.RunFrames(1, 0.25f);
            lowest = MathF.Min(lowest, Hero.Y);
        }
        SimulatedInput.Release(Key.Space);
        SimulatedInput.Release(Key.W);
        // She sinks a little below the surface at most. Had the long frame carried her through the
        // water, the lowest would be that of the ground.
        Assert.InRange(lowest, -1.1f, -0.5f);
        Until("hero.y > 1", "the sea has brought her back");
        Do($"hero.stand({EdgeOfThePier}, 140) eye.turnTo(140)");
        Until("eye.yaw == 140", "she looks at the sea");
        SimulatedInput.Press(Key.Q);
        App.RunFrames(3);
        // The ring hangs below the transform that the parabola moves to where the throw would end,
        // and it shows only while Q is held.
        var ring = Scene.Find<LC_Parabola>()!.m_kRangeGfxTrans!.SceneObject.GetBelow<SkillIndicatorCom>()!;
        Assert.InRange(ring.Transform.Position.Y, -0.1f, 0.6f);         // where a stone will land is seen on the water
        SimulatedInput.Release(Key.Q);
        run.End();
    }

    /// <summary>Who walks by the arrows doesn't turn the view with them, and who opens the bag with Tab finds it on the page where it was.</summary>
    [Fact]
    public void A_fixed_key_with_another_action_does_only_that() {
        run.Start();
        Do($"menu.onStart() hero.stand({Quay}, 0) eye.turnTo(0)");
        InputSystemManager.Instance.SetBinding("MoveLeft", "<Keyboard>/left");
        InputSystemManager.Instance.SetBinding("Bag", "<Keyboard>/tab");
        // The bindings were changed in the manager, so the scripts have to read them again before
        // the keys are pressed.
        Do("keys.refresh()");
        Until("keys.leads", "she is led");
        App.RunFrames(1);
        SimulatedInput.Press(Key.Left);
        App.RunFrames(12, 0.05f);
        // She has gone left, and in the 12 * 0.05 = 0.6 s the arrow hasn't counted as a touch of
        // the view.
        Holds("hero.x < 7", "eye.untouched > 0.5");
        SimulatedInput.Release(Key.Left);
        SimulatedInput.Press(Key.Tab);
        App.RunFrames(1);
        // Asked right after the single frame in which Tab went down; only the action that it was
        // bound to may have seen it.
        Holds("keys.went 'Bag'", "not keys.went 'NextPage'");
        SimulatedInput.Release(Key.Tab);
        run.End();
    }

    /// <summary>Many in the town are asked by turns; some of them go just then, and others come.</summary>
    [Fact]
    public void Turns_go_on_while_those_asked_come_and_go() {
        run.Start();
        // Fifty begin with lives of 0 to 6. Whoever runs out is removed in the middle of a round
        // and brings two others, and above 200 the first ones go. After 500 rounds there must have
        // been more questions than one in four rounds for as many as are left: with 200 left, more
        // than 25000. Waking somebody who was removed mustn't bring him back.
        Assert.Equal([true], LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("""
            local all, asked = require("bay.turns").new(4), 0
            local function come() all:add { life = #all.all % 7 } end
            for _ = 1, 50 do come() end
            for _ = 1, 500 do
                all:each(0.1, function(one)
                    asked, one.life = asked + 1, one.life - 1
                    if one.life < 0 then all:remove(one) come() come() end
                    return one.life % 2 == 0
                end)
                while #all.all > 200 do all:remove(all.all[1]) end
            end
            local gone = all.all[1]
            all:remove(gone)
            all:wake(gone)
            all:each(0.1, function(one) assert(one ~= gone) end)
            return asked > 500 * #all.all / 4
            """));
        run.End();
    }

    [Fact]
    public void Nothing_of_closed_pages_stays() {
        run.Start();
        var env = LA_LuaManager.Instance.GetLuaGlobalEnv()!;
        // Collects first, so that what the start left behind isn't counted as held.
        env.FullGc();
        int before = env.Translator.Count;
        env.DoString("""
            local ui = require 'bay.ui'
            local page = ui.canvas('Page', 1)
            for _ = 1, 5000 do ui.text(page.transform, 'skip', 20, 0, 0, 100, ui.paper).sceneObject:destroyNow() end
            page.sceneObject:destroyNow()
            """);
        env.FullGc();
        // 5000 labels were made and destroyed. If Lua still held one object for each, the count
        // would grow by far more than the 2000 that are allowed.
        Assert.InRange(env.Translator.Count, 0, before + 2000);
        run.End();
    }

    /// <summary>Earlier versions kept on the machine what lies with the town now.</summary>
    [Fact]
    public void What_she_had_before_the_town_kept_it_comes_along_once() {
        run.Start();
        // What an earlier version left in the settings. The number below zero has to arrive as
        // none, not as a debt.
        Settings.SetInt("bag.Pearl", 3);
        Settings.SetInt("bag.Rope", -2);
        Settings.SetInt("task.Five stars", 1);
        Settings.SetText("look hat", "cap_red");
        string town = Path.Combine(Folders.Persistent, "town.json");
        run.End();
        // Without its file the town knows nothing of her, so the next start has to take these
        // settings over.
        File.Delete(town);
        // The second start finds the settings and the new file together. If they were taken over
        // once more, she would have 6 pearls instead of 3.
        for (int times = 0; times < 2; times++) {
            run.Start();
            Until("deeds.has 'Pearl' == 3 and deeds.has 'Rope' == 0 and deeds.get 'task Five stars' == 1 and hero.figure.look.hat == 'cap_red'");
            run.End();
        }
        Assert.Empty(run.Errors);
    }

    /// <summary>Whoever brushes past barrels and rails stays on the ground, and no way leads onto a roof that meets a terrace.</summary>
    [Fact]
    public void She_climbs_nothing_without_a_jump() {
        run.Start();
        // walk pushes her one way for 45 steps of 1/30 s and fails at the first step where isWrong
        // holds. Barrels mustn't lift her above 1.7. On the bridge she mustn't get more than 1.1
        // from its middle, on the stairs not more than 1.5. A rock tilted by 44 degrees leads her
        // above 3 and one by 54 doesn't, which keeps her in step with the map of ways. At last the
        // map is asked itself: its way must end below 5 instead of on a roof, and it has to lead
        // into the old tower.
        Do("""
            hero.passPeople {}
            local function walk(x, y, z, angle, isWrong)
                hero.stand(x, y, z, 0)
                for _ = 1, 45 do
                    hero.move(1 / 30, math.sin(angle), math.cos(angle), false, false, false)
                    local at = ('from %.2f, %.2f towards %.1f she comes to %.2f, %.2f, %.2f'):format(x, z, angle, hero.x, hero.y, hero.z)
                    assert(not isWrong(), at)
                end
            end
            for _, barrel in ipairs { { -2.6, 2.6 }, { -3.4, 3 } } do
                for aside = -0.5, 0.5, 0.1 do
                    for angle = 0, 6, 0.5 do
                        local x, z = barrel[1] - 2 * math.sin(angle) + aside * math.cos(angle), barrel[2] - 2 * math.cos(angle) - aside * math.sin(angle)
                        if z < 4 and z > 0.5 and x < -2 and x > -5 then walk(x, 1.25, z, angle, function() return hero.y > 1.7 end) end
                    end
                end
            end
            local s, c = math.sin(math.rad(32)), math.cos(math.rad(32))          -- the bridge lies askew
            for along = 1, 15 do
                for angle = -1.4, 1.4, 0.2 do
                    walk(18.2 + along * s, 5.3, 24.6 + along * c, math.rad(32) + angle, function()
                        local x, z = hero.x - 18.2, hero.z - 24.6
                        local far = x * s + z * c
                        return far > 0.5 and far < 15.5 and math.abs(x * c - z * s) > 1.1
                    end)
                end
            end
            for number = 0, 9 do                                                 -- of the stairs, each from its middle
                for angle = 0, 6.2, 0.4 do
                    walk(1.5, 1.6 + number * 0.35, 6.75 + number * 0.5, angle, function()
                        return hero.z > 6.5 and hero.z < 11.5 and math.abs(hero.x - 1.5) > 1.5
                    end)
                end
            end
            local rock = SceneObject 'Rock'                                      -- on the quay; she goes up as steeply as the map of ways
            rock.layer = UT_Layer.ID_GROUND
            rock:add(BoxCollider).size = { 6, 6, 6 }
            for _, steep in ipairs { 44, 54 } do
                local s, c = math.sin(math.rad(steep)), math.cos(math.rad(steep))
                rock.transform.position, rock.transform.eulerAngles = { 1 + 3 * c + 3 * s, 1.2 + 3 * s - 3 * c, 2 }, { 0, 0, steep }
                local highest = 0
                walk(0, 1.3, 2, math.pi / 2, function() highest = math.max(highest, hero.y) end)
                assert((highest > 3) == (steep == 44), ('%d degrees lead up to %.2f'):format(steep, highest))
            end
            rock:destroyNow()
            local isThere, _, y = TqSpace.FindReachable(Vector3(2, 1.25, 2), Vector3(9.5, 5.6, 9), 150)
            assert(isThere and y < 5, 'a way leads up to ' .. y)
            assert(TqSpace.FindReachable(Vector3(-309, 87, 492.5), Vector3(-318, 87.8, 510), 150), 'no way leads into the old tower')
            """);
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>They go straight from place to place: the town knows no stairs, and her game lifts nobody by more than a step.</summary>
    [Fact]
    public void Whoever_lives_there_walks_on_the_ground() {
        run.Start();
        // Until the ground is there, below gives nil, and the checks that follow would fail for a
        // reason that isn't theirs.
        Until("ground.below(-34, 3, 8, 60) ~= nil", "there is ground beside the town");
        foreach (var one in global::Bay.Folk.ReadAll((string)Ask("Asset.load('people/town', TextAsset).text")[0]!))
            for (int i = 0; i < one.Way.Count && MathF.Abs(one.Way[i].X) < 60; i++) {
                // Whoever has errands doesn't go straight from place to place, so only his places
                // are checked: from and to are the same then. The last place of a way is treated
                // like that, too.
                var next = one.HasErrands || i + 1 == one.Way.Count ? one.Way[i] : one.Way[i + 1];
                for (int part = 0; part < 30; part++) {
                    var at = Vector3.Lerp(one.Way[i], next, part / 30f);
                    // Looks for ground from one step above the line downwards. Where there is
                    // none, 99 takes its place and the check fails with the place in its message,
                    // not with an error in Lua.
                    Assert.True(Is(FormattableString.Invariant($"math.abs((ground.below({at.X}, {at.Y} + ground.step, {at.Z}, 60) or 99) - {at.Y}) < 0.4")),
                        $"the {one.Who} comes to {at}");
                }
            }
        // Nor does he stop within a step of the long stairs: the town knows only their slope.
        Assert.InRange(Convert.ToSingle(Do("""
            local still = { add = function() end }
            local town = { Who = "porter", Which = 1, X = 1.5, Y = 1.3, Z = 7, Face = 0, Changes = 0, Waved = still, Dressed = still }
            local one, most = person.new(town, nil, {}), 0
            for i = 1, 40 do
                town.Z, town.Speed, town.Changes = town.Z + 0.07, i % 2, i
                town.Y = 1.3 + (town.Z - 6.3) * 0.74
                one:update(1)
                if i % 2 == 0 then most = math.max(most, math.abs(ground.below(1.5, one.goal.y + 0.4, town.Z, 2) - one.goal.y)) end
            end
            -- Greeted in the middle of a step he waves as soon as he stands.
            town.Speed, town.Changes = 1, 41
            one:update(0.1)
            one:wave()
            town.Changes = 42
            one:update(0.1)
            assert(one.figure.state == "Walking")
            town.Speed, town.Changes = 0, 43
            one:update(0.1)
            assert(one.figure.state == "Wave", "he stands and does nothing")
            return most
            """)[0]), 0, 0.02f);
        run.End();
    }

    /// <summary>The lanterns of wishes come later than the map of ways, which doesn't know them.</summary>
    [Fact]
    public void Nobody_runs_an_errand_under_the_bell_or_through_the_foot_of_a_lantern() {
        run.Start();
        // These two stand there from the beginning, so the map of ways has to leave them out. The
        // lanterns further down can't be asked about in this way.
        Holds("not TqSpace.IsWalkable(Scene.findObject('Bell post').transform.position)",
            "not TqSpace.IsWalkable(Scene.findObject('Mirror').transform.position)");
        string text = (string)Ask("Asset.load('people/town', TextAsset).text")[0]!;
        // The spaces belong to it: a line of the asset counts as a lantern only when it is
        // indented like this, and what follows are its three coordinates.
        const string lantern = "    lantern  ";
        Vector3[] feet = [.. text.Split('\n').Where(static line => line.StartsWith(lantern, StringComparison.Ordinal)).Select(static line => {
            string[] words = line[lantern.Length..].Split(' ');
            return new Vector3([.. words.Select(static number => float.Parse(number, CultureInfo.InvariantCulture))]);
        })];
        // If the form of the asset changed and no line matched, the check below would hold for
        // nothing. The count prevents that.
        Assert.Equal(12, feet.Length);
        // Takes the places of each errand runner in pairs, both there and back, as a way back may
        // run elsewhere.
        foreach (var one in global::Bay.Folk.ReadAll(text).Where(one => one.HasErrands))
            foreach (var (from, goal) in one.Way.SelectMany(from => one.Way.Where(goal => goal != from).Select(goal => (from, goal)))) {
                var way = Client.Bay.TownWorld.Ways!.Find(from, goal);
                Assert.True(way != null, $"there is no way for the {one.Who} from {from} to {goal}");
                for (int i = 1; i < way.Count; i++)
                    for (int part = 0; part < 20; part++) {
                        // Twenty points on each leg, since a leg may pass a lantern though both of
                        // its ends are far from it.
                        var at = Vector3.Lerp(way[i - 1], way[i], part / 20f);
                        Assert.True(feet.All(foot => Vector3.Distance(foot, at) > 0.4),
                            $"the {one.Who} comes to {at} on the way from {from} to {goal}");
                    }
            }
        run.End();
    }

    /// <summary>Where quay, pier and mole end she stops with both boots on them, also after a jump.</summary>
    [Fact]
    public void Nobody_stands_on_air_above_the_sea() {
        run.Start();
        // With the ground below the sea loaded, it is told from the planks by height alone: the
        // rays in the walk reach only 1 m down.
        Until("ground.below(-25, 1, -3, 60) and ground.below(19, 1, -3, 60) and ground.below(-68, 1, -84, 60) and ground.below(70, 1, -84, 60) ~= nil",
            "the ground lies below the sea");
        // walk pushes her over an edge for 12 steps, lets her stand for 6, and then looks down 0.1
        // m further on the way she went, at two points 0.12 apart. If neither ray meets anything,
        // the tips of her boots are in the air. Each failure is a line of the text that comes
        // back, so one run shows them together, and "" means that there was none.
        Assert.Equal("", Do("""
            local out = {}
            hero.passPeople {}
            hero.passCrowd({}, 0, 0)
            local function walk(x, z, dx, dz)
                assert(hero.stand(x, 1.3, z, 0))
                for number = 1, 18 do hero.move(1 / 30, number < 13 and dx or 0, number < 13 and dz or 0, false, false, false) end
                local isOn = false
                for along = -0.06, 0.06, 0.12 do        -- one may lie between two planks
                    local from = Vector3(hero.x + dx * 0.1 + dz * along, hero.y + 0.4, hero.z + dz * 0.1 + dx * along)
                    isOn = isOn or Physics.hit(Ray(from, Vector3(0, -1, 0)), 1) ~= nil
                end
                if not isOn then out[#out + 1] = ('from %.2f, %.2f she comes to %.3f, %.2f, %.3f'):format(x, z, hero.x, hero.y, hero.z) end
            end
            for _, z in ipairs { 0.8, -0.06 } do for x = -25, 19, 1.3 do walk(x, z, 0, -1) end end
            for z = 1, 11, 1.3 do walk(18.8, z, 1, 0) end
            for z = -23, -1, 0.7 do for side = -1, 1, 2 do walk(2 + side * 0.5, z, side, 0) end end
            walk(2, -23, 0, -1)
            for x = -68, 70, 5.3 do walk(x, -86.5, 0, 1) end
            return table.concat(out, '\n')
            """)[0]);
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Posts of the pier, a trestle and a rail; but a crate does.</summary>
    [Fact]
    public void Nothing_bears_her_that_is_narrower_than_she_is() {
        run.Start();
        // She is put on top of each thing and left alone for 30 steps, one second. The crate comes
        // second in the list and is the only one that may bear her. From the others she has to
        // come down by at least 0.4, yet stay above 1, so that she ends beside them and not in the
        // sea.
        Assert.Equal("", Do("""
            local out = {}
            hero.passPeople {}
            hero.passCrowd({}, 0, 0)
            local posts = { { 3.4, 2, -18 }, { 0.6, 2, -23 }, { 0.6, 2, -13 }, { 3.4, 2.14, -23 }, { 6, 2.3, 0.3 } }
            local rail, crate = { 20, 6.1, 29.8 }, { -1.4, 2.2, 2.9 }
            for number, top in ipairs { rail, crate, table.unpack(posts) } do
                assert(hero.stand(top[1], top[2], top[3], 0))
                local high, bears = hero.y, number == 2
                for _ = 1, 30 do hero.move(1 / 30, 0, 0, false, false, false) end
                local isRight = (hero.y > high - 0.4) == bears and hero.y > 1
                if not isRight then out[#out + 1] = ('from %.1f, %.1f she comes to %.1f, %.1f, %.1f'):format(top[1], top[3], hero.x, hero.y, hero.z) end
            end
            return table.concat(out, '\n')
            """)[0]);
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Up to everything that stands in the town, from all sides, also past its middle: a post is narrower than she is.</summary>
    [Fact]
    public void She_stands_in_nothing_that_is_solid() {
        run.Start();
        // Only what is solid and has its middle within the town; the slopes around it are left
        // out.
        var stands = Scene.FindAll<MeshCollider>()
            .Where(static one => one.SceneObject.Layer == UT_Layer.ID_SCENEOBJECT && one.Bounds.Centre is { X: > -28 and < 30, Z: > -22 and < 42 });
        // Writes a Lua table for each: name, middle, foot, and how far away she sets out. That is
        // half its width, 5 at most, and 0.8 more, so that she begins outside of it.
        string all = string.Join(", ", stands.Select(static one => FormattableString.Invariant(
            $"{{ '{one.SceneObject.Name}', {one.Bounds.Centre.X}, {one.Bounds.Min.Y}, {one.Bounds.Centre.Z}, {MathF.Min(one.Bounds.Extents.X, 5) + 0.8f} }}")));
        // With two dollar signs only double braces are filled in, and the single ones of Lua stay.
        // She walks at each thing from ten sides, straight at it and 0.17 to either side, for 1.5
        // s. Then a ball of 0.15 at 1 m above her feet may touch nothing solid. Starts that aren't
        // walkable, or where she would stand at another height, are passed over.
        Assert.Equal("", Do($$"""
            local core, out = Probe.sphere(0.15), {}
            hero.passPeople {}
            for _, one in ipairs { {{all}} } do
                local name, x, y, z, far = table.unpack(one)
                for side = 0, 5.8, 0.6 do
                    for _, aside in ipairs { -0.17, 0, 0.17 } do
                        local s, c = math.sin(side), math.cos(side)
                        local fromX, fromZ = x + s * far + c * aside, z + c * far - s * aside
                        if TqSpace.IsWalkable(Vector3(fromX, y, fromZ)) and hero.stand(fromX, y + 0.5, fromZ, 0) and math.abs(hero.y - y) < 0.7 then
                            for _ = 1, 45 do hero.move(1 / 30, -s, -c, false, false, false) end
                            local met = Physics.overlap(core, Vector3(hero.x, hero.y + 1, hero.z), UT_Layer.MASK_SCENEOBJECT, false, 1)[1]
                            if met then out[#out + 1] = ('%s: at %.2f, %.2f, %.2f she stands in %s'):format(name, hero.x, hero.y, hero.z, met.name) end
                        end
                    end
                end
            end
            return table.concat(out, '\n')
            """)[0]);
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void Nobody_stops_her_and_no_house_takes_the_camera_in_or_pushes_it_into_her() {
        run.Start();
        // Somebody is put 3 m before her, right on the way that she walks next.
        Do("hero.passPeople { { x = hero.x, y = hero.y, z = hero.z + 3 } }");
        Press(Key.Enter);
        WalkTo("hero.z > -5");

        Do($"hero.stand({BeforeADoor}, 180) eye.turnTo(180)");          // and looks away from it
        Assert.False(StaysHidden(static () => IsHidden(Hero)), "a house hides her");
        // Measured from 1.45 above her feet, about her head, as the camera could be far from her
        // feet and still too close to that.
        Assert.True(Vector3.Distance(Hero + new Vector3(0, 1.45f, 0), Camera.Main!.Transform.Position) > 1.8f, "it is too close to her");
        Assert.InRange(Camera.Main.Transform.EulerAngles.X, 0, 50);                  // nobody looks down on her head

        // Round the lighthouse, which is behind her all at once: the camera comes round before it is pushed into her.
        foreach (string from in (ReadOnlySpan<string>)["26.73, 6.2, 41.01, 335", "26.35, 6.2, 40.94, 345", "25.84, 6.2, 41.95, 358"]) {
            // Each text holds the place and the direction together, just as hero.stand takes them.
            Do($"hero.stand({from}) eye.turnTo(hero.face, 4)");
            App.RunFrames(20, 1 / 30f);
            foreach (var key in (ReadOnlySpan<Key>)[Key.W, Key.D]) {
                SimulatedInput.Press(key);
                // One second for each key, looked at in every frame: a camera that is pushed into
                // her for just a moment would be missed at the end.
                for (int i = 0; i < 30; i++) {
                    App.RunFrames(1, 1 / 30f);
                    Assert.True(Is("eye.shown.away > 1.2"), $"from {from} she isn't seen at {Hero}");
                }
                SimulatedInput.Release(key);
            }
        }

        // Down the upper stairs, and back between their wall and a house: there it comes after her.
        Do($"hero.stand({UpperStairs}, 270) eye.turnTo(270, 4) ways.go(Vector3({Bridge}))");
        int unseen = 0;
        Waiting.Until(static () => Is("#ways.points() == 0"), () => {
            App.RunFrames(1, 1 / 30f);
            // Counts frames in which the camera is nearer than 1.2. At 30 frames a second the ten
            // that are allowed are a third of a second.
            if (Is("eye.shown.away < 1.2")) unseen++;
        }, "she has come round the stairs");
        Assert.InRange(unseen, 0, 10);                  // somebody may have pushed her to a wall

        // Between the lower stairs and the tea house the view stays as the player has turned it, and she in the picture.
        foreach (var (z, key) in (ReadOnlySpan<(string, Key)>)[("8", Key.Left), ("8", Key.Right), ("9.5", Key.Left)]) {
            Do($"hero.stand(4.2, 1.5, {z}, 0) eye.turnTo(0, 4)");
            StaysTurned($"at {z}", key, 20);
        }

        // Below the bridge, by whoever looks straight down and goes on turning the view.
        foreach (int yaw in (ReadOnlySpan<int>)[45, 90, 315]) {
            // Back to the pier each time, so that no round begins with the view that the last one
            // ended with.
            Do($"hero.stand({Pier}, 0) eye.turnTo(nil, 4)");
            SoonRests();
            Do($"hero.put({BelowTheBridge}) eye.turnTo({yaw}, 70)");
            // The turn stands in the condition for what it does: the view goes on turning whenever
            // this is asked, and the distance after "or" decides.
            Soon("eye.turn(0.1, 0, 0) or eye.shown.away > 2", $"she is in the picture again, from {yaw} degrees");
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void Everybody_near_is_heard_and_another_skin_may_come_before_the_last_hat() {
        run.Start();
        // Counts voices on figures only, and not those on or below her: her own steps would prove
        // nothing about the others.
        Assert.True(App.RunUntil(static () => Scene.FindAll<SoundObject>().Count(static one =>
            one.SceneObject.Get<RD_VisibleBase>() != null && !IsBelow(one.Transform, Scene.FindObject("Hero")!.Transform)) > 3), "hardly anybody is heard");

        foreach (string skin in (ReadOnlySpan<string>)["tan", "dark", "fair"]) {
            Do($"hero.figure:wear('hat', 'cap_red') hero.figure:wear('skin', '{skin}')");
            // Two frames may be too few for a body to load, so the hat goes and the next skin
            // comes while the last ones are still on their way.
            App.RunFrames(2);
            Do("hero.figure:wear('hat', nil)");
        }
        // Whatever order they arrived in, a whole figure has to be left at the end.
        Until("hero.figure.isReady and hero.figure.visual ~= nil", "she is seen");
        Do("things.ring()");
        Until("Scene.findObject('Bell').transform.localEulerAngles.x ~= 0", "the bell rings for everybody");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>
    /// Clicks on one after the other, from one side after the other: if nobody else is beside him there, the answer is he, or something that stands
    /// before him.
    /// </summary>
    [Fact]
    public void A_click_means_who_is_seen_there_and_a_journey_ends_whatever_she_was_bound_for() {
        run.Start();
        // Face puts her 7 m from somebody, on the given side and looking at him, and is false
        // where she can't stand. PlaceOf gives where he is on the screen, 0.8 above his feet, and
        // whether nothing hides him and nobody else is near him in the picture. It also clears
        // Meant. The functions that would send her off only note what the click meant: "" for a
        // place, a name for a person. Restore puts the real ones back for the end of the test.
        Do("""
            menu.onStart()
            local travel, follow, go = coast.travel, ways.follow, ways.go
            coast.travel = function() end               -- the sign of a boat may hang before somebody
            function Face(who, side)
                local at, round = evening.places[who], math.rad(side)
                local from = Vector3(at.x - 7 * math.sin(round), at.y, at.z - 7 * math.cos(round))
                local isThere, x, y, z = TqSpace.FindReachable(Vector3(at.x, at.y, at.z), from, 2)
                eye.turnTo(side, 10, 6)
                return isThere and math.abs(y - at.y) < 0.8 and hero.stand(x, y + 0.3, z, side)
            end
            function PlaceOf(who)
                local at = evening.places[who]
                local on, isFree = Camera.main:worldToScreen { at.x, at.y + 0.8, at.z }, not select(3, sight.find(at.body))
                for other, there in pairs(evening.places) do
                    local before = Camera.main:worldToScreen { there.x, there.y + 0.8, there.z }
                    if other ~= who and before.z > 0 and math.abs(before.x - on.x) < Screen.height * 1.5 / before.z then isFree = false end
                end
                Meant = nil
                return on.x, on.y, isFree
            end
            ways.go = function() Meant = "" return true end
            ways.follow = function(where) for who, at in pairs(evening.places) do if where() == at then Meant = who end end return true end
            function Restore() ways.follow, ways.go, coast.travel = follow, go, travel end
            """);
        Until("people.isWhole()");
        string[] all = ["child", "fisher", "friend", "gardener", "keeper", "neighbour", "porter", "sailor"];
        int quick = 0, slow = 0, tries = 0;
        Waiting.Until(() => quick > 1 && slow > 1, () => {
            // Goes through the eight names from one side before it takes the next, 50 degrees on:
            // try 17 gives side 2 and number 1, the fisher from 100 degrees.
            var (side, number) = Math.DivRem(tries++, all.Length);
            string who = all[number];
            // Whoever isn't there, can't be faced or doesn't let the picture come to rest is tried
            // again from another side later.
            if (!Is($"evening.places.{who} ~= nil and Face('{who}', {side * 50 % 360})") || !Rests(5)) return;
            var at = Ask($"PlaceOf '{who}'");
            if (at[2] is false) return;                 // a house hides him, or somebody else is near, and may be meant
            // Begins with a quick click and takes a slow one whenever there were fewer of those,
            // so both kinds get their two.
            bool isSlow = slow < quick;
            SimulatedInput.MoveMouse(Convert.ToSingle(at[0]), Convert.ToSingle(at[1]));
            SimulatedInput.Press(Key.MouseLeft);
            if (isSlow) App.RunFrames(50);              // he may walk on meanwhile
            SimulatedInput.Release(Key.MouseLeft);
            App.RunFrames(3);
            string? meant = Ask("Meant")[0] as string;
            // No answer or a mere place is allowed, as something may stand before him. Another
            // person is not.
            Assert.True(meant is null or "" || meant == who, $"a click on the {who} means the {meant}");
            if (meant != who) return;
            if (isSlow) slow++;
            else quick++;
        }, "quick clicks and slow ones have meant somebody");

        // The visit comes first and is still under way when she travels. At the cove nothing of it
        // may be left that leads her on.
        Do("Restore() evening.visit(folk.of.porter) coast.travel 'cove'");
        Until("not coast.isAway()");
        var there = Hero;
        App.RunFrames(120);
        // 120 frames without a key: if she still followed the porter, she would have left by now.
        Assert.InRange(Vector3.Distance(there, Hero), 0, 0.1f);
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>She goes round him, and greets him, where he is seen. Those who are farther away are looked at in every fourth frame.</summary>
    [Fact]
    public void After_a_slow_frame_whoever_stands_is_where_he_is_seen() {
        run.Start();
        // Astray compares where the evening has somebody with where his body is seen, and allows
        // 0.1 m. Only those count who have moved less than a millimetre since the last call, for
        // whoever walks may be a little ahead. Seen keeps the places for the next call, so the
        // first call finds nobody.
        Do("""
            menu.onStart()
            Seen = {}
            function Astray()
                for who, at in pairs(evening.places) do
                    local before, now = Seen[who], at.body.object.transform.position
                    Seen[who] = now
                    local isStill = before and (before.x - now.x) ^ 2 + (before.z - now.z) ^ 2 < 1e-6
                    if isStill and (at.x - now.x) ^ 2 + (at.z - now.z) ^ 2 > 0.01 then
                        return ('the %s is at %.1f %.1f, and seen at %.1f %.1f'):format(who, at.x, at.z, now.x, now.z)
                    end
                end
                return ''
            end
            """);
        Until("people.isWhole()");
        for (int i = 0; i < 60; i++) {
            // One frame of a whole second, followed by short ones in which everybody has to be put
            // right again.
            App.RunFrames(1, 1);
            App.RunFrames(10, 0.05f);
            // The answer is dropped: this call only notes where they are.
            Do("Astray()");
            // Eight frames are two turns for those who are looked at in every fourth.
            App.RunFrames(8, 0.05f);
            Assert.Equal("", Ask("Astray()")[0]);
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Whoever looks for a while at the map taps where somebody was; and beside a mark there are places, too.</summary>
    [Fact]
    public void A_mark_on_the_map_means_him_wherever_he_has_gone() {
        run.Start();
        // The real visit still runs, but the function that tells where she is bound for is kept in
        // Where. IsAlone wants her at least 8 m and the others at least 6 m from the porter, so
        // that his mark lies just where he is.
        Do("""
            menu.onStart()
            local visit = sight.visit
            sight.visit = function(where) Where = where return visit(where) end
            function IsAlone()                          -- in a crowd his mark moves aside
                local at = evening.places.porter
                if not at or (hero.x - at.x) ^ 2 + (hero.z - at.z) ^ 2 < 8 ^ 2 then return false end
                for _, other in pairs(evening.places) do if other ~= at and (other.x - at.x) ^ 2 + (other.z - at.z) ^ 2 < 6 ^ 2 then return false end end
                return true
            end
            """);
        // First a click beside the mark, which must mean the place, then one on it, which must
        // mean him.
        foreach (bool isHe in (ReadOnlySpan<bool>)[false, true]) {
            Soon("IsAlone()", "the porter is alone");
            Do("map.open()");
            // Walker asks Lua each time, so this keeps where he was when the map opened.
            var shown = Walker;
            Assert.True(App.RunUntil(static () => Scene.Find<CP_UIMapScroll>() is { } map && map.Transform.LocalScale.X > 0.999f), "the map doesn't open");
            var mark = OnMap(shown);
            // He has to be more than 3 m away by then, so that the old spot and the man can't be
            // taken for one another.
            Waiting.Until(() => Vector3.Distance(shown, Walker) > 3, static () => App.RunFrames(1), "he has walked on");
            SimulatedInput.Click(mark.X, isHe ? mark.Y : mark.Y - 40);          // below his name, too
            Until("not map.isOpen", "she has chosen a place");
            // Compares the tables themselves: Where has to give the very entry of the porter,
            // which moves along with him, and not a copy of his place.
            Assert.Equal([isHe], Ask("Where ~= nil and Where() == evening.places.porter"));
        }
        Assert.True(App.RunUntil(static () => Is("evening.places.porter.body.plate.speech > 0")), $"she is at {Hero}, and he at {Walker}");
        Do("coast.travel 'cove'");       // out of sight he is still somewhere
        Until("evening.places.porter == nil");
        // He is no longer among the places, yet the function from the last click has to go on
        // answering.
        Assert.True(Is("Where() ~= nil"));
        run.End();
        Assert.Empty(run.Errors);
    }

    static Vector3 Walker {
        get {
            var at = Ask("evening.places.porter.x, evening.places.porter.y, evening.places.porter.z");
            return new(Convert.ToSingle(at[0]), Convert.ToSingle(at[1]), Convert.ToSingle(at[2]));
        }
    }

    /// <summary>Where the large map has a place, in pixels of the screen.</summary>
    static Vector2 OnMap(Vector3 place) {
        var view = MapObjMgr.singleton.GetMapView(2)!;
        var content = new Vector2(view.Config.ContentWidth, view.Config.ContentHeight);
        var window = Scene.FindAll<CP_UIMapScroll>()[0].Transform.Find("Window")!;
        var from = new Vector2(view.Config.CenterOffsetX, view.Config.CenterOffsetY);
        // The map gives 0 to 1 with its middle at 0.5. Less that half and times the size, it is
        // the way from the middle: 0.75 on a width of 400 is 100 to the right.
        var at = from + (view.WorldToMiniMapUV(new Vector2(place.X, place.Z)) - new Vector2(0.5f)) * content;
        return window.ToWorld(new(at, 0)).AsVector2();
    }

    /// <summary>From the first terrace to the road below it: the stairs are on the other side of the town.</summary>
    [Fact]
    public void She_comes_to_somebody_also_by_a_way_that_leads_away_from_him_first() {
        run.Start();
        // The goal is a table that follow asks for again and again, and she has come within 1.9 of
        // it when HasCome is set. The bag is opened right after she sets out.
        Do($$"""
            menu.onStart()
            hero.stand({{FirstTerrace}}, 0)
            local there = { x = -34, y = 2.5, z = 8 }
            assert(ways.follow(function() return there end, 1.9, function() HasCome = true end))
            bag.open()
            """);
        App.RunFrames(20, 1);                           // whoever looks at her things for a while goes on afterwards
        Do("windows.close()");
        Assert.True(App.RunUntil(static () => Is("HasCome")), $"she has come no farther than {Hero}");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>A rider fills the gap between the bell and the crate: she takes another way. Where there is none, she says so.</summary>
    [Fact]
    public void Nobody_keeps_her_from_where_another_way_leads() {
        run.Start();
        // Everything is moved by hand here: one call walks up to 1000 steps of 0.04 s without a
        // frame passing, so nobody else moves meanwhile. walk ends early when she has come or when
        // something is said, and gives "" or where she got stuck. Pass puts a rider into the gap
        // on four walks and joins the answers. GivesUp begins at 8, 2 and wants both: that she
        // doesn't arrive and that the words for "no way" are said.
        Do("""
            menu.onStart()
            account.say = function(text) Said = text end
            local friend, west = { x = -4.95, y = 4.87, z = 15.3 }, { x = -12, y = 1.25, z = 4 }
            local function rider(x, z) return { x = x, y = 1.25, z = z, room = 0.95 } end

            -- Where she ends who sets out from a place while others stand in her way; "" once she has come to whom she visits.
            local function walk(x, z, to, others)
                hero.passPeople(others)
                hero.passCrowd({}, 0, 0)
                assert(hero.stand(x, 1.3, z, 0))
                local hasCome = false
                Said = nil
                ways.allow(true)
                assert(ways.follow(function() return to end, 1.9, function() hasCome = true end))
                for _ = 1, 1000 do
                    ways.update(0.04, true)
                    local toX, toZ = ways.lead(0.04, 0, 0)
                    hero.move(0.04, toX or 0, toZ or 0, false, false)
                    if hasCome or Said then break end
                end
                return hasCome and "" or ("from %.1f %.1f to %.1f %.1f  "):format(x, z, hero.x, hero.z)
            end
            function Pass()
                return walk(-2.6, 3.7, friend, { rider(-1.7, 4.5) }) .. walk(-6, 3.5, friend, { rider(-2.2, 4.2) })
                    .. walk(0.2, 4.2, west, { rider(-2.7, 4.2) }) .. walk(0.2, 4.2, west, { rider(-1.7, 4.5) })
            end
            function GivesUp() return walk(8, 2, west, {}) ~= "" and Said == words.noWay end
            """);
        Assert.Equal("", Ask("Pass()")[0]);
        // Four walls, each 1 m from where GivesUp begins. Those to the east and west are 2.4 long
        // in z and those to the north and south 2.4 in x, so they overlap at the corners and leave
        // no gap.
        foreach (var (x, z) in (ReadOnlySpan<(float, float)>)[(1, 0), (-1, 0), (0, 1), (0, -1)]) {
            var wall = new SceneObject("wall") { Layer = UT_Layer.ID_SCENEOBJECT };
            wall.Transform.Position = new(8 + x, 2, 2 + z);
            wall.Add<BoxCollider>().Size = new(0.4f + 2 * MathF.Abs(z), 3, 0.4f + 2 * MathF.Abs(x));
        }
        App.RunFrames(1);
        Assert.True(Is("GivesUp()"), "she doesn't say that she gives up");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Under the bridge and over it, on piers, stairs and terraces: wherever a way leads on, she comes to its end.</summary>
    [Fact]
    public void From_every_level_of_the_town_she_comes_to_each_far_place() {
        run.Start();
        // add looks for ground from 14 down to 0 in steps of 0.5 and notes each new height, so a
        // bridge and the ground below it are two starts, and each start goes to three goals. Walk
        // takes the next one and steps her along by hand. Starts where she can't stand, or from
        // which the map knows no way, count as done without being added to Arrived. She has come
        // if she ends within 2 m and 1.5 in height.
        Do("""
            menu.onStart()
            local goals, walks, number = { Vector3(14, 1.35, 2.4), Vector3(-17, 4.86, 13.4), Vector3(36, 1.5, 33) }, {}, 0
            local function add(x, z)
                local last
                for y = 14, 0, -0.5 do
                    local at = TqSpace.GetNearlyWalkHeight(Vector3(x, y, z), false)
                    if at > 0 and at ~= last then for _, goal in ipairs(goals) do walks[#walks + 1] = { x, at, z, goal } end end
                    last = at
                end
            end
            for x = 18.5, 36, 2 do for z = 24.5, 42, 2 do add(x, z) end end
            for x = -29.5, 18, 6 do for z = -17.5, 24, 6 do add(x, z) end end
            add(24.5, 33.5)                             -- where the boat lies, below the bridge

            -- Where a walk that ended elsewhere began and ended; "" after one that didn't, and nothing after the last. Again: the same once more, alone:
            -- while she walks nobody else moves, also who stands in her way.
            function Walk(again)
                number = again and number or number + 1
                if again then hero.passPeople {} hero.passCrowd({}, 0, 0) end
                if not walks[number] then return end
                local x, y, z, goal = table.unpack(walks[number])
                if not hero.stand(x, y, z, 0) or not ways.reaches(goal.x, goal.y, goal.z) then return "" end
                assert(ways.go(goal))
                for frame = 1, 3000 do
                    ways.update(0.04, true)
                    local toX, toZ = ways.lead(0.04, 0, 0)
                    hero.move(0.04, toX or 0, toZ or 0, false, false)
                    if not toX and frame > 5 then break end
                end
                if (hero.x - goal.x) ^ 2 + (hero.z - goal.z) ^ 2 < 4 and math.abs(hero.y - goal.y) < 1.5 then Arrived = (Arrived or 0) + 1 return "" end
                return ("%.1f %.1f %.1f to %.1f %.1f: %.1f %.1f %.1f  "):format(x, y, z, goal.x, goal.z, hero.x, hero.y, hero.z)
            end
            """);
        string lost = "";
        // Ends when Walk returns nothing, after the last start. A frame passes between two walks,
        // not during one.
        for (; Ask("Walk()") is [string end, ..]; App.RunFrames(1)) {
            // A walk that failed is done again with nobody in her way, and only what fails then as
            // well is kept.
            lost += end == "" ? end : (string)Ask("Walk(true)")[0]!;
        }
        Assert.Equal("", lost);
        // Starts that are passed over give "" as well, so without this the test could hold though
        // she walked nowhere.
        Assert.InRange(Convert.ToInt32(Ask("Arrived")[0]), 150, 1000);
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void Who_points_where_no_way_leads_is_told() {
        run.Start();
        // Point looks straight down at a place and is true only if she is told that no way leads
        // there. Said is cleared first, so an answer to an earlier place doesn't count. The rock
        // gives the ray something to meet out at sea, far from any way.
        Do("""
            menu.onStart()
            account.say = function(text) Said = text end
            local rock = SceneObject 'Rock'             -- far out at sea
            rock.transform.position = { 0, 0, -400 }
            rock:add(BoxCollider)
            function Point(x, z)
                Said = nil
                ways.point(Ray(Vector3(x, 3, z), Vector3(0, -1, 0)))
                return Said == words.noWay
            end
            """);
        App.RunFrames(1);
        Assert.Equal([false], Ask("Point(0, 0)"));
        // The ray meets the rock, so a place was meant, but none of her ways comes near it.
        Assert.Equal([true], Ask("Point(0, -400)"));
        Assert.Equal([false], Ask("Point(0, -500)"));   // where nothing is
        Do("hero.put(0, 0.5, -400)");    // no way begins there: she is brought back
        Assert.Equal([false], Ask("Point(0, 0)"));
        // -20 is on the pier or nearer to the town: she came back from -400 instead of staying in
        // the sea.
        Assert.True(App.RunUntil(static () => Hero.Z > -20), $"she is still at {Hero}");
        // To the water: she comes to the end of the quay, not to its very edge.
        Do($"hero.stand({EastOfTheQuay}, 90) ways.go(Vector3(26, 1.2, 2))");
        Until("#ways.points() == 0", "she has come there");
        // She pointed at x = 26 and stops at the end of the quay, several metres before it.
        Assert.InRange(Hero.X, 18, 19.5f);
        // Nearer to what she points at is a shore to which the way leads far round, up the stairs.
        foreach (string water in (ReadOnlySpan<string>)["28, 0, 26", "24, 0, 14", "32, -2, 22"]) {
            Do($"hero.stand(17.5, 1.35, 7, 90) ways.go(Vector3({water}))");
            Until("#ways.points() == 0", "she has come there");
            // She stays low and on the side of the quay, instead of climbing the stairs to the
            // shore that is nearer as the crow flies.
            Assert.True(Hero is { X: > 14, Y: < 2, Z: < 12 }, $"to {water} she goes to {Hero}");
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>A shell only has to be walked over; what somebody misses is taken up.</summary>
    [Fact]
    public void What_lies_there_is_hers_after_one_click_from_afar() {
        run.Start();
        // Face puts her 4 m before the thing, turns the view a little past it and notes how many
        // she has. Where gives its place on the screen, 0.15 above the ground. Has compares with
        // that note, so what she had before doesn't count.
        Do("""
            menu.onStart()
            local lying = { Shell = { x = 1.3, y = 1.4, z = -5.2 }, Rope = folk.of.sailor.lies }
            function Face(key, yaw, aside)          -- past the lantern of the pier
                local at, round = lying[key], math.rad(yaw)
                ways.stop()              -- she was still on her way to the last one
                hero.stand(at.x - 4 * math.sin(round), at.y, at.z - 4 * math.cos(round), yaw)
                eye.turnTo(yaw + aside, 20)
                Before = bag.count(key)
            end
            function Where(key)
                local at = lying[key]
                local on = Camera.main:worldToScreen { at.x, at.y + 0.15, at.z }
                return on.x, on.y
            end
            function Has(key) return bag.count(key) > Before end
            """);
        foreach (var (key, yaw, aside) in (ReadOnlySpan<(string, int, int)>)[("Shell", 0, -15), ("Rope", 90, 15)]) {
            Do($"Face('{key}', {yaw}, {aside})");
            // Where asks the camera, so the picture has to stand still, or the click would go to
            // where the thing was.
            SoonRests();
            var at = Ask($"Where '{key}'");
            SimulatedInput.Click(Convert.ToSingle(at[0]), Convert.ToSingle(at[1]));
            Assert.True(App.RunUntil(() => Is($"Has '{key}'")), $"{key} still lies there, and she is at {Hero}");
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void A_click_too_many_begins_nothing_anew() {
        run.Start();
        Do("require('bay.menu').onStart()");
        App.RunFrames(30);
        foreach (string page in (ReadOnlySpan<string>)["Settings", "Travel"]) {
            Do("require('bay.menu').open()");
            App.RunFrames(15);
            Click(page);
            // The place is kept because the second click has to go there again, though "Back" has
            // gone by then and something else may lie under the mouse.
            var back = Click("Back");
            SimulatedInput.Click(back.X, back.Y);
            App.RunFrames(15);
            // The game still runs, and the question whether to begin anew hasn't been opened by
            // the second click.
            Assert.True(App.IsStarted && Find("Begin anew") == null, $"a second click on \"Back\" of {page}");
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void Without_the_raft_the_title_goes_on() {
        run.Start();
        // Loading now gives something that stays at 0, carries an error and completes only when
        // answer is called. Both names are globals, as the snippet further down needs them.
        Do("""
            usualLoad, answer = Scene.load, nil
            Scene.load = function() return { progress = 0, error = "gone", completed = { add = function(_, call) answer = call end } } end
            """);
        App.RunFrames(30);
        Click("Who comes ashore");
        Assert.Null(Find("Who comes ashore"));          // it says how far the loading is
        // The failure is told first, and only then does loading work again, so the next click has
        // to begin a new load by itself.
        Do("answer() Scene.load = usualLoad");
        App.RunFrames(30);
        Click("Who comes ashore");
        Until("roles.isOpen", "the raft is shown when it can be loaded after all");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Whoever has gone ashore before it was loaded doesn't see it there. Whoever has another skin by now comes to it as before.</summary>
    [Fact]
    public void The_raft_is_there_for_whoever_chooses() {
        // Raises the click on the button itself, without the mouse, so it works wherever the label
        // lies.
        static void Choose() => Find("Who comes ashore")!.SceneObject.GetAbove<Button>()!.Clicked.Raise();
        run.Start();
        Choose();
        // She goes ashore in the middle of the loading. When it is finished the raft must not be
        // shown.
        Do("menu.onStart()");
        Until("roles.part() == 1", "the raft is loaded");
        Holds("not Scene.find(LC_CreateOrSelectRoleManager)");
        run.End();

        run.Start();
        Until("deeds.isKnown", "the town has told what she wears");
        Choose();
        Until("roles.isOpen", "the raft is shown");
        // Wraps the function that dresses figures, to catch the one that gets the dark skin. The
        // raft was shown before with another one, so this has to be a figure dressed anew.
        Do("""
            menu.leave()
            looks.keep('skin', 'dark')
            local dress = figure.dress
            function figure.dress(one, look)
                dress(one, look)
                if look.skin == 'dark' then Dressed = one end
            end
            """);
        Choose();
        // An open raft isn't enough: the figure in the new skin has to have loaded its body.
        Until("roles.isOpen and Dressed.isReady", "she stands there in another skin");
        Do("menu.leave()");
        Choose();
        Until("roles.isOpen", "the raft is shown once more");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>
    /// The whole text has to fit, so "Back" doesn't find a longer sentence with that word. Labels
    /// on hidden pages are left out.
    /// </summary>
    static Label? Find(string text) => Scene.FindAll<Label>().Find(label => label.SceneObject.ActiveInTree && label.Text == text);

    static Vector2 Click(string text) {
        var label = Find(text);
        Assert.True(label != null, $"nothing says \"{text}\"");
        // Aims at the middle of the label's own rectangle; the click reaches whatever lies on top
        // there.
        var at = label.Transform.ToWorld(new(label.Rect.Area.Centre, 0)).AsVector2();
        SimulatedInput.Click(at.X, at.Y);
        // Gives the page that the click opens or closes time to do so before the caller looks for
        // the next label.
        App.RunFrames(15);
        return at;
    }

    /// <summary>
    /// True also when both are the same. Climbs until it meets the unit or has no parent left;
    /// without a part or a unit it is false.
    /// </summary>
    static bool IsBelow(Transform? part, Transform? unit) {
        while (part != null && part != unit) part = part.Parent;
        return part != null;
    }

    /// <summary>
    /// Looked up anew each time: the figure is another one after each start.
    /// </summary>
    static Vector3 Hero => Scene.FindObject("Hero")!.Transform.Position;

    static void WalkTo(string there) {
        SimulatedInput.Press(Key.W);
        // The message is put together before the wait, so it names the place from which she set
        // out.
        Until(there, $"she has come from {Hero} to where {there}");
        SimulatedInput.Release(Key.W);
    }
}
