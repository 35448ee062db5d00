/*
 * Tests what a client does with its entities when calls, images, service replies, pushes and sync
 * messages come in, without any connection. Create builds a SampleEntity from an image in hex, and
 * Call invokes a method by name and returns what the entity noted in Heard. Much of the checking
 * rests on that list, which already holds three entries from creation unless it has been cleared.
 * Other tests hand messages to the GameClient and look at which entity they reach, or at its
 * entity manager. Errors that must not stop the client are read from runtime.Log and
 * runtime.Failures.
 */
using System.Numerics;
using System.Reflection;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;
using Kestrix.Tests.Runtime;

namespace Kestrix.Tests.Client;

/// <summary>Entities without a server: what arrives is handed over as the gates would.</summary>
public sealed class EntityTests : IDisposable {
    readonly RunningRuntime runtime = new();
    readonly GameClient client;

    public EntityTests() {
        Records.Ready();
        client = new GameClient.Builder().Build();
    }

    public void Dispose() {
        client.ShutdownChannelManager();
        runtime.Dispose();
    }

    /// <summary>
    /// Passes no id, so the client has to find one; tests that make two entities rely on the ids
    /// being different.
    /// </summary>
    SampleEntity Create(string image = "0080") => (SampleEntity)client.CreateEntity("SampleEntity", null, Convert.FromHexString(image), null)!;

    /// <summary>
    /// Clears Heard first, so that the result holds this call alone, and returns a copy because the
    /// next call clears the list again.
    /// </summary>
    string[] Call(SampleEntity entity, RpcKind kind, string method, string parameters) {
        entity.Heard.Clear();
        entity.CallEntityRpcMethod(kind, method, Convert.FromHexString(parameters), null);
        return [.. entity.Heard];
    }

    [Fact]
    public void Calls_by_name_read_their_arguments_by_declared_type() {
        SampleEntity entity = Create();
        Assert.Equal(["greet a 5"], Call(entity, RpcKind.CLIENT_STUB, "Greet", "05A161"));
        Assert.Equal(["greet  5"], Call(entity, RpcKind.CLIENT_STUB, "Greet", "D200000005C0A162")); // surplus values don't matter
        Assert.Equal(["nothing"], Call(entity, RpcKind.CLIENT_STUB, "Nothing", "FF"));
        // Reachable under this kind alone of the two tried: as a CLIENT_STUB the same method is
        // refused in the test below.
        Assert.Equal(["server"], Call(entity, RpcKind.CLIENT_ONLY, "ForServers", ""));
        Assert.Equal(["opened box"], Call(entity, RpcKind.CLIENT_STUB, "Open", "A3626F78"));
        // One argument for each kind of type that can be declared here. The bytes and the list are
        // heard by their lengths, 3 and 2, the mailbox by its id and the enum by its name.
        string many = Records.WriteExt(
            1u, -2L, 3UL, true, 1.5f, 2.5, new byte[3], new object[] { 1, "x" }, new Mailbox("m", "s", 1, false), KickOffResult.KEntityNotFound);
        Assert.Equal(["1 -2 3 True 1.5 2.5 3 2 m KEntityNotFound"], Call(entity, RpcKind.CLIENT_STUB, "Many", many));
    }

    /// <summary>
    /// The number in the log counts parameters from 0. In the first row the number is read and the
    /// text after it is missing, which gives 1; in the second the two are swapped, so reading
    /// already stops at 0. Destroy is a public method of the entity, yet it must not be found as a
    /// remote call.
    /// </summary>
    [Theory]
    [InlineData(RpcKind.CLIENT_STUB, "Greet", "05", "method: Greet, param num: 1, error")]
    [InlineData(RpcKind.CLIENT_STUB, "Greet", "A16105", "method: Greet, param num: 0, error")]
    [InlineData(RpcKind.CLIENT_STUB, "Missing", "", "no rpc method: `Missing` found for entity type: SampleEntity")]
    [InlineData(RpcKind.CLIENT_STUB, "ForServers", "", "method: `ForServers` of entity type: SampleEntity is not a target kind rpc method")]
    [InlineData(RpcKind.CLIENT_STUB, "Destroy", "", "no rpc method: `Destroy` found")]
    public void Calls_that_cannot_be_answered_are_logged_and_dropped(RpcKind kind, string method, string parameters, string log) {
        Assert.Empty(Call(Create(), kind, method, parameters));
        Assert.True(runtime.Log.Has(log), log);
    }

