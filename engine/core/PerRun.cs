namespace Engine;

/// <summary>A value that belongs to one run of the engine: made when it is first asked for, and anew after the next start. Any thread.</summary>
public sealed class PerRun<T>(Func<T> make) {
    readonly Lock making = new();
    volatile Known? last;

    /// <summary>Begins with the neutral value.</summary>
    public PerRun() : this(static () => default!) { }

    /// <summary>That of the present run.</summary>
    public T Value {
        get {
            if (last is { } known && known.Run == AppState.Run) return known.Value;
            lock (making) return (last is { } made && made.Run == AppState.Run ? made : last = new(AppState.Run, make())).Value;
        }
        set => last = new(AppState.Run, value);
    }

    sealed class Known(int run, T value) {
        public int Run => run;
        public T Value => value;
    }
}
