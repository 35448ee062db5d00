using System.Net;
using System.Net.Sockets;

namespace Bench.Kestrix.Runtime;

/// <summary>Stands between two ends on this machine and loses datagrams, in both directions alike.</summary>
sealed class LossyRelay : IDisposable {
    readonly Socket near = Open(), far = Open();
    readonly int lossPercent;
    EndPoint? client;
    long bytes;

    /// <summary>What both ends have sent, without the headers of IP and UDP.</summary>
    public long Bytes => Interlocked.Read(ref bytes);

    /// <param name="server">Where the client's datagrams go on to.</param>
    public LossyRelay(int lossPercent, EndPoint server) {
        this.lossPercent = lossPercent;
        far.Connect(server);
        Start(() => {
            SocketAddress from = new(AddressFamily.InterNetwork);
            var random = new Random(1);
            var buffer = new byte[2048];
            while (true) {
                int length = near.ReceiveFrom(buffer, SocketFlags.None, from);
                Interlocked.Add(ref bytes, length);
                if (client == null) client = new IPEndPoint(IPAddress.Any, 0).Create(from);
                if (random.Next(100) >= this.lossPercent) far.Send(buffer.AsSpan(0, length));
            }
        });
        Start(() => {
            var random = new Random(2);
            var buffer = new byte[2048];
            SocketAddress? to = null;
            while (true) {
                int length = far.Receive(buffer);
                Interlocked.Add(ref bytes, length);
                if (client != null && random.Next(100) >= this.lossPercent)
                    near.SendTo(buffer.AsSpan(0, length), SocketFlags.None, to ??= client.Serialize());
            }
        });
    }

    /// <summary>What the client takes for the server.</summary>
    public IPEndPoint Near => (IPEndPoint)near.LocalEndPoint!;

    /// <summary>What the server takes for the client.</summary>
    public IPEndPoint Far => (IPEndPoint)far.LocalEndPoint!;

    static Socket Open() {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp) { ReceiveBufferSize = 1 << 22, SendBufferSize = 1 << 22 };
        socket.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        return socket;
    }

    static void Start(Action relay) => new Thread(() => {
        try {
            relay();
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // Closed: the measurement is over.
        }
    }) { IsBackground = true }.Start();

    public void Dispose() {
        near.Dispose();
        far.Dispose();
    }
}