    [Fact]
    public void Each_method_that_no_call_can_reach_is_told_before_somebody_calls_it() {
        var entity = new SampleStranger(null);
        Assert.Equal(["nothing"], Call(entity, RpcKind.CLIENT_STUB, "Nothing", ""));
        foreach (string name in (string[])["Fill", "Read"]) {
            // The warning may come some time after the entity was made, so it is polled for. It
            // must come before the call below, which then fails at its first parameter; Nothing,
            // on the same class, works regardless.
            runtime.PollUntil(() => runtime.Log.Has($"method: {name} of {typeof(SampleStranger).FullName} can't be called by name"));
            Assert.Empty(Call(entity, RpcKind.CLIENT_STUB, name, "05"));
            Assert.True(runtime.Log.Has($"method: {name}, param num: 0, error"));
        }
    }

    [Fact]
    public void What_a_method_throws_reaches_the_caller() {
        SampleEntity entity = Create();
        // Assert.Throws wants exactly this type, so the method's exception must come through
        // without the wrapper that reflection puts around it.
        Assert.Equal("as told", Assert.Throws<InvalidOperationException>(() => Call(entity, RpcKind.CLIENT_STUB, "Fail", "01")).Message);
        Assert.True(runtime.Log.Has("call rpc method failed: Fail"));
        // Making an entity whose class has two methods of one name does not throw yet; the call
        // that has to choose between them does.
        var twins = new SampleTwins(null);
        Assert.Throws<RpcMethodConflictException>(() => twins.CallEntityRpcMethod(RpcKind.CLIENT_STUB, "Twin", default, null));
    }

    [Fact]
    public void Observers_see_calls_and_may_fail() {
        var seen = new List<string>();
        SampleEntity entity = Create();
        try {
            KestrixFramework.SetProfiler(new Observer(seen));
            KestrixFramework.SetBotListener(new Listener(seen));
            Assert.Equal(["opened box"], Call(entity, RpcKind.CLIENT_STUB, "Open", "A3626F78"));
        } finally {
            // Profiler and listener are set for the whole framework, so they are taken out even if
            // an assertion fails; otherwise later tests would report to them. The type argument is
            // spelled out because null gives the compiler nothing to infer it from.
            KestrixFramework.SetProfiler<BaseFrameworkProfiler>(null);
            KestrixFramework.SetBotListener(null);
        }
        Assert.Equal(["before Open", $"{entity} Open box", "after Open"], seen);
        Assert.Single(runtime.Failures);
    }

    sealed class Observer(List<string> seen) : BaseFrameworkProfiler {
        public override void BeforeInvokeRpc(string methodName) {
            seen.Add("before " + methodName);
            // Throws after noting the call, so the expected list can show that the method, the
            // listener and AfterInvokeRpc still had their turn.
            throw new InvalidOperationException("a bad observer");
        }

        public override void AfterInvokeRpc(string methodName) => seen.Add("after " + methodName);
    }

    sealed class Listener(List<string> seen) : BaseBotListener {
        public override void OnAfterCallEntityRpcMethod(BaseEntity entity, string methodName, object?[] parameters) =>
            seen.Add($"{entity} {methodName} {string.Join(' ', parameters)}");
    }

    [Fact]
    public void Service_replies_reach_the_method_that_was_named() {
        SampleEntity entity = Create();
        entity.Heard.Clear();
        entity.OnCallMicroServiceImpl(RpcStatus.SUCCESS, "Replied", 7, Convert.FromHexString("A26F6B"));
        // Without data the method is still called, with a status and an empty value: "none" for
        // the text, 0 for the number in Counted.
        entity.OnCallMicroServiceImpl(RpcStatus.TIMEOUT, "Replied", 8, null);
        entity.OnCallMicroServiceImpl(RpcStatus.TIMEOUT, "Counted", 8, null);
        entity.OnCallMicroServiceImpl(RpcStatus.SUCCESS, "Counted", 8, [5]);
        // The last three replies are dropped: two name methods that don't have the form of a
        // reply, and one brings a number where Replied reads a text. None of them leaves a line in
        // Heard.
        entity.OnCallMicroServiceImpl(RpcStatus.SUCCESS, "RepliedWrong", 9, null);
        entity.OnCallMicroServiceImpl(RpcStatus.SUCCESS, "Greet", 9, null);
        entity.OnCallMicroServiceImpl(RpcStatus.SUCCESS, "Replied", 9, [5]);
        Assert.Equal(["reply 7 SUCCESS ok", "reply 8 TIMEOUT none", "counted TIMEOUT 0", "counted SUCCESS 5"], entity.Heard);
        Assert.True(runtime.Log.Has("should have 2 parameters"));
        Assert.True(runtime.Log.Has("method: Replied, error"));
    }

