using System.Net;
using System.Net.Sockets;

namespace Gate;

static class Ports {
    /// <summary>Both transports on one port; 0 takes any that is free for both.</summary>
    public static (Socket Tcp, Socket Udp) Open(int port) {
        for (int attempt = 1; ; attempt++) {
            Socket tcp = Open(SocketType.Stream, ProtocolType.Tcp, port);
            try {
                return (tcp, Open(SocketType.Dgram, ProtocolType.Udp, ((IPEndPoint)tcp.LocalEndPoint!).Port));
            } catch (SocketException) when (port == 0 && attempt < 20) {
                tcp.Dispose();
            } catch {
                tcp.Dispose();
                throw;
            }
        }
    }

    /// <summary>A socket that hears IPv4 and, where the system has it, IPv6.</summary>
    static Socket Open(SocketType type, ProtocolType protocol, int port) {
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
