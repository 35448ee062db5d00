using System.Net.Sockets;
using System.Threading.Channels;

namespace Gate;

sealed class TcpLink : Link {
    const int MostWaiting = 48 << 20; // bytes: three of the longest frames

    static readonly TimeSpan s_patienceOfTheSilent = TimeSpan.FromSeconds(60);

    readonly Socket _socket;
    readonly Loop _loop;
    readonly BadNetwork _network;
    readonly Channel<byte[]> _outgoing = Channel.CreateUnbounded<byte[]>();
    readonly SemaphoreSlim _room = new(256); // blocks that the gate hasn't looked at yet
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
        var buffer = new byte[16384];
        try {
            while (await _socket.ReceiveAsync(buffer).ConfigureAwait(false) is var count and > 0) {
                byte[] block = buffer[..count];
                await _room.WaitAsync().ConfigureAwait(false); // whoever talks faster than the gate listens has to wait
                _loop.Post(() => _network.Pass(_loop, ref _lastIn, () => {
                    _room.Release();
                    _hasSpoken = true;
                    if (IsOpen) Handler!.OnMessage(block, block.Length);
                }));
            }
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // The client is gone, like after a last read of nothing.
        }
        _loop.Post(() => _network.Pass(_loop, ref _lastIn, Abort));
    }

    /// <summary>A client that takes nothing while more and more waits for it is given up.</summary>
    protected override void Send(byte[] data) {
        if (Interlocked.Add(ref _waiting, data.Length) > MostWaiting) Vanish();
        else _network.Pass(_loop, ref _lastOut, () => _outgoing.Writer.TryWrite(data));
    }

    /// <summary>Not on the loop: a client that stops reading must not hold up the others.</summary>
    async Task SendAsync() {
        try {
            await foreach (byte[] data in _outgoing.Reader.ReadAllAsync().ConfigureAwait(false)) {
                for (int sent = 0; sent < data.Length;) sent += await _socket.SendAsync(data.AsMemory(sent)).ConfigureAwait(false);
                Interlocked.Add(ref _waiting, -data.Length);
            }
            _socket.Shutdown(SocketShutdown.Both);
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // The receiving side notices too and ends the link.
        }
        _socket.Dispose();
    }

    protected override void CloseTransport() => _network.Pass(_loop, ref _lastOut, () => _outgoing.Writer.TryComplete());

    protected override void DropTransport() {
        _socket.LingerState = new LingerOption(true, 0);
        _socket.Dispose();
    }
}
