/*
 * Checks what a game server does with pushes from micro services, how it finds an avatar summary
 * in a local store, and how it answers the heartbeat of a channel whose far end is gone. Each test
 * has its own cluster with one started server, calls the server's handlers directly with packed
 * arguments, and reads the effect from the entities, the store, the recorded service requests or
 * the log. What is answered later arrives only while the cluster is polled, so such tests wait
 * with PollUntil before they assert.
 */
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
using MessagePack;
using MongoDB.Bson;

namespace GameHost.Tests.Host;

public sealed class ServiceMessageTests : IDisposable {
    readonly TestCluster cluster = new();
    readonly GameServer town;

    public ServiceMessageTests() => town = cluster.Start();

    public void Dispose() => cluster.Dispose();

    /// <summary>
    /// MessagePack keeps the length of a short array in the low four bits of its first byte. One
    /// argument thus gives 0x90 + 1 = 0x91 followed by the packed value. This holds for at most 15
    /// arguments; with more, the sum would be another code.
    /// </summary>
    static byte[] Arguments(params object?[] args) => [(byte)(MessagePackCode.MinFixArray + args.Length), .. Utils.PackRpcParameters(args)];

    [Theory]
    [InlineData("ENTITY", "OnNews", "anna Paper: rain")]
    [InlineData("ENTITY", "ForServers", "")]
    [InlineData("WORLD", "OnNews", "berta Paper: rain")] // she speaks for the whole server
    [InlineData("CLUSTER", "OnNews", "berta Paper: rain")]
    [InlineData("TOPIC", "OnNews", "")]
    public void Pushes_reach_whom_they_are_for(string type, string method, string heard) {
        // The push below names "nobody" and anna, never berta. So berta can hear it only through
        // her role as the process entity, and the unknown id must not keep anna from hearing it.
        Talker[] all = [town.CreateEntity<Talker>("Talker", "anna"), town.CreateEntity<Talker>("Talker", "berta")];
        Assert.True(town.SetLocalProcessEntity(all[1]));
        // The first entity to be set keeps the role: anna is refused, which is why berta hears the
        // WORLD and CLUSTER pushes.
        Assert.False(town.SetLocalProcessEntity(all[0]));
        town.OnMicroServicePush(["nobody", "anna"], new OnPushContext("", "Paper", type), method, Arguments("rain"));
        Assert.Equal(heard, string.Join(' ', all.SelectMany(entity => entity.Heard, (entity, word) => $"{entity.Id} {word}")));
    }

    [Fact]
    public void Who_fails_with_a_push_keeps_it_from_nobody_else() {
        Talker[] all = [town.CreateEntity<Talker>("Talker", "anna"), town.CreateEntity<Talker>("Talker", "berta")];
        // The word is noted before the throw, so Heard shows who was reached. If anna's exception
        // ended the loop over the targets, berta's list would stay empty.
        town.SetOnPushCallback((entity, _, _, _) => {
            ((Talker)entity).Heard.Add("news");
            throw new InvalidOperationException("as told");
        });
        town.OnMicroServicePush(["anna", "berta"], new OnPushContext("", "Paper", "ENTITY"), "OnNews", Arguments("rain"));
        Assert.All(all, static entity => Assert.Equal(["news"], entity.Heard));
    }

    [Fact]
    public void A_summary_of_a_figure_is_found_again() {
        (bool, BsonDocument?)? summary = null;
        // The store is exchanged before the first call, so that saving and loading meet in the
        // same one.
        town.StoreImpl = new LocalStore(null!, "");
        town.SaveAvatarSummaryInfo("anna", new BsonDocument("level", 3), null);
        town.LoadAvatarSummaryInfo("anna", (ok, found) => summary = (ok, found));
        cluster.PollUntil(() => summary != null);
        Assert.Equal((true, 3), (summary!.Value.Item1, summary.Value.Item2!["level"].AsInt32));
    }

