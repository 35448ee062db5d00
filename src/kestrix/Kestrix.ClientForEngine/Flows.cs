using System.Runtime.CompilerServices;
using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.ClientForEngine;

/// <summary>Lets a flow go on in a poll of the main thread, wherever what it waits for ends.</summary>
static class Flows {
    public static Awaiter OnMainThread(this Task task) => new(task);

    public static Awaiter<T> OnMainThread<T>(this Task<T> task) => new(task);

    static void GoOnAfter(Task task, Action go) {
        object run = IOManager.Instance.Run;
        task.GetAwaiter().UnsafeOnCompleted(() => IOManager.Instance.ExecuteAsync(run, go));
    }

    /// <summary>Ends in a poll. If the framework stops before, nothing goes on.</summary>
    public static Task Pause(int milliseconds) {
        var over = new TaskCompletionSource();
        TimerManager.Instance.AddTimer(TimeSpan.FromMilliseconds(milliseconds), _ => over.SetResult());
        return over.Task;
    }

    /// <summary>
    /// For flows that nobody waits for: what fails in them, a game's callback for one, is in the log. Not async itself: a caller's context
    /// that waits for what was begun in it would wait for ever if the framework stops before.
    /// </summary>
    public static void LogFailure(this Task flow, string name) {
        if (flow.IsCompleted) End();
        else GoOnAfter(flow, End);

        void End() {
            try {
                flow.GetAwaiter().GetResult();
            } catch (Exception e) {
                Log.Exception(e, name);
            }
        }
    }

    public readonly struct Awaiter(Task task) : INotifyCompletion {
        public bool IsCompleted => task.IsCompleted;
        public Awaiter GetAwaiter() => this;
        public void OnCompleted(Action go) => GoOnAfter(task, go);
        public void GetResult() => task.GetAwaiter().GetResult();
    }

    public readonly struct Awaiter<T>(Task<T> task) : INotifyCompletion {
        public bool IsCompleted => task.IsCompleted;
        public Awaiter<T> GetAwaiter() => this;
        public void OnCompleted(Action go) => GoOnAfter(task, go);
        public T GetResult() => task.GetAwaiter().GetResult();
    }
}
