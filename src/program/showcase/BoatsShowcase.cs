using System.Diagnostics;
using System.Text;
using Engine;
using Engine.Scenes;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Core;
using Kestrix.Logging;

namespace Client.Showcase;

/// <summary>
/// Boats that a server creates, moves and takes away. Their lamps are replicated properties: who types a colour sees it go to the server
/// and come back as a change. Now and then the gate dies, and the client finds its way back.
/// </summary>
public sealed partial class BoatsShowcase : Component {
    const uint EnterWorld = 3, Order = 2;               // game messages that the practice game knows
    const int MostPolls = 100, ConnectMs = 20000;
    const float LampSeconds = 0.6f, RestartSeconds = 2.5f, LifeSeconds = 25;

    /// <summary>What each boat looks like; itself not shown.</summary>
    [Stored] public SceneObject? Boat { get; set; }

    readonly List<LanternBoat> boats = [];
    readonly Random random = new(3);
    readonly Stopwatch real = Stopwatch.StartNew();
    readonly BoatsPanel panel = new();
    readonly bool allowedNames = LoginAgent.AllowLoginByName;
    PracticeGate? gate;
    VexmoorClient? client;
    double since;
    FrameworkUse? framework;
    float lamp, restart, life = LifeSeconds;

    protected override void OnStart() {
        gate = PracticeGate.Open(nameof(LanternBoat));
        if (gate == null) {
            Say("There is no practice gate beside this program.");
            return;
        }
        LanternBoat.Harbour = this;
        Kestrix.Common.Utils.GatePublicKey = Client.Net.PracticeOrigins.GateKey;
        LoginAgent.AllowLoginByName = true;
        framework = new(LogLevel.Warning, LogType.None);
        since = Time.Game;
        client = new VexmoorClient([gate.Address]);
        bool enters = false;
        client.OnAccountCreated += () => {
            enters = true;
            client.SendMsg(EnterWorld, default);
        };
        client.OnGateConnected += () => Say(enters ? "We are in the world." : "The gate lets us in.");     // first the account comes in, then the avatar
        client.OnMicroServiceConnected += () => Say("The server knows who we are.");
        client.OnGateDisconnected += () => Lose("The gate is gone.");
        client.OnGateConnectFailed += reason => Lose($"No way in: {reason}.");
        client.VerifyWithoutSDK("lantern keeper", (success, _) => {
            if (success) client.ConnectToServer(1, "practice", [gate.Address], ConnectMs);
            else Say("The login service doesn't know us.");
        });
        Say($"Looking for a gate at {gate.Address}");
    }

    protected override void OnUpdate() {
        if (client == null) return;
        KeepRealTime();
        for (int i = 0; i < MostPolls && VexmoorClient.PollOnce() > 0; i++) { }
        foreach (var boat in boats) boat.Glide(Time.Delta);
        if (restart > 0 && (restart -= Time.Delta) <= 0) ComeBack();
        if (!client.AllowSendMsg || boats.Count == 0) return;
        if ((lamp += Time.Delta) > LampSeconds) Paint(LanternBoat.Lamps.ElementAt(random.Next(1, LanternBoat.Lamps.Count())));
        if ((life -= Time.Delta) < 0) Kill();
    }

    /// <summary>Without a display frames are faster than life, but the gate isn't.</summary>
    void KeepRealTime() {
        if (App.Options.Mode == AppMode.Window) return;
        int ahead = (int)((Time.Game - since) * 1000 - real.ElapsedMilliseconds);
        if (ahead > 0) Thread.Sleep(Math.Min(ahead, 50));
    }

    protected override void OnGui() => panel.Draw(boats.Count, Paint, Kill);

    protected override void OnDestroyed() {
        client?.Dispose();
        framework?.Dispose();
        gate?.Dispose();
        LoginAgent.AllowLoginByName = allowedNames;
        LanternBoat.Harbour = null;
    }

    // ---- what can be done ----

    /// <summary>Asks the server to change a lamp. Only its answer changes the boat.</summary>
    void Paint(string colour) {
        lamp = 0;
        if (boats.Count == 0 || !client!.AllowSendMsg) return;
        LanternBoat[] others = [.. boats.Skip(boats.Count / 3).Where(boat => boat.Lamp != colour)]; // the oldest leave soon
        if (others.Length == 0) return;
        var boat = others[random.Next(others.Length)];
        Send($"send propertySync2Client ownerid=\"{boat.Id}\" propertyid=0 optype=1 name=pack(\"Lamp\", \"{colour.Replace("\"", "")}\")");
    }

    void Kill() {
        life = LifeSeconds;
        if (client!.AllowSendMsg) Send("die");
    }

    void Send(string order) => client!.SendMsg(Order, Encoding.UTF8.GetBytes(order));

    // ---- what happens ----

    void Lose(string what) {
        Say(what);
        foreach (var boat in boats.ToArray()) boat.Destroy();
        restart = RestartSeconds;
    }

    void ComeBack() {
        gate!.Restart();
        client!.InternalAllowReconnect = true;
        Say("Coming back, without a new login.");
        client.ReconnectToServer(ConnectMs);
    }

    public void Say(string what) => panel.Say(what);

    /// <summary>A boat of the server gets a shape here.</summary>
    public SceneObject Launch(LanternBoat boat) {
        boats.Add(boat);
        var shown = Boat!.Copy(Transform);
        shown.Active = true;
        return shown;
    }

    public void Leave(LanternBoat boat) {
        boats.Remove(boat);
        panel.Forget(boat.Name);
    }
}
