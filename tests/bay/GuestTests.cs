/*
 * Plays guests in a town that runs in the same process, and checks what the town accepts of them:
 * swinging doors, coming into sight, and notes of what they have. LocalWorld holds both server and
 * client; the player's calls go out through CallServer and need updates to take effect, so the
 * tests turn the world in Waiting.Until up to the awaited state. What the town tells the client
 * lands in a view, Doors or Sight, set as the global context. Some tests also read the server's
 * own Guest.
 */
using Bay;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.GameHost;

namespace Client.Tests;

public sealed class GuestTests {
    [Fact]
    public void Doors_obey_who_stands_beside_them() {
        using LocalWorld world = LocalWorld.Start(Town.Of("fisher 0 0 0 0 0", doors: "1 0 0 0\n2 50 0 0   shuts 15  # a barrier"));
        var open = new Doors();
        world.Client.SetGlobalContext(open);
        void Until(Func<bool> so) => Waiting.Until(so, () => world.Update(0.05f));
        Until(() => world.Player is GuestOnClient { Arrivals: 1 });
        var player = (GuestOnClient)world.Player!;
        // At 45 she is 5 from the barrier at 50 and 45 from door 1, which therefore doesn't obey
        // her.
        player.CallServer(nameof(Guest.Go), 45f, 0f, 0f, 0f, 0f);
        foreach (int door in (int[])[1, 2, 3]) player.CallServer(nameof(Guest.Swing), door, true);
        Until(() => open.Now.Length > 0);
        Assert.Equal([2, 3], open.Now);                 // nobody knows where the third one is
        // Leaves in steps of 1 down to 31, which is 19 from the barrier; it shuts on the way,
        // while door 3 stays open.
        for (int x = 44; x > 30; x--) player.CallServer(nameof(Guest.Go), (float)x, 0f, 0f, 0f, 0f);
        Until(() => open.Now.Length < 2);
        Assert.Equal([3], open.Now);
        Assert.Equal([(2, true), (3, true)], open.Own);         // what she gets for a door that somebody else has swung, she gets not
    }

    [Fact]
    public void Whoever_stands_at_the_barrier_keeps_nobody_from_the_bridge() {
        var barrier = Door.ReadAll("200 0 0 0 shuts 15").Single();
        Guest rascal = new("a"), other = new("b");
        // The last number is the time. Alone, a guest may swing it back and forth; once another
        // has shut it at 4, the first one is refused at 5, and obeyed again at 30.
        bool[] swings = [barrier.Obeys(rascal, true, 1), barrier.Obeys(rascal, false, 2), barrier.Obeys(rascal, true, 3)];
        Assert.Equal([true, true, true], swings);
        Assert.True(barrier.Obeys(other, false, 4));
        Assert.False(barrier.Obeys(rascal, true, 5));
        Assert.True(barrier.Obeys(rascal, true, 30));
    }

    sealed class Doors : ITownView {
        /// <summary>
        /// TellDoors brings the whole list, so the latest one replaces the former; Own gathers
        /// single messages.
        /// </summary>
        public int[] Now = [];
        public readonly List<(int Door, bool IsOpen)> Own = [];
        public void Enter(TownspersonOnClient person) { }
        public void Leave(TownspersonOnClient person) { }
        public void TellSky(float hour, string weather) { }
        public void TellDoors(int[] open) => Now = open;
        public void TellSwung(int door, bool isOpen) => Own.Add((door, isOpen));
    }

    [Fact]
    public void Whoever_turns_back_sees_soon_who_is_there_and_nobody_hops_in_and_out_of_sight() {
        using LocalWorld world = LocalWorld.Start(Town.Of("fisher 0 0 0 0 0"));
        var sight = new Sight();
        world.Client.SetGlobalContext(sight);
        Guest? other = null;
        world.Server.CreatePersistentEntity<Guest>("Avatar", null, null, null, (_, _, made) => other = made);
        Waiting.Until(() => sight.SeesHim && other != null, () => world.Update(0.1f));
        other!.OnLogin();                               // and stays where the fisher is
        var player = (GuestOnClient)world.Player!;
        Guest guest = world.Server.GetEntity<Town>(nameof(Town))!.GetEntities<Guest>().Single(one => one != other);
        float place = 0;
        void Go(float to) {
            // Five updates of 0.02 make 0.1 seconds, and 0.64 is the way that one goes in this
            // time at the speed of 6.4.
            player.CallServer(nameof(Guest.Go), place = to, 0f, 0f, 0f, 6.4f);
            for (int i = 0; i < 5; i++) world.Update(0.02f);
        }
        for (int i = 0; i < 300; i++) Go(i % 20 < 10 ? place + 0.64f : place - 0.64f);                  // up and down before all
        // Goes off until the fisher is out of sight, then back until he is seen again, which has
        // to be between 30 and 40. The limits 100 and 0 end the loops if sight doesn't change, and
        // then the range check fails.
        for (int i = 0; i < 2; i++) {
            while (sight.SeesHim && place < 100) Go(place + 0.64f);
            while (!sight.SeesHim && place > 0) Go(place - 0.64f);
            Assert.InRange(place, 30, 40);
        }
        int times = 0;
        for (int i = 0, before = guest.AOIWatcherNum(); i < 600; i++) {
            Go(i % 10 < 5 ? 45 : 35);                   // for a minute
            // Sixty times she is at 45 and then at 35; a rise means that someone came into sight
            // again, and ten of these are the most allowed.
            if (guest.AOIWatcherNum() > before) times++;
            before = guest.AOIWatcherNum();
        }
        Assert.InRange(times, 1, 10);
    }

