namespace Engine;

/// <summary>Whatever takes longer than a call: yield it, poll it, or let it call back.</summary>
public abstract class Operation : Wait {
    static readonly List<Operation> all = [];

    Action? completed;
    volatile bool isDone;                               // work on other threads may set it between frames
    bool isReported;

    /// <summary>True when it has ended, well or not.</summary>
    public bool IsDone { get => isDone; protected set => isDone = value; }

    /// <summary>0 to 1.</summary>
    public virtual float Progress => IsDone ? 1 : 0;

    /// <summary>Set when it failed.</summary>
    public string? Error { get; protected set; }

    /// <summary>On the main thread, once; a handler that is added later is called at once.</summary>
    public event Action? Completed {
        add { if (IsDone) Guard.Raise(value); else completed += value; }
        remove => completed -= value;
    }

    /// <inheritdoc/>
    public sealed override bool IsOver(double gameTime, double realTime) => IsDone;

    /// <summary>Brings it to its end inside the call.</summary>
    public void Finish() {
        MainThread.Check();
        IsFinishing = true;
        while (!IsDone) Step(true);
        Report();
    }

    /// <summary>Somebody stays in <see cref="Finish"/> until it is done.</summary>
    private protected bool IsFinishing { get; private set; }

    /// <summary>From now on the loop calls <see cref="Advance"/> once a frame.</summary>
    protected void Begin() => all.Add(this);

    /// <summary>One step of the work; true when it is done. With <paramref name="wait"/>: stays until it is.</summary>
    protected abstract bool Advance(bool wait);

    /// <summary>Work on files: with exact frames, what was begun in one frame is done in the next.</summary>
    internal virtual bool IsFileWork => false;

    internal static void StepAll() {
        int count = all.Count;
        for (int i = 0; i < count; i++)
            if (all[i].IsDone) all[i].Report();
            else all[i].Step(all[i].IsFileWork && Time.IsExact);
        all.RemoveAll(static o => o.isReported);
    }

    /// <summary>The program ends before it is done: gives back what it holds.</summary>
    internal virtual void Abandon() => (this as IDisposable)?.Dispose();

    internal static void Forget() {
        foreach (var o in all) Guard.Run(o.Abandon);
        all.Clear();
    }

    void Step(bool wait) {
        bool done;
        try { done = Advance(wait) || IsDone; } catch (Exception e) {
            Error ??= e.Message;
            Log.Exception(e);
            done = true;
        }
        if (!done) return;
        IsDone = true;
        Report();
    }

    void Report() {
        isReported = true;
        var handlers = completed;
        completed = null;
        Guard.Raise(handlers);
    }
}

/// <summary>An operation that brings something.</summary>
public abstract class Operation<T> : Operation {
    /// <summary>What it brought, once it is done.</summary>
    public T? Result { get; protected set; }
}
