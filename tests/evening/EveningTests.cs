using System.Numerics;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;
using HUDUber;
using static Client.Tests.TownPlaces;
using static Client.Tests.TownScripts;

namespace Client.Tests;

/// <summary>People who miss something, and what becomes of it. The tour of the game plays all of it on foot.</summary>
public sealed class EveningTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    /// <summary>She has come ashore, and all whom she sees are there.</summary>
    void Begin() {
        run.Start();
        Do(means + "menu.onStart()");
        Until("people.isWhole()", "all are there whom she sees");
    }

    [Fact]
    public void What_people_miss_can_be_seen_and_reached() {
        Begin();
        Holds("#wishes() >= 12");
        // Each thing can be taken from a place to which she can walk from where the boats put in, or from the pier. She is led to where it can be seen.
        Assert.Equal("", Do("""
            local out = {}
            for _, who in ipairs(wishes()) do
                local one = folk.of[who]
                local stop, lies = coast.stops[one.where], one.lies
                local from = Vector3(stop.x, TqSpace.GetHighestWalkHeight(stop.x, stop.z), stop.z)
                local isThere, _, y = TqSpace.FindReachable(from, Vector3(lies.x, lies.y, lies.z), one.thing.reach)
                if not isThere or math.abs(y - lies.y) >= 3 then out[#out + 1] = who end
                local near, x, _, z = TqSpace.FindReachable(from, Vector3(one.seek.x, one.seek.y, one.seek.z), 3)
                local far, from = math.sqrt((x - lies.x) ^ 2 + (z - lies.z) ^ 2), Vector3(one.seek.x, one.seek.y + 1.6, one.seek.z)
                if not near or far < 6 or far > 9 then out[#out + 1] = ("the %s's is looked for %.1f m away"):format(who, far) end
                local isHidden = one.where == "town" and ground.hides(from, Vector3(lies.x, lies.y + 0.5, lies.z))
                if isHidden then out[#out + 1] = "the " .. who .. "'s is hidden" end
            end
            return table.concat(out, " ")
            """)[0]);
        // Over the bridge, not round the mountain.
        Holds($"TqSpace.EstimateWalkablePathLength(Vector3({BoatBelowTheBridge}), Vector3({EndOfThePier})) < 120");
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void What_was_found_and_lit_is_there_the_next_time() {
        Begin();
        Do("evening.travel 'feast'");
        Holds("not coast.isAway()");                    // it waits
        Greet("angler");
        Assert.Equal("asks", Answer);
        Greet("angler");
        Assert.Equal("waits", Answer);
        PickUp("angler");
        Greet("keeper");
        Assert.Equal("asks", Answer);
        PickUp("keeper");
        Greet("keeper");
        Assert.Equal("thanks", Answer);
        run.End();

        Begin();
        Greet("keeper");
        Assert.Equal("after", Answer);
        Greet("angler");
        Assert.Equal("thanks", Answer);
        Holds("select(2, evening.goal()) == 2");
        Do("say('porter') say('lamplighter') find('porter') evening.pursue(folk.of.lamplighter)");
        Holds("evening.wants()[1] == folk.of.lamplighter");              // what was chosen comes first
        PickUp("lamplighter");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>All friends come to it. She can go there again, also on another day.</summary>
    [Fact]
    public void The_last_lantern_begins_the_feast() {
        Begin();
        Do("for _, who in ipairs(wishes()) do if say(who) == 'asks' then find(who) say(who) end end");
        Do("day.chooseWeather(#day.weathers) evening.travel 'feast'");
        Until("not coast.isAway()");
        const string friends =
            "(function() for _, who in ipairs(wishes()) do if not evening.guests[who].figure.isReady then return false end end return true end)()";
        Holds(friends);                                 // whom she knows comes after her
        Until("arrival.isOpen", "something happens at the feast");
        Do("bag.add('Fish#C4CCD8', 6) evening.guests.fisher.body:use()");
        Holds("bag.count 'Fish#C4CCD8' == 0", "deeds.get 'greeted' == 1");           // he takes what he wants at once, and speaks of the feast only later
        Greet("fisher");
        Assert.Equal("after", Answer);
        Do("tasks.anew()");
        Until($"arrival.veil == 0 and {Away("hero")} > 30", "the camera is far out");
        Holds(friends);
        Do("arrival.leave()");
        Until("not eye.isElsewhere() and arrival.veil == 0", "she is back");
        Holds("evening.isOver()", "not arrival.isOpen", "day.weather == day.weathers[#day.weathers]");
        Holds("coast.goal == 'theEnd'");                // before she can speak with anybody
        Until("not coast.isAway()");
        Greet("keeper");
        Assert.Equal("feast", Answer);
        Greet("keeper");
        Assert.Equal("after", Answer);
        Do("local at = evening.guests.keeper hero.stand(at.x + 1, at.y, at.z, 0)");
        Until("#hero.crowd > 0", "she stands among them");
        Do("evening.travel 'town'");
        Until("not coast.isAway()");
        Holds("evening.rest() == words.allHome", "feast.people() == 0");
        Holds("#hero.crowd == 0", "UT_PrefabPoolManager.Instance.PartPerFrame < 1"); // the camera stays no closer, and nobody is in a hurry to appear
        run.End();

        Begin();
        Holds("feast.people() == 0");
        Do("evening.travel 'feast'");
        Until("not coast.isAway()");
        Holds(friends, "feast.people() > 1900");
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void After_the_feast_small_tasks_are_left_and_a_new_evening_begins_like_the_first() {
        Begin();
        Do("for _, who in ipairs(wishes()) do deeds.set('lit ' .. who, 1) end deeds.set('feast', 1)");
        Holds("evening.isOver()");
        FindShell();
        string first = Next();
        Do("tasks.ask 'child'");
        Assert.Equal("Five stars", Next());             // what was asked for, not what stands first
        Do("tasks.rest()");
        Do("deeds.set('task ' .. tasks.next(), 1) evening.anew()");
        Assert.NotEqual(first, Next());
        Holds("evening.isOver()");                      // who leaves now has lost nothing of it
        Until("not coast.isAway()");
        Holds("not evening.isOver()", "select(2, evening.goal()) == 0");
        Greet("keeper");
        Assert.Equal("asks", Answer);
        PickUp("keeper");
        Assert.Equal(first, Next());
        FindShell();
        // Who has it before he asks needn't be told where to look, nor greet him twice.
        PickUp("angler");
        Greet("angler");
        Assert.Equal("thanks", Answer);
        Holds("evening.isLit 'angler'");
        Greet("angler");
        Assert.Equal("after", Answer);
        Do("for _ = 1, 4 do tasks.greet 'keeper' end");
        Holds("evening.isLit 'keeper'", "deeds.get 'small' == 0");       // who has just thanked her doesn't ask for more
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>By the map, the quests or the menu: whoever stands near by is walked to, and who lives far away is ridden to first.</summary>
    [Fact]
    public void The_way_to_somebody_never_leads_away_from_him() {
        Begin();
        foreach (var (from, who, rides) in (ReadOnlySpan<(string, string, string)>)[
            ("mill", "miller", ""), ("town", "keeper", ""), ("town", "miller", "mill"), ("cove", "angler", "town"), ("feast", "neighbour", "")]) {
            if (from == "feast") Do("for _, who in ipairs(wishes()) do deeds.set('lit ' .. who, 1) end deeds.set('feast', 1)");
            Do($"evening.travel '{from}'");
            Until("not coast.isAway()");
            Do($"evening.visit(folk.of.{who})");
            Assert.True(Is($"(coast.isAway() and coast.goal or '') == '{rides}'"), $"from {from} to the {who}");
            string at = from == "feast" ? $"evening.guests.{who}" : $"(evening.places.{who} or folk.of.{who}.lastSeen[1])";
            string isThere = $"not coast.isAway() and ({at}.x - hero.x) ^ 2 + ({at}.z - hero.z) ^ 2 < 2.5 ^ 2";
            Assert.True(App.RunUntil(() => Is(isThere)), $"to the {who} she comes no nearer than {Hero}");
        }
        Until("evening.guests.neighbour.body.plate.speech > 0", "she is greeted at the feast, too");
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void The_way_to_the_feast_leads_over_the_pier_from_wherever_she_is() {
        Begin();
        Do("for _, who in ipairs(wishes()) do deeds.set('lit ' .. who, 1) end evening.travel 'mill'");
        Until("not coast.isAway()");
        Do("evening.goToPier()");
        Until("coast.goal == 'town'");
        Until("not coast.isAway()");
        Until("coast.goal == 'feast'", "she goes off with the boat");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Somebody comes running, presses the key again and again, and clicks when she has seen enough.</summary>
    [Fact]
    public void Who_is_impatient_misses_neither_what_is_asked_nor_the_last_lantern() {
        Begin();
        Do("for _, who in ipairs(wishes()) do if who ~= 'angler' then say(who) find(who) say(who) end end find 'angler'");
        Until("eye.isHers() and not evening.owesLight()", "she has seen the light before the last one");
        Do("day.hold 'noon' day.chooseWeather(#day.weathers) snow = Scene.find(RD_SnowController) snow.snowGenerated = 0.5");
        Until("standBeside('angler', 20) or standBeside('angler', 80) or standBeside('angler', 140) or standBeside('angler', 200)");
        SimulatedInput.Press(Key.S);
        Until("hero.speed > 2", "she runs");
        GreetAngler();
        SimulatedInput.Release(Key.S);
        Holds("evening.isLit 'angler'");
        Until("hero.speed < 0.5", "she stands");
        GreetAngler();
        Until("eye.isGazing()", "she sees all lanterns burn");
        Click(0.8f);                                    // before there is anything to see
        Until("arrival.veil < 1", "the town can be seen");
        Holds("people.isWhole()", "market.isWhole()", "evening.isEve", "day.isNight()");          // lanterns are pale by day
        Assert.True(Is("snow.isSnow and snow.snowGenerated >= 0.5"), "the snow has gone");
        double start = Time.Game;
        Assert.True(App.RunUntil(static () => {
            if (Is("not eye.isGazing()")) return true;
            Click(0.8f);
            return false;
        }), "no click ends it");
        Assert.InRange(Time.Game - start, 2, 5);        // neither the first one nor it ends by itself
        Click(0.3f);
        Holds("arrival.veil > 0.5");
        Assert.True(Is("#ways.points() == 0"), "one click too many leads her to what nobody has seen");

        // A sign that gives way to whoever speaks takes her nowhere.
        Until("eye.isHers() and arrival.veil == 0", "the town is hers again");
        Assert.True(Is("snow.isSnow and snow.snowGenerated >= 0.5"), "the snow has gone afterwards");
        Do("hero.stand(2.2, 1.33, -14, 0) eye.turnTo(0)");
        SoonRests();
        Do("eye.lookOn(true)");
        App.RunFrames(1);
        Assert.True(App.RunUntil(static () => !TapsBoat()), "the sign can be clicked in a talk");
        Holds("not coast.isAway()", "#ways.points() == 0");
        Do("eye.lookOn(false)");
        Assert.True(App.RunUntil(TapsBoat), "the sign is gone after a talk");
        Holds("not coast.isAway()");                    // she can still think better of it
        Until("coast.isAway()", "the boat takes her where its sign says");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>His stands at the top of the town, and he speaks of it on the quay.</summary>
    [Fact]
    public void A_lantern_far_off_is_seen_as_it_is_lit_and_then_she_is() {
        Begin();
        Do("deeds.set('asked lamplighter', 1) find 'lamplighter'");
        Until("eye.isHers()", "she has seen what she has found");
        Until("standBeside('lamplighter', 20) or standBeside('lamplighter', 110) or standBeside('lamplighter', 200) or standBeside('lamplighter', 290)");
        Do("evening.places.lamplighter.body:use()");
        Holds("evening.isLit 'lamplighter'", "not folk.of.lamplighter.burns");
        Until("eye.looksOn", "she listens to him");
        Do("evening.places.lamplighter.body:use()");    // another greeting doesn't come before the light, and nothing ends that
        Until("eye.isElsewhere() and not partings.canLeave()", "she sees the lantern, and the key says goodbye to nobody");
        Do("eye.goOn()");
        Until($"folk.of.lamplighter.burns and {Away("folk.of.lamplighter.lantern")} < 10", "the lantern burns while she sees it");
        Until($"{Away("hero")} < 10", "she is seen again");

        // He still speaks: whoever comes between him and the camera gives way, also somebody of the town.
        Soon("eye.isHers() and partings.isSpeaking(evening.places.lamplighter.body)", "he goes on with his thanks");
        Do("""
            local at, lens = evening.places.lamplighter, Camera.main.transform.position
            passer = evening.places.fisher
            passer.x, passer.y, passer.z = at.x + (lens.x - at.x) * 0.15, at.y, at.z + (lens.z - at.z) * 0.15
            """);
        Soon("passer.body.figure.alpha < 1 or not partings.isSpeaking(evening.places.lamplighter.body)");
        Holds("passer.body.figure.alpha < 1");
        Do("partings.endTalk()");
        Soon("passer.body.figure.alpha == 1", "he is back after the talk");

        // Who only looks on sees the two of them again until he has said all.
        Soon("eye.isHers()");
        Do("deeds.set('lit lamplighter', 0) bag.add(folk.of.lamplighter.wants) evening.places.lamplighter.body:use()");
        Soon("eye.isElsewhere()", "she sees the lantern");
        Soon("not eye.isElsewhere()", "it burns");
        Holds("eye.looksOn", "hero.partner == evening.places.lamplighter");
        Do("partings.endTalk()");

        // On another evening nobody shows her a dark one.
        Do("deeds.set('lit lamplighter', 0) bag.add(folk.of.lamplighter.wants) evening.greet 'lamplighter' evening.anew()");
        Until("not coast.isAway()");
        Holds("not evening.isLit 'lamplighter'", "not evening.owesLight()", "not eye.looksOn");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>There is time to read whom the key greets; but nobody stays for long with whoever doesn't press it.</summary>
    [Fact]
    public void Whom_the_key_greets_waits_for_it() {
        Begin();
        ComeTo("sailor");
        Do("sailor = evening.places.sailor.body");
        Soon("(function() for side = 20, 350, 30 do if standBeside('sailor', side) then return true end end end)()", "she stands beside him");
        Soon("sailor.isNear and sailor.neighbour.Speed == 0", "he notices her");
        double start = Time.Game;
        Soon("sailor.neighbour.Speed > 0", "he goes on");
        Assert.InRange(Time.Game - start, 3, 9);
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Wherever its owner walks, and from whichever side she has come to him.</summary>
    [Fact]
    public void Each_lantern_is_in_the_picture_when_it_is_lit() {
        Begin();
        var missed = new List<string>();
        string[] all = [
            "angler", "child", "fisher", "friend", "gardener", "keeper", "lamplighter", "neighbour", "porter", "sailor", "watchman", "miller",
        ];
        foreach (string who in all) {
            if (who == "miller") {
                Do("evening.travel 'mill'");
                Until("not coast.isAway()");
            }
            ComeTo(who);
            Soon($"(function() for side = 20, 350, 30 do if standBeside('{who}', side) then return true end end end)()", $"she stands beside the {who}");
            SoonRests();
            Do($"bag.add(folk.of.{who}.wants) evening.places.{who}.body:use()");
            Soon($"folk.of.{who}.burns", $"the lantern of the {who} burns");
            var paper = Place($"folk.of.{who}.light:toWorld {{ 0.9, 2.35, 0 }}");
            var seen = Camera.Main!.WorldToScreen(paper) / new Vector3(Screen.Width, Screen.Height, 1);
            bool isSeen = seen is { X: > 0.08f and < 0.92f, Y: > 0.1f and < 0.9f, Z: > 2 and < 16 } && !IsHidden(paper - new Vector3(0, 1.4f, 0));
            if (!isSeen) missed.Add($"{who} at {seen}");
            Do($"deeds.set('lit {who}', 0) eye.goOn()");          // the last one would show her the whole town
            Soon("eye.isHers()", "the camera is behind her again");
        }
        Assert.True(missed.Count == 0, string.Join(", ", missed));
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Escape ends a talk, and only then opens the menu. Two friends sit where they sat before; the quests name nobody whom she hasn't met.</summary>
    [Fact]
    public void A_talk_can_be_left_and_friends_keep_their_stools() {
        Begin();
        Do("evening.travel 'mill'");
        Until("not coast.isAway() and evening.places.friend == nil");
        Do("evening.travel 'town'");
        Until("not coast.isAway() and evening.places.friend ~= nil");
        Holds("evening.places.friend.body.plate:name() == 'Finn'", "math.abs(evening.places.friend.x - folk.of.friend.lastSeen[1].x) < 0.1");
        Holds("#evening.wants() == 0");
        Do("evening.places.friend.body:use()");
        Until("eye.looksOn");
        Holds("evening.wants()[1] == folk.of.friend");

        // The key that greets ends the talk, too, whatever lies beside her; only then it is for that.
        Do("""
            lamp = { place = { x = hero.x, y = hero.y, z = hero.z }, height = 1, reach = 3, weight = 0, uses = 0, says = function() return "take" end }
            function lamp:use() self.uses = self.uses + 1 end
            things.add(lamp)
            """);
        Until("lamp.isNear");
        Hears();
        Press(Key.E);
        Holds("not eye.looksOn", "lamp.uses == 0");
        Assert.True(App.RunUntil(static () => {
            Press(Key.E);
            return Is("lamp.uses == 1");
        }), "the key is for nothing else after a talk");
        Do("things.remove(lamp)");
        TalkWith("friend");
        Press(Key.Escape);
        Holds("not eye.looksOn", "not menu.isOpen");
        Press(Key.Escape);
        Holds("menu.isOpen");
        Press(Key.Escape);

        // Who greets him once more while she takes leave doesn't begin another talk; a moment later she does.
        Do($"hero.stand({BesideTheStools}, 90)");
        TalkWith("friend");
        Press(Key.E);
        Do("evening.places.friend.body:use()");
        Holds("not eye.looksOn");
        TalkWith("friend");

        // While he speaks it means him, also when the view is hers again.
        Do("lamp.place = { x = hero.x, y = hero.y, z = hero.z } things.add(lamp) eye.goOn()");
        Until("eye.isHers()");
        Press(Key.E);
        Holds("lamp.uses == 1", "evening.places.friend.body.plate.speech == 0");
        Do("lamp = nil");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>In a slow picture she makes long steps. Who sits has his legs before him.</summary>
    [Fact]
    public void She_stops_before_whom_she_visits() {
        Begin();
        Until("evening.places.friend ~= nil");
        Do($"assert(hero.stand({EastOfTheStools}, 270)) assert(sight.visit(function() return evening.places.friend end))");
        Waiting.Until(static () => Is("eye.looksOn"), static () => App.RunFrames(1, 0.5f), "she has come to him");
        const string far = "((evening.places.friend.x - hero.x) ^ 2 + (evening.places.friend.z - hero.z) ^ 2) ^ 0.5";
        Assert.InRange(Convert.ToDouble(Ask(far)[0]), 1.1, 2.5);
        Do($"hero.stand({BesideTheStools}, 90) hero.move(0.03, 0.01, 0, false, false, false)");
        Assert.True(Is("(hero.x + 6.15) ^ 2 + (hero.z - 14.9) ^ 2 > 0.9 ^ 2"), $"she stands in the legs of who sits there, at {Hero}");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>On her way to somewhere else, also when the frame in which the key goes down would lead her far past him.</summary>
    [Fact]
    public void She_stays_with_whom_she_greets_as_she_runs_by() {
        Begin();
        Until("evening.places.friend ~= nil");
        Do($"assert(hero.stand({BesideTheStools}, 90)) assert(ways.go(Vector3({EastOfTheStools})))");
        Soon("hero.speed > 3 and sight.next == evening.places.friend.body", "she runs by");
        SimulatedInput.Press(Key.E);
        App.RunFrames(1, 2);
        SimulatedInput.Release(Key.E);
        App.RunFrames(20, 0.05f);
        Holds("hero.speed == 0", "eye.looksOn", "partings.isSpeaking(evening.places.friend.body)");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>A talk ends by itself just before she says goodbye, and somebody comes by as she reads what the key does.</summary>
    [Fact]
    public void The_key_does_what_the_player_has_read() {
        Begin();
        const string rod = "evening.places.angler.body.figure.visual:GetPart(RoleModelPartType.WeaponR)";
        Until($"evening.places.angler.body.figure.look.right == 'rod_wood' and {rod} ~= nil", "he fishes");
        Do("deeds.set('asked angler', 1) standBeside('angler', 20)");
        GreetAngler();
        Holds("evening.places.angler.body.figure.look.right == 'rod-upright_wood'", rod + " ~= nil");        // in his hand until it is there upright
        Do("eye.turn(1, 0, 0)");                        // her back hides him there: after the talk the view comes round by itself
        Soon("evening.places.angler.body.plate.speech <= 0", "he has said all");
        double since = Time.Game;
        Soon($"Time.game > {since + 4}");                // however slow she is
        Press(Key.E);
        Assert.False(Is("evening.places.angler.body.plate.speech > 0"), "a late goodbye greets him once more");
        Soon("sight.next == evening.places.angler.body", "the hint says that he can be greeted");
        Press(Key.E);
        Press(Key.E);                                   // who presses twice wants to hear him
        Holds("evening.places.angler.body.plate.speech > 0");
        Hears();
        Press(Key.E);
        double goodbye = Time.Game;
        Soon("not evening.places.angler.body.isPausing", "he fishes again");
        Assert.InRange(Time.Game - goodbye, 0, 4);      // not only when he would have said all

        Do("""
            used = ''
            function put(name, weight, far)
                local thing = { place = { x = hero.x + far, y = hero.y, z = hero.z }, height = 1, reach = 2, weight = weight }
                function thing:says() return 'take' end
                function thing:use() used = used .. name end
                things.add(thing)
                return thing
            end
            hero.stand(2, 1.35, -9, 0)
            bell = put('bell', 0.01, 1)
            """);
        Soon("bell.isNear and eye.untouched > 1");
        Do("passer = put('passer', 0, 0)");
        App.RunFrames(30);
        Press(Key.E);
        Assert.Equal("bell", Ask("used")[0]);
        Soon("passer.isNear");

        // What lies out of the picture she can use when she faces it.
        Do("things.remove(bell) things.remove(passer) eye.turnTo(-90, 0, 2.4) hero.turnTo(-90) bell = put('bell', 0.01, 1.5)");
        SoonRests();
        Holds("not bell.isNear", "not bell.isInView");
        Do("hero.turnTo(90)");
        Soon("bell.isNear", "she faces the bell");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>From beside a house whose roof would fill the picture that has the lantern in it, too.</summary>
    [Fact]
    public void No_talk_is_seen_from_above_a_roof() {
        Begin();
        foreach (var (who, x, z, herX, herZ) in ((string, string, string, string, string)[])[
            ("friend", "-7.9", "19.8", "-6.8", "20.9"), ("sailor", "-12.5", "6.4", "-13.6", "7.5"), ("lamplighter", "-2.9", "30.4", "-2.9", "31.9")]) {
            Do($$"""
                local y = folk.of.{{who}}.lantern.y
                assert(hero.stand({{herX}}, y + 0.3, {{herZ}}, 0))
                place = { x = {{x}}, y = hero.y, z = {{z}}, body = { height = 1.95 } }
                """);
            App.RunFrames(2);
            Soon("eye.isFollowing()");
            Do($"moments.listen(place, 5, folk.of.{who}.light:toWorld {{ 0.9, 2.35, 0 }}, true)");
            SoonRests();
            Holds("eye.looksOn");
            Assert.True(Camera.Main!.Transform.Position.Y < Hero.Y + 4.5f, $"with the {who} from {Camera.Main!.Transform.Position}");
            Do("eye.comeBack(0)");
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>She stands higher than he, lower, and at the foot of the stairs, behind their parapet.</summary>
    [Fact]
    public void Both_who_talk_on_stairs_are_in_the_picture() {
        Begin();
        foreach (var (z, herX, herZ) in ((string, string, string)[])[("9.1", "1.5", "10.7"), ("8.18", "0.37", "7.05"), ("8.18", "-1.5", "8.18")]) {
            Do($$"""
                place = { x = 1.5, y = ground.below(1.5, 9, {{z}}, 12), z = {{z}}, body = { height = 1.95 } }
                assert(hero.stand({{herX}}, ground.below({{herX}}, 9, {{herZ}}, 12) + 0.3, {{herZ}}, 0))
                """);
            App.RunFrames(2);
            Soon("eye.isFollowing()");
            Do("moments.listen(place, 5)");
            SoonRests();
            foreach (var one in (ReadOnlySpan<Vector3>)[Hero, Place("place")]) {
                float HeightOf(float up) => Camera.Main!.WorldToScreen(one + new Vector3(0, up, 0)).Y / Screen.Height;
                Assert.True(HeightOf(0.45f) > 0.07f && HeightOf(1.75f) < 0.85f, $"from {Hero} one is seen from {HeightOf(0.45f)} to {HeightOf(1.75f)}");
            }
            Do("eye.comeBack(0)");
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Neither her own back nor an anchor on the shore hides it.</summary>
    [Fact]
    public void What_she_was_led_to_look_for_is_seen_beside_her() {
        Begin();
        var hidden = new List<string>();
        foreach (string who in (ReadOnlySpan<string>)["child", "lamplighter", "miller", "neighbour", "porter", "sailor"]) {
            Do($"local at = folk.of.{who}.seek hero.stand(at.x, at.y + 0.3, at.z, 0) eye.turnTo(0)");
            SoonRests();
            Do($"evening.pursue(folk.of.{who})");
            Soon("hero.watched ~= nil", "she looks for it");
            SoonRests();
            var thing = Place($"folk.of.{who}.lies") + new Vector3(0, 0.3f, 0);
            float at = Camera.Main!.WorldToScreen(thing).X / Screen.Width, hers = Camera.Main.WorldToScreen(Hero).X / Screen.Width;
            bool isSeen = MathF.Abs(at - hers) > 0.04f && at is > 0.1f and < 0.9f && !IsHidden(thing - new Vector3(0, 1.4f, 0));
            if (!isSeen) hidden.Add($"what the {who} misses, at {at}, and she at {hers}");
        }
        Assert.True(hidden.Count == 0, string.Join(", ", hidden));
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>A boat lies beside the camera, out of the picture.</summary>
    [Fact]
    public void A_click_means_nothing_that_lies_beside_the_camera() {
        Begin();
        foreach (int yaw in (ReadOnlySpan<int>)[0, 5, 10, 15, 20]) {
            Do($"hero.stand({WestOfTheQuay}, 0) eye.turnTo({yaw}, 8)");
            SoonRests();
            SimulatedInput.Click(Screen.Width * 0.47f, Screen.Height * 0.61f);         // a door
            Until("#ways.points() > 0", "she goes there");
            Assert.True(Is("ways.points()[#ways.points()][1] < -6"), $"from {yaw} degrees she goes elsewhere");
            Do("ways.stop()");
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>From afar, where the ground behind it lies far beyond her.</summary>
    [Fact]
    public void A_click_on_a_name_means_whose_it_is() {
        Begin();
        ComeTo("neighbour");
        Do("""
            function nameAt()
                local at = evening.places.neighbour
                local head = Camera.main:worldToScreen { at.x, at.y + at.body.height, at.z }
                for up = 10, 200, 4 do if HUD_Helper.HUDFind { head.x, head.y + up, 0 } == at.body.plate.id then return head.x, head.y + up + 6 end end
            end
            """);
        bool IsNamed(int side) {
            if (!Is($"standBeside('neighbour', {side}, 6)")) return false;
            SoonRests();
            return App.RunUntil(static () => Is("nameAt() ~= nil"), 3);
        }
        Assert.True(Enumerable.Range(0, 36).Any(i => IsNamed(i * 30)), "her name is nowhere");       // somebody may stand before her, until she walks on
        object?[] name = Do("return nameAt()");
        SimulatedInput.Click(Convert.ToSingle(name[0]), Convert.ToSingle(name[1]));
        Soon("eye.looksOn", "they talk");
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void A_jump_ends_below_a_beam() {
        Begin();
        Do("""
            beam = SceneObject("Beam")
            beam.transform.position = { hero.x, hero.y + 2.3, hero.z }
            beam:add(BoxCollider).size = { 3, 0.2, 3 }
            from = hero.y
            """);
        double Jump() {
            SimulatedInput.Press(Key.Space);
            double highest = 0;
            Soon("hero.y > from + 0.1", "she jumps");
            while (Is("hero.y > from + 0.05")) {
                highest = Math.Max(highest, Convert.ToDouble(Ask("hero.y - from")[0]));
                App.RunFrames(1);
            }
            SimulatedInput.Release(Key.Space);
            return highest;
        }
        Assert.InRange(Jump(), 0.1, 0.42);
        Do("beam:destroyNow()");
        Assert.InRange(Jump(), 0.6, 0.9);
        run.End();
        Assert.Empty(run.Errors);
    }

    static void Click(float height) {
        SimulatedInput.Click(Screen.Width / 2f, Screen.Height * height);
        App.RunFrames(3);
    }

    /// <summary>She greets him until they talk: just after a talk he takes that for its end.</summary>
    static void TalkWith(string who) {
        Waiting.Until(static () => Is("eye.looksOn"), () => {
            Do($"evening.places.{who}.body:use()");
            App.RunFrames(1);
        }, $"she talks with the {who}");
        Hears();
    }

    /// <summary>For so long that the next press isn't taken for the greeting.</summary>
    static void Hears() => Soon($"Time.game > {Time.Game + 0.8}");

    /// <summary>From where she stands, as the key does.</summary>
    static void GreetAngler() => Do("evening.places.angler.body:use()");

    static bool TapsBoat() {
        var sign = Camera.Main!.WorldToScreen(Scene.FindObject("Boat 1")!.Transform.Find("Sign")!.Position);
        for (int up = -60; up <= 60; up += 20) if (MeshUIUtils.MeshUIManagerInst!.OnClick(sign + new Vector3(0, up, 0))) return true;
        return false;
    }

    /// <summary>Whatever stands there has faded, or the camera has found another side.</summary>
    [Fact]
    public void Nothing_hides_those_who_talk_nor_her_with_what_she_has_found() {
        Begin();
        var hidden = new List<string>();
        string[] all = ["angler", "child", "fisher", "friend", "gardener", "lamplighter", "neighbour", "porter", "sailor", "watchman"];
        foreach (string who in all) {
            ComeTo(who);
            foreach (int side in (ReadOnlySpan<int>)[20, 80, 140, 200, 260, 320]) {
                if (!Is($"standBeside('{who}', {side})")) continue;
                TalkWith(who);
                if (StaysHidden(() => IsHidden(Hero) || IsHidden(PlaceOf(who))))
                    hidden.Add($"{who} from {side}, at {PlaceOf(who)}, from {Camera.Main!.Transform.Position}");
                Do("things.use()");
                Soon("eye.isHers()", "the camera is behind her again");
            }
        }
        foreach (string who in (ReadOnlySpan<string>)["angler", "neighbour", "porter", "sailor", "child"]) {
            Put($"folk.of.{who}.lies");
            PickUp(who);
            Holds("eye.looksOn");
            if (StaysHidden(static () => IsHidden(Hero))) hidden.Add($"what the {who} misses");
            Soon("eye.isHers()", "the camera is behind her again");
        }
        Assert.True(hidden.Count == 0, string.Join(", ", hidden));
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Neither beside her, nor before somebody else whom the key means.</summary>
    [Fact]
    public void Only_who_stands_before_her_gives_way() {
        Begin();
        ComeTo("angler");
        Do("""
            local at = evening.places.angler
            assert(standBeside('angler', 90))
            eye.turnTo(0)
            at.body.reach = 0                           -- the key means the other
            other = { place = { x = at.x - 0.2, y = at.y, z = at.z + 1 }, height = 1, reach = 4, figure = at.body.figure, plate = at.body.plate }
            things.add(other)
            """);
        Soon("other.isNear");
        SoonRests();
        Holds("evening.places.angler.body.figure.alpha == 1");
        Do("eye.turnTo(90)");
        Soon("evening.places.angler.body.figure.alpha < 1");
        App.RunFrames(2, 1 / 30f);
        Holds("evening.places.angler.body.figure.alpha > 0");          // nobody vanishes at once
        SoonRests();
        Soon("evening.places.angler.body.figure.alpha == 0", "he gives way before her");
        Do("eye.turnTo(0)");
        Soon("evening.places.angler.body.figure.alpha == 1", "he is back");
        SoonRests();
        Do("eye.turnTo(90) eye.cut()");
        App.RunFrames(1);
        Assert.True(Is("evening.places.angler.body.figure.alpha == 0"), "after a cut he is still there for a moment");
        Do("things.remove(other)");
        run.End();
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void Quests_keep_their_places_below_the_one_that_comes_next() {
        Begin();
        foreach (string who in (string[])["angler", "keeper", "porter"]) Greet(who);
        Do("tasks.open()");
        var before = Quests();
        Assert.Equal(3, before.Count);
        Do("almanac.open()");                           // it lies before them now
        App.RunFrames(3);
        SimulatedInput.MoveMouse(before[^1].At.X, before[^1].At.Y);
        SimulatedInput.Press(Key.MouseLeft);
        App.RunFrames(2);
        Do("deeds.set('greeted', 7)");                  // the list is filled again meanwhile
        App.RunFrames(2);
        SimulatedInput.Release(Key.MouseLeft);
        Until("not windows.isOpen", "a click on the last one leads her there");
        Greet("lamplighter");
        PickUp("keeper");
        Do("tasks.open()");
        string[] names = [.. before.Select(static quest => quest.Name)];
        // First what she is told to do next, then what she has found.
        Assert.Equal([names[2], names[1], names[0]], Quests().Select(static quest => quest.Name).SkipLast(1));
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>She is told so, and nothing is paid or cleared away.</summary>
    [Fact]
    public void What_she_has_no_room_for_she_neither_gets_nor_pays() {
        Begin();
        Do("bag.add('Fish#C4CCD8', 9999) bag.add('Shell', 9999) bag.add('Coin', 9) coins = bag.count 'Coin' shop.open 'fishSign'");
        var herrings = Rows("shop")[0].At;
        void Buy() {
            SimulatedInput.Click(herrings.X, herrings.Y);
            App.RunFrames(3);
        }
        Buy();
        Holds("bag.count 'Coin' == coins");
        Do("bag.add('Fish#C4CCD8', -1)");
        Buy();
        Holds("bag.count 'Coin' == coins - 1", "bag.count 'Fish#C4CCD8' == 9999");
        Do($"windows.close() hero.stand({Shell}, 0)");
        App.RunFrames(10);
        Do($"bag.add('Shell', -9999) hero.stand({Pier}, 0)");
        App.RunFrames(10);
        FindShell();
        run.End();
        Assert.Empty(run.Errors);
    }

    static List<(string Name, Vector3 At)> Quests() => Rows("tasks");

    /// <summary>From the top: what each is called, and where its button is.</summary>
    static List<(string Name, Vector3 At)> Rows(string name) {
        App.RunFrames(3);
        var window = Scene.FindAll<UIWindow>().Single(window => window.kUIName == name).SceneObject;
        return [.. window.GetAllBelow<Button>()
            .Select(static button => (Row: button.Transform.Parent!.SceneObject, Button: (UIRect)button.Transform))
            .Where(static one => one.Row.Name == "Row(Clone)" && one.Row.ActiveInTree)
            .Select(static one => (one.Row.GetBelow<Label>()!.Text, At: one.Button.ToWorld(new(one.Button.Area.Centre, 0))))
            .OrderByDescending(static one => one.At.Y)];
    }

    static void ComeTo(string who) {
        Put($"evening.places.{who} or folk.of.{who}.lastSeen[1]", 1);
        Until($"evening.places.{who} ~= nil and people.isWhole()", $"the {who} is there");
    }

    /// <summary>The camera is there with her before anything else happens: it ends what begins in the frame in which she comes from afar.</summary>
    static void Put(string place, int beside = 0) {
        Do($"local at = {place} hero.stand(at.x, at.y + 0.3, at.z + {beside}, 0)");
        App.RunFrames(1);
    }

    static Vector3 Hero => Scene.FindObject("Hero")!.Transform.Position;

    static Vector3 PlaceOf(string who) => Place($"evening.places.{who}");

    static Vector3 Place(string what) {
        var at = Do($"local at = {what} return at.x, at.y, at.z");
        return new(Convert.ToSingle(at[0]), Convert.ToSingle(at[1]), Convert.ToSingle(at[2]));
    }

    /// <summary>How many metres the camera is from there.</summary>
    static string Away(string place) =>
        $"((Camera.main.transform.position.x - {place}.x) ^ 2 + (Camera.main.transform.position.z - {place}.z) ^ 2) ^ 0.5";

    /// <summary>Greets somebody and gives which of his answers it was; picks up what he misses; names all who miss something.</summary>
    const string means = """
        function wishes()
            local all = {}
            for _, one in ipairs(folk.all) do if one.wants then all[#all + 1] = one.who end end
            return all
        end
        function say(who)
            local says, keys = evening.greet(who), { "asks", "waits", "thanks", "after", "feast" }
            for _, key in ipairs(keys) do if says:sub(-#folk.of[who][key][1]) == folk.of[who][key][1] then return key end end
        end
        function find(who)
            local thing = folk.of[who].thing
            if thing then thing:use() end
            return thing ~= nil
        end
        function standBeside(who, side, far)
            local at, round = evening.places[who], math.rad(side)
            if not at then return false end
            local x, z = at.x + (far or 1.5) * math.sin(round), at.z + (far or 1.5) * math.cos(round)
            eye.turnTo(side + 180)
            -- From above: else she would be inside of stairs.
            return TqSpace.IsWalkable(Vector3(x, at.y, z)) and hero.stand(x, at.y + 0.8, z, side + 180) and math.abs(hero.y - at.y) < 0.8
        end

        """;

    /// <summary>The only one: it lies on the pier, and the bag was empty of them.</summary>
    static void FindShell() {
        Do($"hero.stand({Shell}, 0)");
        Until("bag.count 'Shell' == 1", "she has found the shell");
    }

    /// <summary>Wherever she is; "Answer" then tells which of his lines it was.</summary>
    static void Greet(string who) => Do($"answer = say('{who}')");

    static string? Answer => (string?)Ask("answer")[0];

    /// <summary>What somebody misses.</summary>
    static void PickUp(string who) => Do($"assert(find('{who}'), 'what the {who} misses lies nowhere')");

    static string Next() => (string)Ask("(tasks.next())")[0]!;
}
