using System.Net.Sockets;
using System.Threading.Channels;
using Kestrix.Net;

namespace Gate;

sealed class TcpLink : Link {
    const int BlockSize = 4096, MostBlocks = 4;         // so much of one client waits here; the rest waits where it comes from

    static readonly TimeSpan lastWords = TimeSpan.FromSeconds(5), patience = TimeSpan.FromSeconds(20);

    readonly Socket socket;
    readonly Loop loop;
    readonly BadNetwork network;
    readonly Channel<byte[]> outgoing = Channel.CreateUnbounded<byte[]>();
    readonly SemaphoreSlim room = new(MostBlocks);
    readonly Queue<byte[]> said = [];                   // an empty one is the end
    long waiting;
    long lastIn;
    long lastOut;
    volatile bool isClosing;

    public TcpLink(Socket socket, Loop loop, BadNetwork network) : base(loop) {
        (this.socket, this.loop, this.network) = (socket, loop, network);
        this.socket.NoDelay = true;
        GiveUpTheLost();
    }

    // Whoever's cable or machine dies says no goodbye, and the system would go on trying for a quarter of an hour.
    void GiveUpTheLost() {
        const int tcpUserTimeout = 18;                  // of Linux: for what was sent and never arrived
        int seconds = (int)patience.TotalSeconds;
        SocketExt.SetKeepAlive(socket, seconds / 2, seconds / 4, 2);
        if (OperatingSystem.IsLinux())
            socket.SetRawSocketOption((int)SocketOptionLevel.Tcp, tcpUserTimeout, BitConverter.GetBytes((int)patience.TotalMilliseconds));
    }

    public override string Transport => "TCP";

    public override long Waiting => Interlocked.Read(ref waiting);

    /// <summary>Beside the loop: many lines break at once, and each of them costs as much as a hundred messages.</summary>
    public void Start() => Task.Run(async () => {
        Task receiving = ReceiveAsync();
        try {
            await SendAsync().ConfigureAwait(false);
            socket.Shutdown(SocketShutdown.Send);
            await receiving.ConfigureAwait(false);      // a socket that is closed with something unread in it takes back what the client hasn't got yet
        } catch (Exception) {
            // The receiving side notices too and ends the link.
        }
        socket.Dispose();
        // The gate may say more before it hears of the end: nobody takes that, so it doesn't wait either.
        outgoing.Writer.TryComplete();
        while (outgoing.Reader.TryRead(out byte[]? lost)) Wait(-lost.Length);
    });

    async Task ReceiveAsync() {
        var buffer = new byte[BlockSize];
        try {
            while (await socket.ReceiveAsync(buffer).ConfigureAwait(false) is var count and > 0) {
                if (isClosing) continue;                // nobody hears it
                byte[] block = buffer[..count];
                await room.WaitAsync().ConfigureAwait(false); // whoever talks faster than the gate listens has to wait
                Take(block);
            }
        } catch (Exception) {
            // The client is gone, like after a last read of nothing.
        }
        Take([]);
    }

    void Take(byte[] block) => loop.Post(() => network.Pass(loop, ref lastIn, () => {
        said.Enqueue(block);
        Knock();
    }));

    protected override bool HasNews => said.Count > 0;

    protected override void HearNext() {
        if (!said.TryDequeue(out byte[]? block)) return;
        room.Release();
        if (block.Length == 0) Abort();
        else Handler!.OnMessage(block, block.Length);
    }

    /// <summary>A client that takes nothing while more and more waits for it is given up.</summary>
    protected override void Send(byte[] data) {
        Wait(data.Length);
        if (IsTooMuch) Vanish();
        network.Pass(loop, ref lastOut, () => {
            if (!outgoing.Writer.TryWrite(data)) Wait(-data.Length);
        });
    }

    void Wait(long bytes) => Interlocked.Add(ref waiting, bytes);

    /// <summary>Not on the loop: a client that stops reading must not hold up the others.</summary>
    async Task SendAsync() {
        await foreach (byte[] data in outgoing.Reader.ReadAllAsync().ConfigureAwait(false)) {
            try {
                for (int sent = 0; sent < data.Length;) sent += await socket.SendAsync(data.AsMemory(sent)).ConfigureAwait(false);
            } finally {
                Wait(-data.Length);
            }
        }
    }

    /// <summary>Whoever doesn't take the last words in time doesn't get them.</summary>
    protected override void CloseTransport() {
        isClosing = true;
        room.Release();                                 // for what it has read already
        network.Pass(loop, ref lastOut, () => {
            outgoing.Writer.TryComplete();
            loop.Post(lastWords, socket.Dispose);
        });
    }

    protected override void DropTransport() => socket.Close(0);
}
