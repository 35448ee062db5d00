/*
 * Plays the server's side of a KCP connection on a loopback UDP socket. Answer serves the
 * handshake from a list of prepared replies on a thread of its own, and Accept uses it to open a
 * whole conversation and then reads through a KcpSocket on the same UDP socket. While a peer
 * exists it replaces the static KcpUtil.TimeForAnswer, so the test and not the clock decides when
 * the client gives up; Dispose puts the usual one back.
 */
using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using Kestrix.Core;
using Kestrix.Core.IO;
using Kestrix.Core.Platform;
using Kestrix.Net;

namespace Kestrix.Tests.Runtime;

/// <summary>A gate for one client: answers the handshake as a test tells it to, then speaks KCP through the same socket class.</summary>
sealed class KcpPeer : IDisposable {
    public const uint Conv = 0x1234_5680;

    readonly Socket udp = new(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);

    /// <summary>
    /// Read before the constructor replaces it, so that Dispose can restore it.
    /// </summary>
    readonly Func<CancellationTokenSource> usual = KcpUtil.TimeForAnswer;
    /// <summary>
    /// Set when the client asks for its time limit and read by the answering thread, hence
    /// volatile.
    /// </summary>
    volatile CancellationTokenSource? patience;

    public StreamHandler Handler { get; } = new();
    public KcpSocket? Socket { get; private set; }
    public List<byte[]> Requests { get; } = [];

    public int Port => ((IPEndPoint)udp.LocalEndPoint!).Port;

    public KcpPeer() {
        udp.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        udp.ReceiveTimeout = (int)Waiting.Longest.TotalMilliseconds;
        // The source has no time limit, so the client waits until it is cancelled.
        KcpUtil.TimeForAnswer = () => patience = new();
    }

    public static byte[] Sync2(int length = 30, byte status = 0, uint conv = Conv) {
        // A pattern that rises from 0xA0 makes it visible which bytes a reply has copied. The
        // conversation number is at offset 18, and length must be at least 2.
        byte[] sync2 = [.. Enumerable.Range(0, length).Select(i => (byte)(0xA0 + i))];
        sync2[0] = 2;
        sync2[1] = status;
        if (length >= 22) BinaryPrimitives.WriteUInt32LittleEndian(sync2.AsSpan(18), conv);
        return sync2;
    }

    /// <summary>Answers each request with the next of these; none says nothing, until the client gives up.</summary>
    public Task Answer(params byte[]?[] answers) => Task.Factory.StartNew(() => {
        var request = new byte[2000];
        foreach (byte[]? answer in answers) {
            EndPoint from = new IPEndPoint(IPAddress.Any, 0);
            int length = udp.ReceiveFrom(request, ref from);
            // Ties the socket to the first sender. Send needs that target, and datagrams from
            // elsewhere are no longer received.
            if (!udp.Connected) udp.Connect(from);
            lock (Requests) Requests.Add(request[..length]);
            // Cancelling stands in for a timeout, so a test of silence need not wait.
            if (answer != null) udp.Send(answer); else patience!.Cancel();
        }
    }, TaskCreationOptions.LongRunning);

    /// <summary>Opens the conversation and begins to read.</summary>
    public void Accept(INetClient client, StreamHandler handler, string host = "127.0.0.1") {
        client.ConnectionFactory(() => handler);
        // Not awaited yet: it can finish only once the answers on the next line have been sent.
        Task connected = client.ConnectAsync(host, Port);
        Answer(Sync2(), [4, .. new byte[17]]).Ends();
        IExecutor send = IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkSend);
        IExecutor receive = IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkRecv);
        Socket = new KcpSocket(udp, send, receive, 1, Conv);
        var connection = new KcpConnection(Socket);
        // The handler is set before Process begins to read, so the first data already finds it.
        Handler.SetConnection(connection);
        connection.Process(receive);
        connected.Ends();
    }

    /// <summary>Sends a datagram past KCP.</summary>
    public void SendRaw(params byte[] datagram) => udp.Send(datagram);

    /// <summary>Falls silent without a word.</summary>
    public void Dispose() {
        udp.Dispose();
        KcpUtil.TimeForAnswer = usual;
    }
}
