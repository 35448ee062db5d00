/*
 * Runs small towns in a LocalWorld and checks how their people find their way, stop for others and
 * go on again. Town.Of reads the people from text, and some tests hand it a Ways whose functions
 * count searches or put up a barrier. Time passes only through world.Update, so a test counts
 * seconds by its steps, and ten steps of 0.1 make one second. Some tests read the people on the
 * server through Arrive, others as the client sees them through Seen. The last test needs no town
 * and steps a Sky by itself.
 */
using System.Numerics;
using Bay;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.GameHost;

namespace Client.Tests;

/// <summary>The town's people on their errands.</summary>
public sealed class TownPeopleTests {
    /// <summary>Whoever is in the town once she is.</summary>
    static (Guest Guest, List<Townsperson> People) Arrive(LocalWorld world) {
        // Updates the world until the player has arrived once, since only then is there a guest in
        // the town to be found. Single throws if there are none or several.
        Waiting.Until(() => world.Player is GuestOnClient { Arrivals: 1 }, () => world.Update(0.01f));
        var town = world.Server.GetEntity<Town>(nameof(Town))!;
        return (town.GetEntities<Guest>().Single(), [.. town.GetEntities<Townsperson>()]);
    }

    [Fact]
    public void Who_is_on_the_way_looks_for_another_when_something_changes() {
        int changes = 0;
        var from = new List<Vector3>();
        // The straight way is given while changes is 0 and none after that, and each search notes
        // the place it began from. So from.Count is the number of searches, and the last function
        // blocks no place.
        var ways = new Ways((place, goal) => {
            from.Add(place);
            return changes == 0 ? [place, goal] : null;
        }, () => changes, static _ => false);
        using var world = LocalWorld.Start(Town.Of("sailor 0 1 10 0 0 | 50 0 0", ways));
        // Gives him up to 500 seconds to set out, and stops at the first search. The next 50 steps
        // let him walk for five seconds, in which a second search would fail the test.
        for (int i = 0; i < 5000 && from.Count == 0; i++) world.Update(0.1f);
        for (int i = 0; i < 50; i++) world.Update(0.1f);
        Assert.Single(from);                            // as long as nothing changes, one is enough
        changes++;
        for (int i = 0; i < 10; i++) world.Update(0.1f);
        Assert.Equal(2, from.Count);
        Assert.InRange(from[1].X, 11, 49);               // from where it was just then; now it stays there
    }

    [Fact]
    public void Nobody_walks_through_a_barrier() {
        bool isDown = true;
        // The barrier covers x from 15 up to but not including 16. No way is ever found here, yet
        // the watchman still walks his route of 10 to 20 and has to stop short of 15.
        var ways = new Ways(static (_, _) => null, static () => 0, place => isDown && place.X is >= 15 and < 16);
        using var world = LocalWorld.Start(Town.Of("watchman 0 1 10 0 0 > 20 0 0", ways));
        var town = new Seen();
        world.Client.SetGlobalContext(town);
        var (farthest, nearest) = Walk();
        Assert.InRange(farthest, 14, 15);
        Assert.InRange(nearest, 10, 11);                // it doesn't wait for ever
        isDown = false;
        Assert.InRange(Walk().Farthest, 19, 20);

        (float Farthest, float Nearest) Walk() {
            // These are the wrong way round on purpose: if nobody is ever seen, 0 and 99 come back
            // and fail both ranges.
            float farthest = 0, nearest = 99;
            for (int i = 0; i < 400; i++) {
                world.Update(0.1f);
                // The first 100 steps, ten seconds, are left out, so that where he was when the
                // walk began doesn't count. The other 300 are measured.
                if (i < 100 || town.Person is not { } person) continue;
                (farthest, nearest) = (Math.Max(farthest, person.Position.X), Math.Min(nearest, person.Position.X));
            }
            return (farthest, nearest);
        }
    }

    [Fact]
    public void Who_is_on_an_errand_waits_a_while_before_he_gives_up_his_way() {
        int found = 0;
        var ways = new Ways((place, goal) => {
            found++;
            return [place, goal];
        }, static () => 0, static _ => false);
        using var world = LocalWorld.Start(Town.Of("sailor 0 1 0 0 0 | 20 0 0", ways));
        var (guest, people) = Arrive(world);
        var person = people.Single();
        ((GuestOnClient)world.Player!).CallServer(nameof(Guest.Go), 10f, 0f, 0f, 0f, 0f);
        // She must stand exactly on the goal before he is watched, or he might pass the place
        // before she is in his way.
        Waiting.Until(() => guest.Position.X == 10, () => world.Update(0.01f));
        Waiting.Until(() => person.Position.X > 9, () => world.Update(0.1f));
        int before = found;
        float seconds = 0;
        // Counts the seconds from his coming near her to his next search. If he never searches
        // again, the loop ends at 60, which is outside the range.
        for (; found == before && seconds < 60; seconds += 0.1f) world.Update(0.1f);
        Assert.InRange(seconds, 3.5f, 6);
    }

