namespace Kestrix.Net;

/// <summary>Receives the events of one connection, all on the transport's receiving thread.</summary>
public interface IConnectionHandler {
    /// <summary>Keeps the connection and installs itself with <see cref="IConnection.SetHandler"/>.</summary>
    void SetConnection(IConnection connection);

    void OnConnected();

    void OnDisconnected();

    /// <summary>The first <paramref name="length"/> bytes are new; the buffer is reused after the call.</summary>
    bool OnMessage(byte[] data, int length);

    /// <summary>Stops passing events upward.</summary>
    void ResetChannelHandler();
}
