/*
 * Tests the gate's links one by one, without a whole gate around them: that they are released,
 * stop counting what nobody will take, deliver their last words and share turns fairly. Links work
 * on a Loop, so the tests post their sends and aborts to it and wait for an event or a condition
 * from outside. Slow holds up the reading side so that a line can break while there is still
 * input, and Talker is a link without a transport that just asks for its turn.
 */
using System.Net;
using System.Net.Sockets;
using Gate;
using Kestrix.Net;

namespace Kestrix.Tests.Gate;

/// <summary>What the gate keeps of connections that broke: nothing.</summary>
public sealed class LinkTests : IDisposable {
    static readonly IPEndPoint here = new(IPAddress.Loopback, 1);

    /// <summary>
    /// Errors on the loop are thrown on, so that none is swallowed unnoticed.
    /// </summary>
    readonly Loop loop = new(static e => throw e);

    public void Dispose() => loop.Dispose();

    [Fact]
    public void Whoever_is_sent_away_after_her_line_died_is_let_go() {
        var released = new ManualResetEventSlim();
        loop.Post(() => {
            // Whatever the link sends goes nowhere, so its one byte is never acknowledged. After
            // two seconds of that it is aborted, and must still call released.
            var link = new KcpLink(1, loop, static _ => { }, released.Set) { Peer = here, Here = here };
            link.SendAsync([1], 0, 1, false);
            loop.Post(TimeSpan.FromSeconds(2), link.Abort);
        });
        released.Comes();
    }

    [Fact]
    public void What_is_said_on_a_broken_line_takes_no_room_from_others() {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        // Lingering for zero seconds makes Dispose reset the connection instead of closing it in
        // order.
        var client = new TcpClient { LingerState = new LingerOption(true, 0) };
        client.Connect((IPEndPoint)listener.LocalEndpoint);
        Socket socket = listener.AcceptSocket();
        var ended = new ManualResetEventSlim();
        var link = new TcpLink(socket, loop, new BadNetwork()) { Peer = socket.RemoteEndPoint!, Here = here, IsPlayers = true, Ended = ended.Set };
        var slow = new Slow();
        link.SetHandler(slow);
        // Written before the link starts, so that there is plenty to read when the client
        // disappears.
        client.GetStream().Write(new byte[1 << 16]);
        link.Start();
        slow.Heard.Comes();
        client.Dispose();
        // The gate has more to read, so it doesn't know of the end yet.
        loop.Post(() => {
            // The first byte meets the broken line. The 13 MiB follow 0.2 seconds later, and must
            // not stay in Waiting once the link has ended.
            link.SendAsync([1], 0, 1, false);
            loop.Post(TimeSpan.FromSeconds(0.2), () => link.SendAsync(new byte[13 << 20], 0, 13 << 20, false));
        });
        ended.Comes();
        Waiting.Until(() => link.Waiting == 0, "it no longer counts what nobody will take");
    }

    /// <summary>Such as why she is sent away.</summary>
    [Fact]
    public void The_last_words_arrive_while_she_goes_on_talking() {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        using var client = new TcpClient();
        client.Connect((IPEndPoint)listener.LocalEndpoint);
        Socket socket = listener.AcceptSocket();
        var link = new TcpLink(socket, loop, new BadNetwork()) { Peer = socket.RemoteEndPoint!, Here = here, IsPlayers = true };
        var slow = new Slow();
        link.SetHandler(slow);
        link.Start();
        NetworkStream line = client.GetStream();
        // Keeps the gate's input full until the line is closed; the exceptions caught here are the
        // normal end of the task.
        Task talk = Task.Run(() => {
            try {
                while (true) line.Write(new byte[10_000]);
            } catch (Exception e) when (e is IOException or ObjectDisposedException) { }
        });
        slow.Heard.Comes();
        const int last = 1 << 20;
        // Both happen in one turn of the loop, so the abort finds the whole MiB just handed over.
        loop.Post(() => {
            link.SendAsync(new byte[last], 0, last, false);
            link.Abort();
        });
        Waiting.Until(() => !link.IsOpen && link.Waiting == 0, "the system has all of it");
        Thread.Sleep(100);                              // in which the gate could take it back
        int read = 0;
        // Reads until the orderly end. Closing a socket with unread input makes TCP send a reset,
        // which can cost the client what it hasn't read yet; that would show here as an exception
        // or a smaller sum.
        for (var block = new byte[1 << 16]; line.Read(block) is > 0 and int count;) read += count;
        Assert.Equal(last, read);
        client.Dispose();
        // Closing the client above makes the endless write fail, which lets the task end.
        talk.Ends();
    }

    [Fact]
    public void However_many_lines_of_a_network_talk_others_are_heard_next() {
        // Filled by the talkers, and read by the test after the 101st entry has set done.
        var heard = new List<string>();
        var done = new ManualResetEventSlim();
        void Speak(string from) => new Talker(loop, () => {
            heard.Add(from);
            if (heard.Count == 101) done.Set();
        }) { Peer = new IPEndPoint(IPAddress.Parse(from), 1), Here = here }.Speak();
        loop.Post(() => {
            for (int i = 0; i < 100; i++) Speak("192.0.2.1");
            loop.Post(() => Speak("198.51.100.1"));
        });
        done.Comes();
        // The one from the other network knocks last, after 100 from the first, yet must be among
        // the first three. Served in order of arrival it would be at 100; if it were missing, -1
        // would fail as well.
        Assert.InRange(heard.IndexOf("198.51.100.1"), 0, 2);
    }

    /// <summary>Says one thing.</summary>
    sealed class Talker(Loop loop, Action heard) : Link(loop) {
        public override string Transport => "none";
        public override long Waiting => 0;
        public void Speak() => Knock();
        /// <summary>
        /// Nothing is left after the one turn that Knock asks for, so each talker is heard once.
        /// </summary>
        protected override bool HasNews => false;
        protected override void HearNext() => heard();
        protected override void Send(byte[] data) { }
        protected override void CloseTransport() { }
        protected override void DropTransport() { }
    }

    sealed class Slow : IConnectionHandler {
        public ManualResetEventSlim Heard { get; } = new();

        public bool OnMessage(byte[] data, int length) {
            // Set before the pause, so the test goes on while the link is still held up in this
            // message.
            Heard.Set();
            Thread.Sleep(100);
            return true;
        }

        public void SetConnection(IConnection connection) { }
        public void OnConnected() { }
        public void OnDisconnected() { }
        public void ResetChannelHandler() { }
    }
}
