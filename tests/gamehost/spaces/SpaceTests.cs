/*
 * Checks what clients see of the others in a space, by comparing strollers on the server with
 * their copies in a SeeingClient. Three tests play one short scene each: following, entering
 * during creation, and outliving a space. The last one takes random steps, some of them from
 * within hooks, then silences the hooks and compares each client with what the positions on the
 * server call for.
 */
using Kestrix.GameHost;

namespace GameHost.Tests.Spaces;

public sealed class SpaceTests : IDisposable {
    /// <summary>
    /// xUnit makes a new instance of the class for each test case, so no two cases share a cluster.
    /// </summary>
    readonly TestCluster cluster = new();

    public void Dispose() => cluster.Dispose();

    [Fact]
    public void Whoever_follows_another_one_is_seen_behind_him() {
        GameServer town = cluster.Start();
        var square = town.CreateEntity<Square>("Square");
        Stroller[] all = [.. ((string[])["runner", "shadow", "player"]).Select(id => town.CreateEntity<Stroller>("Stroller", id))];
        foreach (Stroller stroller in all) square.Enter(stroller, 0, 0, 0, 0, 0, 0);
        // The client is built first, as its constructor copies the player's own properties;
        // SetClient then attaches it.
        var client = new SeeingClient(all[2]);
        all[2].SetClient(client);
        // Switched on only now, so that entering and attaching don't move the shadow yet.
        all[1].IsShadow = true;
        // Sorted by id, the runner comes before the shadow: at step 2 they stand at 2 and 1.
        // Nothing is polled here, so both moves must have reached the client when ChangeTransform
        // returns.
        for (int step = 1; step < 4; step++) {
            all[0].ChangeTransform(step, 0, 0, 0, 0, 0);
            Assert.Equal([step, step - 1], client.Others.OrderBy(static other => other.Id).Select(static other => (int)other.Position.X));
        }
        client.End();
    }

    /// <summary>He changes when others have had their first look at him.</summary>
    [Theory]
    [InlineData(AOINotifyPolicy.PUSH)]
    [InlineData(AOINotifyPolicy.PULL)]
    public void Whoever_comes_in_while_he_is_being_made_is_seen_as_he_is_afterwards(AOINotifyPolicy policy) {
        GameServer town = cluster.Start();
        town.AOINotifyPolicy = policy;
        var square = town.CreateEntity<Square>("Square");
        var player = town.CreateEntity<Stroller>("Stroller");
        square.Enter(player, 0, 0, 0, 0, 0, 0);
        var client = new SeeingClient(player);
        player.SetClient(client);
        // Set after the player was made, so it meets the newcomer, and it clears itself first to
        // act just once. The newcomer enters the square while CreateEntity is still at work, and
        // his Steps change only after that.
        Stroller.WhenCreated = stroller => {
            Stroller.WhenCreated = null;
            square.Enter(stroller, 1, 0, 0, 0, 0, 0);
            stroller.Steps = 7;
        };
        town.CreateEntity<Stroller>("Stroller");
        // Waits for the later value, which need not be there at first sight. SingleOrDefault
        // throws if the client shows more than one other, so a double entry fails as well.
        cluster.PollUntil(() => client.Others.SingleOrDefault()?.Steps == 7);
        client.End();
    }

    [Fact]
    public void Whoever_was_in_a_space_that_has_ended_can_enter_another() {
        GameServer town = cluster.Start();
        BaseSpace[] spaces = [town.CreateEntity<Square>("Square"), town.CreateEntity<Square>("Square")];
        var stroller = town.CreateEntity<Stroller>("Stroller");
        spaces[0].Enter(stroller, 0, 0, 0, 0, 0, 0);
        // The stroller is still inside and isn't told to leave, so ending the space has to release
        // him.
        spaces[0].Destroy(false);
        spaces[1].Enter(stroller, 0, 0, 0, 0, 0, 0);
        Assert.Equal((spaces[1], 0), (stroller.Space<BaseSpace>(), spaces[0].AllEntities().Count));
    }

