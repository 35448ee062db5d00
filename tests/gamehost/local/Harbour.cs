/*
 * A little game for tests that run server and client together: a space with a moving ferryman, a
 * guest with stored and replicated properties, a component and remote calls, and the classes that
 * stand for them at the client. A guest who logs in enters the one harbour, gets her area of
 * interest and then calls Welcome at her client, whose Heard list shows the tests that she is in.
 * Through static delegates a test can make the guest's hooks fail or watch her changes; they hold
 * for all guests of the process, so whoever sets one must take it back.
 */
using System.Runtime.CompilerServices;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.GameHost;
using Kestrix.Property.Common;
using Kestrix.Property.Server;
using ClientSide = Kestrix.Property.Client;

namespace GameHost.Tests.Local;

/// <summary>A small world: a harbour with a ferryman who comes and goes, and guests who are remembered.</summary>
public class Harbour(string? id) : BaseSpace(id) {
    /// <summary>
    /// Null until OnCreated has run.
    /// </summary>
    public Ferryman Ferryman { get; private set; } = null!;

    public override void OnCreated(bool fromDb) {
        Ferryman = GameServer.CreateEntity<Ferryman>(nameof(Ferryman));
        // He starts at 100, beyond the 20 that a guest at 0 has as her area, so she sees him only
        // after some updates.
        Enter(Ferryman, 100, 0, 0, 0, 0, 0);
    }

    /// <summary>
    /// He goes 10 a second towards 0 and stops there: 0.1 seconds take him from 100 to 99, and an
    /// update of 0 seconds leaves him where he is.
    /// </summary>
    public override void OnUpdate(float seconds) => Ferryman.ChangeTransform(Math.Max(0, Ferryman.Position.X - 10 * seconds), 0, 0, 0, 0, 0);
}

public class Ferryman(string? id) : ArenaEntity(id) {
    public override string GetClientName() => nameof(FerrymanOnClient);
}

[EntityType(EntityTypeEnum.ServerAvatar)]
public partial class Guest(string? id) : BaseAvatar(id) {
    /// <summary>
    /// Stored but not replicated, so the client learns the number only from Welcome.
    /// </summary>
    [Property(PropertyFlag.PERSISTENT)] public partial int Visits { get; set; }
    /// <summary>
    /// The 3 holds as long as the store has no usable value for it.
    /// </summary>
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial int Coins { get; set; } = 3;
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial PropertyDict<string, int> Bag { get; set; } = [];
    [Property(PropertyFlag.OWN_CLIENT)] public partial PropertyList<int> Letters { get; set; } = [];

    /// <summary>What a mistake in one of the game's hooks does there, before anything else.</summary>
    public static Action<Guest, string>? Mistake { get; set; }

    /// <summary>
    /// The compiler fills in the name of the calling method, such as "OnLogin", by which a test
    /// picks the hook that fails. An exception from Mistake leaves the hook before its base method
    /// or any other work has run.
    /// </summary>
    void Slip([CallerMemberName] string hook = "") => Mistake?.Invoke(this, hook);

    public override void OnPostInitProperties() {
        Slip();
        base.OnPostInitProperties();
    }

    public override void OnConstruction(bool fromDb, object? userdata) {
        Slip();
        base.OnConstruction(fromDb, userdata);
        AddComponent(new Oars());
    }

    public override void OnCreated(bool fromDb) => Slip();

    public override void OnPostCreated() {
        Slip();
        base.OnPostCreated();
    }

    public override void OnBecomePlayer() {
        Slip();
        base.OnBecomePlayer();
    }

    public override void OnLeaveSpace(BaseSpace space) => Slip();

    public override void DoTeleport(Mailbox destSpaceMailbox) {
        Slip();
        base.DoTeleport(destSpaceMailbox);
    }

    public override void OnDestroy(bool writeDb, EntityDestroyReason reason) {
        Slip();
        base.OnDestroy(writeDb, reason);
    }

    public override void SaveEntity(Action<bool, string?>? saveCallback) {
        Slip();
        // Without the callback the save still goes its way, but whoever waits for its end hears
        // nothing.
        base.SaveEntity(SaysWhenSaved ? saveCallback : null);
    }

    public static bool SaysWhenSaved { get; set; } = true;

    public static Action<Guest>? WhenChanged { get; set; }
    public override void OnCustomTypePropertiesChanged(in PropertyChange change) => WhenChanged?.Invoke(this);

    public override uint GetSaveIntervalSeconds() {
        Slip();
        return 60;
    }

    public override string GetOwnClientName() => nameof(GuestOnClient);

    public override void OnLogin() {
        Slip();
        Visits++;
        // A missing ticket counts as 0, so the first login makes it 1. It changes during login,
        // which shows whether such a change reaches the client as well.
        Bag["ticket"] = Bag.GetValueOrDefault("ticket") + 1;
        // Single throws unless the server has exactly one harbour.
        GameServer.GetEntitys().OfType<Harbour>().Single().Enter(this, 0, 0, 0, 0, 0, 0);
        AddAOI("primary", 20);
        this.CallClient("Welcome", GetUsername(), Visits);
    }

    [RpcMethod(RpcKind.CLIENT_ONLY)] public void Wave(string to) => this.CallAll("Waved", to);
    /// <summary>
    /// Players may not call this. It changes Visits because the next Welcome tells that number, so
    /// a call that slipped through would be noticed.
    /// </summary>
    [RpcMethod(RpcKind.SERVER_ONLY)] public void TakeCoins(int coins) => Visits -= coins;
}

public partial class Oars : BaseAvatarComponent {
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial int Strokes { get; set; } = 5;
    [RpcMethod(RpcKind.CLIENT_ONLY)] public void Row(int strokes) => Strokes += strokes;
}

public class Lantern : BaseAvatarComponent;

public class OarsOnClient : BaseComponent {
    [Property(0)] public int Strokes;
}

public class GuestOnClient(string? id) : BaseClientAvatar(id) {
    [Property(0)] public int Coins;
    [Property(0)] public ClientSide.PropertyDict<string, int>? Bag;
    [Property(0)] public ClientSide.PropertyList<int>? Letters;
    /// <summary>
    /// One object for the guest's whole life, registered under the name of the server's component
    /// class, so that tests can read the replicated Strokes from it.
    /// </summary>
    public OarsOnClient Oars { get; } = new();
    public override void OnConstruction() => AddComponent(nameof(Oars), Oars);

    public List<string> Heard { get; } = [];

    [RpcMethod(RpcKind.CLIENT_STUB)] public void Welcome(string name, int visits) => Heard.Add($"{name} {visits}");
    [RpcMethod(RpcKind.CLIENT_STUB)] public void Waved(string to) => Heard.Add($"waved to {to}");
}

public class FerrymanOnClient(string? id) : ClientArenaEntity(id);
