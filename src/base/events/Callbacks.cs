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

    /// <summary>Nobody is left to hear of it: a function of scripts that have ended, or one of our own that passes on to such.</summary>
    public static bool HasEnded(Delegate? callback) => Behind(callback) is { HasEnded: true };

    /// <summary>Whoever waits behind a callback and may end before it is called. What was made for them is given back then.</summary>
    public static ICanEnd? OwnerOf(Delegate? callback) => Behind(callback)?.Whole;

    static ICanEnd? Behind(Delegate? callback) {
        while (callback?.Target is IPassesOn between) callback = between.Callback;
        return callback?.Target as ICanEnd;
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