    /// <summary>
    /// People walk, change spaces, end and come anew, players join and leave, and hooks do the same in the midst of it. When all stand
    /// still, each client shows those who are near its player, where and as they are.
    /// </summary>
    [Theory]
    [InlineData(AOINotifyPolicy.PUSH)]
    [InlineData(AOINotifyPolicy.PULL)]
    public void Clients_show_who_is_near(AOINotifyPolicy policy) {
        GameServer town = cluster.Start();
        town.AOINotifyPolicy = policy;
        BaseSpace[] spaces = [town.CreateEntity<Square>("Square"), town.CreateEntity<Square>("Square")];
        // The seeds share the cluster and both squares, which is why each round ends by destroying
        // its strollers.
        for (int seed = 0; seed < 20; seed++) {
            var random = new Random(seed);
            // Counts the steps that hooks have begun inside other steps. From 4 on hooks do
            // nothing, which keeps the recursion finite.
            int depth = 0;
            Stroller Make(string id) {
                Stroller stroller = town.CreateEntity<Stroller>("Stroller", id);
                stroller.Hook = () => {
                    if (depth >= 4 || random.Next(3) != 0) return;
                    depth++;
                    Step();
                    depth--;
                    // Comes after the count is lowered, so the error doesn't leave it too high.
                    if (random.Next(3) == 0) throw new InvalidOperationException("as told");
                };
                return stroller;
            }
            void Step() {
                // With only eight ids, those who have ended are soon drawn again, and the step
                // then makes them anew under the same id.
                string id = $"stroller{random.Next(8)}";
                if (town.GetEntity(id) is not Stroller stroller) {
                    Make(id);
                    return;
                }
                switch (random.Next(10)) {
                    case 0:
                        stroller.Space<BaseSpace>()?.Leave(stroller);
                        break;
                    // When this guard fails, the draw goes to the default case. One step in forty
                    // ends a stroller, and more than half of them enter or move.
                    case 1 when random.Next(4) == 0:
                        stroller.SetClient(null);
                        // A hook that ran while the client was taken away may have ended him
                        // already.
                        if (!stroller.IsEnding) stroller.Destroy(false);
                        break;
                    case 2:
                        // Turns the client on or off: whoever has one gets null here and loses it,
                        // whoever has none gets a new one.
                        SeeingClient? client = stroller.Client == null ? new SeeingClient(stroller) : null;
                        stroller.Client?.End();
                        stroller.SetClient(client);
                        break;
                    case 3 or 4:
                        stroller.Steps++;
                        break;
                    default:
                        if (stroller.Space<BaseSpace>() == null) spaces[random.Next(2)].Enter(stroller, random.Next(30), 1, random.Next(30), 0, 0, 0);
                        else stroller.ChangeTransform(random.Next(30), 1, random.Next(30), 0, random.Next(9), 0);
                        break;
                }
            }
            for (int i = 0; i < 300; i++) Step();
            // Silences the hooks, so that nothing changes any more during the comparison or the
            // clearing up.
            depth = int.MaxValue;

            Stroller[] all = [.. town.GetEntitys().OfType<Stroller>()];
            string Near(Stroller self) => string.Join('\n',
                from other in all
                where other != self && other.Space<BaseSpace>() is { } space && space == self.Space<BaseSpace>()
                where Math.Abs(other.Position.X - self.Position.X) <= Stroller.Sight && Math.Abs(other.Position.Z - self.Position.Z) <= Stroller.Sight
                orderby other.Id
                select $"{other.Id} {other.Position} {other.Yaw} {other.Steps}");
            string Shown(SeeingClient client) => string.Join('\n',
                from other in client.Others
                orderby other.Id
                select $"{other.Id} {other.Position} {other.Yaw} {other.Steps}");
            // A query that runs anew at each use, so polling compares the present state and not a
            // first snapshot.
            IEnumerable<(string, string)> views = from stroller in all where stroller.Client != null select (Near(stroller), Shown(stroller.Client!));
            // With PULL the updates may need more polls to arrive; with PUSH the views must agree
            // at once.
            if (policy == AOINotifyPolicy.PULL) cluster.PollUntil(() => views.All(view => view.Item1 == view.Item2));
            Assert.All(views, view => Assert.Equal(view.Item1, view.Item2));
            // Hooks throw on purpose, so only errors with their message may have been recorded.
            Assert.All(cluster.Runtime.Failures, failure => Assert.Equal("as told", failure.Message));
            Assert.False(cluster.Runtime.Log.Has("no target entity"), "a client was told of somebody whom it doesn't know");
            foreach (Stroller stroller in all) {
                stroller.Client?.End();
                stroller.Destroy(false);
            }
        }
    }
}
