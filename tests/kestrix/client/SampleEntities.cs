/*
 * Supplies entities and components that stand in for a game's own classes. The framework calls
 * their hooks and RpcMethod stubs, and these write a line into the entity's Heard, which a test
 * then reads. Components write into the list of their owner, so the order of calls across an
 * entity and its parts can be seen. Other classes throw, or declare stubs that are hard to call,
 * to show how the framework copes.
 */
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Common.Network;

[assembly: EntityDefinition]

namespace Kestrix.Tests.Client;

/// <summary>Notes what is called on it.</summary>
public class SampleEntity(string? entityId) : ClientArenaEntity(entityId) {
    /// <summary>
    /// Shared with the components, which reach it through GetOwner.
    /// </summary>
    public List<string> Heard { get; } = [];

    /// <summary>
    /// Adds one component without a name and one as "Second"; the lines they write on
    /// initialization show the id each got.
    /// </summary>
    public override void OnConstruction() {
        AddComponent(new SampleBag());
        AddComponent("Second", new SampleHat());
    }

    public override void OnCreated() => Heard.Add("created");
    public override void OnTransformUpdated() => Heard.Add($"moved to {Position}");
    public override void OnComponentRemoved(BaseComponent component) => Heard.Add($"{component.GetType().Name} removed");
    public override void OnCallRpcMessage(uint messageTypeId, ReadOnlyMemory<byte> memory) =>
        Heard.Add($"message {messageTypeId} {Convert.ToHexString(memory.Span)}");

    /// <summary>
    /// The one stub here that is not public, so it is found only if private methods are searched
    /// too. A null name leaves its place empty: "greet", two spaces, then the number.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_STUB)]
    void Greet(int times, string? whom) => Heard.Add($"greet {whom} {times}");

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Nothing() => Heard.Add("nothing");

    /// <summary>
    /// Has another kind than the stubs around it, so the line "server" tells that a call got
    /// through to this kind.
    /// </summary>
    [RpcMethod(RpcKind.SERVER_CLIENT)]
    public void ForServers() => Heard.Add("server");

    /// <summary>
    /// The message lets a test tell this exception from one of the framework.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Fail(int _) => throw new InvalidOperationException("as told");

    /// <summary>
    /// Has one parameter for each of ten types, to show that arguments are converted and stay in
    /// order. Arrays are noted by length and the mailbox by its id, so none of these may be null.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Many(uint a, long b, ulong c, bool d, float e, double f, byte[] g, object[] h, Mailbox i, KickOffResult j) =>
        Heard.Add($"{a} {b} {c} {d} {e} {f} {g.Length} {h.Length} {i.Id} {j}");

    [RpcMethod(RpcKind.SRV_PUSH_STUB)]
    public void Pushed(OnPushContext ctx, int value) => Heard.Add($"push {ctx.ServiceName} {value}");

    /// <summary>
    /// Writes "none" for null, which keeps a missing answer apart from an empty one.
    /// </summary>
    [RpcMethod(RpcKind.SRV_REPLY_STUB)]
    public void Replied(CallServiceContext ctx, string? answer) => Heard.Add($"reply {ctx.Id} {ctx.RpcStatus} {answer ?? "none"}");

    /// <summary>
    /// The counterpart of Replied for an answer that cannot be null.
    /// </summary>
    [RpcMethod(RpcKind.SRV_REPLY_STUB)]
    public void Counted(CallServiceContext ctx, int answer) => Heard.Add($"counted {ctx.RpcStatus} {answer}");

    /// <summary>
    /// Takes one value more than Replied. The line "never" in Heard would show that it was called
    /// all the same.
    /// </summary>
    [RpcMethod(RpcKind.SRV_REPLY_STUB)]
    public void RepliedWrong(CallServiceContext ctx, string? answer, int more) => Heard.Add("never");