    /// <summary>It stops for her, waits a while, and never walks through her or stays for good; two who have stopped in one place part.</summary>
    [Fact]
    public void Nobody_stands_in_a_guest_or_in_her_way_for_ever() {
        using var world = LocalWorld.Start(Town.Of("sailor 0 1 0 0 0 > 20 0 0\nporter 0 1 0 0 0 > 20 0 0"));
        var (guest, people) = Arrive(world);
        ((GuestOnClient)world.Player!).CallServer(nameof(Guest.Go), 10f, 0f, 0f, 0f, 0f);
        Waiting.Until(() => guest.Position.X == 10, () => world.Update(0.01f));
        bool hasStopped = false, hasParted = false, hasLeft = false;
        for (int i = 0; i < 1200; i++) {
            // Both set out from the same place with the same goal, and she stands halfway at 10.
            // The 1200 steps are two minutes, and the distance to her is checked after each one.
            world.Update(0.1f);
            foreach (var person in people) Assert.True(Vector3.Distance(person.Position, guest.Position) > 0.85f, "it walks into her");
            hasStopped |= people.Exists(static person => person.Speed == 0);
            hasParted |= Vector3.Distance(people[0].Position, people[1].Position) > 0.9f;
            // Both are below 5 at the start as well, so this counts only once somebody has
            // stopped. Without hasStopped the first step would already pass for having left.
            hasLeft |= hasStopped && people.TrueForAll(static person => person.Position.X < 5);
        }
        Assert.Equal((true, true, true), (hasStopped, hasParted, hasLeft));
    }

    /// <summary>Nor does anybody walk into a mount; and none of them waits for ever.</summary>
    [Fact]
    public void Nobody_rides_into_others() {
        // The rider goes from 0 to 20, the porter comes towards him on the same line, and the
        // sailor stands in the middle at 10. The rider has to be first in the text, as people[0]
        // is taken for him.
        using var world = LocalWorld.Start(Town.Of("""
            gardener 0 1 0 0 0 > 20 0 0
                wears top vest_green, mount donkey_grey
            porter 0 1 20 0 0 > 0 0 0
            sailor 0 1 10 0 0
            """));
        var (_, people) = Arrive(world);
        float before = people[0].Position.X;
        bool hasLeft = false;
        for (int i = 0; i < 1200; i++) {
            world.Update(0.1f);
            foreach (var other in people.Skip(1)) Assert.True(Vector3.Distance(people[0].Position, other.Position) > 1.2f, $"it rides into the {other.Who}");
            // Moving while x falls means that he has turned round. This compares with the step
            // before, so the old place is renewed only afterwards.
            hasLeft |= people[0].Speed > 0 && people[0].Position.X < before;
            before = people[0].Position.X;
        }
        Assert.True(hasLeft, "it waits for ever");
    }

    [Fact]
    public void Nobody_walks_through_between_two_who_talk() {
        // The sailor walks along z 0. The porter at 1.4 and the guest at -1.4 stand on either side
        // of that line at x 10, which leaves a gap of 2.8 between them.
        using var world = LocalWorld.Start(Town.Of("sailor 0 1 0 0 0 > 20 0 0\nporter 0 1 10 0 1.4"));
        var (guest, people) = Arrive(world);
        ((GuestOnClient)world.Player!).CallServer(nameof(Guest.Go), 10f, 0f, -1.4f, 0f, 0f);
        // The talk must begin while he is still short of the gap. The step is 0.05 here, so that
        // he isn't carried past the stretch between 5 and 6 unnoticed.
        Waiting.Until(() => guest.Position.X == 10 && people[0].Position.X is > 5 and < 6, () => world.Update(0.05f));
        people[1].Answer(guest);
        // For 14 seconds of talk he may come up to the gap at 10 but not into it.
        for (int i = 0; i < 140; i++) {
            world.Update(0.1f);
            Assert.True(people[0].Position.X < 9.9f, "he walks between them");
        }
        Waiting.Until(() => people[0].Position.X > 12, () => world.Update(0.1f));         // once they have talked
    }

