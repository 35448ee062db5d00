/*
 * Checks service calls, pushes and their replies with the test class itself standing at both ends
 * of the manager. Requests the manager sends land in a list, and the tests play the service by
 * handing replies back under the request number. Replies and incoming pushes become short lines in
 * a second list, in the order they arrive. Two tests go round the manager, to an invoker without a
 * connection and to the check of a reply. Timeouts and retries need the runtime to be polled.
 */
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;
using Kestrix.Tests.Runtime;
using MessagePack;

namespace Kestrix.Tests.Client;

/// <summary>Calls of services as they leave and come back, without a connection.</summary>
public sealed class MicroServiceTests : IDisposable, IMicroRequestSender, IMicroPushDispatcher {
    readonly RunningRuntime runtime = new();
    readonly MicroServiceManager services;
    readonly List<MsRequest> sent = [];
    readonly List<string> heard = [];

    public MicroServiceTests() {
        Records.Ready();
        // The manager gets this object as sender and as push dispatcher, so nothing touches a
        // network.
        services = new MicroServiceManager(this, this, false);
    }

    public void Dispose() => runtime.Dispose();

    /// <summary>
    /// The trip through bytes keeps a copy that later changes to the request cannot alter, and
    /// proves that the request can be serialised.
    /// </summary>
    void IMicroRequestSender.SendRequest(MsRequest request) => sent.Add(MsRequest.Parser.ParseFrom(request.ToByteArray()));

    /// <summary>
    /// A push reads as type, ids, service, method and the byte count of its parameters, for example
    /// "WORLD x,y News.Read 1".
    /// </summary>
    void IMicroPushDispatcher.OnMicroServicePush(IEnumerable<string> epIds, OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters) =>
        heard.Add($"{ctx.PushType} {string.Join(',', epIds)} {ctx.ServiceName}.{method} {parameters.Length}");

    void IMicroPushDispatcher.SetOnPushCallback(OnMicroServiceMsgPush? callback) { }

    /// <summary>
    /// Plays the service: rid picks the waiting call, and the record is packed the way a real reply
    /// would be.
    /// </summary>
    void Reply<T>(ulong rid, T record) => services.OnResponse(rid, MessagePackSerializer.Serialize(record), null, "S-1", 0);

    void Hear(RpcStatus status, object? reply) => heard.Add($"{status} {reply ?? "none"}");

    [Fact]
    public void Each_reply_finds_its_caller_once() {
        var options = new RequestOptions { CallerId = "me" };
        Assert.Equal(1UL, services.CallService<MicroResponse, MicroResponse>("S", "a", new MicroResponse(),
            (status, reply) => Hear(status, reply?.Message), options, null, null));
        // Without a callback there is nothing to match a reply to: the number is 0 and no count is
        // used up, so the next call gets 2.
        Assert.Equal(0UL, services.CallService<MicroResponse, MicroResponse>("S", "b", new MicroResponse(), null, null, null, null));
        Assert.Equal(2UL, services.CallServiceRaw("S", "c", [5], (status, reply) => Hear(status, reply?.Length), null, new RouteOptions { Hint = "h" }, null));
        // The options named no timeout, yet they read ten seconds once the call is made.
        Assert.Equal(TimeSpan.FromSeconds(10), options.Timeout);
        // C0 is nil, sent because the first call had no route. The raw call's parameter goes out
        // as the single byte 05, with no wrapping.
        Assert.Equal(("me", "C0", "05"), (sent[0].CallerId, Convert.ToHexString(sent[0].Options.Span), Convert.ToHexString(sent[2].Params.Span)));
        // The replies come in reverse order, so only the number can match them. The raw caller
        // gets bytes: 7 packs into one, hence "SUCCESS 1".
        Reply(2, 7);
        Reply(1, new MicroResponse { Ret = [false, "no"] });
        // Number 1 was answered a line earlier, so this reply finds no caller and leaves just the
        // log line.
        Reply(1, new MicroResponse());
        Assert.Equal(["SUCCESS 1", "SUCCESS no"], heard);
        Assert.True(runtime.Log.Has("rpc context was gone (timeout), rid: 1, serviceId: S-1, frameTime: N/A, queueWait: 0s"));
        // An answered call must take its timeout timer with it.
        Assert.Equal(0, TimerManager.Instance.TotalTimerCount);
    }

