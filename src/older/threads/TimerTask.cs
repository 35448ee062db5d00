/*
 * Holds tasks by the tick at which they are due and counts ticks of the clock it observes. Each
 * update hands what is due to the pool, so tasks never run on the clock's thread.
 */
namespace Brenk.Common;

/// <summary>Gives tasks to the <see cref="ThreadPool"/> after some seconds.</summary>
public sealed class TimerTask : Observer {
    static readonly TimerTask instance = new(TimerObserver.GetInstance());

    readonly SortedDictionary<long, List<Runnable>> tasks = [];
    readonly Lock ilock = new();
    long elapse;

    internal TimerTask(Observable clock) => clock.addObserver(this);

    public static void AddTimerTask(Runnable task, long waitsecds) => instance.AddTask(task, waitsecds);

    public void AddTask(Runnable task, long waitsecds) {
        lock (ilock) {
            // At tick 10 a wait of 5 gives key 15, reached five updates later; a wait of 0 goes
            // with the next update.
            if (!tasks.TryGetValue(elapse + waitsecds, out var due)) tasks[elapse + waitsecds] = due = [];
            due.Add(task);
        }
    }

    public void update(Observable observable, object? arg) {
        lock (ilock) {
            elapse++;
            while (tasks.Count > 0 && tasks.First() is var (tick, due) && tick <= elapse) {
                due.ForEach(ThreadPool.AddTask);
                tasks.Remove(tick);
            }
        }
    }
}
