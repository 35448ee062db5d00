using Kestrix.Core;
using Kestrix.Net;
using Kestrix.Rpc;

namespace Kestrix.Common;

/// <summary>Opens the connections to gates.</summary>
static class Connecting {
    /// <summary>Whatever goes wrong, even before there is a socket, is told in a later poll. None if there is nothing to close.</summary>
    public static INetClient? Begin(ProtobufChannel channel, string ip, int port, Action<Exception> failed) {
        object run = IOManager.Instance.Run;
        try {
            INetClient client = Net.Network.Instance!.CreateNetClient();
            client.ConnectionFactory(() => channel);
            _ = ConnectAsync(client);
            return client;
        } catch (Exception e) {
            Tell(e);
            return null;
        }

        async Task ConnectAsync(INetClient client) {
            try {
                await client.ConnectAsync(ip, port).ConfigureAwait(false);
            } catch (Exception e) {
                Tell(e);
            }
        }

        void Tell(Exception e) => IOManager.Instance.ExecuteAsync(run, () => failed(e));
    }
}