    /// <summary>
    /// The fisher stands at 50, farther than the 30 to 40 at which the test above sees him return,
    /// so it takes the sight of 60 to see him.
    /// </summary>
    [Fact]
    public void A_town_can_say_from_how_far_all_there_see_each_other() {
        using LocalWorld world = LocalWorld.Start(Town.Of("sight 60     # the whole island\nfisher 0 0 50 0 0"));
        var sight = new Sight();
        world.Client.SetGlobalContext(sight);
        Waiting.Until(() => sight.SeesHim, () => world.Update(0.1f));
    }

    sealed class Sight : ITownView {
        public bool SeesHim;
        /// <summary>
        /// Compares the name, so that the coming and going of other people changes nothing.
        /// </summary>
        public void Enter(TownspersonOnClient person) => SeesHim |= person.Who == "fisher";
        public void Leave(TownspersonOnClient person) => SeesHim &= person.Who != "fisher";
        public void TellSky(float hour, string weather) { }
        public void TellDoors(int[] open) { }
    }

    /// <summary>A game that lies harms nobody: the town keeps so much of each player, and no more.</summary>
    [Fact]
    public void The_town_notes_what_can_be() {
        using LocalWorld world = LocalWorld.Start(Town.Of("fisher 0 0 0 0 0"), player: new string('M', 5000));
        void Until(Func<bool> so) => Waiting.Until(so, () => world.Update(0.01f));
        Until(() => world.Player is GuestOnClient { Arrivals: 1 });
        var player = (GuestOnClient)world.Player!;
        Guest guest = world.Server.GetEntity<Town>(nameof(Town))!.GetEntities<Guest>().Single();

        player.CallServer(nameof(Guest.Carry), "Shell", int.MaxValue);
        player.CallServer(nameof(Guest.Carry), "Rope", -3);
        player.CallServer(nameof(Guest.Write), "motto", new string('x', 100_000));
        player.CallServer(nameof(Guest.Wear), new string('x', 100_000));
        player.CallServer(nameof(Guest.Go), float.NaN, 0f, 0f, 0f, 0f);
        player.CallServer(nameof(Guest.Swing), -1, true);
        player.CallServer(nameof(Guest.Swing), 1000, true);
        // More deeds than the 512 that are kept; deed 1 is among them, so it can still be changed
        // to 7 when there is no room for a new one.
        for (int i = 0; i < 2000; i++) player.CallServer(nameof(Guest.Note), "deed " + i, i);
        player.CallServer(nameof(Guest.Note), "deed 1", 7);
        player.CallServer(nameof(Guest.Note), new string('x', 1000), 7);
        player.CallServer<string?, int>(nameof(Guest.Note), null, 7);
        for (int i = 0; i < 100; i++) player.CallServer(nameof(Guest.Write), "poem " + i, new string('x', 500));
        for (int i = 0; i < 100; i++) player.CallServer(nameof(Guest.Write), "poem " + i, "");
        // Sent last: once the Bun is there, the calls before it have been dealt with, too.
        player.CallServer(nameof(Guest.Carry), "Bun", 2);
        Until(() => guest.Things.ContainsKey("Bun"));
        Assert.Equal((Guest.MostOfAThing, 2, "", 0, 512, 7),
            (guest.Things["Shell"], guest.Things.Count, guest.Look, guest.Texts.Count, guest.Deeds.Count, guest.Deeds["deed 1"]));
        Assert.InRange(guest.Title.Length, 1, 24);

        for (int i = 0; i < 100; i++) {
            player.CallServer(nameof(Guest.Begin), "at home");
            player.CallServer(nameof(Guest.Begin), "visit " + i);
        }
        Until(() => guest.Told.ContainsKey("visit 99"));
        Assert.True(guest.Told is { Count: < 100 } && guest.Told.ContainsKey("at home"));         // whoever was away longest has gone
        Assert.Equal(0, guest.Position.X);

        // Each of them goes to all around; the last place counts all the same, since games say it again and again.
        for (int i = 1; i <= 200; i++) player.CallServer(nameof(Guest.Go), i / 100f, 0f, 0f, 0f, (float)i);
        player.CallServer(nameof(Guest.Carry), "Rope", 1);
        Until(() => guest.Things.ContainsKey("Rope"));
        // 200 places from 0.01 to 2 were sent in one go, and the town has then come no farther
        // than 1.
        Assert.InRange(guest.Position.X, 0.1f, 1);
        Until(() => {
            player.CallServer(nameof(Guest.Go), 2f, 0f, 0f, 0f, 1f);
            return guest is { Position.X: 2, Speed: 1 };
        });
    }
}
