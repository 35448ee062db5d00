namespace Kestrix.Net;

/// <summary>One open connection: takes bytes to send, hands received ones to its handler.</summary>
public interface IConnection {
    void SetHandler(IConnectionHandler handler);

    /// <summary>
    /// Queues bytes from any thread. A pooled array belongs to <c>IOManager.ArrayPool</c> and goes back there once written or
    /// dropped; any other array must stay unchanged until it has been written.
    /// </summary>
    void SendAsync(byte[] data, int startIndex, int byteCount, bool pooled);

    /// <summary>Ends the connection because its stream can no longer be understood; the handler then hears of the disconnect.</summary>
    void Abort();
}