    /// <summary>Else a crowd would gather round whoever stands where many come by.</summary>
    [Fact]
    public void Who_comes_by_soon_goes_on_but_stays_with_whom_he_has_answered() {
        using var world = LocalWorld.Start(Town.Of("sailor 0 1 0 0 0 > 90 0 0"));
        var (guest, people) = Arrive(world);
        var person = people.Single();
        // The three calls share one town and one walk: unanswered, answered, and unanswered again.
        // The third shows that the long stay doesn't carry over to the next meeting.
        Assert.InRange(SecondsBeside(false), 1, 2.5f);
        Assert.InRange(SecondsBeside(true), 20, 40);
        Assert.InRange(SecondsBeside(false), 1, 2.5f);  // the next time she is a stranger again

        float SecondsBeside(bool greets) {
            // She goes 10 ahead of where he is now and 2 to the side, so each call makes a new
            // meeting further along his way to 90.
            float beside = person.Position.X + 10;
            ((GuestOnClient)world.Player!).CallServer(nameof(Guest.Go), beside, 0f, 2f, 0f, 0f);
            Waiting.Until(() => guest.Position.X == beside, () => world.Update(0.01f));
            // Standing still isn't enough, as he might do so elsewhere. He must also have less
            // than 4 to go until he is level with her.
            Waiting.Until(() => person.Speed == 0 && guest.Position.X - person.Position.X < 4, () => world.Update(0.1f));
            if (greets) person.Answer(guest);
            float seconds = 0;
            for (; person.Speed == 0 && seconds < 60; seconds += 0.1f) world.Update(0.1f);
            return seconds;
        }
    }

    [Fact]
    public void Who_is_on_his_way_waits_while_somebody_comes_to_greet_him() {
        using var world = LocalWorld.Start(Town.Of("sailor 0 1 10 0 0 > 90 0 0"));
        var town = new Seen();
        world.Client.SetGlobalContext(town);
        Waiting.Until(() => town.Person != null && world.Player != null, () => world.Update(0.1f));
        var (person, player) = (town.Person!, (GuestOnClient)world.Player!);
        player.CallServer(nameof(Guest.Go), person.Position.X + 9, 0f, 0f, 0f, 4f);
        for (int i = 0; i < 10; i++) world.Update(0.1f);
        // Five calls, half a second, give him time to come to a stop. The next 30 must then move
        // him by no more than 0.1.
        float before = Approach(5);
        Assert.InRange(Approach(30) - before, 0, 0.1f);
        // Nobody calls Approach for five seconds, and he has to go on by more than 1.
        for (int i = 0; i < 50; i++) world.Update(0.1f);
        Assert.True(person.Position.X - before > 1, "it waits for nobody");

        bool hasWaved = false;
        person.Waved += () => hasWaved = true;
        void Greet(float from) {
            player.CallServer(nameof(Guest.Go), from, 0f, 0f, 0f, 4f);
            player.CallServer(nameof(Guest.Greet), person.Id);
            world.Update(0.1f);
        }
        // The place is worked out anew from where he is before each call, so she stays 20 behind
        // although he walks on. At 10 behind he does wave.
        for (int i = 0; i < 5; i++) Greet(person.Position.X - 20);
        Assert.False(hasWaved, "it hears her from far away");
        Waiting.Until(() => hasWaved, () => Greet(person.Position.X - 10));

        // Each call is followed by one step, so the wish to greet him is renewed ten times a
        // second. It returns where the client then sees him.
        float Approach(int times) {
            for (int i = 0; i < times; i++) {
                player.CallServer(nameof(Guest.Approach), person.Id);
                world.Update(0.1f);
            }
            return person.Position.X;
        }
    }

    [Fact]
    public void All_weather_that_may_follow_comes_by_and_by() {
        // Clear may be followed by itself or by rain, and rain by clear. Nothing names snow as
        // what comes after, so it must never turn up.
        var sky = new Sky("""
            clear  Clear | 晴
                after clear rain
                sky 0
            rain   Rain | 雨
                after clear
            snow   Snow | 雪
            """);
        var seen = new HashSet<(string, string)>();
        for (int i = 0; i < 400; i++) {
            string before = sky.Weather;
            // Five hours pass at a time, and the weather before and after makes one pair. The set
            // keeps each pair once, and 400 rounds give both ways on from clear time to come up.
            sky.Live(Sky.Hour * 5);
            seen.Add((before, sky.Weather));
        }
        Assert.Equal([("clear", "clear"), ("clear", "rain"), ("rain", "clear")], seen.Order());
    }

    /// <summary>
    /// Keeps whoever entered last, and forgets them when anybody leaves. That is enough for towns
    /// with one person, which is where it is used.
    /// </summary>
    sealed class Seen : ITownView {
        public TownspersonOnClient? Person;
        public void Enter(TownspersonOnClient person) => Person = person;
        public void Leave(TownspersonOnClient person) => Person = null;
        public void TellSky(float hour, string weather) { }
        public void TellDoors(int[] open) { }
    }
}