    [Theory]
    // without ids the components count from 1
    [InlineData("0080", "bag 1, hat 2, created")]
    // a place, then ids for both and fields of a component that this client doesn't know
    [InlineData("01CA3F800000CA40000000CA40400000CA00000000CA00000000CA0000000082A12382A953616D706C65426167CE00000001A65365636F6E6402A14082A5477265656E81A16101A953616D706C6542616780", "bag 1, hat 3, created")]
    [InlineData("0082A123C0A14080", "bag 1, hat 2, created")]
    [InlineData("0081A14081A953616D706C6542616780", "bag 1, hat 2, created")]
    [InlineData("0082A16E07A14081A953616D706C6542616781A16E07", "bag 1, hat 2, created")] // fields of a newer server, for classes that have none
    [InlineData("0082A12381A953616D706C65426167CEFFFFFFFFA14081A953616D706C6542616780", "bag 2, hat 3, created")] // a number that no component can have
    public void An_image_brings_place_and_components(string image, string heard) {
        SampleEntity entity = Create(image);
        Assert.Equal(heard, string.Join(", ", entity.Heard));
        // Just the images that begin with 01 carry a position.
        if (image.StartsWith("01", StringComparison.Ordinal)) Assert.Equal(new Vector3(1, 2, 3), entity.Position);
        Assert.IsType<SampleBag>(entity.GetComponentByClass<SampleBag>());
        // Neither 0 nor a number nobody has leads to a component; both give null and don't throw.
        Assert.Null(entity.GetComponentById(0));
        Assert.Null(entity.GetComponentById(99));
        // Components belong to the construction of an entity, so adding one to a finished entity
        // is refused.
        Assert.Throws<InvalidOperationException>(() => entity.AddComponent(new SampleHat()));
        Assert.Equal(["opened box"], Call(entity, RpcKind.CLIENT_STUB, "Open", "A3626F78")); // whatever its number is
    }

    [Fact]
    public void A_broken_image_spoils_nothing_for_the_next_entity_of_its_class() {
        ClientEntity? Make(string image) => client.CreateEntity("UnluckyEntity", null, Convert.FromHexString(image), null);
        string twoIds = "0082A12382A953616D706C6542616701A65365636F6E6402A14082A953616D706C6542616780A65365636F6E64";
        // Both images are alike except for the last byte, so this one fails after its components
        // and their ids have been read. Whatever was learned about the class by then must not harm
        // the next entity.
        Make(twoIds + "C1");
        Assert.Single(runtime.Failures);
        var next = (SampleEntity)Make(twoIds + "80")!;
        Assert.Equal("created", next.Heard[^1]);
        Assert.Equal(["opened box"], Call(next, RpcKind.CLIENT_STUB, "Open", "A3626F78"));
    }

    [Theory]
    [InlineData("HastyEntity", "fails")]
    [InlineData("HastierEntity", "leaves")]
    public void A_first_entity_that_is_not_whole_spoils_nothing_for_the_next_ones(string type, string first) {
        // The id decides what the first entity does. One that leaves during creation comes back as
        // null, while one that fails is still returned.
        Assert.Equal(first == "leaves", client.CreateEntity(type, first, new byte[] { 0, 0x80 }, null) == null);
        // Made without the special id, so it behaves normally. It must have its hat and pass Open
        // on to its component, although the first of its class never got that far.
        var next = (SampleEntity)client.CreateEntity(type, null, new byte[] { 0, 0x80 }, null)!;
        Assert.NotNull(next.GetComponentByClass<SampleHat>());
        Assert.Equal(["opened box"], Call(next, RpcKind.CLIENT_STUB, "Open", "A3626F78"));
    }

