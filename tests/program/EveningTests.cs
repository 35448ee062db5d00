/*
 * Plays the story of the evening mostly by script: people ask for what they miss, she finds it and
 * greets them again, their lanterns are lit, and the last one opens the feast. Do and Is run Lua
 * in the game with the text of means in front, so its helpers can be used in any line. Keys and
 * clicks are simulated where the input itself is tested. Scripts act over time, so frames must run
 * between a deed and the look at its result. Deeds outlast a run, and errors are looked at after
 * the last one.
 */
using System.Numerics;
using Client.Base;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using HUDUber;

namespace Client.Tests;

/// <summary>People who miss something, and what becomes of it. The tour of the game plays all of it on foot.</summary>
public sealed class EveningTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void What_was_found_and_lit_is_there_the_next_time_and_the_last_lantern_begins_the_feast() {
        run.Start();
        Assert.True(Is("#wishes() >= 12"));
        // Each thing can be taken from a place to which she can walk from where the boats put in, or from the pier. She is led to where it can be seen.
        Assert.Equal("", LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(means + """
            local out = {}
            for _, who in ipairs(wishes()) do
                local one = folk.of[who]
                local stop, lies = coast.stops[one.where], one.lies
                local from = Vector3(stop[1], TqSpace.GetHighestWalkHeight(stop[1], stop[2]), stop[2])
                local isThere, _, y = TqSpace.FindReachable(from, Vector3(lies.x, lies.y, lies.z), one.thing.reach)
                if not isThere or math.abs(y - lies.y) >= 3 then out[#out + 1] = who end
                local near, x, _, z = TqSpace.FindReachable(from, Vector3(one.seek.x, one.seek.y, one.seek.z), 3)
                local far, from = math.sqrt((x - lies.x) ^ 2 + (z - lies.z) ^ 2), Vector3(one.seek.x, one.seek.y + 1.6, one.seek.z)
                if not near or far < 6 or far > 9 then out[#out + 1] = ("the %s's is looked for %.1f m away"):format(who, far) end
                local isHidden = one.where == "town" and require("bay.ground").hides(from, Vector3(lies.x, lies.y + 0.5, lies.z))
                if isHidden then out[#out + 1] = "the " .. who .. "'s is hidden" end
            end
            return table.concat(out, " ")
            """)![0]);
        // Over the bridge, not round the mountain.
        Assert.True(Is("TqSpace.EstimateWalkablePathLength(Vector3(25.5, 1.1, 33.5), Vector3(1.2, 1.33, -18.6)) < 120"));
        Do("evening.travel 'feast'");
        Assert.True(Is("not coast.isAway()"));          // it waits
        // Each say is a real greeting that can move the story on. It compares the end of the
        // answer with the first text of each kind and gives the first kind that fits. The keeper's
        // wish is fulfilled here; the angler's thing is only picked up.
        Assert.True(Is("say('angler') == 'asks' and say('angler') == 'waits' and find('angler') "
            + "and say('keeper') == 'asks' and find('keeper') and say('keeper') == 'thanks'"));
        App.RunFrames(30);
        run.End();