    /// <summary>
    /// Replies twice, whether or not an answer is wanted: for 4, first 5 and "so", then 0. This
    /// shows what becomes of a second reply.
    /// </summary>
    [RpcMethod(RpcKind.CHANNEL_CLIENT_STUB | RpcKind.CHANNEL_CLIENT_ONLY | RpcKind.CHANNEL_SERVER_ONLY)]
    public void Ask(ChannelContext context, int value) {
        Heard.Add($"asked {value}{(context.IsNotification ? ", wants no answer" : "")}");
        context.Reply(value + 1, "so");
        context.Reply(0);
    }
}

/// <summary>The first of its class comes with a broken image.</summary>
public class UnluckyEntity(string? entityId) : SampleEntity(entityId);

/// <summary>The first of its class is never whole: its game's hook fails, or ends it.</summary>
public class HastyEntity(string? entityId) : SampleEntity(entityId) {
    /// <summary>
    /// With the id "fails" it throws, and with "leaves" it destroys itself first. Either way the
    /// bag is already there and the hat is not; any other id gives a whole entity.
    /// </summary>
    public override void OnConstruction() {
        AddComponent(new SampleBag());
        if (Id == "leaves") Destroy();
        if (Id is "leaves" or "fails") throw new InvalidOperationException("as told");
        AddComponent("Second", new SampleHat());
    }
}

/// <summary>
/// Behaves like its base but is a class of its own, so it has a first entity of its own too.
/// </summary>
public class HastierEntity(string? entityId) : HastyEntity(entityId);

/// <summary>A game's own class for the player's figure. It may begin or leave badly.</summary>
[EntityType(EntityTypeEnum.ClientAvatar)]
public class OwnAvatar(string? entityId) : ClientForEngine.ClientAvatar(entityId) {
    /// <summary>
    /// Both switches are static and hold for each OwnAvatar until set back, so a test that sets one
    /// must clear it.
    /// </summary>
    public static bool BeginsBadly { get; set; }
    public static bool LeavesBadly { get; set; }

    /// <summary>
    /// Throws before the base is called, so the base's part of the step is left out as well. The
    /// next two hooks do the same.
    /// </summary>
    public override void OnBecomePlayer() {
        if (BeginsBadly) throw new InvalidOperationException("as told");
        base.OnBecomePlayer();
    }

    public override void OnGateCallerIdBinded(bool status, string callerId, byte[] auth, bool isReconnectMicroService) {
        if (BeginsBadly) throw new InvalidOperationException("as told");
        base.OnGateCallerIdBinded(status, callerId, auth, isReconnectMicroService);
    }

    public override void OnDestroy() {
        if (LeavesBadly) throw new InvalidOperationException("as told");
        base.OnDestroy();
    }
}

public class SampleBag : BaseComponent {
    public override void OnInitializeComponent() => GetOwner<SampleEntity>()!.Heard.Add($"bag {GetComponentId()}");
    /// <summary>
    /// Throws while the entity is taken apart; the line "hat leaves" then tells whether the other
    /// component was still let go.
    /// </summary>
    public override void OnUninitializeComponent() => throw new InvalidOperationException("a bag leaves badly");

    /// <summary>
    /// A stub on a component, not on the entity, so the call has to be led to the right part.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Open(string what) => GetOwner<SampleEntity>()!.Heard.Add("opened " + what);
}

/// <summary>
/// Writes on leaving too, so the owner must still be set at that time.
/// </summary>
public class SampleHat : BaseComponent {
    public override void OnInitializeComponent() => GetOwner<SampleEntity>()!.Heard.Add($"hat {GetComponentId()}");
    public override void OnUninitializeComponent() => GetOwner<SampleEntity>()!.Heard.Add("hat leaves");
}

/// <summary>No message can bring what two of its methods take.</summary>
public class SampleStranger(string? entityId) : SampleEntity(entityId) {
    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Fill(ref int _) { }

    /// <summary>
    /// A span cannot be boxed, so it cannot be passed in an array of arguments.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Read(ReadOnlySpan<byte> _) { }
}

/// <summary>Two of its methods have one name.</summary>
public class SampleTwins(string? entityId) : ClientEntity(entityId) {
    /// <summary>
    /// The two differ in parameters alone, so a lookup by name cannot choose between them.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Twin() { }

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Twin(int _) { }
}
