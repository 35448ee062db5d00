using System.Net;
using System.Net.Sockets;

namespace Engine.Net;

// Also compiled into the client/server framework, which goes without the engine.

/// <summary>Connects to machines that have several addresses, of which some may lead nowhere.</summary>
static class Reach {
    const int Patience = 250;                           // milliseconds that one may be silent before the next one is tried, too

    /// <summary>Those of a name, or the one that it is already.</summary>
    public static async Task<IPAddress[]> Find(string host, CancellationToken cancelled) =>
        IPAddress.TryParse(host, out var address) ? [address] : await Dns.GetHostAddressesAsync(host, cancelled).ConfigureAwait(false);

    /// <summary>Whichever answers first. Without any, it fails as the last one did.</summary>
    public static Task<Socket> Connect(IPAddress[] addresses, int port, CancellationToken cancelled) =>
        First(addresses, (address, enough) => Connect(address, port, enough), cancelled);

    /// <summary>The same for any way to connect that fails with a <see cref="SocketException"/> or an <see cref="OperationCanceledException"/>.</summary>
    public static async Task<T> First<T>(IPAddress[] addresses, Func<IPAddress, CancellationToken, Task<T>> connect, CancellationToken cancelled)
        where T : IDisposable {
        using var enough = CancellationTokenSource.CreateLinkedTokenSource(cancelled);
        var open = new List<Task<T>>();
        Exception why = new SocketException((int)SocketError.HostNotFound);
        try {
            for (int next = 0; next < addresses.Length || open.Count > 0;) {
                if (next < addresses.Length) open.Add(connect(addresses[next++], enough.Token));
                Task[] waits = next < addresses.Length ? [.. open, Task.Delay(Patience, enough.Token)] : [.. open];
                if (await Task.WhenAny(waits).ConfigureAwait(false) is not Task<T> ended) continue;
                open.Remove(ended);
                try { return await ended.ConfigureAwait(false); } catch (Exception e) when (e is SocketException or OperationCanceledException) { why = e; }
            }
            cancelled.ThrowIfCancellationRequested();
            throw why;
        } finally {
            await enough.CancelAsync().ConfigureAwait(false);
            foreach (var late in open) _ = late.ContinueWith(Close, TaskScheduler.Default);
        }
    }

    static void Close<T>(Task<T> late) where T : IDisposable { if (late.Exception == null && !late.IsCanceled) late.Result.Dispose(); }

    static async Task<Socket> Connect(IPAddress address, int port, CancellationToken cancelled) {
        var socket = new Socket(SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };            // serves IPv4 and IPv6 alike
        try {
            await socket.ConnectAsync(address, port, cancelled).ConfigureAwait(false);
            return socket;
        } catch {
            socket.Dispose();
            throw;
        }
    }
}