        run.Start();
        Do("require('bay.menu').onStart()");
        // Taken over from the first run: the keeper has been thanked, so he says 'after', and the
        // angler gets now what was found then. That makes two lanterns.
        Assert.True(Is("say('keeper') == 'after' and say('angler') == 'thanks' and select(2, evening.goal()) == 2"));
        // The porter's thing is already found, so without the choice he might well stand first.
        Do("say('porter') say('lamplighter') find('porter') evening.pursue(folk.of.lamplighter)");
        Assert.True(Is("evening.wants()[1] == folk.of.lamplighter and find('lamplighter')"), "what was chosen comes first");
        // For the porter and the lamplighter, whose things she has, the one greeting hands them
        // over. The others ask first, so their thing is picked up and they are greeted again.
        Do("for _, who in ipairs(wishes()) do if say(who) == 'asks' then find(who) say(who) end end");
        Do("evening.travel 'feast'");
        // Waiting only for the end would succeed at once if the journey hadn't begun yet.
        Assert.True(App.RunUntil(static () => Is("coast.isAway()")) && App.RunUntil(static () => Is("not coast.isAway()")));
        const string friends =
            "(function() for _, who in ipairs(wishes()) do if not evening.guests[who].figure.isReady then return false end end return true end)()";
        Assert.True(Is(friends), "whom she knows comes after her");
        Assert.True(App.RunUntil(static () => Is("require('bay.arrival').isOpen")), "nothing happens at the feast");
        Do("require('bay.bag').add('Fish#C4CCD8', 6) evening.guests.fisher.body:use()");
        Assert.True(Is("require('bay.bag').count 'Fish#C4CCD8' == 0 and say('fisher') == 'after'"), "he takes what he wants, or speaks of the feast, too late");
        Do("require('bay.tasks').anew()");
        App.RunFrames(600);                             // the camera is far out by now
        Assert.True(Is(friends));
        // The two greetings after it differ: the keeper speaks of the feast once, and then says
        // what he says on other days.
        Do("require('bay.arrival').leave()");
        App.RunFrames(30);
        Assert.True(Is("evening.isOver() and not require('bay.arrival').isOpen and say('keeper') == 'feast' and say('keeper') == 'after'"));

