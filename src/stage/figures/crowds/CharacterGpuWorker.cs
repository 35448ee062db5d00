using System.Collections.Concurrent;
using Engine;

namespace Client.Stage;

/// <summary>A thread that does what it is given, in order. It sleeps while there is nothing to do.</summary>
sealed class CharacterGpuWorker : IDisposable {
    readonly BlockingCollection<Action> queue = new(new ConcurrentQueue<Action>());
    readonly Thread _workerThread;

    public CharacterGpuWorker() {
        _workerThread = new(Update) { IsBackground = true, Name = "Flat people" };
        _workerThread.Start();
    }

    /// <summary>What the thread gives itself is done at once.</summary>
    public void Post(Action action) {
        if (Thread.CurrentThread == _workerThread) action();
        else queue.Add(action);
    }

    void Update() {
        foreach (var action in queue.GetConsumingEnumerable())
            try { action(); } catch (Exception e) { Log.Exception(e); }
    }

    /// <summary>Ends it, after what was given so far.</summary>
    public void Dispose() {
        queue.CompleteAdding();
        _workerThread.Join();
        queue.Dispose();
    }
}
