using System.Diagnostics;
using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
using Kestrix.Logging;
using MessagePack;

namespace Client.Showcase;

/// <summary>
/// Two hosts share a bay. The player waits in the queue, chooses a boat, and sails from one host to the other and back; what its hosts
/// replicate to it is compared with what they have.
/// </summary>
public sealed partial class HarboursShowcase : Component {
    const int MostPolls = 100;
    const float PatienceSeconds = 5, LoadSeconds = 4;

    static readonly Colour west = Colour.Parse("#8CF0DC"), east = Colour.Parse("#FFC47A");

    /// <summary>The boat, and the lamps of the quays in the west and the east.</summary>
    [Stored] public SceneObject? Boat { get; set; }
    [Stored] public SceneObject? West { get; set; }
    [Stored] public SceneObject? East { get; set; }
    /// <summary>Says whose the boat is.</summary>
    [Stored] public Sign? Owner { get; set; }
    /// <summary>The way of the boat, as far as it was with each host.</summary>
    [Stored] public LineRenderer? WestWay { get; set; }
    [Stored] public LineRenderer? EastWay { get; set; }

    readonly Stopwatch real = Stopwatch.StartNew();
    readonly SaidLines lines = new(3);
    readonly FakeClient client = new(new MiniGate(), false);
    FerryHosts hosts = null!;
    FerryLine? line;
    LoginInfo? boat;
    Rect place = new(24, Math.Max(Screen.Height, 720) - 240, 420, 0);
    double since;
    float apart, load, course;
    FrameworkUse? framework;

    protected override void OnStart() {
        framework = new(LogLevel.Warning, LogType.Engine);
        since = Time.Game;
        hosts = new(Say);
        hosts.Services.Moved += Follow;
        Connect(hosts.First);
        var account = hosts.First.CreateEntity<FerryAccount>(nameof(FerryAccount));
        account.SetClient(line!);
        account.OnBecomePlayerInternal();
        Say("The first host opens its door.");
    }

    void Connect(GameServer host) => line = new(client, host, reason => Say($"Sent on: {reason}"));

    /// <summary>The boat lives on another host by now.</summary>
    void Follow(LoginInfo info) {
        boat = info;
        Mailbox mailbox = MessagePackSerializer.Deserialize<Mailbox>(info.BinaryMailbox);
        Connect(hosts[mailbox.ServerName!]);
        BindEntityStatus status = hosts[mailbox.ServerName!].OnBindAvatar(mailbox.Id!, info.Auth!, line!, false, true);
        if (status == BindEntityStatus.OK) Say($"The host in the {mailbox.ServerName} has the boat.");
        else Engine.Log.Error($"The host in the {mailbox.ServerName} doesn't give the boat back: {status}");
    }

    ClientAvatarEntity? Player => client.ClientContext.EntityManager.Entities().OfType<ClientAvatarEntity>().FirstOrDefault();
    Ferry? OnHost => line?.Owner as Ferry;

    protected override void OnUpdate() {
        KeepRealTime();
        hosts.Update(Time.Delta);
        for (int i = 0; i < MostPolls && IOManager.Instance.PollWithoutSleep() > 0; i++) { }
        if (line?.Owner is FerryAccount account) ComeIn(account);
        if (Player is not FerryOnClient ferry) return;
        Compare(ferry);
        if ((load += Time.Delta) > LoadSeconds) Load(1);
        Show(ferry);
    }

    /// <summary>Without a display frames are faster than life, but the queue isn't.</summary>
    void KeepRealTime() {
        if (App.Options.Mode == AppMode.Window) return;
        int ahead = (int)((Time.Game - since) * 1000 - real.ElapsedMilliseconds);
        if (ahead > 0) Thread.Sleep(Math.Min(ahead, 50));
    }

    void ComeIn(FerryAccount account) {
        if (Player is not ClientAccount me) return;
        if (account.CurrentLoginPhase == LoginPhase.INIT && load == 0) {
            me.CallServer("Login", MessagePackSerializer.Serialize(new MixedLoginToken { Username = "Mira" }));
            Say("Waiting in the queue.");
            load = 1;
        } else if (account.Choice is { } boats && load == 1) {
            me.CallServer("Choose", boats[1]);
            Say($"One of {boats.Count} boats is chosen.");
            load = 0;
        }
    }

