/*
 * Tests update collectors and watchers on their own, with neither a server nor a space. Each
 * Walker owns one pair of them and also plays their listener and the client. Look and Change feed
 * the pair, and the OnNotified methods bring the results back into Client. After random steps,
 * Client must equal View with the present values.
 */
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.AOI;
using MessagePack;

namespace GameHost.Tests.Updates;

public class WatcherTests {
    /// <summary>
    /// Walkers come into view, change and go, clients come and go, and handlers interfere. In the end each client has exactly those in
    /// view, as they are.
    /// </summary>
    [Theory]
    [InlineData(AOINotifyPolicy.PUSH)]
    [InlineData(AOINotifyPolicy.PULL)]
    public void Clients_have_what_is_in_view(AOINotifyPolicy policy) {
        using var failures = new Failures();
        for (int seed = 0; seed < 100; seed++) {
            var random = new Random(seed);
            Walker[] walkers = [.. Enumerable.Range(0, 6).Select(i => new Walker(policy, $"walker{i}"))];
            void Step() {
                Walker walker = walkers[random.Next(6)], other = walkers[random.Next(6)];
                // A case whose guard fails falls to the default, so a change is the most frequent
                // step. Chatter, the costly one, comes about once in 180.
                switch (random.Next(9)) {
                    case 0 or 1 or 2 when walker != other: walker.Look(other, !walker.View.Contains(other)); break;
                    case 3 when random.Next(20) == 0: Chatter(other); break;
                    case 4 when random.Next(5) == 0: walker.SetClient(!walker.CanNotify()); break;
                    case 5: walker.Watcher.Tick(); break;
                    // Only the pull collector has a history to trim; with PUSH the cast gives null
                    // and the step does nothing.
                    case 6: (walker.Collector as PullUpdateCollector)?.TrimHistroy(); break;
                    default: other.Change(); break;
                }
            }
            // More than a history holds, while the others sleep.
            static void Chatter(Walker walker) {
                // Five changes beyond the limit push the oldest ones out, so a watcher that hasn't
                // ticked meanwhile can't catch up from the history alone. The walker's own watcher
                // ticks at every thousandth change, starting with the first.
                for (int i = 0; i < PullUpdateCollector.MaxHistory + 5; i++) {
                    walker.Change();
                    if (i % 1000 == 0) walker.Watcher.Tick();
                }
            }
            int depth = 0;
            foreach (Walker walker in walkers) {
                walker.Entered = () => {
                    // At most three handlers are nested, and only one call in three acts. One that
                    // acts also throws, after lowering the count, so watchers meet both a changed
                    // view and an error in the middle of their work.
                    if (depth >= 3 || random.Next(3) != 0) return;
                    depth++;
                    Step();
                    depth--;
                    throw new InvalidOperationException("as told");
                };
            }
            for (int i = 0; i < 300; i++) Step();
            // At this depth the handlers return at once, so the last ticks neither change the
            // views nor throw as told.
            depth = 3;
            // Delivers what is still outstanding before anything is compared.
            foreach (Walker walker in walkers) walker.Watcher.Tick();
            foreach (Walker walker in walkers.Where(walker => walker.CanNotify())) {
                // Neither collection promises an order, so the pairs of id and value are sorted
                // first. Walkers without a client are left out, since nothing is recorded for
                // them.
                Assert.Equal(walker.View.Select(other => (other.Id, other.Value)).Order(), walker.Client.Select(known => (known.Key, known.Value)).Order());
            }
            foreach (Walker walker in walkers) walker.End();
        }
        Assert.All(failures.Seen, failure => Assert.Equal("as told", failure.Message));
    }

    /// <summary>Plays the entity as well as its client.</summary>
    sealed class Walker : IWatchListener, ICollectorTarget {
        readonly AOINotifyPolicy policy;
        bool hasClient;

