/*
 * Checks how a client stays known to the gates: heartbeats, renewed rights, binding again after a
 * lost connection, reconnect data, and the addresses a server names. Most tests start a
 * RunningClient, bring a player in, and make the gate act by a script or by Gate.Do. They then
 * poll until the traffic, the log or the heard events show the result. A wait before each next
 * step matters, since client and gate answer each other only while polling goes on.
 */
using System.Net;
using Gate;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Protocol;
using Kestrix.Rpc;
using Kestrix.Tests.Runtime;
using MessagePack;

namespace Kestrix.Tests.Client;

/// <summary>What keeps a player known to the gates: signs of life, a right that is renewed, and the data for the way back.</summary>
public sealed class ServiceGateTests : IDisposable {
    /// <summary>
    /// xUnit makes a new object for each test, so each has its own gate, traffic and log, and
    /// Dispose ends them.
    /// </summary>
    readonly RunningClient run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void The_service_gate_hears_the_client_beat_until_it_goes() {
        // Set before a client exists, so its beats come fast enough to count. The value is static,
        // so the finally block puts ten seconds back for other tests.
        MicroGateHandler.HeartbeatInterval = TimeSpan.FromMilliseconds(20);
        try {
            run.Start();
            VexmoorClient client = run.EnterAsAccount("ada");
            run.Until(() => run.Saw("-> gate  heartbeat") > 2);
            client.Dispose();
            // Waits until the gate has dropped the session, so beats still on their way are in the
            // count. The 100 ms after it are five intervals, time enough for a beat that should
            // not come.
            run.Until(() => run.Gate.Sessions.Count == 0);
            int beats = run.Saw("-> gate  heartbeat");
            run.For(100);
            Assert.Equal(beats, run.Saw("-> gate  heartbeat"));
        } finally {
            MicroGateHandler.HeartbeatInterval = TimeSpan.FromSeconds(10);
        }
    }

    [Fact]
    public void A_beat_of_the_gate_is_given_back() {
        // Needed although no client connects: the wait below polls the framework, and Dispose
        // closes the gate.
        run.Start();
        var handler = new MicroGateHandler(null!);
        var connection = new FakeConnection();
        new ProtobufChannel(handler).SetConnection(connection);
        byte[] beat = new Heartbeat { Time = 5, ConnectionQuota = 300, ConnectionAllocated = 7 }.ToByteArray();
        Assert.True(handler.DispatchProtobufRpc(8, beat, 0, beat.Length));
        run.Until(() => !connection.Sent.IsEmpty);
        // The same beat goes back behind a header. The first four bytes are the length, lowest
        // byte first, and count the two bytes 16 and 0 as well: a beat of 7 bytes starts with 9.
        // The cast to one byte holds for beats up to 253 bytes.
        Assert.Equal([(byte)(beat.Length + 2), 0, 0, 0, 16, 0, .. beat], connection.Sent.Single());
    }

    /// <summary>
    /// The second place of the reply is the new right in Base64, and AQID is the bytes 1, 2, 3. A
    /// broken code or a refusal must leave the old right in use.
    /// </summary>
    [Theory]
    [InlineData("[true, \"AQID\"]", true)]
    [InlineData("[true, \"no such code!\"]", false)]
    [InlineData("[false, \"AQID\"]", false)]
    public void A_renewed_right_replaces_the_old_one(string reply, bool isNew) {
        const string gate = "on MicroServiceRequest service=\"KestrixGate\" method=", answer = "\n  send MicroServiceResponse rid=$rid params=pack({\"Ret\": ";
        // Two rules, one on each side of the line break. The second accepts each binding, as the
        // gate would refuse a right that only the script gave out.
        run.Start(script: $"{gate}\"refreshAuth\"{answer}{reply}}})\n{gate}\"bind\"{answer}[true]}})");          // it knows no such right
        VexmoorClient client = run.EnterAsAvatar("ada");
        client.Avatar!.RefreshAuth();
        // Either outcome will do, but the reply must be in before the second call, whose OldAuth
        // shows which right the client now holds.
        run.Until(() => run.Log.Has("refreshAuth success") || run.Log.Has("refreshAuth failed"));
        client.Avatar.RefreshAuth();
        run.Until(() => run.Saw("method=\"refreshAuth\"") == 2);
        Assert.Equal(isNew ? 1 : 0, run.Saw("\"OldAuth\": 0x010203"));

        // The gate has forgotten the player when the connection comes back, and is told again.
        Task<bool> back = ((GameClient)client.Avatar.GameClient).ReconnectMsGate(true);
        // The first connection came with EnterAsAvatar. Result is read after this wait because it
        // would block the thread that does the polling.
        run.Until("services connected", 2);
        Assert.True(back.Result);
        // The quote before Auth keeps "OldAuth" from being counted.
        Assert.Equal(isNew ? 1 : 0, run.Saw("\"Auth\": 0x010203"));
    }