    /// <summary>The gate of the services is lost during a login, and is back before the first binding has timed out.</summary>
    [Theory]
    [InlineData("1:yes 0:no", "True")]
    [InlineData("0:no 1:yes", "True")]
    [InlineData("0:yes 1:no", "True")]
    [InlineData("0:no 1:no", "False")]
    [InlineData("1:no 0:no", "False")]
    public void A_server_hears_of_the_binding_that_counts(string answers, string heard) {
        var game = DispatchProxy.Create<IGameClient, ByHand>();
        var avatar = new ClientAvatarEntity("ada") { Server = DispatchProxy.Create<IServerProxy, ByHand>() };
        avatar.SetGameClient(game);
        // Each of these two calls asks for a binding, so Bindings holds the login's at 0 and the
        // reconnect's at 1 before any answer is given.
        avatar.OnGetAuth("ada", false, false, [1]);
        avatar.BindWhenReconnectMicroService();
        // Reads "0:no 1:yes" as: refuse binding 0, then grant binding 1. The server must be told
        // once. A refusal is held back while the other binding is open, here giving True alone,
        // and False is told after both were refused.
        foreach (string answer in answers.Split(' '))
            ((ByHand)(object)game).Bindings[answer[0] - '0'](RpcStatus.SUCCESS, new MicroResponse { Ret = [answer.EndsWith("yes"), ""] });
        Assert.Equal(heard, string.Join(' ', ((ByHand)(object)avatar.Server!).Told));
        avatar.StopRefreshAuth();
    }

    /// <summary>Keeps who waits for a binding, and what a server is told.</summary>
    public class ByHand : DispatchProxy {
        public List<Action<RpcStatus, MicroResponse?>> Bindings { get; } = [];
        public List<string> Told { get; } = [];

        protected override object? Invoke(MethodInfo? method, object?[]? args) {
            // Picks the callback by its position among the arguments of Bind.
            if (method!.Name == "Bind") Bindings.Add((Action<RpcStatus, MicroResponse?>)args![3]!);
            // The arguments are nested with the last one outermost, so First.First.Last is the
            // first of the three flags.
            if (method.Name == "Call") Told.Add($"{((RpcArguments<RpcArguments<RpcArguments<RpcArguments, bool>, bool>, bool>)args![1]!).First.First.Last}");
            // A property getter arrives here as a method named get_ plus the property.
            return method.Name == "get_ClusterId" ? 1 : null;
        }
    }

    [Fact]
    public void Messages_find_their_entity() {
        SampleEntity entity = Create(), other = Create();
        var proxy = new ServerProxy(null!);
        // Leaves out the fields whose argument is null: without an id the message is meant for the
        // owner of the proxy, and without a method name it is delivered as a raw message.
        void Message(string? id, string? method, string parameters) {
            var message = new EntityMessage { Parameters = ByteString.CopyFrom(Convert.FromHexString(parameters)) };
            if (id != null) message.EntityId = ByteString.CopyFromUtf8(id);
            if (method != null) message.MethodName = ByteString.CopyFromUtf8(method);
            client.HandleEntityMessage(message, proxy);
        }
        // Nobody owns the proxy yet, so a message without an id has no target. Creating the player
        // with this proxy makes it the owner.
        Message(null, "Nothing", "");
        Assert.True(runtime.Log.Has("no own entity found in entityMessage"));
        ClientEntity player = client.CreateEntity("ClientAvatarEntity", null, default, proxy)!;
        Assert.Same(player, proxy.Owner);
        Message(other.Id, null, "01000000AA");
        Message(entity.Id, "Nothing", "");
        Message("nobody", "Nothing", "");
        // Goes to the player, which then removes the entity named in the parameters.
        Message(null, "DelegateDestroyEntity", Records.WriteExt(other.Id));
        // Index 3 is the first entry after the three that creation leaves: bag, hat and created.
        Assert.Equal("message 1 AA", other.Heard[3]);
        Assert.Equal("nothing", entity.Heard[3]);
        Assert.True(runtime.Log.Has("no target entity for entityId: nobody found"));
        // a component that fails while it leaves keeps nobody
        Assert.Equal(["hat leaves", "SampleBag removed", "SampleHat removed"], other.Heard[4..]);
        Assert.Null(client.GetEntity(other.Id));
        Assert.Single(runtime.Failures);

        // A second player on the same proxy takes the place of the first, which is destroyed.
        client.CreateEntity("ClientAvatarEntity", null, default, proxy);
        Assert.True(player.IsDestroyed());
    }

