/*
 * Runs queued tasks on background threads, which start only through AddThread; until then tasks
 * wait in the list. AddTask wakes a waiting thread, and each thread loops in run: take a task, run
 * it, then see whether a thread shall leave. The list serves as its own lock, while
 * thread_count_locker guards both counters.
 */
namespace Brenk.Common;

/// <summary>Threads that run tasks in the order they come. A thread that shall leave does so after its next task.</summary>
public sealed class ThreadPool {
    static readonly LinkedList<Runnable> tasks = new();
    static readonly Lock thread_count_locker = new();
    static int thread_count, remove_count;

    ThreadPool() { lock (thread_count_locker) thread_count++; }

    public static int ThreadCount() { lock (thread_count_locker) return thread_count; }

    public static void AddThread() {
        Engine.Log.Info($"Start thread{ThreadCount() + 1}");
        // In the background, so that the program can end.
        new Thread(new ThreadPool().run) { IsBackground = true, Name = "Older tasks" }.Start();
    }

    public static void RemoveThread() { lock (thread_count_locker) if (remove_count < thread_count) remove_count++; }

    public static void ShutDown() {
        lock (thread_count_locker) remove_count = thread_count;
        lock (tasks) Monitor.Pulse(tasks);
    }

    public static void AddTask(Runnable r) {
        lock (tasks) {
            // In at the front, out at the back: this keeps the order of arrival.
            tasks.AddFirst(r);
            Monitor.Pulse(tasks);
        }
    }

    void run() {
        while (true) {
            Runnable task;
            lock (tasks) {
                while (tasks.Count == 0) Monitor.Wait(tasks);
                task = tasks.Last!.Value;
                tasks.RemoveLast();
            }
            // An exception that escaped here would end the whole program, not just this task.
            try { task.run(); } catch (Exception e) { Engine.Log.Exception(e); }
            lock (thread_count_locker) {
                if (remove_count == 0) continue;
                remove_count--;
                thread_count--;
                return;
            }
        }
    }
}
