namespace Engine;

/// <summary>Whatever takes longer than a call: yield it, poll it, or let it call back.</summary>
public abstract class Operation : Wait {
    static readonly List<Operation> all = [];
    static int rounds;                                  // a callback may run frames of its own, as tests do

    Action? completed;
    volatile bool isDone;                               // work on other threads may set it between frames
    bool isReported, isStepping;

    /// <summary>True when it has ended, well or not.</summary>
    public bool IsDone { get => isDone; protected set => isDone = value; }

    /// <summary>0 to 1.</summary>
    public virtual float Progress => IsDone ? 1 : 0;

    /// <summary>Set when it failed.</summary>
    public string? Error { get; protected set; }

    /// <summary>On the main thread, once; a handler that is added later is called at once.</summary>
    public event Action? Completed {
        add { if (IsDone) value.Tell(); else completed += value; }
        remove => completed -= value;
    }

    /// <inheritdoc/>
    public sealed override bool IsOver(double gameTime, double realTime) => IsDone;

    /// <summary>
    /// Brings it to its end inside the call. In a callback of this very work, or of a scene change that it would disturb, it ends after that one, with the
    /// next frame at the latest.
    /// </summary>
    public void Finish() {
        MainThread.Check();
        IsFinishing = true;
        while (!IsDone && !isStepping && !MustWait) Step(true);
        if (IsDone && !isStepping) Report();
    }

    /// <summary>Somebody stays in <see cref="Finish"/> until it is done.</summary>
    private protected bool IsFinishing { get; private set; }

    /// <summary>Something else has to come to its end first, in a call around this one.</summary>
    private protected virtual bool MustWait => false;

    /// <summary>From now on the loop calls <see cref="Advance"/> once a frame.</summary>
    protected void Begin() => all.Add(this);

    /// <summary>One step of the work; true when it is done. With <paramref name="wait"/>: stays until it is.</summary>
    protected abstract bool Advance(bool wait);

    /// <summary>Work on files: with exact frames, its steps wait until these are read, so that all runs are alike.</summary>
    internal virtual bool IsFileWork => false;

    /// <summary>Some are not done.</summary>
    public static bool AnyGoesOn => all.Exists(static one => !one.isDone);

    internal static void StepAll() {
        int count = all.Count;
        rounds++;
        for (int i = 0; i < count; i++)
            if (all[i].IsDone) all[i].Report();
            else if (!all[i].MustWait) all[i].Step(all[i].IsFinishing || all[i].IsFileWork && Time.IsExact);
        if (--rounds == 0) all.RemoveAll(static o => o.isReported);
    }

    /// <summary>The program ends before it is done: gives back what it holds.</summary>
    internal virtual void Abandon() => (this as IDisposable)?.Dispose();

    /// <summary>Whoever has asked for it is gone: nobody hears of it, and what would still come to be seen doesn't.</summary>
    public void Cancel() {
        MainThread.Check();
        completed = null;
        if (IsDone || isStepping || !Arrives) return;
        Calls.Safely(Abandon);
        IsDone = true;
    }

    /// <summary>Everybody would see what it brings.</summary>
    private protected virtual bool Arrives => false;

    internal static void Forget() {
        for (int i = 0; i < all.Count; i++) Calls.Safely(all[i].Abandon);
        all.Clear();
    }

    void Step(bool wait) {
        if (isStepping) return;
        isStepping = true;
        bool done;
        try { done = Advance(wait) || IsDone; } catch (Exception e) {
            Error ??= e.Message;
            Log.Exception(e);
            done = true;
        }
        isStepping = false;
        if (!done) return;
        IsDone = true;
        Report();
    }

    void Report() {
        isReported = true;
        var handlers = completed;
        completed = null;
        handlers.Tell();
    }
}

/// <summary>An operation that brings something.</summary>
public abstract class Operation<T> : Operation {
    /// <summary>What it brought, once it is done.</summary>
    public T? Result { get; protected set; }
}
