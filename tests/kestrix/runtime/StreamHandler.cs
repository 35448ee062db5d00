using Kestrix.Core;
using Kestrix.Net;

namespace Kestrix.Tests.Runtime;

/// <summary>The end of one connection, as a test sees it.</summary>
sealed class StreamHandler : IConnectionHandler {
    readonly MemoryStream received = new();
    int connected, disconnected, reset;

    public IConnection? Connection { get; private set; }
    public int Disconnected => Volatile.Read(ref disconnected);
    public bool WasReset => Volatile.Read(ref reset) != 0;

    /// <summary>Runs with each block; may throw.</summary>
    public Action<byte[], int>? Received { get; set; }
    public Action? Connected { get; set; }

    public byte[] Bytes {
        get {
            lock (received) return received.ToArray();
        }
    }

    public int Length {
        get {
            lock (received) return (int)received.Length;
        }
    }

    public void SetConnection(IConnection connection) {
        Connection = connection;
        connection.SetHandler(this);
    }

    public void OnConnected() {
        Interlocked.Increment(ref connected);
        Connected?.Invoke();
    }

    public void OnDisconnected() => Interlocked.Increment(ref disconnected);

    public bool OnMessage(byte[] data, int length) {
        Assert.InRange(length, 1, 1024);
        lock (received) received.Write(data, 0, length);
        Received?.Invoke(data, length);
        return true;
    }

    public void ResetChannelHandler() => Interlocked.Exchange(ref reset, 1);

    /// <summary>Sends from a pooled array, as frames are.</summary>
    public void Send(ReadOnlySpan<byte> bytes) {
        byte[] data = IOManager.ArrayPool.Rent(bytes.Length);
        bytes.CopyTo(data);
        Connection!.SendAsync(data, 0, bytes.Length, true);
    }
}
