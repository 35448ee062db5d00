namespace Engine;

public static partial class Calls {
    public static partial bool HasEnded(Delegate? callback) => Behind(callback)?.Target is ICanEnd { HasEnded: true };

    /// <summary>Whoever asks for something with this callback, if they may end before they give it back: it goes with them.</summary>
    public static ICanEnd? OwnerOf(Delegate? callback) =>
        Behind(callback) is { } last ? (last.Target as ICanEnd)?.Whole : earlier ?? Running.Value.Ask(null);

    /// <summary>Finds the scripts that run at this moment, if any do: what they ask for without a callback is theirs, too.</summary>
    public static readonly PerRun<Func<ICanEnd?>?> Running = new();

    /// <summary>The owner of the callback, else the scripts that run at this moment: what they begin without waiting for it is theirs, too.</summary>
    public static ICanEnd? AskerOf(Delegate? callback) => OwnerOf(callback) ?? OwnerOf(null);

    [ThreadStatic] static ICanEnd? earlier;

    /// <summary>Does now what somebody has asked for earlier: all that it begins is theirs. Nothing, if they have ended.</summary>
    public static void DoFor(ICanEnd? owner, Action step) {
        if (owner is { HasEnded: true }) return;
        var before = earlier;
        earlier = owner;
        try { step(); } finally { earlier = before; }
    }

    /// <summary>Who hears of it in the end.</summary>
    internal static Delegate? Behind(Delegate? callback) {
        while (callback?.Target is IPassesOn between) callback = between.Callback;
        return callback;
    }

    /// <summary>One of our own that works for somebody's callback, and ends with it.</summary>
    public static Action<T> For<T>(Delegate? callback, Action<T> own) => OwnerOf(callback) == null ? own : new Own<T>(callback, own).Run;

    sealed class Own<T>(Delegate? callback, Action<T> own) : IPassesOn {
        public Delegate? Callback => callback;
        public void Run(T value) => own(value);
    }

    /// <summary>Several in one, without those that have ended.</summary>
    public static T? Living<T>(T? callbacks) where T : Delegate => Without(callbacks, HasEnded);

    /// <summary>The same without those of scripts, whether these have ended or not.</summary>
    internal static Delegate? WithoutScripts(Delegate callbacks) => Without(callbacks, static one => Behind(one)?.Target is ICanEnd);

    static T? Without<T>(T? callbacks, Func<T, bool> isGone) where T : Delegate {
        var left = callbacks;
        foreach (var one in Delegate.EnumerateInvocationList(callbacks)) if (isGone(one)) left = (T?)Delegate.Remove(left, one);
        return left;
    }

    private static partial bool IsOwn(Exception e) => true;

    private static partial void Report(Exception e, object? by) {
        if (by is string words) Log.Write(LogKind.Error, words + e.Message, e.StackTrace ?? ""); else Log.Exception(e, by as EngineObject);
    }

    private static partial void Later(Action answer) {
        if (MainThread.IsCurrent) MainThread.Post(() => Answer(answer)); else answer.Tell();        // other threads have no turns
    }
}
