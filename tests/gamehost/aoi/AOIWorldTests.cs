/*
 * Checks AOIWorld's notices of who sees whom, by hand-made scenes and by random play. Play makes
 * each change first in SlowWorld, a plain model, and then in the real world, gathers the notices
 * in seen and compares both after each step. Handlers can change the world again while a notice is
 * being given, so steps nest and model and world must be changed in the same order. Worlds made
 * with 0 as second argument give notices without waiting for Update; the one made with 1 holds
 * moves back until then.
 */
using System.Numerics;
using Kestrix.GameHost.AOI.Internal;

namespace GameHost.Tests.AOI;

public class AOIWorldTests {
    /// <summary>
    /// Small crowded worlds on a coarse grid, so that many stand exactly on a bound. Handlers remove, move, add and fail as they like.
    /// Each notice must change something, and in the end they must add up to what a look at every pair says.
    /// </summary>
    [Theory]
    [InlineData(1, 0)]
    [InlineData(2, 0.2)]
    [InlineData(3, 0.6)]
    public void Notices_add_up_to_who_sees_whom(int seed, double awkward) {
        using var failures = new Failures();
        // Each world has its own seed, from 1000 to 1059 for the first row, so a failing game can
        // be played again exactly.
        for (int world = 0; world < 60; world++) new Play(new Random(seed * 1000 + world), awkward).Run(200);
        // Exceptions from handlers do not come out of Run, and a failed Assert in OnNotice is one
        // of them. It is found here, because its message is not "as told". With awkward at 0 no
        // handler throws on purpose.
        Assert.All(failures.Seen, failure => Assert.Equal("as told", failure.Message));
    }

    [Fact]
    public void Moves_that_wait_become_one() {
        List<string> heard = [];
        var world = new AOIWorld(AOIAlogrithm.CrossLinkedList, 1);
        world.AOIEventCallback += (observer, subject, isEnter) => heard.Add($"{observer} {(isEnter ? "sees" : "loses")} {subject}");
        void Update() {
            Thread.Sleep(5);
            world.Update();
        }
        foreach (string id in (string[])["guard", "thief", "cat"]) world.AddActor(id, new Vector3(100, 0, 0), false, null);
        world.MoveActor("guard", default);
        // The guard's move has to be carried out before he gets his area; at his old place, thief
        // and cat would be in range.
        Update();
        world.AddAOI("guard", AOIWorld.PRIMARY_AOI_NAME, new AOISettings { Radius = 10 });

        world.MoveActor("cat", default);
        world.MoveActor("thief", default); // through the range and out again
        world.MoveActor("thief", new Vector3(-100, 0, 0));
        world.RemoveActor("cat");
        Update();
        Assert.Empty(heard);
        // The range is a square: 10 and -10 both lie exactly on the bounds around 0, though the
        // straight distance is about 14.1.
        world.MoveActor("thief", new Vector3(10, 0, -10)); // a corner belongs to the range
        Assert.Empty(heard);
        Update();
        Assert.Equal(["guard sees thief"], heard);
    }

    /// <summary>Two gates that lead to each other: the world goes on, and so does the walker, a step further at each update.</summary>
    [Fact]
    public void Handlers_that_answer_each_other_hold_up_nobody() {
        var world = new AOIWorld(AOIAlogrithm.CrossLinkedList, 0);
        int told = 0;
        world.AOIEventCallback += (observer, subject, isEnter) => {
            told++;
            // At x = 1 the walker is seen by the west gate and sent to 100, where the east gate
            // sees him and sends him to 0, and so on without end.
            if (subject == "walker" && isEnter) world.MoveActor("walker", new Vector3(observer == "west gate" ? 100 : 0, 0, 0));
        };
        world.AddActor("west gate", default, false, null);
        world.AddActor("east gate", new Vector3(100, 0, 0), false, null);
        foreach (string gate in (string[])["west gate", "east gate"]) world.AddAOI(gate, AOIWorld.PRIMARY_AOI_NAME, new AOISettings { Radius = 5 });
        world.AddActor("walker", new Vector3(1, 0, 0), false, null);
        int before = told;
        // At least 100 shows that the chain is followed for a while, the upper bound that a single
        // call gives up in time. The same must hold for the Update, which takes up the move left
        // over.
        Assert.InRange(before, 100, 10_000);
        world.Update();
        Assert.InRange(told - before, 100, 10_000);
    }

    sealed class Play {
        readonly Random random;
        readonly double awkward;
        readonly AOIWorld world = new(AOIAlogrithm.CrossLinkedList, 0);
        readonly SlowWorld slow = new();
        /// <summary>
        /// Built from notices alone; it never looks at the model, or the comparison would prove
        /// nothing.
        /// </summary>
        readonly HashSet<(string, string)> seen = [];
        readonly string[] ids = [.. Enumerable.Range(0, 12).Select(i => $"actor{i}")];
        int depth;

        public Play(Random random, double awkward) {
            (this.random, this.awkward) = (random, awkward);
            world.AOIEventCallback += OnNotice;
        }

