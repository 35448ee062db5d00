using System.Net.Sockets;
using System.Threading.Channels;

namespace Gate;

sealed class TcpLink : Link {
    const int BlockSize = 4096, MostBlocks = 4; // so much of one client is looked at before the others have their turn
    const int Pause = 10; // whoever has kept the gate busy waits so many times as long for the next turn

    static readonly TimeSpan s_patienceOfTheSilent = TimeSpan.FromSeconds(60), s_lastWords = TimeSpan.FromSeconds(5);

    readonly Socket _socket;
    readonly Loop _loop;
    readonly BadNetwork _network;
    readonly Channel<byte[]> _outgoing = Channel.CreateUnbounded<byte[]>();
    readonly SemaphoreSlim _room = new(MostBlocks); // for blocks that the gate hasn't looked at yet
    bool _hasSpoken;
    long _waiting;
    long _lastIn;
    long _lastOut;

    public TcpLink(Socket socket, Loop loop, BadNetwork network) {
        (_socket, _loop, _network) = (socket, loop, network);
        _socket.NoDelay = true;
    }

    public override string Transport => "TCP";

    public override long Waiting => Interlocked.Read(ref _waiting);

    public void Start() {
        _ = ReceiveAsync();
        _ = SendAsync();
        var one = new WeakReference<TcpLink>(this); // whoever has gone by then takes no memory until then
        _loop.Post(s_patienceOfTheSilent, () => {
            if (one.TryGetTarget(out TcpLink? link) && !link._hasSpoken) link.Vanish(); // no client: those begin
        });
    }

    async Task ReceiveAsync() {
        var buffer = new byte[BlockSize];
        try {
            while (await _socket.ReceiveAsync(buffer).ConfigureAwait(false) is var count and > 0) {
                byte[] block = buffer[..count];
                await _room.WaitAsync().ConfigureAwait(false); // whoever talks faster than the gate listens has to wait
                _loop.Post(() => _network.Pass(_loop, ref _lastIn, () => {
                    long began = Loop.Now;
                    _hasSpoken = true;
                    try {
                        if (IsOpen) Handler!.OnMessage(block, block.Length);
                    } finally {
                        long now = Loop.Now;
                        _loop.PostAt(now + Pause * (now - began), () => _room.Release());
                    }
                }));
            }
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // The client is gone, like after a last read of nothing.
        }
        _loop.Post(() => _network.Pass(_loop, ref _lastIn, Abort));
    }

    /// <summary>A client that takes nothing while more and more waits for it is given up.</summary>
    protected override void Send(byte[] data) {
        long waiting = Wait(data.Length);
        if (!Budget.Allows(waiting + Unfinished, IsPlayers)) Vanish();
        else _network.Pass(_loop, ref _lastOut, () => _outgoing.Writer.TryWrite(data));
    }

    long Wait(long bytes) {
        Budget.Add(bytes);
        return Interlocked.Add(ref _waiting, bytes);
    }

    /// <summary>Not on the loop: a client that stops reading must not hold up the others.</summary>
    async Task SendAsync() {
        try {
            await foreach (byte[] data in _outgoing.Reader.ReadAllAsync().ConfigureAwait(false)) {
                for (int sent = 0; sent < data.Length;) sent += await _socket.SendAsync(data.AsMemory(sent)).ConfigureAwait(false);
                Wait(-data.Length);
            }
            _socket.Shutdown(SocketShutdown.Both);
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // The receiving side notices too and ends the link.
        }
        _socket.Dispose();
        Wait(-Waiting);
    }

    /// <summary>Whoever doesn't take the last words in time doesn't get them.</summary>
    protected override void CloseTransport() => _network.Pass(_loop, ref _lastOut, () => {
        _outgoing.Writer.TryComplete();
        _loop.Post(s_lastWords, _socket.Dispose);
    });

    protected override void DropTransport() {
        _socket.LingerState = new LingerOption(true, 0);
        _socket.Dispose();
    }
}
