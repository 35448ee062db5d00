/*
 * Tests NW_ConnectSession against a plain local socket, and CircularQueue by itself. OnUpdate has
 * to be called again and again while messages are awaited, and it is given the time, so a test can
 * make a long silence without waiting for it.
 */
using System.Net;
using System.Net.Sockets;
using Client.Older;
using Engine;
using Engine.Tests;
using static Client.Older.NW_ConnectSession;

namespace Client.Tests.Older;

public sealed class SessionTests : EngineTest {
    [Fact]
    public void Messages_arrive_whole_and_silence_ends_the_link() {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        var session = new NW_ConnectSession();
        var got = new List<string>();
        session.Init();
        session.SetSessionLuaCallback((head, length, bytes) => got.Add($"{head.m_uiMsgTypeID}:{Convert.ToHexString(bytes)}"));
        session.ConnectToServer("127.0.0.1", ((IPEndPoint)listener.LocalEndpoint).Port);
        using var peer = listener.AcceptSocket();
        Assert.True(App.RunUntil(() => session.CurrentConnectState == ConnectState.CS_CONNECTED));

        session.SendMessage(7, [1, 2, 3]);
        // 4 bytes of size, which counts itself, 4 of type and 3 of body, numbers with their lowest
        // byte first: 11 in all.
        var sent = new byte[11];
        Assert.Equal(11, peer.Receive(sent));
        Assert.Equal("0B00000007000000010203", Convert.ToHexString(sent));

        // A size of 4 is less than the head of 8, so that message is reported and skipped. The
        // last three bytes are completed by what is sent next, from the fourth byte on.
        peer.Send([.. sent, 4, 0, 0, 0, 0, 0, 0, 0, .. sent, 11, 0, 0]);              // one with a wrong size, and the beginning of another
        Assert.True(App.RunUntil(() => { session.OnUpdate(DateTime.Now.Ticks); return got.Count == 2; }));
        peer.Send(sent.AsSpan(3));
        Assert.True(App.RunUntil(() => { session.OnUpdate(DateTime.Now.Ticks); return got.Count == 3; }));
        Assert.Equal(["7:010203", "7:010203", "7:010203"], got);
        Assert.Contains("m_usSize = 4", TakeError());

        session.OnUpdate(DateTime.Now.AddSeconds(16).Ticks);
        Assert.Equal((ConnectState.CS_DISCONNECT, ConnectErrorType.CET_TIMEOUT), (session.CurrentConnectState, session.CurrentConnectErrorType));
    }

    /// <summary>
    /// A port above 65535, an IPv6 address and a name instead of numbers: each has failed by the
    /// time ConnectToServer returns.
    /// </summary>
    [Theory]
    [InlineData("127.0.0.1", 70000)]
    [InlineData("::1", 7001)]
    [InlineData("harbour", 7001)]
    public void An_address_that_cannot_be_ends_the_attempt(string address, int port) {
        var session = new NW_ConnectSession();
        session.Init();
        session.ConnectToServer(address, port);
        Assert.Equal((ConnectState.CS_DISCONNECT, ConnectErrorType.CET_CONNECT_ERROR), (session.CurrentConnectState, session.CurrentConnectErrorType));
        Assert.Contains("Connect exception msg is:", TakeError());
    }

    [Fact]
    public void A_queue_goes_round_and_grows() {
        var queue = new CircularQueue<string>(2);
        queue.Enqueue("a");
        queue.Enqueue("b");
        Assert.Equal("a", queue.Dequeue());
        // c takes the place that a left, so the queue has wrapped when d makes it grow from 2 to
        // 4. The order must survive that, and an empty queue gives null.
        foreach (string item in (string[])["c", "d", "e"]) queue.Enqueue(item);
        Assert.Equal((4, 4), (queue.Count, queue.Capacity));
        Assert.Equal(["b", "c", "d", "e", null], Enumerable.Range(0, 5).Select(_ => queue.Dequeue()));
    }
}