        Assert.True(FindsShell());
        string first = Next();
        Do("require('bay.tasks').ask 'child'");
        Assert.Equal("Five stars", Next());             // what was asked for, not what stands first
        Do("require('bay.tasks').rest()");
        // The task counts as done at once, so another stands next, while the evening is still over
        // right after anew. Only when the journey has ended is everything back at its beginning,
        // the first task included.
        Do("require('bay.deeds').set('task ' .. require('bay.tasks').next(), 1) evening.anew()");
        Assert.True(Next() != first && Is("evening.isOver()"));         // who leaves now has lost nothing of it
        Assert.True(App.RunUntil(static () => Is("not coast.isAway()")));
        Assert.True(Is("not evening.isOver() and select(2, evening.goal()) == 0 and say('keeper') == 'asks' and find('keeper')"));
        Assert.Equal(first, Next());
        Assert.True(FindsShell(), "what lay about is gone on the second evening");
        // Who has it before he asks needn't be told where to look, nor greet him twice.
        Assert.True(Is("find('angler') and say('angler') == 'thanks' and evening.isLit 'angler' and say('angler') == 'after'"));
        // Four greetings after the thanks must not bring any small task, or she would be paid for
        // pressing a key.
        Do("for _ = 1, 4 do require('bay.tasks').greet 'keeper' end");
        Assert.True(Is("evening.isLit 'keeper' and require('bay.deeds').get 'small' == 0"), "who has just thanked her asks for more");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>By the map, the quests or the menu: whoever stands near by is walked to, and who lives far away is ridden to first.</summary>
    [Fact]
    public void The_way_to_somebody_never_leads_away_from_him() {
        run.Start();
        Do("require('bay.menu').onStart()");
        // Where she is, whom she wants to see, and the place she must ride to first; empty means
        // that she walks.
        foreach (var (from, who, rides) in (ReadOnlySpan<(string, string, string)>)[
            ("mill", "miller", ""), ("town", "keeper", ""), ("town", "miller", "mill"), ("cove", "angler", "town"), ("feast", "neighbour", "")]) {
            // The feast can't be reached while lanterns are dark, so the deeds are written
            // directly.
            if (from == "feast") Do("for _, who in ipairs(wishes()) do require('bay.deeds').set('lit ' .. who, 1) end require('bay.deeds').set('feast', 1)");
            Do($"evening.travel '{from}'");
            Assert.True(App.RunUntil(static () => Is("not coast.isAway()")));
            App.RunFrames(30);
            Do($"evening.visit(folk.of.{who})");
            // Asked before any frame runs, so it shows what the visit itself decided.
            Assert.True(Is($"(coast.isAway() and coast.goal or '') == '{rides}'"), $"from {from} to the {who}");
            // Someone who isn't there yet has no place, so his home stands in for it until he
            // comes.
            string at = from == "feast" ? $"evening.guests.{who}" : $"(evening.places.{who} or folk.of.{who}.home)";
            string isThere = $"not coast.isAway() and ({at}.x - require('bay.hero').x) ^ 2 + ({at}.z - require('bay.hero').z) ^ 2 < 2.5 ^ 2";
            Assert.True(App.RunUntil(() => Is(isThere)), $"to the {who} she comes no nearer than {Hero}");
            App.RunFrames(60);
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Somebody comes running, presses the key again and again, and clicks when she has seen enough.</summary>
    [Fact]
    public void Who_is_impatient_misses_neither_what_is_asked_nor_the_last_lantern() {
        run.Start();
        Do("require('bay.menu').onStart()");
        App.RunFrames(120);
        // All lanterns but the angler's are lit, and his thing is in her bag, so a single greeting
        // lights the last.
        Do("for _, who in ipairs(wishes()) do if who ~= 'angler' then say(who) find(who) say(who) end end find 'angler'");
        App.RunFrames(200);
        // standBeside moves her as it tests, so the chain of "or" leaves her on the first side
        // that has room.
        Assert.True(Is("standBeside('angler', 20) or standBeside('angler', 80) or standBeside('angler', 140) or standBeside('angler', 200)"));
        // The key is held through the greeting, so she is still moving when the talk begins.
        SimulatedInput.Press(Key.S);
        App.RunFrames(8);
        Greet(1);
        SimulatedInput.Release(Key.S);
        App.RunFrames(30);
        Assert.True(Is("evening.isLit 'angler'"));
        Greet(30);
        Assert.True(App.RunUntil(static () => Is("require('bay.eye').isGazing()")), "all lanterns burn, and she doesn't see them");
        SimulatedInput.Click(Screen.Width / 2f, Screen.Height * 0.8f);          // before there is anything to see
        Assert.True(App.RunUntil(static () => Is("require('bay.arrival').veil < 1")) && Is("require('bay.people').isWhole()"), "the town is empty");
        App.RunFrames(160);
        // The click before the veil lifted must not have been saved up, or the view would be over
        // by now. The next click does end it.
        Assert.True(Is("require('bay.eye').isGazing()"));
        SimulatedInput.Click(Screen.Width / 2f, Screen.Height * 0.8f);
        App.RunFrames(5);
        Assert.False(Is("require('bay.eye').isGazing()"));

        // A sign that gives way to whoever speaks takes her nowhere.
        Do("require('bay.hero').stand(2.2, 1.33, -14, 0) require('bay.eye').yaw, require('bay.eye').isListening = 0, true");
        App.RunFrames(200);
        // While she listens, a tap on the sign must hit nothing, and no way may have been laid out
        // for her.
        Assert.True(App.RunUntil(static () => !TapsBoat()) && Is("not coast.isAway() and #require('bay.ways').points() == 0"));
        Do("require('bay.eye').isListening = false");
        // The tap only sends her to the boat. The journey waits until she has chosen a place in
        // the menu.
        Assert.True(App.RunUntil(TapsBoat) && Is("not coast.isAway()"));            // she can still think better of it
        Assert.True(App.RunUntil(static () => Is("require('bay.menu').page == 'places'")), "nobody asks her where to");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>His stands at the top of the town, and he speaks of it on the quay.</summary>
    [Fact]
    public void A_lantern_far_off_is_seen_as_it_is_lit_and_then_she_is() {
        run.Start();
        // With the wish already noted as asked, the first greeting below can hand the thing over.
        Do("require('bay.menu').onStart() require('bay.deeds').set('asked lamplighter', 1)");
        App.RunFrames(120);
        Assert.True(Is("find 'lamplighter'"));
        App.RunFrames(200);
        int[] sides = [20, 110, 200, 290];
        Assert.Contains(sides, static side => Is($"standBeside('lamplighter', {side})"));
        App.RunFrames(5);
        Do("evening.places.lamplighter.body:use()");
        App.RunFrames(30);
        // The deed is done, but the lantern stays dark until the camera looks at it.
        Assert.True(Is("evening.isLit 'lamplighter' and not folk.of.lamplighter.burns"));
        Do("evening.places.lamplighter.body:use()");     // another greeting doesn't come before the light, and nothing ends that
        App.RunFrames(20);
        Do("require('bay.eye').goOn()");
        App.RunFrames(10);
        // The place goes in for {0}. Only the ground plan counts, and squares are compared: 10
        // metres or less on the map, whatever the height.
        const string away = "(Camera.main.transform.position.x - {0}.x) ^ 2 + (Camera.main.transform.position.z - {0}.z) ^ 2 < 10 ^ 2";
        Assert.True(Is("folk.of.lamplighter.burns and " + string.Format(away, "folk.of.lamplighter.lantern")));
        App.RunFrames(240);
        Assert.True(Is(string.Format(away, "require('bay.hero')")));

        // On another evening nobody shows her a dark one.
        Do("require('bay.deeds').set('lit lamplighter', 0) require('bay.bag').add(folk.of.lamplighter.wants) evening.greet 'lamplighter' evening.anew()");
        Assert.True(App.RunUntil(static () => Is("not coast.isAway()")));
        App.RunFrames(10);
        Assert.True(Is("not evening.isLit 'lamplighter' and not require('bay.eye').isListening"));
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Wherever its owner walks, and from whichever side she has come to him.</summary>
    [Fact]
    public void Each_lantern_is_in_the_picture_when_it_is_lit() {
        run.Start();
        Do("require('bay.menu').onStart()");
        App.RunFrames(120);
        var missed = new List<string>();
        string[] all = [
            "angler", "child", "fisher", "friend", "gardener", "keeper", "lamplighter", "neighbour", "porter", "sailor", "watchman", "miller",
        ];
        foreach (string who in all) {
            if (who == "miller") {
                Do("evening.travel 'mill'");
                Assert.True(App.RunUntil(static () => Is("not coast.isAway()")));
            }
            // She is put near him first, because people get a place only when they have come; his
            // home serves until then.
            Do($"local at = evening.places.{who} or folk.of.{who}.home require('bay.hero').stand(at.x, at.y + 0.3, at.z + 1, 0)");
            Assert.True(App.RunUntil(() => Is($"evening.places.{who} ~= nil")));
            // Twelve sides from 20 to 350 degrees are tried, and she stays on the first that has
            // room.
            Assert.True(Is($"(function() for side = 20, 350, 30 do if standBeside('{who}', side) then return true end end end)()"), $"beside the {who}");
            App.RunFrames(10);
            Do($"require('bay.bag').add(folk.of.{who}.wants) evening.places.{who}.body:use()");
            // Stops at the very frame in which the lantern begins to burn, for the picture is
            // judged at that moment. After 240 frames it gives up, and the check below reports
            // him.
            for (int frames = 0; frames < 240 && !Is($"folk.of.{who}.burns"); frames++) App.RunFrames(1);
            var paper = Place($"folk.of.{who}.light:toWorld {{ 0.9, 2.35, 0 }}");
            // Divided by the size of the screen, X and Y become shares of the picture, so 0.5 is
            // the middle. Z is divided by 1 and stays the distance from the camera.
            var seen = Camera.Main!.WorldToScreen(paper) / new Vector3(Screen.Width, Screen.Height, 1);
            // IsHidden looks 1.4 metres above the place that it gets, so that much is taken off
            // first and the ray ends at the lantern itself.
            bool isSeen = seen is { X: > 0.08f and < 0.92f, Y: > 0.1f and < 0.9f, Z: > 2 and < 16 } && !IsHidden(paper - new Vector3(0, 1.4f, 0));
            if (!isSeen || !Is($"folk.of.{who}.burns")) missed.Add($"{who} at {seen}");
            Do($"require('bay.deeds').set('lit {who}', 0) require('bay.eye').goOn()");          // the last one would show her the whole town
            // Waits until this talk is over, or its camera would spoil the picture of the next
            // one.
            for (int frames = 0; frames < 240 && Is("require('bay.eye').isListening"); frames++) App.RunFrames(1);
        }
        Assert.True(missed.Count == 0, string.Join(", ", missed));
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Escape ends a talk, and only then opens the menu. Two friends sit where they sat before; the quests name nobody whom she hasn't met.</summary>
    [Fact]
    public void A_talk_can_be_left_and_friends_keep_their_stools() {
        run.Start();
        // Going to the mill and back makes the people of the town come anew, which is when two
        // friends could change stools.
        Do("require('bay.menu').onStart() evening.travel 'mill'");
        Assert.True(App.RunUntil(static () => Is("not coast.isAway()")));
        App.RunFrames(60);
        Do("evening.travel 'town'");
        Assert.True(App.RunUntil(static () => Is("not coast.isAway() and evening.places.friend ~= nil")));
        const string first = "evening.places.friend.body.plate:name() == 'Finn' and math.abs(evening.places.friend.x - folk.of.friend.home.x) < 0.1";
        Assert.True(Is(first));
        // Nobody has been met yet. After the talk below, the friend heads the list.
        Assert.True(Is("#evening.wants() == 0"));
        Do("evening.places.friend.body:use()");
        App.RunFrames(20);
        Assert.True(Is("evening.wants()[1] == folk.of.friend and require('bay.eye').isListening"));

        // The key that greets ends the talk, too, whatever lies beside her; only then it is for that.
        Do("""
            local hero = require "bay.hero"
            lamp = { place = { x = hero.x, y = hero.y, z = hero.z }, height = 1, reach = 3, weight = 0, uses = 0, says = function() return "take" end }
            function lamp:use() self.uses = self.uses + 1 end
            require("bay.things").add(lamp)
            """);
        // The lamp is a global of the scripts, because the locals of one Do are gone in the next
        // call. It lies where she stands, so the key could mean it as well as the end of the talk.
        App.RunFrames(10);
        Press(Key.E);
        Assert.True(Is("not require('bay.eye').isListening and lamp.uses == 0"));
        App.RunFrames(60);
        Press(Key.E);
        Assert.True(Is("lamp.uses == 1"));
        Do("require('bay.things').remove(lamp) lamp = nil evening.places.friend.body:use()");
        App.RunFrames(20);
        Escape();
        Assert.True(Is("not require('bay.eye').isListening and not require('bay.menu').isOpen"));
        Escape();
        Assert.True(Is("require('bay.menu').isOpen"));
        // Closes the menu again, so that she can walk in what follows.
        Escape();

        // In a slow picture she makes long steps, and still stops before him.
        Assert.True(Is("require('bay.hero').stand(4, 4.9, 13.8, 270) and require('bay.sight').visit(function() return evening.places.friend end)"));
        // Thirty steps of half a second. Moving that far at once, she could run past him or into
        // him, so the distance is checked on both sides, from 1.1 to 2.5 metres.
        App.RunFrames(30, 0.5f);
        const string far = "((evening.places.friend.x - require('bay.hero').x) ^ 2 + (evening.places.friend.z - require('bay.hero').z) ^ 2) ^ 0.5";
        Assert.True(Is($"{far} > 1.1 and {far} < 2.5"), $"she stands at {Hero}");

        // Who greets him once more while she takes leave doesn't begin another talk; a moment later she does.
        const string listens = "require('bay.eye').isListening", greet = "evening.places.friend.body:use()";
        // Ends whatever talk her visit has begun, so that each round starts from silence.
        Do("evening.places.friend.body.plate:hush() require('bay.eye').goOn()");
        // A late greeting, one straight after leave was taken, and a late one again. The first and
        // third open a talk, which the key then ends; the second must open none, and must not
        // block the third either.
        foreach (bool isSoon in (ReadOnlySpan<bool>)[false, true, false]) {
            if (!isSoon) App.RunFrames(70);
            Do(greet);
            Assert.Equal(!isSoon, Is(listens));
            App.RunFrames(10);
            if (!isSoon) Press(Key.E);
            Assert.False(Is(listens));
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>A boat lies beside the camera, out of the picture.</summary>
    [Fact]
    public void A_click_means_nothing_that_lies_beside_the_camera() {
        run.Start();
        Do("require('bay.menu').onStart()");
        App.RunFrames(120);
        // The same point of the screen is clicked from five directions, so the boat lies at
        // another angle beside the camera each time.
        foreach (int yaw in (ReadOnlySpan<int>)[0, 5, 10, 15, 20]) {
            Do($"require('bay.hero').stand(-9.2, 1.4, 2.6, 0) require('bay.eye').yaw, require('bay.eye').pitch = {yaw}, 8");
            App.RunFrames(90);
            SimulatedInput.Click(Screen.Width * 0.47f, Screen.Height * 0.61f);         // a door
            App.RunFrames(200);
            // She starts at x = -9.2, so she may go to the door but not over towards the boat.
            Assert.True(Is("not coast.isAway() and require('bay.hero').x < -6"), $"from {yaw} degrees she goes elsewhere");
            // Without this the way of one round would go on into the next.
            Do("require('bay.ways').stop() require('bay.eye').goOn()");
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    static void Escape() => Press(Key.Escape);

    static void Press(Key key) {
        SimulatedInput.Press(key);
        App.RunFrames(2);
        SimulatedInput.Release(key);
        App.RunFrames(5);
    }

    static void Greet(int frames) {
        Do("evening.places.angler.body:use()");
        App.RunFrames(frames);
    }

    /// <summary>
    /// Taps at seven heights, from 60 below the sign to 60 above it, until one hits. A hit is a
    /// real click, so she sets off when this gives true.
    /// </summary>
    static bool TapsBoat() {
        var sign = Camera.Main!.WorldToScreen(Scene.FindObject("Boat 1")!.Transform.Find("Sign")!.Position);
        for (int up = -60; up <= 60; up += 20) if (MeshUIUtils.MeshUIManagerInst!.OnClick(sign + new Vector3(0, up, 0))) return true;
        return false;
    }

    /// <summary>Whatever stands there has faded, or the camera has found another side.</summary>
    [Fact]
    public void Nothing_hides_those_who_talk_nor_her_with_what_she_has_found() {
        run.Start();
        Do("require('bay.menu').onStart()");
        App.RunFrames(120);
        var hidden = new List<string>();
        string[] all = ["angler", "child", "fisher", "friend", "gardener", "lamplighter", "neighbour", "porter", "sailor", "watchman"];
        foreach (string who in all)
            foreach (int side in (ReadOnlySpan<int>)[20, 80, 140, 200, 260, 320]) {
                // Where she can't stand there is nothing to test, so that side is left out.
                if (!Is($"standBeside('{who}', {side})")) continue;
                App.RunFrames(2);
                Do($"evening.places.{who}.body:use()");
                // Fading and turning take time, so the view is judged only after 70 frames.
                App.RunFrames(70);
                if (IsHidden(Hero) || IsHidden(PlaceOf(who))) hidden.Add($"{who} from {side}");
                Do("require('bay.things').use()");
                App.RunFrames(64);
            }
        foreach (string who in (ReadOnlySpan<string>)["angler", "neighbour", "porter", "sailor", "child"]) {
            // She stands on the spot of the thing, and it is picked up there, so the camera has to
            // show her wherever things lie.
            Do($"local at = folk.of.{who}.lies require('bay.hero').stand(at.x, at.y + 0.2, at.z, 0) find '{who}'");
            App.RunFrames(70);
            if (IsHidden(Hero)) hidden.Add($"what the {who} misses");
            App.RunFrames(160);
        }
        Assert.True(hidden.Count == 0, string.Join(", ", hidden));
        run.End();
        Assert.Empty(run.Errors);
    }

    static Vector3 Hero => Scene.FindObject("Hero")!.Transform.Position;

    static Vector3 PlaceOf(string who) => Place($"evening.places.{who}");

    static Vector3 Place(string what) {
        // Lua may give a number back whole or as a fraction. Convert takes either, where a cast
        // would take just one type.
        var at = LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(means + $"local at = {what} return at.x, at.y, at.z")!;
        return new(Convert.ToSingle(at[0]), Convert.ToSingle(at[1]), Convert.ToSingle(at[2]));
    }

    /// <summary>By anything that hasn't faded.</summary>
    internal static bool IsHidden(Vector3 place) {
        // The aim is 1.4 metres above the given place, about the height of a body and not the
        // ground. The ray ends 0.4 short of it, so that the person looked at doesn't hide himself.
        Vector3 eye = Camera.Main!.Transform.Position, way = place + new Vector3(0, 1.4f, 0) - eye;
        int walls = UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_OBSTRUCT;
        // All hits along the way are judged, not just the nearest. One hides nothing only if it
        // belongs to an occlusion model whose mesh has the fading switched on and its value down
        // to 0.1 or less; a hit without such a model hides.
        return Physics.RayCastAll(new(eye, way), way.Length() - 0.4f, walls).Exists(static hit =>
            HideOcclusionModel.GetBindingFromTransform(hit.Collider!.Transform)?.SceneObject.GetBelow<MeshRenderer>() is not { } model
            || model.Values.GetFloat("_Occlude_FadeHalf_Intansity") > 0.1f || !model.Values.HasKeyword("_OCCLUDE_FADEHALF_ON"));
    }

    /// <summary>Greets somebody and gives which of his answers it was; picks up what he misses; names all who miss something.</summary>
    const string means = """
        local evening, folk, coast = require "bay.evening", require "bay.folk", require "bay.coast"
        local function wishes()
            local all = {}
            for _, one in ipairs(folk.all) do if one.wants then all[#all + 1] = one.who end end
            return all
        end
        local function say(who)
            local says, keys = evening.greet(who), { "asks", "waits", "thanks", "after", "feast" }
            for _, key in ipairs(keys) do if says:sub(-#folk.of[who][key][1]) == folk.of[who][key][1] then return key end end
        end
        local function find(who)
            local thing = folk.of[who].thing
            if thing then thing:use() end
            return thing ~= nil
        end
        local function standBeside(who, side)
            local at, hero, round = evening.places[who], require "bay.hero", math.rad(side)
            local x, z = at.x + 1.5 * math.sin(round), at.z + 1.5 * math.cos(round)
            require("bay.eye").yaw = side + 180
            return TqSpace.IsWalkable(Vector3(x, at.y, z)) and hero.stand(x, at.y + 0.3, z, side + 180) and math.abs(hero.y - at.y) < 0.8
        end

        """;

    /// <summary>The only one: it lies on the pier, and the bag was empty of them.</summary>
    static bool FindsShell() {
        Do("require('bay.hero').stand(1.3, 1.35, -5.2, 0)");
        // She picks the shell up by standing there, which takes some frames.
        App.RunFrames(30);
        return Is("require('bay.bag').count 'Shell' == 1");
    }

    /// <summary>
    /// In Lua, brackets around a call keep only its first result.
    /// </summary>
    static string Next() => (string)LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("return (require('bay.tasks').next())")![0]!;
    /// <summary>
    /// Each line is a chunk of its own with fresh helpers. What a later call shall see must be a
    /// global or belong to a module.
    /// </summary>
    static void Do(string line) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(means + line);
    /// <summary>
    /// Takes one Lua expression, since "return" is put before it. Only a first result that is the
    /// boolean true counts; nil, a number or no result gives false.
    /// </summary>
    static bool Is(string condition) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(means + "return " + condition) is [true, ..];
}