    [Fact]
    public void Who_gets_no_reply_that_can_be_read_hears_of_a_timeout() {
        services.CallService<int, MicroResponse>("S", "a", 1, (status, reply) => Hear(status, reply), null, null, null);
        // 0x93 announces an array of three and nothing follows, so the reply cannot be read. The
        // caller still hears back, as TIMEOUT with no reply.
        services.OnResponse(1, [0x93], null, "S-1", 0);
        services.CallServiceExt("S", "slow", 1, (status, reply) => {
            // The line is noted before the throw, so it is heard although the callback fails; the
            // exception ends up among the runtime's failures.
            Hear(status, reply);
            throw new InvalidOperationException("a caller that fails");
        }, new RequestOptions { Timeout = TimeSpan.FromMilliseconds(5) }, null, null);
        runtime.PollUntil(() => heard.Count == 2);
        Assert.Equal(["TIMEOUT none", "TIMEOUT none"], heard);
        Assert.Equal(2, runtime.Failures.Count);
        Assert.True(runtime.Log.Has("rpc request timeout, rid: 2, service name: S, method name: slow"));
    }

    [Fact]
    public void Pushes_say_whom_they_are_for() {
        services.NotifyClientCluster([3, 12], "News", "Read", "a", 1);
        services.NotifyServerWorld("News", "Read");
        services.NotifyClientPlayer([], "News", "Read");
        UnreliablePushRequest[] pushes = [.. sent.Select(request => MessagePackSerializer.Deserialize<UnreliablePushRequest>(request.Params.Memory))];
        Assert.Equal("3 12", string.Join(' ', pushes[0].OrgIds!));
        // 92A16101 is an array of two, "a" and 1: the arguments travel as one packed array. The
        // hint is the first of the ids, 3 out of 3 and 12.
        Assert.Equal((true, "CLUSTER", "92A16101", "3"),
            (pushes[0].IsToClient, pushes[0].OrgType, Convert.ToHexString(pushes[0].Params!),
                MessagePackSerializer.Deserialize<RouteOptions>(sent[0].Options.Memory).Hint));
        // Three notices made two requests, since the one with no players is only logged. A world
        // notice has no ids and no route, and number 0 because no reply is expected.
        Assert.Equal((2, 0, "C0", 0UL), (pushes.Length, pushes[1].OrgIds!.Length, Convert.ToHexString(sent[1].Options.Span), sent[1].Rid));
        Assert.True(runtime.Log.Has("NotifyClientPlayer, but entityIds is empty"));
        services.OnPush("WORLD", ["x", "y"], "u", "News", "Read", ByteString.CopyFrom([0x90]));
        Assert.Equal(["WORLD x,y News.Read 1"], heard);
    }

    /// <summary>
    /// The expected text gives the side, the type, the ids and the hint. The hint is the first id,
    /// a world notice has none, and an empty list of topics sends nothing, which leaves an empty
    /// text.
    /// </summary>
    public static TheoryData<Action<MicroServiceManager>, string> Notices => new() {
        { services => services.NotifyClientPlayer(["a", "b"], "News", "Read"), "client ENTITY a,b, by way of a" },
        { services => services.NotifyClientWorld("News", "Read"), "client WORLD , by way of nobody" },
        { services => services.NotifyClientCluster([3], "News", "Read"), "client CLUSTER 3, by way of 3" },
        { services => services.NotifyClientTopic(["sea", "sky"], "News", "Read"), "client TOPIC sea,sky, by way of sea" },
        { services => services.NotifyServerPlayer(["a"], "News", "Read"), "server ENTITY a, by way of a" },
        { services => services.NotifyServerCluster([3], "News", "Read"), "server CLUSTER 3, by way of 3" },
        { services => services.NotifyServerTopic(["sea"], "News", "Read"), "server TOPIC sea, by way of sea" },
        { services => services.NotifyServerSingleton(["Market"], "News", "Read"), "server SINGLETON Market, by way of Market" },
        { services => services.NotifyClientTopic([], "News", "Read"), "" },
    };

    [Theory]
    [MemberData(nameof(Notices))]
    public void Each_notice_goes_to_those_it_names(Action<MicroServiceManager> notify, string expected) {
        notify(services);
        // The texts of the sent requests are joined, so a second request would show up as a
        // mismatch. The local variable hides the field of that name, hence this.sent.
        string sent = string.Concat(this.sent.Select(request => {
            var push = MessagePackSerializer.Deserialize<UnreliablePushRequest>(request.Params.Memory);
            // Options may be nil, which reads back as null; that is what "nobody" stands for.
            string? hint = MessagePackSerializer.Deserialize<RouteOptions?>(request.Options.Memory)?.Hint;
            return $"{(push.IsToClient ? "client" : "server")} {push.OrgType} {string.Join(',', push.OrgIds!)}, by way of {hint ?? "nobody"}";
        }));
        Assert.Equal(expected, sent);
    }