    [Fact]
    public void Who_is_kicked_off_is_saved_before_anybody_hears() {
        Fisher? fisher = null;
        town.CreatePersistentEntity<Fisher>("Fisher", "f", null, null, (_, _, created) => fisher = created);
        cluster.PollUntil(() => fisher != null);
        // Set in memory only. That the store has 4 at the end shows that the kick itself saved
        // her.
        fisher!.Coins = 4;
        void Kick(string auth) =>
            town.OnMicroServicePush(["f"], new OnPushContext("", "AvatarServiceKickOff", "ENTITY"), "",
            Arguments("KickOffEntity", new KickOffEntityRequset { EntityId = "f", Auth = auth }));
        // Cast throws if the services were sent anything but kick-off answers, so this also checks
        // that nothing else went out.
        KickOffResult[] Answers() => [.. cluster.Services.Requests.Cast<InnerKickOffEntityResponse>().Select(answer => answer.Result)];
        Kick("guessed");
        Assert.Equal((false, KickOffResult.kEntityAuthNotMatched), (fisher.IsDestroyed(), Answers().Single()));

        // From here on the store's work waits in this queue until the test runs it, which opens
        // the gap between the kick and the finished save.
        cluster.Store.Held = new Queue<Action>();
        Kick(fisher.Auth);
        Kick(fisher.Auth);
        // She is gone at once, but the one answer is still that to the guessed auth: neither of
        // the two new kicks is answered before the save is through.
        Assert.Equal((true, 1), (fisher.IsDestroyed(), Answers().Length));
        cluster.Store.Held.Dequeue()();
        Assert.Equal([KickOffResult.KSuccess, KickOffResult.KEntityNotFound], Answers().Skip(1));
        Assert.Equal(4, cluster.Store["entities", "f"]!["Coins"].ToInt64());
        cluster.Store.Held = null;
        // A number where the request belongs is logged, and the exception doesn't reach the
        // caller.
        town.OnMicroServicePush(["f"], new OnPushContext("", "AvatarServiceKickOff", "ENTITY"), "", Arguments("KickOffEntity", 5));
        Assert.True(cluster.Runtime.Log.Has("expected KickOffEntityRequest"));
    }

    [Fact]
    public void A_channel_whose_peer_is_gone_is_reset() {
        var anna = town.CreateEntity<Talker>("Talker", "anna");
        var berta = cluster.Start("harbour").CreateEntity<Talker>("Talker", "berta");
        anna.ChannelServer(berta.GetMailbox(), nameof(Talker.Greet), "1");
        cluster.PollUntil(() => berta.Heard.Count == 1);
        // Read while the channel still stands, since the second heartbeat below must name exactly
        // this version.
        string version = ReadVersion(anna);
        Mailbox peer = berta.GetMailbox();
        berta.Destroy(false, EntityDestroyReason.MIGRATE); // says nothing to its peers
        GameServer harbour = berta.GameServer;
        // Two heartbeats go to a server where berta no longer lives. The one with a foreign
        // version ends in a log entry and only the true one in a RESET, so anna hears the word
        // once and not twice.
        foreach (string named in new[] { "another", version }) {
            var beat = new HeartbeatData { Version = named, Mailbox = anna.GetMailbox() };
            var beats = new ServerChannelHeartbeatRequest { HeartbeatMap = new() { [peer] = new() { ["anna"] = beat } } };
            harbour.OnChannelHeartbeat(Utils.CreateChannelHeartBeatMessage(beats));
        }
        cluster.PollUntil(() => anna.Heard.Count > 0);
        Assert.Equal(["RESET"], anna.Heard);
        Assert.True(cluster.Runtime.Log.Has("channel version not matched"));
    }

    /// <summary>
    /// The backup is read by position: each Skip passes one whole value, however deeply nested, and
    /// the version is the fourth. A change to the order in BackupChannels must be followed here.
    /// </summary>
    static string ReadVersion(Talker talker) {
        var reader = new MessagePackReader(talker.BackupChannels());
        reader.Skip(); // address
        reader.Skip(); // queue
        reader.Skip(); // last request
        return reader.ReadString()!;
    }
}
