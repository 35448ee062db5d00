/*
 * Meets INetClient without opening a connection: ConnectAsync throws at the call itself, and
 * DisconnectAsync returns a completed task.
 */
using Kestrix.Net;
namespace Kestrix.Core.Platform;
public sealed class TcpClient(bool keepAlive) : INetClient {
    readonly bool _keepAlive = keepAlive;
    public void ConnectionFactory(Func<IConnectionHandler> factory) { }
    public Task ConnectAsync(string ip, int port) => throw new NotImplementedException(_keepAlive.ToString());
    public Task DisconnectAsync(bool noCallBack) => Task.CompletedTask;
}