    [Fact]
    public void A_reliable_push_is_repeated_until_it_is_taken() {
        services.ReliablePush("u", "player", "News", "Read", 300, 1);
        // A Ret that starts with false is a refusal and its second element the reason. The push is
        // then sent again, under number 2.
        Reply(1, new MicroResponse { Ret = [false, "busy"] });
        runtime.PollUntil(() => sent.Count == 2);
        Reply(2, new MicroResponse());
        Assert.True(runtime.Log.Has("reliable push retrying, count: 1, entity: player, method: Read, uuid: u, reason: busy"));
        Assert.True(runtime.Log.Has("reliable push success, entity: player"));
        // The repeat carries the same parameters byte for byte.
        Assert.Equal(sent[0].Params, sent[1].Params);
    }

    [Fact]
    public void Calls_for_players_are_answered_elsewhere() {
        // The reply comes by the named method and not by a delegate. The number is given out if
        // such a method is named, and is 0 otherwise.
        Assert.Equal(1UL, services.CallByPlayer("avatar", "Shop", "Buy", 5, "OnBought", null, null));
        Assert.Equal(0UL, services.CallByPlayer("avatar", "Shop", "Buy", 5, null, null, null));
        Assert.Equal(("AvatarService", "avatar", "OnBought"), (sent[0].Metadata!.Service, sent[0].Metadata!.Hint, sent[0].Metadata!.Callback));
        // The older form starts at 1 again, so it counts apart from the calls above. It puts
        // number and callback name into the parameters, where the newer form uses metadata.
        Assert.Equal(1UL, services.CallByPlayerDeprecated("avatar", "Shop", "Buy", 5, "OnBought", null, null));
        var call = MessagePackSerializer.Deserialize<CallByPlayerRequest>(sent[2].Params.Memory);
        Assert.Equal(("CallByPlayer", 1UL, "OnBought"), (sent[2].Method, call.ContextId, call.CallbackMethodName));
        // No reply is awaited here, so no timeout may be running.
        Assert.Equal(0, TimerManager.Instance.TotalTimerCount);
    }

    [Fact]
    public void Without_a_connection_every_kind_of_call_is_dropped_with_a_warning() {
        var invoker = new MicroInvoker(false, null!, this);
        // The singleton notice has an empty list and must still warn, so a lost connection is
        // reported whatever the arguments are. CallByPlayer returns a number even though its call
        // is dropped.
        Action[] calls = [
            () => invoker.NotifyClientPlayer(["a"], "News", "Read", 1),
            () => invoker.NotifyClientWorld("News", "Read"),
            () => invoker.NotifyClientCluster([3], "News", "Read"),
            () => invoker.NotifyClientTopic(["t"], "News", "Read"),
            () => invoker.NotifyServerPlayer(["a"], "News", "Read"),
            () => invoker.NotifyServerWorld("News", "Read"),
            () => invoker.NotifyServerCluster([3], "News", "Read"),
            () => invoker.NotifyServerTopic(["t"], "News", "Read"),
            () => invoker.NotifyServerSingleton([], "News", "Read"),
            () => invoker.ReliablePush("u", "a", "News", "Read", 300),
            () => Assert.Equal(2UL, invoker.CallByPlayer("a", "Shop", "Buy", 5, "OnBought", null, null)),
        ];
        foreach (Action call in calls) call();
        // Eleven calls, eleven warnings: a call that is dropped silently or warns twice breaks the
        // count.
        Assert.Equal(calls.Length, runtime.Log.Lines.Count(line => line.Text.Contains("_client.Stub is null, network is not connected")));
    }

    /// <summary>
    /// Success alone is not enough. Without a reply the message is "rpc service relay timeout",
    /// while a status other than SUCCESS is named itself; a good reply leaves the message empty.
    /// </summary>
    [Theory]
    [InlineData(RpcStatus.TIMEOUT, false, false, "service rpc not success: TIMEOUT")]
    [InlineData(RpcStatus.SUCCESS, false, false, "rpc service relay timeout")]
    [InlineData(RpcStatus.SUCCESS, true, true, "")]
    public void A_reply_is_good_or_says_why_not(RpcStatus status, bool hasReply, bool good, string message) {
        Assert.Equal(good, ServiceUtil.IsResponseOk(status, hasReply ? new MicroResponse() : null, out string said));
        Assert.Equal(message, said);
    }
}
