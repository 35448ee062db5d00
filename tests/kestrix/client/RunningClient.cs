/*
 * Runs the client framework against a practice gate in one process and notes what happens as lines
 * of text. A test calls Start, then gets a client from Client, EnterAsAccount or EnterAsAvatar,
 * and waits with Until or For, which drive the framework through VexmoorClient.PollOnce. Events of
 * all clients go into one list, Heard, and the traffic of all gates opened here into one text,
 * which Saw searches. Dispose ends the clients, the framework and the gate, in that order.
 */
using System.Diagnostics;
using System.Runtime.CompilerServices;
using Gate;
using Kestrix.Base;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Tests.Runtime;

namespace Kestrix.Tests.Client;

/// <summary>The framework as a game starts it, a practice gate, and what the game hears.</summary>
sealed class RunningClient : IDisposable, IExceptionHandler {
    /// <summary>
    /// Handed to each gate that OpenGate makes, so what Saw counts goes on across a restart.
    /// </summary>
    readonly SharedText traffic = new();
    readonly List<VexmoorClient> clients = [];

    public GateServer Gate { get; private set; } = null!;
    public List<string> Heard { get; } = [];
    public List<Exception> Failures { get; } = [];
    public LogCapture Log { get; } = new();

    /// <summary>
    /// Must come before Client, Address or Dispose, which need Gate. It sets static state of the
    /// framework, so two of these objects cannot run side by side.
    /// </summary>
    public void Start(NetworkProviderType transport = NetworkProviderType.Default, string script = "") {
        Kestrix.Common.Utils.GatePublicKey = GateKey.PublicPem;
        LoginAgent.AllowLoginByName = true;
        VexmoorClient.Initialize(true, transport, LogLevel.Debug, LogType.None);
        Logging.Log.SetLogger(Log);
        ExceptionHandler.SetExceptionHandler(this);
        OpenGate(FreePort.Find(), script);
    }

    /// <summary>
    /// Replaces Gate without closing the one before; RestartGate does that first.
    /// </summary>
    public void OpenGate(int port, string script = "") =>
        Gate = new GateServer(port, new BadNetwork(), new Traffic(traffic)) { Game = new PracticeGame(), Script = Script.Parse(script) };

    /// <summary>How often that stands in the traffic of the gate.</summary>
    public int Saw(string text) => traffic.ToString().Split(text).Length - 1;

    /// <summary>
    /// Returns when the gate has really ended, and polls the clients meanwhile.
    /// </summary>
    public void KillGate() {
        Gate.Do("die");
        Until(() => Gate.Ended.Task.IsCompleted);
    }

    /// <summary>Like a server that crashes and comes back.</summary>
    public void RestartGate() {
        // The new gate takes the same port, so clients find it at the address they know. It gets
        // no script, even if Start was given one.
        KillGate();
        Gate.Dispose();
        OpenGate(Gate.Port);
    }

    public string[] Address => [$"127.0.0.1:{Gate.Port}"];

    /// <summary>
    /// Only collects. A test that expects no failures has to look at Failures itself; Fail prints
    /// them.
    /// </summary>
    public void HandleException(Exception exception) => Failures.Add(exception);

