/*
 * Entities, components and client-side counterparts for the tests to play with. Fisher and Walker
 * carry properties whose flags differ, so that a test can tell what is stored, what the owner gets
 * and what others get; FisherOnClient, FishOnClient and BoatOnClient mirror the part meant for
 * other players. Talker and Hero have no properties and write calls, replies, timers and channel
 * events into one list, Heard, in the order they come. Static and instance hooks let a test step
 * in at creation, destruction or disconnection without a class of its own.
 */
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Common.Network;
using Kestrix.GameHost;
using Kestrix.Property.Common;
using Kestrix.Property.Server;
using ClientSide = Kestrix.Property.Client;

[assembly: EntityDefinition]

namespace GameHost.Tests;

/// <summary>A small game: somebody who is stored, with a bag, and with a boat as component.</summary>
public partial class Fisher(string? id) : ServerEntity(id) {
    /// <summary>
    /// Stored, and sent to the owner as well as to others. Properties without this full set are the
    /// contrast: Secret is only stored, and Boat.Holes leaves out the owner.
    /// </summary>
    const uint Everybody = PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT | PropertyFlag.OTHER_CLIENTS;

    [Property(Everybody)] public partial string Mood { get; set; } = "calm";
    [Property(Everybody)] public partial uint Coins { get; set; }
    [Property(PropertyFlag.PERSISTENT)] public partial byte[]? Secret { get; set; }
    [Property(Everybody)] public partial PropertyDict<string, Fish> Bag { get; set; } = [];
    [Property(Everybody)] public partial PropertyList<int> Log { get; set; } = [];

    /// <summary>
    /// Static, so the interval and both hooks are shared by all fishers and outlast a single test;
    /// whoever sets them has to put them back.
    /// </summary>
    public static uint SaveInterval { get; set; } = 600;
    public static Action<Fisher>? WhenCreated { get; set; }
    public static Action<Fisher>? WhenDestroyed { get; set; }

    /// <summary>Hears of each change, as a client would.</summary>
    public Action<PropertyChange>? Changed { get; set; }
    public List<string> Heard { get; } = [];
    /// <summary>
    /// Relies on OnConstruction having added the boat; before that there is no component to find.
    /// </summary>
    public Boat Boat => GetComponentByClass<Boat>()!;

    public override uint GetSaveIntervalSeconds() => SaveInterval;
    /// <summary>
    /// Adds the boat whether the fisher is new or comes from the database, so stored Holes have a
    /// component to go to.
    /// </summary>
    public override void OnConstruction(bool fromDb, object? userdata) => AddComponent(new Boat());
    public override void OnCreated(bool fromDb) => WhenCreated?.Invoke(this);
    /// <summary>
    /// Being kicked off ends the fisher with writeDb true, in contrast to the Destroy(false) calls
    /// that ChannelTests uses for its talkers.
    /// </summary>
    public override void OnKickOffEntity() => Destroy(true);
    public override void OnDestroy(bool writeDb, EntityDestroyReason reason) => WhenDestroyed?.Invoke(this);
    public override void OnCustomTypePropertiesChanged(in PropertyChange change) => Changed?.Invoke(change);
}

public partial class Fish : PropertyObject {
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT | PropertyFlag.OTHER_CLIENTS)] public partial string? Kind { get; set; }
    /// <summary>
    /// Has no OTHER_CLIENTS, unlike Kind beside it: inside the same Bag entry one value is meant
    /// for everybody and the other for the owner alone.
    /// </summary>
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial float Weight { get; set; }
}

public partial class Boat : BaseComponent {
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OTHER_CLIENTS)] public partial int Holes { get; set; }
}

/// <summary>Counts what others would hear of it.</summary>
public partial class Walker(string? id) : ServerEntity(id) {
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial int Steps { get; set; }
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial string? Name { get; set; }
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial PropertyDict<string, int> Counts { get; set; } = [];
    /// <summary>
    /// Goes up by one for each notice, whatever the change holds, so a test can compare it before
    /// and after a step.
    /// </summary>
    public int Changes { get; private set; }
    public override void OnCustomTypePropertiesChanged(in PropertyChange change) => Changes++;
}

/// <summary>Lives in memory only, and talks.</summary>
public class Talker(string? id, EntityType type) : ServerEntity(id, type) {
    public Talker(string? id) : this(id, EntityType.Normal) { }

