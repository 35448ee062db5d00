using System.Collections.Concurrent;
using Kestrix.Core;
using Kestrix.Net;

namespace Kestrix.Tests.Runtime;

/// <summary>Keeps what is sent, and passes it on at once when there is another end.</summary>
sealed class FakeConnection : IConnection {
    public ConcurrentQueue<byte[]> Sent { get; } = new();
    public bool Aborted { get; private set; }

    /// <summary>What the peer's answer does before the sender goes on.</summary>
    public Action? Answered { get; set; }

    public void SetHandler(IConnectionHandler handler) { }

    public void SendAsync(byte[] data, int startIndex, int byteCount, bool pooled) {
        Sent.Enqueue(data.AsSpan(startIndex, byteCount).ToArray());
        if (pooled) IOManager.ArrayPool.Return(data);
        Answered?.Invoke();
    }

    public void Abort() => Aborted = true;
}
