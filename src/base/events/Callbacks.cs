using Engine;

namespace Client.Base;

/// <summary>Calls what somebody else has given: an error in it is logged, and the caller goes on. One whose owner has ended is left out.</summary>
public static class Callbacks {
    public static void Run(Action? callback) {
        if (!HasEnded(callback)) try { callback?.Invoke(); } catch (Exception e) { Log.Exception(e); }
    }

    public static void Run<T>(Action<T>? callback, T value) {
        if (!HasEnded(callback)) try { callback?.Invoke(value); } catch (Exception e) { Log.Exception(e); }
    }

    public static void Run<T, U>(Action<T, U>? callback, T first, U second) {
        if (!HasEnded(callback)) try { callback?.Invoke(first, second); } catch (Exception e) { Log.Exception(e); }
    }

    /// <summary>Finds the scripts that run at this moment, if any do: what they ask for without a callback is theirs, too.</summary>
    public static readonly PerRun<Func<ICanEnd?>?> Running = new();

    /// <summary>Nobody is left to hear of it: a function of scripts that have ended, or one of our own that passes on to such.</summary>
    public static bool HasEnded(Delegate? callback) => Behind(callback)?.Target is ICanEnd { HasEnded: true };

    /// <summary>Whoever asks for something with this callback, if they may end before they give it back: it goes with them.</summary>
    public static ICanEnd? OwnerOf(Delegate? callback) =>
        Behind(callback) is { } last ? (last.Target as ICanEnd)?.Whole : Running.Value?.Invoke();

    static Delegate? Behind(Delegate? callback) {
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
    public static T? Living<T>(T? callbacks) where T : Delegate =>
        callbacks == null ? null : (T?)Delegate.Combine([.. callbacks.GetInvocationList().Where(static one => !HasEnded(one))]);
}
