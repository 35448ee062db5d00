using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;
using Kestrix.Core.Platform;

namespace Gate;

/// <summary>The gate's UDP port: opens conversations with clients and hands each one's datagrams to its link.</summary>
sealed class KcpListener : IDisposable {
    const byte Sync1 = 1, Sync2 = 2, Sync3 = 3, SyncF = 4;
    const int SyncSize = 30, ConvOffset = 18;
    const int MostDatagrams = 500;
    const long OfferLife = 10_000;                      // milliseconds, and up to twice as long

    static readonly TimeSpan pause = TimeSpan.FromSeconds(1);

    readonly SemaphoreSlim room = new(MostDatagrams); // for those that the gate hasn't looked at yet; the system drops the others
    readonly Socket socket;
    readonly Loop loop;
    readonly BadNetwork network;
    readonly Action<KcpLink> welcome;
    readonly byte[] secret = RandomNumberGenerator.GetBytes(32); // of the offers
    readonly Dictionary<EndPoint, (byte[] Offer, KcpLink Link)> links = [];

    public KcpListener(Socket socket, Loop loop, BadNetwork network, Action<KcpLink> welcome) {
        (this.socket, this.loop, this.network, this.welcome) = (socket, loop, network, welcome);
        _ = ReceiveAsync();
    }

    async Task ReceiveAsync() {
        var buffer = new byte[2048];
        EndPoint anybody = socket.LocalEndPoint!;
        while (true) {
            try {
                SocketReceiveMessageFromResult received = await socket.ReceiveMessageFromAsync(buffer, anybody).ConfigureAwait(false);
                byte[] datagram = buffer[..received.ReceivedBytes];
                EndPoint client = received.RemoteEndPoint;
                IPAddress here = received.PacketInformation.Address;
                await room.WaitAsync().ConfigureAwait(false);
                loop.Post(() => {
                    room.Release();
                    network.Pass(loop, () => Receive(client, here, datagram));
                });
            } catch (Exception e) when (e is ObjectDisposedException or SocketException { SocketErrorCode: SocketError.OperationAborted }) {
                return; // the gate has closed
            } catch (Exception e) {
                // A client that is gone, or somebody who speaks something else; all that is rare may last.
                bool isUsual = e is SocketException { SocketErrorCode: SocketError.ConnectionReset or SocketError.MessageSize };
                if (!isUsual) await Task.Delay(pause).ConfigureAwait(false);
            }
        }
    }

    void Receive(EndPoint client, IPAddress here, byte[] datagram) {
        if (datagram.Length == 0) return;
        KcpLink? link = links.GetValueOrDefault(client).Link;
        if (!KcpUtil.IsControlConv(datagram[0])) {
            if (link != null) link.Receive(datagram);
            else Send(client, KcpLink.Reset);           // it still talks with the gate that was here before
            return;
        }
        switch (datagram[0]) {
            case Sync1: Send(client, Offer(client, OfferTime)); break;
            case Sync3: Take(client, here, datagram); break;
            case SyncF when link != null: link.Hear(); break; // its sign of life
            case SyncF: Send(client, KcpLink.Reset); break;
        }
    }

    static long OfferTime => Environment.TickCount64 / OfferLife;

    /// <summary>
    /// The same offer for as long as a client asks, so that late and repeated questions do no harm, and another one once it is taken. It is made anew
    /// each time: those who only ask, from however many ports, take nobody's room.
    /// </summary>
    byte[] Offer(EndPoint client, long time) {
        string what = $"{client} {time} {Convert.ToHexString(links.GetValueOrDefault(client).Offer ?? [])}";
        byte[] offer = HMACSHA256.HashData(secret, Encoding.ASCII.GetBytes(what))[..SyncSize]; // time stamp, hash, conversation, unique id
        offer[0] = Sync2;
        offer[1] = 0;
        offer[ConvOffset] |= 0x80; // tells its datagrams from these
        return offer;
    }

    /// <summary>A new offer that is taken begins a new conversation, in place of an older one from the same port.</summary>
    void Take(EndPoint client, IPAddress here, byte[] datagram) {
        (byte[]? taken, KcpLink? link) = links.GetValueOrDefault(client);
        if (!Takes(taken, datagram)) {
            long now = OfferTime;
            byte[]? offer = Array.Find([Offer(client, now), Offer(client, now - 1)], offer => Takes(offer, datagram));
            if (offer == null) return;
            link?.Drop();
            Welcome(client, here, offer);
        }
        Send(client, [SyncF, .. new byte[17]]);
    }

    /// <summary>Whether this is our offer, taken: all as it was but for the conversation, which is one higher.</summary>
    static bool Takes(byte[]? offer, byte[] datagram) =>
        offer != null && datagram.Length == SyncSize
        && datagram.AsSpan(2, ConvOffset - 2).SequenceEqual(offer.AsSpan(2, ConvOffset - 2))
        && BinaryPrimitives.ReadUInt32LittleEndian(datagram.AsSpan(ConvOffset)) == BinaryPrimitives.ReadUInt32LittleEndian(offer.AsSpan(ConvOffset)) + 1;

    void Welcome(EndPoint client, IPAddress here, byte[] offer) {
        uint conv = BinaryPrimitives.ReadUInt32LittleEndian(offer.AsSpan(ConvOffset));
        var link = new KcpLink(conv, loop, datagram => Send(client, datagram), () => links.Remove(client)) {
            Peer = client, Here = new(here, ((IPEndPoint)socket.LocalEndPoint!).Port)
        };
        links.Add(client, (offer, link));
        welcome(link);
    }

    void Send(EndPoint client, byte[] datagram) => network.Pass(loop, () => {
        try {
            socket.SendTo(datagram, client);
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // Lost like any other datagram.
        }
    });

    public void Dispose() => socket.Dispose();
}