    public List<string> Heard { get; } = [];

    [RpcMethod(RpcKind.CHANNEL_SERVER_ONLY)]
    public void Greet(ChannelContext context, string name) {
        Heard.Add(name);
        // A notification has nobody waiting for an answer, so only a real request gets "hello" and
        // the name.
        if (!context.IsNotification) context.Reply($"hello {name}");
    }

    [RpcMethod(RpcKind.SERVER_ONLY)] public void ForServers(string word) => Heard.Add(word);
    [RpcMethod(RpcKind.CLIENT_ONLY)] public void ForClients(string word) => Heard.Add(word);
    /// <summary>
    /// Carries no RpcMethod on purpose of contrast: a call by this name from a server must leave
    /// Heard as it was.
    /// </summary>
    public void ForNobody(string word) => Heard.Add(word);

    [RpcMethod(RpcKind.SRV_PUSH_STUB)] public void OnNews(OnPushContext context, string news) => Heard.Add($"{context.ServiceName}: {news}");
    [RpcMethod(RpcKind.SRV_REPLY_STUB)]
    public void OnReply(CallServiceContext context, MicroResponse? response) =>
        Heard.Add($"{context.Id} {context.RpcStatus} {response?.Message}");

    /// <summary>
    /// Takes only an Alarm; another kind of timer context fails at the cast before anything is
    /// noted.
    /// </summary>
    public override void OnHandleTimerContext(BaseTimerContext timerCtx) => Heard.Add($"{timerCtx.ContextId} {((Alarm)timerCtx).Text}");
    public override void OnChannelSSConnectFailed(ChannelAddr peer, ChannelAttachResponseStatus reason) => Heard.Add($"{reason}");
    public override void OnChannelSSDisConnected(ChannelAddr channelAddr, ChannelClosedReason reason) {
        // The reason is noted first, so whatever WhenDisconnected sets off comes after it in
        // Heard.
        Heard.Add($"{reason}");
        WhenDisconnected?.Invoke();
    }

    public Action? WhenDisconnected { get; set; }
    public Action? WhenDestroyed { get; set; }
    public override void OnDestroy(bool writeDb, EntityDestroyReason reason) => WhenDestroyed?.Invoke();
}

/// <summary>Reached by id alone, wherever it lives.</summary>
public class Hero(string? id) : Talker(id, EntityType.Avatar);

public class Alarm : BaseTimerContext {
    public string Text { get; set; } = "";
    /// <summary>
    /// Empty text becomes null and Deserialize turns null back into empty text. "can't be written"
    /// fails here, whereas "can't be read" is written like any other text and fails only on the way
    /// back.
    /// </summary>
    public override byte[]? Serialize() => Text switch {
        "" => null,
        "can't be written" => throw new InvalidOperationException(Text),
        _ => System.Text.Encoding.UTF8.GetBytes(Text)
    };
    public override void Deserialize(byte[]? data) {
        Text = data == null ? "" : System.Text.Encoding.UTF8.GetString(data);
        if (Text == "can't be read") throw new InvalidOperationException(Text);
    }
}

/// <summary>The fisher as another player's client has him.</summary>
public class FisherOnClient(string? id) : ClientEntity(id) {
    /// <summary>
    /// Fields bear the names of Fisher's properties, without Secret, which has no client flag.
    /// </summary>
    [Property(0)] public string? Mood;
    [Property(0)] public uint Coins;
    [Property(0)] public ClientSide.PropertyDict<string, FishOnClient>? Bag;
    [Property(0)] public ClientSide.PropertyList<int>? Log;
    public BoatOnClient Boat { get; } = new();
    /// <summary>
    /// Registers the boat under the name "Boat", the same as Fisher's component class.
    /// </summary>
    public override void OnConstruction() => AddComponent(nameof(Boat), Boat);
}

public class FishOnClient : ClientSide.PropertyObject {
    [Property(0)] public string? Kind;
    /// <summary>
    /// Fish.Weight is not flagged for other clients, so for another player's view this field shows
    /// whether a weight came through; untouched, it is 0.
    /// </summary>
    [Property(0)] public float Weight;
}

public class BoatOnClient : BaseComponent {
    [Property(0)] public int Holes;
}
