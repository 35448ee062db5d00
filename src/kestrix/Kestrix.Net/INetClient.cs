namespace Kestrix.Net;

/// <summary>Opens one connection; every reconnect takes a new client.</summary>
public interface INetClient {
    /// <summary>Sets what makes the handler of the coming connection.</summary>
    void ConnectionFactory(Func<IConnectionHandler> factory);

    /// <summary>Done when the connection is up and reads. The address is an IPv4 or IPv6 literal.</summary>
    Task ConnectAsync(string ip, int port);

    /// <summary>Ends the connection; with <paramref name="noCallBack"/> nothing is reported above the handler.</summary>
    Task DisconnectAsync(bool noCallBack);
}