    /// <summary>What the player's client has must be what the host has, a moment later at most.</summary>
    void Compare(FerryOnClient ferry) {
        bool isSame = OnHost is not { } there || there.Id != ferry.Id || !there.IsClientReady()
            || (there.Flag, there.Trips, there.Visits.Count, there.GetComponentByClass<FerryHold>()!.Crates)
                == (ferry.Flag, ferry.Trips, ferry.Visits?.Count ?? -1, ferry.Hold.Crates);
        apart = isSame ? 0 : apart + Time.Delta;
        if (apart > PatienceSeconds) {
            Engine.Log.Error($"The boat on the client isn't what its host has: {ferry.Flag}, {ferry.Trips} trips, "
                + $"{ferry.Visits?.Count} quays, {ferry.Hold.Crates} crates");
            apart = 0;
        }
    }

    void Load(int crates) {
        load = 0;
        (Player as FerryOnClient)?.CallServer("Load", Player is FerryOnClient { Hold.Crates: > 4 } ? -crates * 4 : crates);
    }

    /// <summary>The line breaks, and the player comes back over another one.</summary>
    void Break() {
        if (OnHost is not { } there) return;
        line!.LoseConnection();
        Connect(there.GameServer);
        Say($"The line is cut; back with {there.GameServer.OnReConnecetion(there.Id, there.Auth, line)}.");
    }

    // ---- the picture

    void Show(FerryOnClient ferry) {
        Boat!.Active = true;
        Transform shown = Boat.Transform;
        shown.SetLocalPose(
            Vector3.Lerp(shown.LocalPosition, ferry.Position, 1 - MathF.Exp(-8 * Time.Delta)),
            Quaternion.Slerp(shown.LocalRotation, Quaternion.Euler(0, ferry.Yaw, 0), 1 - MathF.Exp(-3 * Time.Delta)));
        if (OnHost is { } there) Trace(there.GameServer == hosts.First, ferry);
        FerryKeeperOnClient[] keepers = [.. client.ClientContext.EntityManager.Entities().OfType<FerryKeeperOnClient>()];
        West!.Active = keepers.Any(static keeper => keeper.IsLit && keeper.Position.X < 0);
        East!.Active = keepers.Any(static keeper => keeper.IsLit && keeper.Position.X > 0);
    }

    /// <summary>Each host's part of the way begins where the other's has ended. A boat that turns at a quay begins anew.</summary>
    void Trace(bool isWest, FerryOnClient ferry) {
        (Owner!.Text, Owner.Colour) = isWest ? ("With server West", west) : ("With server East", east);
        if (ferry.Yaw != course) WestWay!.PointCount = EastWay!.PointCount = 0;
        course = ferry.Yaw;
        var (way, other) = isWest ? (WestWay!, EastWay!) : (EastWay!, WestWay!);
        if (way.PointCount == 0 && other.PointCount > 0) Extend(way, other.GetPoint(other.PointCount - 1));
        Extend(way, ferry.Position + new Vector3(0, 0.15f, 0));
    }

    static void Extend(LineRenderer way, Vector3 to) {
        if (way.PointCount > 0 && Vector3.Distance(way.GetPoint(way.PointCount - 1), to) < 0.2f) return;
        way.PointCount++;
        way.SetPoint(way.PointCount - 1, to);
    }

    void Say(string what) => lines.Add(what);

    protected override void OnGui() => place = Pieces.Window(84, place, _ => {
        Gui.Label(Player is FerryOnClient ferry ? $"The boat with the {ferry.Flag} flag, trips: {ferry.Trips}, crates: {ferry.Hold.Crates}" : "Not in yet");
        lines.Draw();
        using (Gui.Row()) {
            if (Gui.Button("Load a crate", width: Gui.Full)) Load(1);
            if (Gui.Button("Cut the line", width: Gui.Full)) Break();
        }
        Gui.DragWindow();
    }, "Two hosts", minWidth: 420);

    protected override void OnDestroyed() {
        if (framework == null) return;                  // it was left before it began
        hosts.Close();
        client.CleanAvatarEntities();
        client.CleanSoulEntitites();
        client.Shutdown();
        framework.Dispose();
    }
}
