using System.Net;
using System.Net.Sockets;

/// <summary>
/// For servers that go and come back to the same port. Where the system finds ports for whoever calls, one might be taken meanwhile: these lie below.
/// </summary>
static class FreePort {
    public static int Find() {
        while (true) {
            int port = Random.Shared.Next(10_000, 32_000);
            try {
                using var tcp = new TcpListener(IPAddress.Any, port);
                tcp.Start();
                using var udp = new UdpClient(port);
                return port;
            } catch (SocketException e) when (e.SocketErrorCode is SocketError.AddressAlreadyInUse or SocketError.AccessDenied) { }
        }
    }
}
