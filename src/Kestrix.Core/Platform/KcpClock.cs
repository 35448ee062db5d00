/*
 * Drives the sockets from one shared timer, which runs only while the list has entries: the first
 * Add starts it and the Remove that empties the list stops it. The list is also the lock for all
 * three methods.
 */
namespace Kestrix.Core.Platform;

/// <summary>One timer for all open KCP sockets: ticks each every 10 ms.</summary>
static class KcpClock {
    const int IntervalMs = 10;

    static readonly List<KcpSocket> s_sockets = [];
    static readonly Timer s_timer = new(_ => Tick(), null, Timeout.Infinite, Timeout.Infinite);

    public static void Add(KcpSocket socket) {
        lock (s_sockets) {
            s_sockets.Add(socket);
            if (s_sockets.Count == 1) s_timer.Change(IntervalMs, IntervalMs);
        }
    }

    public static void Remove(KcpSocket socket) {
        lock (s_sockets) {
            if (s_sockets.Remove(socket) && s_sockets.Count == 0) s_timer.Change(Timeout.Infinite, Timeout.Infinite);
        }
    }

    static void Tick() {
        // KcpSocket.Tick must not call Add or Remove on this thread: the lock would let it in
        // again, and the changed list would make the foreach throw.
        lock (s_sockets) {
            foreach (KcpSocket socket in s_sockets) socket.Tick();
        }
    }
}
