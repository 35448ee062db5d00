using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using Kestrix.Core.Platform;

namespace Gate;

/// <summary>The gate's UDP port: opens conversations with clients and hands each one's datagrams to its link.</summary>
sealed class KcpListener : IDisposable {
    const byte Sync1 = 1, Sync2 = 2, Sync3 = 3, SyncF = 4;
    const int SyncSize = 30, ConvOffset = 18;

    readonly Socket _socket;
    readonly Loop _loop;
    readonly Weather _weather;
    readonly Action<KcpLink> _welcome;
    readonly Dictionary<EndPoint, byte[]> _offers = [];
    readonly Dictionary<EndPoint, KcpLink> _links = [];

    public KcpListener(Socket socket, Loop loop, Weather weather, Action<KcpLink> welcome) {
        (_socket, _loop, _weather, _welcome) = (socket, loop, weather, welcome);
        _ = ReceiveAsync();
    }

    async Task ReceiveAsync() {
        var buffer = new byte[2048];
        EndPoint anybody = _socket.LocalEndPoint!;
        while (true) {
            try {
                SocketReceiveFromResult received = await _socket.ReceiveFromAsync(buffer, anybody).ConfigureAwait(false);
                byte[] datagram = buffer[..received.ReceivedBytes];
                EndPoint client = received.RemoteEndPoint;
                _loop.Post(() => _weather.Pass(_loop, () => Receive(client, datagram)));
            } catch (SocketException e) when (e.SocketErrorCode is SocketError.ConnectionReset or SocketError.MessageSize) {
                // A client that is gone, or somebody who speaks something else.
            } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
                return;
            }
        }
    }

    void Receive(EndPoint client, byte[] datagram) {
        if (datagram.Length == 0) return;
        if (!KcpUtil.IsControlConv(datagram[0])) {
            if (_links.TryGetValue(client, out KcpLink? link)) link.Receive(datagram);
            return;
        }
        switch (datagram[0]) {
            case Sync1: Send(client, Offer(client)); break;
            case Sync3 when Takes(client, datagram): Confirm(client); break;
            case SyncF: _links.GetValueOrDefault(client)?.Hear(); break; // its sign of life
        }
    }

    /// <summary>The same offer for as long as a client asks, so that late and repeated questions do no harm.</summary>
    byte[] Offer(EndPoint client) {
        if (_offers.TryGetValue(client, out byte[]? known)) return known;
        byte[] offer = RandomNumberGenerator.GetBytes(SyncSize); // time stamp, hash, conversation, unique id
        offer[0] = Sync2;
        offer[1] = 0;
        offer[ConvOffset] |= 0x80; // tells its datagrams from these
        _offers.Add(client, offer);
        return offer;
    }

    /// <summary>Whether this is our offer, taken: all as it was but for the conversation, which is one higher.</summary>
    bool Takes(EndPoint client, byte[] datagram) =>
        _offers.TryGetValue(client, out byte[]? offer) && datagram.Length == SyncSize
        && datagram.AsSpan(2, ConvOffset - 2).SequenceEqual(offer.AsSpan(2, ConvOffset - 2))
        && BinaryPrimitives.ReadUInt32LittleEndian(datagram.AsSpan(ConvOffset)) == BinaryPrimitives.ReadUInt32LittleEndian(offer.AsSpan(ConvOffset)) + 1;

    void Confirm(EndPoint client) {
        if (!_links.ContainsKey(client)) {
            uint conv = BinaryPrimitives.ReadUInt32LittleEndian(_offers[client].AsSpan(ConvOffset));
            var link = new KcpLink(conv, _loop, datagram => Send(client, datagram), () => {
                _links.Remove(client);
                _offers.Remove(client);
            }) { Peer = client };
            _links.Add(client, link);
            _welcome(link);
        }
        Send(client, [SyncF, .. new byte[17]]);
    }

    void Send(EndPoint client, byte[] datagram) => _weather.Pass(_loop, () => {
        try {
            _socket.SendTo(datagram, client);
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // Lost like any other datagram.
        }
    });

    public void Dispose() => _socket.Dispose();
}
