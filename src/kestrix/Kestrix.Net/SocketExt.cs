/*
 * Turns on TCP keep-alive for one socket through four option writes in turn, each reporting a
 * refusal as an InvalidOperationException that carries the socket error code.
 */
using System.Net.Sockets;

namespace Kestrix.Net;

public static class SocketExt {
    /// <summary>Lets the system find out that a silent peer is gone.</summary>
    public static void SetKeepAlive(Socket socket, int idleSeconds, int intervalSeconds, int maxProbes) {
        Set(SocketOptionLevel.Socket, SocketOptionName.KeepAlive, 1, "Failed to enable SO_KEEPALIVE");
        // With 30 idle seconds, an interval of 5 and 3 probes, a silent peer is given up after
        // about 30 + 3 * 5 = 45 seconds.
        Set(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveTime, idleSeconds, "Failed to set TCP_KEEPIDLE");
        Set(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveInterval, intervalSeconds, "Failed to set TCP_KEEPINTVL");
        Set(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveRetryCount, maxProbes, "Failed to set TCP_KEEPCNT");

        void Set(SocketOptionLevel level, SocketOptionName name, int value, string failure) {
            try {
                socket.SetSocketOption(level, name, value);
            } catch (SocketException e) {
                // Options set before the failing one stay on the socket.
                throw new InvalidOperationException($"{failure}, errno: {e.ErrorCode}", e);
            }
        }
    }
}
