/*
 * Measures the delay to servers without blocking the frame. StartPing only queues a task;
 * UpdateLogic starts queued ones while there is room, looks at the running ones and reports each
 * finished or late one through its callback. Measure and Connect run asynchronously and only
 * return a number, so the lists and the pool are touched by the callers of the public methods
 * alone. Tasks are reused through the pool, and nothing moves unless UpdateLogic is called
 * regularly.
 */
using System.ComponentModel;
using System.Diagnostics;
using System.Net.NetworkInformation;
using System.Net.Sockets;
using Client.Base;
using Engine;

namespace Client.Game;

/// <summary>One measurement.</summary>
public sealed class PingTask {
    public string Host = "";
    /// <summary>Milliseconds there and back, -1 for no answer; none while it waits.</summary>
    public Task<int>? Ping;
    /// <summary>
    /// Game time at which the task was queued, not when its measurement began.
    /// </summary>
    public double StartTime;
    public float Timeout;
    public Action<string, int>? OnCompleted;
}

/// <summary>Measures how far away servers are. Scripts start measurements and tick them.</summary>
public static class LC_PingHelper {
    /// <summary>
    /// Two different failures: 999 means too late, -1 means that an error or a refusal to answer
    /// came back.
    /// </summary>
    const int MaxActivePings = 20, TimedOut = 999, NoAnswer = -1;

    static readonly List<PingTask> activePings = new(32);
    static readonly Queue<PingTask> pendingPings = new(128);
    static readonly Pool<PingTask> pingPool = new(static () => new());

    /// <summary>The callback gets host and milliseconds, 999 when the seconds are over. Waiting for its turn counts.</summary>
    public static void StartPing(string host, float timeout, Action<string, int>? onCompleted) {
        // Every comparison with NaN is false, so such a task would never count as late.
        if (float.IsNaN(timeout)) throw new ArgumentException("the timeout of a ping must be a number of seconds");
        var task = pingPool.Take();
        (task.Host, task.Ping, task.OnCompleted, task.StartTime, task.Timeout) = (host, null, onCompleted, Time.Game, timeout);
        pendingPings.Enqueue(task);
    }

    /// <summary>Once a frame.</summary>
    public static void UpdateLogic() {
        // Whoever is told may ask again.
        for (int left = pendingPings.Count; left > 0 && activePings.Count < MaxActivePings && pendingPings.TryDequeue(out var task); left--) {
            // Its time ran out in the queue, so it is reported without being measured and takes up
            // no active place.
            if (IsLate(task)) {
                Report(task, TimedOut);
                continue;
            }
            task.Ping = Measure(task.Host, task.Timeout);
            activePings.Add(task);
        }
        // Runs backwards so that removing one does not shift those still to be visited.
        for (int i = activePings.Count - 1; i >= 0; i--) {
            if (i >= activePings.Count) continue;       // a callback has cleared the list
            var task = activePings[i];
            // A finished measurement counts even if it is late. A failed one gives -1, and null
            // means keep waiting. Result is read only after completion, so it can't block.
            int? result = task.Ping!.IsCompletedSuccessfully ? task.Ping.Result : task.Ping.IsCompleted ? NoAnswer : IsLate(task) ? TimedOut : null;
            if (result == null) continue;
            // Removed before the callback runs, since ClearAll called from there would otherwise
            // recycle the same task a second time.
            activePings.RemoveAt(i);
            Report(task, result.Value);
        }
    }

    /// <summary>Drops everything; no callback comes.</summary>
    public static void ClearAll() {
        foreach (var task in activePings) Recycle(task);
        activePings.Clear();
        while (pendingPings.TryDequeue(out var task)) Recycle(task);
    }

    public static string GetStatus() => $"Active: {activePings.Count}, Pending: {pendingPings.Count}, Pool: {pingPool.Count}";

    /// <summary>
    /// With a start at 10 and a timeout of 2, a task is not late at 12.0 but is at 12.1.
    /// </summary>
    static bool IsLate(PingTask task) => Time.Game - task.StartTime > task.Timeout;

    static void Report(PingTask task, int milliseconds) {
        // Copied first, because recycling clears the callback, and a StartPing inside it may take
        // this very object from the pool.
        var (call, host) = (task.OnCompleted, task.Host);
        Recycle(task);
        call.Tell(host, milliseconds);
    }

    static void Recycle(PingTask task) {
        (task.Ping, task.OnCompleted) = (null, null);
        pingPool.GiveBack(task);
    }

    static async Task<int> Measure(string host, float timeout) {
        // Keeps the network limit between a millisecond and a minute; IsLate still goes by the
        // timeout as given.
        var limit = TimeSpan.FromSeconds(Math.Clamp(timeout, 0.001f, 60));
        try {
            using var ping = new Ping();
            var reply = await ping.SendPingAsync(host, limit).ConfigureAwait(false);
            return reply.Status == IPStatus.Success ? (int)reply.RoundtripTime : reply.Status == IPStatus.TimedOut ? TimedOut : NoAnswer;
        } catch (Exception e) when (e is PingException or NotSupportedException or Win32Exception or ArgumentException or InvalidOperationException) {
            // Starts with the full limit again, but UpdateLogic still reports 999 once the task is
            // late.
            return await Connect(host, limit).ConfigureAwait(false);
        }
    }

    /// <summary>Where the system allows no pings, a connection takes about as long.</summary>
    static async Task<int> Connect(string host, TimeSpan limit) {
        using var cancel = new CancellationTokenSource(limit);
        using var client = new TcpClient();
        long start = Stopwatch.GetTimestamp();
        // Looking up the host's name is part of the measured time. A refusal falls through to the
        // return below, for it also took a trip there and back.
        try { await client.ConnectAsync(host, 443, cancel.Token).ConfigureAwait(false); }
        catch (SocketException e) when (e.SocketErrorCode == SocketError.ConnectionRefused) { }     // an answer too
        catch (OperationCanceledException) { return TimedOut; }
        catch (Exception e) when (e is SocketException or ArgumentException or NotSupportedException) { return NoAnswer; }
        return (int)Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }
}
