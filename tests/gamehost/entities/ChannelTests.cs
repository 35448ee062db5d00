/*
 * Lets entities on two servers of one test cluster talk, by plain server calls, by channels and by
 * an avatar's id alone. Each test creates talkers, sends something and uses PollUntil to wait for
 * the outcome, which it reads from Heard, from collected replies or from the log. Closing,
 * starting over and moving an entity are tried as well, so the order of destroying, creating and
 * calling within a test is part of what it checks.
 */
using System.Text;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.GameHost;
using Kestrix.Protocol;

namespace GameHost.Tests.Entities;

public sealed class ChannelTests : IDisposable {
    /// <summary>
    /// xUnit makes a new instance for each case, so each has its own cluster and can use the same
    /// ids again.
    /// </summary>
    readonly TestCluster cluster = new();
    readonly GameServer town, harbour;

    public ChannelTests() => (town, harbour) = (cluster.Start(), cluster.Start("harbour"));

    public void Dispose() => cluster.Dispose();

    [Theory]
    [InlineData("Fähre")]
    [InlineData("渡し船")]
    public void An_entity_is_called_by_an_id_in_any_language(string id) {
        // Letters and bytes differ here: in UTF-8 "Fähre" has five letters but six bytes, and
        // "渡し船" three characters but nine bytes. Mixing up the two lengths would lose the id on
        // its way.
        var talker = harbour.CreateEntity<Talker>("Talker", id);
        town.CreateEntity<Talker>("Talker").CallServer(talker.GetMailbox(), nameof(Talker.ForServers), "hello");
        cluster.PollUntil(() => talker.Heard.Count == 1);
    }

    (Talker, Talker) Pair() => (town.CreateEntity<Talker>("Talker", "anna"), harbour.CreateEntity<Talker>("Talker", "berta"));

    [Theory]
    [InlineData("anna", "anna")] // who speaks first, and who has the greater id, makes no difference
    [InlineData("berta", "berta")]
    [InlineData("anna", "berta")] // both at once
    [InlineData("berta", "anna")]
    public void Two_entities_talk(string first, string second) {
        (Talker anna, Talker berta) = Pair();
        List<string> replies = [];
        void Speak(string who, int number) {
            (Talker from, Talker to) = who == "anna" ? (anna, berta) : (berta, anna);
            // Greet answers "hello" with the number, so each message yields a reply of its own and
            // a doubled one would show up in Distinct.
            from.ChannelServer(to.GetMailbox(), nameof(Talker.Greet), $"{number}", (Action<string>)replies.Add);
        }
        Speak(first, 1);
        Speak(second, 2);
        cluster.PollUntil(() => replies.Count == 2);
        // Odd numbers come from berta and even ones from anna, so the channel opened above is used
        // both ways without waiting in between.
        for (int i = 3; i < 20; i++) Speak(i % 2 == 0 ? "anna" : "berta", i);
        cluster.PollUntil(() => replies.Count == 19);
        Assert.Equal(19, replies.Distinct().Count());
        // Numbers that are sorted already have arrived in the order they were sent. Parsing also
        // fails if a closed or failed channel was noted among them.
        Assert.Equal(anna.Heard.OrderBy(int.Parse), anna.Heard);
        Assert.Equal(berta.Heard.OrderBy(int.Parse), berta.Heard);

        berta.Destroy(false);
        cluster.PollUntil(() => anna.Heard[^1] == "PEER_CLOSED");
        anna.ChannelServer(berta.GetMailbox(), nameof(Talker.Greet), "still there?");
        // With the channel closed, the next call has to open a new one, and it fails because
        // nobody named berta is there.
        cluster.PollUntil(() => anna.Heard[^1] == "ENTITY_NOT_FOUND");
        harbour.CreateEntity<Talker>("Talker", "berta");
        // Speak still takes the mailbox of the destroyed berta. It names the same id on the same
        // server, so it leads to the new one.
        Speak("anna", 20);
        cluster.PollUntil(() => replies.Count == 20);
        Assert.Empty(cluster.Runtime.Failures);
    }

