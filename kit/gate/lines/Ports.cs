/*
 * Reads port numbers and opens a TCP and a UDP socket on one port, binding TCP first so that UDP
 * can ask for the number it got; the caller owns both.
 */
using System.Net;
using System.Net.Sockets;

namespace Gate;

static class Ports {
    public static int Port(string text, string whose = "") =>
        int.TryParse(text, out int port) && port is >= 0 and <= 65535 ? port
            : throw new NotationException($"'{text}' is no port{(whose == "" ? "" : " " + whose)}: write a number up to 65535");

    /// <summary>Both transports on one port; 0 takes any that is free for both.</summary>
    public static (Socket Tcp, Socket Udp) Open(IPAddress address, int port) {
        // With port 0 the system picks one that may be taken for UDP, so up to 20 are tried; a
        // given port fails at once.
        for (int attempt = 1; ; attempt++) {
            Socket tcp = Open(SocketType.Stream, ProtocolType.Tcp, address, port);
            try {
                return (tcp, Open(SocketType.Dgram, ProtocolType.Udp, address, ((IPEndPoint)tcp.LocalEndPoint!).Port));
            } catch (SocketException) when (port == 0 && attempt < 20) {
                tcp.Dispose();
            } catch {
                tcp.Dispose();
                throw;
            }
        }
    }

    static Socket Open(SocketType type, ProtocolType protocol, IPAddress address, int port) {
        var socket = new Socket(address.AddressFamily, type, protocol);
        try {
            // DualMode has to be set before Bind.
            if (address.Equals(IPAddress.IPv6Any)) socket.DualMode = true; // IPv4 as well
            socket.Bind(new IPEndPoint(address, port));
            return socket;
        } catch {
            socket.Dispose();
            throw;
        }
    }
}
