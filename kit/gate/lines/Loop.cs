using System.Diagnostics;
using Kit;

namespace Gate;

/// <summary>The gate's one thread: runs everything in the order in which it is due, so nothing in here needs a lock.</summary>
sealed class Loop : IDisposable {
    const double LongestWait = 3600;                        // seconds; more than some weeks can't be waited for at once

    readonly PriorityQueue<Action, (long Due, long Order)> waiting = new();
    readonly Action<Exception> failed;
    readonly Thread thread;
    long order;
    bool ended;

    public Loop(Action<Exception> failed) {
        this.failed = failed;
        thread = new Thread(Run) { IsBackground = true, Name = "Gate" };
        thread.Start();
    }

    /// <summary>For what clients say; all other work goes on in between.</summary>
    public Rounds Hearing => field ??= new(begin: Post);

    public static long Now => Stopwatch.GetTimestamp();

    /// <summary>The same clock, for whoever counts in seconds.</summary>
    public static double Seconds => (double)Now / Stopwatch.Frequency;

    /// <summary>The moment so much later than now.</summary>
    public static long In(TimeSpan delay) => Now + Ticks(delay);

    public static long Ticks(TimeSpan time) => (long)(time.TotalSeconds * Stopwatch.Frequency);

    public void Post(Action work) => PostAt(Now, work);

    public void Post(TimeSpan delay, Action work) => PostAt(In(delay), work);

    /// <summary>Work that is due at the same moment runs in the order of posting.</summary>
    public void PostAt(long due, Action work) {
        lock (waiting) {
            waiting.Enqueue(work, (due, order++));
            Monitor.Pulse(waiting);
        }
    }

    void Run() {
        while (Next() is { } next) {
            try {
                next();
            } catch (Exception e) {
                failed(e);
            }
        }
    }

    Action? Next() {
        lock (waiting) {
            while (!ended) {
                if (!waiting.TryPeek(out _, out (long Due, long Order) first)) {
                    Monitor.Wait(waiting);
                    continue;
                }
                long left = first.Due - Now;                // one look: this thread may be held up between two
                if (left <= 0) return waiting.Dequeue();
                Monitor.Wait(waiting, TimeSpan.FromSeconds(Math.Min((double)left / Stopwatch.Frequency, LongestWait)) + TimeSpan.FromMilliseconds(1));
            }
            return null;
        }
    }

    /// <summary>Ends the thread; what is not done by then never happens.</summary>
    public void Dispose() {
        lock (waiting) {
            ended = true;
            Monitor.Pulse(waiting);
        }
        if (Thread.CurrentThread != thread) thread.Join();
    }
}
