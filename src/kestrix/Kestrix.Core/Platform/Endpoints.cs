using System.Net;
using System.Net.Sockets;
using Engine.Net;
using Kestrix.Net;

namespace Kestrix.Core.Platform;

/// <summary>Where clients may connect to.</summary>
static class Endpoints {
    /// <summary>
    /// Asks the endpoint guard. An address that it refuses throws here; a name that it doesn't know is judged by the addresses to which it leads.
    /// </summary>
    public static bool IsAdmitted(string ip, int port) {
        bool isAdmitted = NetworkHooks.AdmitEndpoint(ip, port);
        return isAdmitted || !IPAddress.TryParse(ip, out _) ? isAdmitted : throw new SocketException((int)SocketError.AccessDenied);
    }

    /// <summary>The addresses of a host, or those that the guard admits if it doesn't know the name.</summary>
    public static async Task<IPAddress[]> Find(string host, int port, bool isAdmitted, CancellationToken cancelled) {
        IPAddress[] known = await Reach.Find(host, cancelled).ConfigureAwait(false);
        if (isAdmitted) return known;
        known = [.. known.Where(address => NetworkHooks.AdmitEndpoint(address.ToString(), port))];
        return known.Length > 0 ? known : throw new SocketException((int)SocketError.AccessDenied);
    }
}