    [Fact]
    public void Sync_messages_call_move_and_inform() {
        SampleEntity entity = Create();
        entity.Heard.Clear();
        void Sync(string id, byte type, string name, string value = "") =>
            client.SyncPropertiesToClient(id, 0, type, ByteString.CopyFrom(Convert.FromHexString(name)), ByteString.CopyFrom(Convert.FromHexString(value)));
        // For a call by name the first field holds the method and the second its arguments. For
        // type 8 the first field holds the move itself and the second stays empty.
        Sync(entity.Id, 0, Convert.ToHexString("Greet"u8), "02A162");
        Sync(entity.Id, 8, "010000803F0000004000004040000000000000000000000000");
        // From here on nothing may reach Heard: two moves that can't be read, a type that
        // SampleEntity doesn't handle and an id that nobody has.
        Sync(entity.Id, 8, "01000080");
        Sync(entity.Id, 8, "02");
        Sync(entity.Id, 7, "02");
        Sync("nobody", 0, "");
        Assert.Equal(["greet b 2", "moved to <1, 2, 3>"], entity.Heard);
        Assert.Equal(3, runtime.Log.Count(LogLevel.Error));
        Assert.True(runtime.Log.Has("OnCallMessageRaw not implemented for entity type: SampleEntity"));
    }

    [Fact]
    public void Others_of_the_same_class_do_not_become_the_player() {
        client.CreateEntity(nameof(ClientAvatar), "mine", new byte[] { 0, 0x80 }, new ServerProxy(null!));
        // Has no server proxy, which is what marks an entity as somebody else's, so GlobalAvatarId
        // stays with the first.
        client.CreateEntity(nameof(ClientAvatar), "another's", new byte[] { 0, 0x80 }, null);
        Assert.Equal("mine", client.GlobalAvatarId);
    }

    [Fact]
    public void An_entity_that_cannot_be_made_leaves_the_player_alone() {
        var proxy = new ServerProxy(null!);
        ClientEntity player = client.CreateEntity("ClientAvatarEntity", "one", default, proxy)!;
        // Both attempts fail while the proxy already has an owner. The old player may be replaced
        // only once a new one exists, so it stays the owner and the sole entity.
        Assert.Null(client.CreateEntity("Nonsense", null, default, proxy));
        Assert.Null(client.CreateEntity("SampleEntity", "two", default, proxy)); // no class for players
        Assert.Same(player, proxy.Owner);
        Assert.Equal([player], client.ClientContext.EntityManager.Entities());
        Assert.Equal(2, runtime.Log.Count(LogLevel.Error));
    }

    [Fact]
    public void Pushes_reach_those_they_name_or_the_player() {
        SampleEntity entity = Create();
        entity.Heard.Clear();
        void Push(string type, params string[] ids) => client.OnMicroServicePush(ids, new OnPushContext("u", "Mail", type), "Pushed", new byte[] { 0x91, 5 });
        // Names no ids, so it is left to the push callback; as none is set, a log entry is all
        // that comes of it.
        Push("WORLD");
        Assert.True(runtime.Log.Has("OnPushEntity is not set, push method: Pushed"));
        // The unknown id is passed over, and the entity after it still gets its push.
        Push("ENTITY", "nobody", entity.Id);
        Assert.Equal(["push Mail 5"], entity.Heard);
        // The callback receives the target and the parameters still unread, hence a length of 2.
        client.SetOnPushCallback((target, _, method, parameters) => entity.Heard.Add($"{target.Id == entity.Id} {method} {parameters.Length}"));
        Push("TOPIC", entity.Id);
        Assert.Equal("True Pushed 2", entity.Heard[1]);
    }

    [Fact]
    public void A_client_that_has_shut_down_does_not_connect_again() {
        client.Start(true);
        client.Shutdown();
        Task<bool> back = client.ReconnectMsGate(false);
        // IsCompleted is asked first, so that Result cannot block. The timer count shows that no
        // later attempt was scheduled either.
        Assert.True(back.IsCompleted && !back.Result);
        Assert.Equal(0, TimerManager.Instance.TotalTimerCount);
    }

    [Fact]
    public void Cleaning_knows_players_from_souls() {
        client.CreateEntity("BaseClientAccount", "account", default, null);
        client.CreateEntity("BaseClientAvatar", "avatar", default, null);
        client.CreateEntity("BaseClientSoul", "soul", default, null);
        client.CleanSoulEntitites();
        Assert.Equal(["account", "avatar"], client.ClientContext.EntityManager.Entities().Select(entity => entity.Id));
        // The first cleaning removed the soul, so a new one is needed to show that
        // CleanAvatarEntities takes account and avatar and leaves souls alone.
        client.CreateEntity("BaseClientSoul", "soul", default, null);
        client.CleanAvatarEntities();
        Assert.Equal(["soul"], client.ClientContext.EntityManager.Entities().Select(entity => entity.Id));
    }
}