        public Walker(AOINotifyPolicy policy, string id) {
            (this.policy, Id) = (policy, id);
            if (policy == AOINotifyPolicy.PUSH) {
                var collector = new PushUpdateCollector();
                // The collector is set up first because the watcher is initialised with it. Both
                // kinds of watcher report to this walker, and the pull collector is given it too.
                collector.InitWith(id);
                var watcher = new PushUpdateWatcher();
                watcher.InitWith(id, collector, this);
                (Collector, Watcher) = (collector, watcher);
            } else {
                var collector = new PullUpdateCollector();
                collector.InitWith(id, 50, this);
                var watcher = new PullUpdateWatcher();
                watcher.InitWith(id, collector, 50, this);
                (Collector, Watcher) = (collector, watcher);
            }
        }

        public string Id { get; }
        public int Value { get; private set; }
        public AbstractUpdateCollector Collector { get; }
        public AbstractUpdateWatcher Watcher { get; }
        public HashSet<Walker> View { get; } = [];
        public Dictionary<string, int> Client { get; } = [];
        public Action Entered { get; set; } = () => { };

        /// <summary>
        /// Finds a walker by the id in a notice. The seeds reuse the same six ids, so Look stores
        /// the present walker before the watcher can report it.
        /// </summary>
        static readonly Dictionary<string, Walker> all = [];

        public void Look(Walker other, bool sees) {
            all[other.Id] = other;
            if (sees) {
                // View changes before the watcher is called, because that call can run Entered,
                // whose step may look away again. The other order would overwrite the newer
                // choice.
                View.Add(other);
                Watcher.AddToAOI(other.Id, other.Collector);
            } else {
                View.Remove(other);
                Watcher.RemoveFromAOI(other.Id, other.Collector);
            }
        }

        public void Change() {
            // Raised before the update is made, so the update carries the new value: the first
            // change sends 1.
            Value++;
            Collector.AddUpdate(UpdateCreator.CreateRpcCallUpdate(policy, RpcCallType.CALL_OTHER, "Value", new RpcArguments().And(Value)));
        }

        public void SetClient(bool has) {
            hasClient = has;
            // Emptied before attaching, since the watcher may report those in view at once and
            // adding a known id throws.
            Client.Clear();
            if (has) Watcher.OnClientAttached();
            else Watcher.TearDown();
        }

        public bool CanNotify() => hasClient;

        public (byte[], int) CollectOtherProperties() => (BitConverter.GetBytes(Value), 4);

        public void OnNotifiedEntityEnter(string entityId, byte[]? cachedProperties, int length) {
            // Add throws on an id that is already there, so being told twice of the same walker
            // doesn't go unnoticed. Without cached bytes the present value is read from the walker
            // itself.
            if (hasClient) Client.Add(entityId, cachedProperties == null ? all[entityId].Value : BitConverter.ToInt32(cachedProperties));
            // Comes last, so an error from the handler doesn't lose the entry.
            Entered();
        }

        /// <summary>
        /// Client isn't touched here. The departure is sent as an own call through this walker's
        /// collector and takes effect when OnNotifiedEntityChanged receives "Drop".
        /// </summary>
        public void OnNotifiedEntityLeave(string entityId) =>
            Collector.AddUpdate(UpdateCreator.CreateRpcCallUpdate(policy, RpcCallType.CALL_OWN, "Drop", new RpcArguments().And(entityId)));

        public void OnNotifiedEntityChanged(string entityId, IUpdates update) {
            if (!hasClient) return;
            var call = (UpdatesRpcCall)update;
            var reader = new MessagePackReader(call.DataBytes);
            if (call.MethodName == "Drop") {
                // A "Drop" from another walker concerns that one's client, so it is ignored.
                if (entityId == Id) Client.Remove(reader.ReadString()!);
            } else if (entityId != Id) {
                // A change may only come for somebody whose entry was reported before and not
                // dropped since.
                Assert.True(Client.ContainsKey(entityId));
                Client[entityId] = reader.ReadInt32();
            }
        }

        public void End() {
            Watcher.TryReset();
            Collector.TryReset();
        }
    }
}