    /// <summary>
    /// With no list given, the client uses the current gate for its services. The lines in Heard do
    /// not say which client they came from, so with several clients the counts add up.
    /// </summary>
    public VexmoorClient Client(string[]? microGates = null) {
        var client = new VexmoorClient(microGates ?? Address);
        clients.Add(client);
        client.OnAccountCreated += () => Heard.Add("account created");
        client.OnAccountDestroyed += () => Heard.Add("account destroyed");
        client.OnAvatarCreated += () => Heard.Add("avatar created");
        client.OnAvatarDestroyed += () => Heard.Add("avatar destroyed");
        client.OnBindAvatar += () => Heard.Add("bind avatar");
        client.OnGateConnected += () => Heard.Add("gate connected");
        client.OnGateConnectFailed += reason => Heard.Add($"gate failed {reason}");
        client.OnGateDisconnected += () => Heard.Add("gate disconnected");
        client.OnMicroServiceConnected += () => Heard.Add("services connected");
        client.OnMicroServiceConnectFailed += reason => Heard.Add($"services failed {reason}");
        client.OnMicroServiceDisconnected += () => Heard.Add("services disconnected");
        client.OnSwitchToAccount += () => Heard.Add("switched to account");
        client.OnKickOut += (reason, data) => Heard.Add($"kicked {reason} {Convert.ToHexString(data)}");
        client.OnMsgReceived += (id, memory) => Heard.Add($"message {id} {Convert.ToHexString(memory.Span)}");
        client.OnMicroServiceMsgReceived += (ctx, method, memory) => Heard.Add($"push {ctx.ServiceName} {method} {Convert.ToHexString(memory.Span)}");
        client.OnLoginQueueNotify += (place, total, wait) => Heard.Add($"queue {place} {total} {wait}");
        return client;
    }

    public VexmoorClient EnterAsAccount(string user) {
        VexmoorClient client = Client();
        // Counted before connecting, so that an earlier client's line does not end the wait.
        int accounts = Count("account created");
        bool? verified = null;
        client.VerifyWithoutSDK(user, (success, _) => verified = success);
        Until(() => verified != null);
        Assert.True(verified);
        client.ConnectToServer(1, "practice", Address, 60_000);
        Until("account created", accounts + 1);
        return client;
    }

    public VexmoorClient EnterAsAvatar(string user) {
        VexmoorClient client = EnterAsAccount(user);
        // Waits for the service gate, the last step of entering, and not just for the avatar, so
        // callers can use services at once.
        int avatars = Count("services connected");
        client.SendMsg(PracticeGame.EnterWorld, default);
        Until("services connected", avatars + 1);
        return client;
    }

    /// <summary>Goes on for a while, to see that nothing more happens.</summary>
    public void For(int milliseconds) {
        // Sleeps only when a poll found nothing to do, so a backlog is worked off without pauses.
        for (long start = Stopwatch.GetTimestamp(); Stopwatch.GetElapsedTime(start).TotalMilliseconds < milliseconds;) {
            if (VexmoorClient.PollOnce() == 0) Thread.Sleep(1);
        }
    }

    /// <summary>
    /// Compares whole lines: "gate failed" does not match "gate failed GateConnectFailed".
    /// </summary>
    public int Count(string heard) => Heard.Count(line => line == heard);

    /// <summary>
    /// Counts from the start of the run, not from this call. For a second connection, ask for 2.
    /// </summary>
    public void Until(string heard, int times = 1) => Until(() => Count(heard) >= times, heard);

    /// <summary>Tells all that has happened as well.</summary>
    public void Fail(string why) =>
        Assert.Fail($"{why}. Heard:\n{string.Join('\n', Heard)}\nTraffic:\n{traffic}\n"
            + $"Log:\n{string.Join('\n', Log.Lines.Select(line => line.Text))}\n{string.Join('\n', Failures)}");

    /// <summary>
    /// The text of the condition itself becomes the name of what was awaited. When the wait fails,
    /// Fail throws again with events, traffic and log added.
    /// </summary>
    public void Until(Func<bool> so, [CallerArgumentExpression(nameof(so))] string what = "") {
        try {
            Waiting.Until(so, VexmoorClient.PollOnce, what);
        } catch (Xunit.Sdk.XunitException e) {
            Fail(e.Message);
        }
    }

    /// <summary>
    /// Clients go first, while the gate still lives and the framework can still be polled. Tests
    /// may have disposed a client already, so a second Dispose must do no harm.
    /// </summary>
    public void Dispose() {
        foreach (VexmoorClient client in clients) client.Dispose();
        For(20); // whatever waited for a client ends now
        VexmoorClient.Uninitialize();
        Gate.Dispose();
        Logging.Log.SetLogger(null);
        LoginAgent.AllowLoginByName = false;
    }
}
