using System.Net;
using System.Net.Sockets;

namespace Gate;

static class Ports {
    /// <summary>A socket that hears IPv4 and, where the system has it, IPv6.</summary>
    public static Socket Open(SocketType type, ProtocolType protocol, int port) {
        bool both = Socket.OSSupportsIPv6;
        var socket = new Socket(both ? AddressFamily.InterNetworkV6 : AddressFamily.InterNetwork, type, protocol);
        try {
            if (both) socket.DualMode = true;
            socket.Bind(new IPEndPoint(both ? IPAddress.IPv6Any : IPAddress.Any, port));
            return socket;
        } catch {
            socket.Dispose();
            throw;
        }
    }
}