    /// <summary>
    /// One of them has started over, as after a crash, and speaks first; the other one calls her as soon as it hears that the old
    /// channel is gone.
    /// </summary>
    [Theory]
    [InlineData("anna", "berta")]
    [InlineData("berta", "anna")]
    public void Whoever_starts_over_is_heard_and_called_back(string old, string stays) {
        var first = town.CreateEntity<Talker>("Talker", old);
        var other = harbour.CreateEntity<Talker>("Talker", stays);
        other.ChannelServer(first.GetMailbox(), nameof(Talker.Greet), "1");
        cluster.PollUntil(() => first.Heard.Count == 1);
        // With MIGRATE the other side is not told: its list below has no PEER_CLOSED, and it
        // learns of the loss only when the newcomer speaks.
        first.Destroy(false, EntityDestroyReason.MIGRATE);
        var next = town.CreateEntity<Talker>("Talker", old);
        other.WhenDisconnected = () => {
            // Cleared first, so that a second disconnection would not send the question again.
            other.WhenDisconnected = null;
            other.ChannelServer(next.GetMailbox(), nameof(Talker.Greet), "are you there?");
        };
        next.ChannelServer(other.GetMailbox(), nameof(Talker.Greet), "here I am");
        cluster.PollUntil(() => next.Heard.Count > 0 && other.Heard.Count > 1);
        Assert.Equal(["are you there?", "REPLACE_CLOSED", "here I am"], next.Heard.Concat(other.Heard));
    }

    /// <summary>The other one calls her where she was.</summary>
    [Fact]
    public void Whoever_begins_anew_on_another_server_and_speaks_is_called_there() {
        (Talker anna, Talker berta) = Pair();
        // Names harbour, where berta will no longer be once she is created in town.
        Mailbox before = berta.GetMailbox();
        berta.Destroy(false);
        berta = town.CreateEntity<Talker>("Talker", "berta");
        anna.ChannelServer(before, nameof(Talker.Greet), "1");
        berta.ChannelServer(anna.GetMailbox(), nameof(Talker.Greet), "2");
        cluster.PollUntil(() => anna.Heard.Count == 1);
        // The old mailbox is used again after berta has spoken, and both messages must end up with
        // the new berta, in order.
        anna.ChannelServer(before, nameof(Talker.Greet), "3");
        cluster.PollUntil(() => berta.Heard.Count == 2);
        Assert.Equal(["1", "3"], berta.Heard);
    }

    [Theory]
    [InlineData("anna", "zoe")] // the one or the other makes the channel's version
    [InlineData("zoe", "anna")]
    public void Figures_of_players_are_reached_by_id_alone(string hero, string villager) {
        var anna = town.CreateEntity<Hero>("Hero", hero);
        var berta = harbour.CreateEntity<Talker>("Talker", villager);
        List<string> replies = [];
        // Only the id is given, no mailbox; the way to the figure leads through the cluster's
        // services.
        berta.ChannelAvatar(hero, nameof(Talker.Greet), "1", (Action<string>)replies.Add);
        cluster.PollUntil(() => replies.Count == 1);
        // The villager is no avatar, so the hero answers by mailbox, while the plain call after it
        // goes by id again.
        anna.ChannelServer(berta.GetMailbox(), nameof(Talker.Greet), "2");
        berta.CallAvatar(hero, nameof(Talker.ForServers), "3");
        cluster.PollUntil(() => berta.Heard.Count == 1 && anna.Heard.Count == 2);
        Assert.Equal(["1", "3", "2"], anna.Heard.Concat(berta.Heard));
        anna.Destroy(false);
        cluster.PollUntil(() => berta.Heard[^1] == "PEER_CLOSED");
    }

    [Theory]
    [InlineData(RpcStatus.SUCCESS, "ENTITY_NOT_FOUND")]
    [InlineData(RpcStatus.TIMEOUT, "TIMEOUT")]
    [InlineData(RpcStatus.NO_CONNECTION, "NETWORK_ERROR")]
    public void A_figure_that_cannot_be_reached_is_named(RpcStatus status, string reason) {
        (Talker anna, _) = Pair();
        // Set before the call, since TestServices takes the status at that moment. With SUCCESS
        // the service answers but finds nobody, which is the first row's ENTITY_NOT_FOUND.
        cluster.Services.Status = status;
        anna.ChannelAvatar("nobody", nameof(Talker.Greet), "1");
        cluster.PollUntil(() => anna.Heard.Count == 1);
        anna.CallService("Shop", "buy", "hat", nameof(Talker.OnReply));
        // ForServers is marked SERVER_ONLY, so the reply ends in the log and adds nothing to
        // Heard. Waiting for that log line makes sure the reply was dealt with before the lists
        // are compared.
        anna.CallService("Shop", "buy", "hat", nameof(Talker.ForServers)); // not marked for replies
        cluster.PollUntil(() => anna.Heard.Count == 2 && cluster.Runtime.Log.Has("is not a target kind"));
        Assert.Equal([reason, $"7 {status} Shop.buy"], anna.Heard);
    }