        public void Run(int steps) {
            for (int step = 0; step < steps; step++) {
                Step();
                Assert.Equal(slow.Seen().Order(), seen.Order());
            }
            // A depth above 3 makes OnNotice return after its check, so no handler brings back an
            // actor while all are being removed.
            depth = int.MaxValue; // no more tricks
            foreach (string id in ids) Remove(id);
            Assert.Empty(seen);
        }

        void OnNotice(string observer, string subject, bool isEnter) {
            // Add is false for a pair already seen and Remove for one that was not, so a notice
            // that changes nothing fails.
            Assert.True(isEnter ? seen.Add((observer, subject)) : seen.Remove((observer, subject)), $"{observer} {subject} {isEnter}");
            // Handlers act only at depths 0 to 3, which keeps the nesting finite. At awkward 0 the
            // second condition is always met and handlers only keep count.
            if (depth > 3 || random.NextDouble() >= awkward) return;
            depth++;
            if (random.Next(3) == 0) Remove(random.Next(2) == 0 ? observer : subject);
            else Step();
            depth--;
            // Thrown after depth is counted down, so a failing handler leaves the count right for
            // the next one.
            if (random.Next(4) == 0) throw new InvalidOperationException("as told");
        }

        void Step() {
            string who = Any(ids), other = Any(ids), area = Any(["near", "far", "primary"]);
            if (!slow.Actors.TryGetValue(who, out SlowWorld.Actor? actor)) {
                Vector3 pos = Place();
                bool isPrivate = random.Next(8) == 0;
                slow.Actors.Add(who, new SlowWorld.Actor { Pos = pos, IsPrivate = isPrivate });
                // The model comes first: AddActor may call handlers that run further steps, and
                // these must find the newcomer already there. The same order holds in the cases
                // below.
                slow.Look();
                world.AddActor(who, pos, isPrivate, null);
                return;
            }
            // Cases 1, 5 and 6 whose condition is not met fall to the default, so they turn into
            // moves.
            switch (random.Next(12)) {
                case 0:
                    Remove(who);
                    break;
                case 1 when !actor.Areas.ContainsKey(area):
                    bool picky = random.Next(3) == 0;
                    float radius = Radius();
                    // A private actor gets no area in the model, though the world is asked all the
                    // same and must give no notices for it.
                    if (!actor.IsPrivate) actor.Areas.Add(area, new SlowWorld.Area(radius, picky));
                    slow.Look();
                    world.AddAOI(who, area, new AOISettings { Radius = radius, Filter = picky ? static (in subject) => SlowWorld.Accepts(subject.Pos) : null });
                    break;
                case 2:
                    // No Look is needed: those inside go with the area, and nobody else's sight
                    // depends on it.
                    actor.Areas.Remove(area);
                    world.RemoveAOI(who, area);
                    break;
                case 3 or 4:
                    radius = Radius();
                    if (actor.Areas.TryGetValue(area, out SlowWorld.Area? resized)) resized.Radius = radius;
                    slow.Look();
                    world.SetAOIRadius(who, area, radius);
                    break;
                case 5 when who != other && slow.Actors.ContainsKey(other):
                    // Following knows neither range nor privacy, and doing it twice counts once.
                    actor.Follows.Add(other);
                    world.AddFollowee(who, other);
                    break;
                case 6 when who != other && slow.Actors.ContainsKey(other):
                    actor.Follows.Remove(other);
                    world.RemoveFollowee(who, other);
                    break;
                default:
                    // One move in fifty has no valid X. The model then keeps the old place, and so
                    // must the world; a private actor's move is not noted either.
                    Vector3 pos = random.Next(50) == 0 ? new Vector3(float.NaN, 0, 3) : Place();
                    if (!actor.IsPrivate && !float.IsNaN(pos.X)) actor.Pos = pos;
                    slow.Look();
                    world.MoveActor(who, pos);
                    break;
            }
        }

        /// <summary>Who has been removed is out of everybody's sight at once, also inside a handler.</summary>
        void Remove(string who) {
            slow.Remove(who);
            slow.Look();
            world.RemoveActor(who);
            // A handler called during the removal may have added the same actor anew, and then
            // pairs with it are rightly there.
            if (!slow.Actors.ContainsKey(who)) Assert.DoesNotContain(seen, pair => pair.Item1 == who || pair.Item2 == who);
        }

        T Any<T>(T[] from) => from[random.Next(from.Length)];

        /// <summary>
        /// The height is drawn at random although the model ignores it, so a world that minded it
        /// would be found out.
        /// </summary>
        Vector3 Place() => new(Coordinate(), random.Next(100), Coordinate());

        /// <summary>
        /// Four in six are whole numbers from 0 to 19. With whole radii this often hits a bound
        /// exactly, such as 8 for centre 5 and radius 3.
        /// </summary>
        float Coordinate() => random.Next(6) switch { 0 => random.NextSingle() * 20, 1 => random.Next(-1000, 1000), _ => random.Next(20) };

        /// <summary>
        /// Zero, NaN and -3 let nobody be seen, while infinity takes in everybody who is not
        /// private.
        /// </summary>
        float Radius() => random.Next(12) switch {
            0 => 0, 1 => float.NaN, 2 => -3, 3 => float.PositiveInfinity, 4 => random.NextSingle() * 10, _ => random.Next(1, 12)
        };
    }
}
