using System.Net.Sockets;
using System.Threading.Channels;

namespace Gate;

sealed class TcpLink : Link {
    const int BlockSize = 4096, MostBlocks = 4; // so much of one client is looked at before the others have their turn
    const int Pause = 10; // whoever has kept the gate busy waits so many times as long for the next turn

    static readonly TimeSpan patienceOfTheSilent = TimeSpan.FromSeconds(60), lastWords = TimeSpan.FromSeconds(5);

    readonly Socket socket;
    readonly Loop loop;
    readonly BadNetwork network;
    readonly Channel<byte[]> outgoing = Channel.CreateUnbounded<byte[]>();
    readonly SemaphoreSlim room = new(MostBlocks); // for blocks that the gate hasn't looked at yet
    bool hasSpoken;
    long waiting;
    long lastIn;
    long lastOut;

    public TcpLink(Socket socket, Loop loop, BadNetwork network) {
        (this.socket, this.loop, this.network) = (socket, loop, network);
        this.socket.NoDelay = true;
    }

    public override string Transport => "TCP";

    public override long Waiting => Interlocked.Read(ref waiting);

    public void Start() {
        _ = ReceiveAsync();
        _ = SendAsync();
        var one = new WeakReference<TcpLink>(this); // whoever has gone by then takes no memory until then
        loop.Post(patienceOfTheSilent, () => {
            if (one.TryGetTarget(out TcpLink? link) && !link.hasSpoken) link.Vanish(); // no client: those begin
        });
    }

    async Task ReceiveAsync() {
        var buffer = new byte[BlockSize];
        try {
            while (await socket.ReceiveAsync(buffer).ConfigureAwait(false) is var count and > 0) {
                byte[] block = buffer[..count];
                await room.WaitAsync().ConfigureAwait(false); // whoever talks faster than the gate listens has to wait
                loop.Post(() => network.Pass(loop, ref lastIn, () => {
                    long began = Loop.Now;
                    hasSpoken = true;
                    try {
                        if (IsOpen) Handler!.OnMessage(block, block.Length);
                    } finally {
                        long now = Loop.Now;
                        loop.PostAt(now + Pause * (now - began), () => room.Release());
                    }
                }));
            }
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // The client is gone, like after a last read of nothing.
        }
        loop.Post(() => network.Pass(loop, ref lastIn, Abort));
    }

    /// <summary>A client that takes nothing while more and more waits for it is given up.</summary>
    protected override void Send(byte[] data) {
        long waiting = Wait(data.Length);
        if (!Budget.Allows(waiting + Unfinished, IsPlayers)) {
            Wait(-data.Length);
            Vanish();
            return;
        }
        network.Pass(loop, ref lastOut, () => {
            if (!outgoing.Writer.TryWrite(data)) Wait(-data.Length);
        });
    }

    long Wait(long bytes) {
        Budget.Add(bytes);
        return Interlocked.Add(ref waiting, bytes);
    }

    /// <summary>Not on the loop: a client that stops reading must not hold up the others.</summary>
    async Task SendAsync() {
        try {
            await foreach (byte[] data in outgoing.Reader.ReadAllAsync().ConfigureAwait(false)) {
                try {
                    for (int sent = 0; sent < data.Length;) sent += await socket.SendAsync(data.AsMemory(sent)).ConfigureAwait(false);
                } finally {
                    Wait(-data.Length);
                }
            }
            socket.Shutdown(SocketShutdown.Both);
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // The receiving side notices too and ends the link.
        }
        socket.Dispose();
        // The gate may say more before it hears of the end: nobody takes that, so it doesn't wait either.
        outgoing.Writer.TryComplete();
        while (outgoing.Reader.TryRead(out byte[]? lost)) Wait(-lost.Length);
    }

    /// <summary>Whoever doesn't take the last words in time doesn't get them.</summary>
    protected override void CloseTransport() => network.Pass(loop, ref lastOut, () => {
        outgoing.Writer.TryComplete();
        loop.Post(lastWords, socket.Dispose);
    });

    protected override void DropTransport() {
        socket.LingerState = new LingerOption(true, 0);
        socket.Dispose();
    }
}
