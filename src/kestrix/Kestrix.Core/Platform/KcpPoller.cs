using System.Net.Sockets;
using System.Runtime.InteropServices;
using Kestrix.Logging;

namespace Kestrix.Core.Platform;

/// <summary>
/// One thread that brings all KCP sockets their datagrams and, every 10 ms, the time. It asks the system itself, so a datagram
/// waits for one thread only; that counts when the game keeps every processor busy.
/// </summary>
static class KcpPoller {
    const int IntervalMs = 10;
    const int LargestDatagram = 8192;

    /// <summary>So many are asked for at once; the system call needs no array for them.</summary>
    const int GroupSize = 64;

    static readonly List<KcpSocket> open = [];
    static readonly List<TaskCompletionSource> removals = [];
    static Thread? thread;

    public static void Add(KcpSocket socket) {
        lock (open) {
            open.Add(socket);
            if (thread != null) return;
            thread = new Thread(Run) { Name = "KestrixKcpPoll", IsBackground = true };
            thread.Start();
        }
    }

    /// <summary>Done when the thread has let go of the socket.</summary>
    public static Task Remove(KcpSocket socket) {
        var removed = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        lock (open) {
            if (!open.Remove(socket)) return Task.CompletedTask;
            removals.Add(removed);
        }
        return removed.Task;
    }

    static void Run() {
        var datagram = new byte[LargestDatagram];
        var sockets = new List<KcpSocket>();
        var readable = new List<Socket>();
        long nextTick = Environment.TickCount64 + IntervalMs;
        while (TakeStock(sockets)) {
            try {
                int wait = (int)Math.Max(0, nextTick - Environment.TickCount64);
                if (sockets.Count > GroupSize) {
                    // One call can no longer wait for all.
                    Thread.Sleep(Math.Min(1, wait));
                    wait = 0;
                }
                for (int from = 0; from < sockets.Count; from += GroupSize) {
                    Receive(CollectionsMarshal.AsSpan(sockets).Slice(from, Math.Min(GroupSize, sockets.Count - from)), readable, datagram, wait);
                }
                if (Environment.TickCount64 < nextTick) continue;
                nextTick = Environment.TickCount64 + IntervalMs;
                foreach (KcpSocket socket in sockets) socket.Tick();
            } catch (Exception e) { // nothing else stands between it and the end of the process
                Log.Exception(e, "datagrams are read again in a moment: ");
                Thread.Sleep(IntervalMs);
            }
        }
    }

    static void Receive(ReadOnlySpan<KcpSocket> sockets, List<Socket> readable, byte[] datagram, int wait) {
        readable.Clear();
        foreach (KcpSocket socket in sockets) {
            if (socket.IsReceiving) readable.Add(socket.UdpSocket);
        }
        if (readable.Count == 0) {
            Thread.Sleep(wait);
            return;
        }
        try {
            // Leaves those in the list that have something to read.
            Socket.Select(readable, null, null, 1000 * wait);
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // All are tried, and the one with the fault finds out.
            Log.Warn($"waiting for datagrams failed: {e.Message}");
        }
        int next = 0;
        foreach (KcpSocket socket in sockets) {
            if (next == readable.Count) return;
            if (readable[next] != socket.UdpSocket) continue;
            socket.ReceiveDatagrams(datagram);
            next++;
        }
    }

    /// <summary>False when there is nothing left to do; the next socket then starts a new thread.</summary>
    static bool TakeStock(List<KcpSocket> sockets) {
        sockets.Clear();
        lock (open) {
            foreach (TaskCompletionSource removed in removals) removed.SetResult();
            removals.Clear();
            sockets.AddRange(open);
            if (sockets.Count == 0) thread = null;
        }
        return sockets.Count > 0;
    }
}