    [Fact]
    public void An_entity_talks_to_itself_later() {
        (Talker anna, _) = Pair();
        anna.ChannelServer(anna.GetMailbox(), nameof(Talker.Greet), "me");
        // Even a message to oneself is not delivered within the call, so a handler never runs in
        // the middle of its sender's code.
        Assert.Empty(anna.Heard);
        cluster.PollUntil(() => anna.Heard is ["me"]);
    }

    [Fact]
    public void Open_channels_move_with_their_entity() {
        (Talker anna, Talker berta) = Pair();
        List<string> replies = [];
        berta.ChannelServer(anna.GetMailbox(), nameof(Talker.Greet), "1", (Action<string>)replies.Add);
        // A channel to herself is opened too, so the backup has to cope with one whose two ends
        // are the same entity.
        anna.ChannelServer(anna.GetMailbox(), nameof(Talker.Greet), "me");
        cluster.PollUntil(() => replies.Count == 1 && anna.Heard.Count == 2);
        // Taken while both channels are open and quiet; what is sent afterwards, like "too late",
        // does not move along and must not reach berta.
        byte[]? channels = anna.BackupChannels();
        anna.ChannelServer(berta.GetMailbox(), nameof(Talker.Greet), "too late");
        anna.Destroy(false, EntityDestroyReason.MIGRATE);

        var moved = town.CreateEntity<Talker>("Talker", "anna");
        // Has to come before either side speaks, so that both go on with the old channel instead
        // of opening one.
        moved.RestoreChannels(channels);
        berta.ChannelServer(moved.GetMailbox(), nameof(Talker.Greet), "2", (Action<string>)replies.Add);
        moved.ChannelServer(berta.GetMailbox(), nameof(Talker.Greet), "3");
        cluster.PollUntil(() => replies.Count == 2 && berta.Heard.Count == 1);
        // Berta's list holds "3" alone: she was told neither of a closed nor of a replaced
        // channel.
        Assert.Equal(["2", "3"], moved.Heard.Concat(berta.Heard));
    }

    [Theory]
    [InlineData("ForServers", true)]
    [InlineData("ForClients", false)]
    [InlineData("ForNobody", false)]
    [InlineData("Greet", false)] // only over a channel
    [InlineData("Destroy", false)]
    [InlineData("set_Id", false)]
    public void Only_what_is_marked_for_them_can_servers_call(string method, bool isHeard) {
        (Talker anna, Talker berta) = Pair();
        berta.CallServer(anna.GetMailbox(), method, "x");
        // Marks the end: it follows the doubtful call on the same way, so once it is heard the
        // first one has been carried out or refused.
        berta.CallServer(anna.GetMailbox(), "ForServers", "end");
        cluster.PollUntil(() => anna.Heard.Contains("end"));
        Assert.Equal(isHeard ? ["x", "end"] : ["end"], anna.Heard);
        // Had Destroy or set_Id been carried out, Heard would not show it, but the id or the
        // destroyed state would.
        Assert.Equal(("anna", false), (anna.Id, anna.IsDestroyed()));
    }

    [Fact]
    public void A_call_for_a_proxy_or_for_nobody_does_nothing() {
        (Talker anna, Talker berta) = Pair();
        Mailbox mailbox = anna.GetMailbox();
        // Three ways to miss: a mailbox marked as proxy, an id nobody has, and a cluster, 2, that
        // no hub leads to. The last two leave their own lines in the log.
        berta.CallServer(new Mailbox(mailbox.Id, mailbox.ServerName, mailbox.ClusterId, true), "ForServers", "x");
        berta.CallServer(new Mailbox("nobody", mailbox.ServerName, mailbox.ClusterId, false), "ForServers", "x");
        berta.CallServer(new Mailbox("anna", mailbox.ServerName, 2, false), "ForServers", "x");
        cluster.PollUntil(() => cluster.Runtime.Log.Has("no entity nobody found"));
        Assert.True(cluster.Runtime.Log.Has("no available hub proxy found"));
        Assert.Empty(anna.Heard);
        // Handed to the server directly, with an entity id and a method name as its only contents;
        // the exception has to come out to the caller.
        Assert.Throws<IndexOutOfRangeException>(() => town.OnForwardEntityMessage(new ForwardEntityMessage {
            EntityMailbox = ByteString.CopyFrom(new EntityMailbox { EntityId = ByteString.CopyFrom("anna"u8.ToArray()) }.ToByteArray()),
            MethodName = ByteString.CopyFrom(Encoding.UTF8.GetBytes("ForServers")),
        }));
    }
}