    [Fact]
    public void Of_several_bindings_the_last_one_counts() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        run.Gate.Do("silent");
        // True means that the request went out, not that it was answered.
        Assert.True(client.Avatar!.BindWhenReconnectMicroService()); // nobody answers, and the connection goes
        run.RestartGate();
        run.Until("services connected", 2);
        // Ending the client ends what still waits, and the polling lets it report. The binding
        // that got no answer must not be logged as failed, since a later one took its place.
        client.Dispose();
        run.For(20);
        Assert.False(run.Log.Has("failed, status"));
    }

    [Fact]
    public void The_way_back_is_the_one_that_the_server_named_last() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        byte[] info = MessagePackSerializer.Serialize(new ReconnectInfo { Auth = "renewed"u8.ToArray(), Mailbox = [1, 2] });
        // The record is packed as a byte array inside the parameters, so it is serialized twice.
        run.Gate.Do($"send entityMessage methodName=\"OnUpdateReconnectInfo\" parameters=pack(0x{Convert.ToHexString(info)})");
        // Without this wait the client might go back with the data it had before.
        run.Until(() => run.Log.Has("OnUpdateReconnectInfo"));
        client.ReconnectToServer(60_000);
        run.Until("gate failed GateConnectFailed"); // nobody has that right
        Assert.Equal((1, 1), (run.Saw("auth=\"renewed\""), run.Saw("entityInfo=0x0102")));
    }

    /// <summary>A machine has several addresses, and who comes from elsewhere finds nobody at those that are for this one alone.</summary>
    [Theory]
    [InlineData("127.0.0.1", NetworkProviderType.Default)]
    [InlineData("127.0.0.2", NetworkProviderType.Default)]
    [InlineData("[::1]", NetworkProviderType.Default)]
    [InlineData("127.0.0.1", NetworkProviderType.KcpDefault)]
    [InlineData("[::1]", NetworkProviderType.KcpDefault)]
    public void A_server_says_that_it_is_where_the_client_has_reached_it(string host, NetworkProviderType transport) {
        run.Start(transport);
        // A second gate, on a port that the system picks, listening on all addresses. Its traffic
        // is thrown away, so Saw does not find it.
        using var gate = new GateServer(0, new BadNetwork(), new Traffic(TextWriter.Null), IPAddress.IPv6Any);
        string address = $"{host}:{gate.Port}";
        GameClient client = new GameClient.Builder().SetMicroGateList([address]).UseMsDirService(true).Build();
        client.Start(false);
        List<ServerGateInfo>? servers = null;
        // Calls ReconnectMsGate anew at each poll and goes on when a call returns a task that is
        // already done.
        run.Until(() => client.ReconnectMsGate(false).IsCompleted);
        client.FetchServerGateInfo(0, 10, found => servers = found);
        run.Until(() => servers != null);
        // This client was built here and not by RunningClient, whose Dispose does not know it.
        client.Shutdown();
        Assert.Equal([address], Assert.Single(servers!).Endpoints!);
    }

    [Fact]
    public void An_account_says_that_it_leaves() {
        run.Start();
        VexmoorClient client = run.EnterAsAccount("ada");
        Assert.True(client.ExitAccount());
        Assert.False(client.ExitAccount());
        // Nothing is polled in between, so the event must be raised within ExitAccount itself. The
        // second call finds no account and returns false, and the gate hears of one exit.
        Assert.Equal("account destroyed", run.Heard[^1]);
        Assert.False(client.AllowSendMsg);
        run.Until(() => run.Saw("methodName=\"ExitAccount\"") == 1);
    }
}
