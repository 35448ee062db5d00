using System.Diagnostics.CodeAnalysis;

namespace Engine;

// Also compiled into the client/server framework, which goes without the engine.

/// <summary>
/// Calls what others have given: listeners, callbacks, hooks. An error in one is its own: it is logged, the next one is called all the same, and the
/// caller goes on. One whose owner has ended is left out. Call last: a listener may do anything, also end the caller or ask it again.
/// </summary>
static partial class Calls {
    /// <summary>Everybody hears of it. Errors are told of whoever is named, or after these words.</summary>
    public static void Tell(this Action? listeners, object? by = null) {
        if (listeners == null) return;
        if (listeners.HasSingleTarget) One(listeners, by);
        else foreach (var one in Delegate.EnumerateInvocationList(listeners)) One(one, by);

        static void One(Action one, object? by) { if (!HasEnded(one)) try { one(); } catch (Exception e) when (IsOwn(e)) { Report(e, by); } }
    }

    /// <summary>Everybody hears of it. Errors are told of whoever is named, or after these words.</summary>
    public static void Tell<T>(this Action<T>? listeners, T value, object? by = null) {
        if (listeners == null) return;
        if (listeners.HasSingleTarget) One(listeners, value, by);
        else foreach (var one in Delegate.EnumerateInvocationList(listeners)) One(one, value, by);

        static void One(Action<T> one, T value, object? by) {
            if (!HasEnded(one)) try { one(value); } catch (Exception e) when (IsOwn(e)) { Report(e, by); }
        }
    }

    /// <summary>Everybody hears of it. Errors are told of whoever is named, or after these words.</summary>
    public static void Tell<T, U>(this Action<T, U>? listeners, T first, U second, object? by = null) {
        if (listeners == null) return;
        if (listeners.HasSingleTarget) One(listeners, first, second, by);
        else foreach (var one in Delegate.EnumerateInvocationList(listeners)) One(one, first, second, by);

        static void One(Action<T, U> one, T first, U second, object? by) {
            if (!HasEnded(one)) try { one(first, second); } catch (Exception e) when (IsOwn(e)) { Report(e, by); }
        }
    }

    /// <summary>Everybody hears of it. Errors are told of whoever is named, or after these words.</summary>
    public static void Tell<T, U, V>(this Action<T, U, V>? listeners, T first, U second, V third, object? by = null) =>
        listeners.Each((first, second, third), static (one, all) => one(all.first, all.second, all.third), by);

    /// <summary>Everybody hears of it. Errors are told of whoever is named, or after these words.</summary>
    public static void Tell<T, U, V, W>(this Action<T, U, V, W>? listeners, T first, U second, V third, W fourth, object? by = null) =>
        listeners.Each((first, second, third, fourth), static (one, all) => one(all.first, all.second, all.third, all.fourth), by);

    /// <summary>The same for listeners of any kind: "one" calls one of them.</summary>
    public static void Each<D>(this D? listeners, Action<D> one, object? by = null) where D : Delegate =>
        listeners.Each(one, static (listener, one) => one(listener), by);

    /// <summary>The same without garbage, for what happens in many frames: the function gets a listener and the values.</summary>
    public static void Each<D, T>(this D? listeners, T values, Action<D, T> call, object? by = null) where D : Delegate {
        if (listeners == null) return;
        foreach (var one in Delegate.EnumerateInvocationList(listeners))
            if (!HasEnded(one)) try { call(one, values); } catch (Exception e) when (IsOwn(e)) { Report(e, by); }
    }

    /// <summary>What a hook answers; the other value if that is nothing, nobody has set it, its owner has ended, or it fails.</summary>
    [return: NotNullIfNotNull(nameof(otherwise))]
    public static R Ask<R>(this Func<R>? hook, R otherwise, object? by = null) {
        if (hook == null || HasEnded(hook)) return otherwise;
        try { return hook() ?? otherwise; } catch (Exception e) when (IsOwn(e)) { Report(e, by); return otherwise; }
    }

    /// <summary>What a hook answers; the other value if that is nothing, nobody has set it, its owner has ended, or it fails.</summary>
    [return: NotNullIfNotNull(nameof(otherwise))]
    public static R Ask<T, R>(this Func<T, R>? hook, T value, R otherwise, object? by = null) {
        if (hook == null || HasEnded(hook)) return otherwise;
        try { return hook(value) ?? otherwise; } catch (Exception e) when (IsOwn(e)) { Report(e, by); return otherwise; }
    }

    /// <summary>The same for hooks of any kind: "ask" asks it.</summary>
    [return: NotNullIfNotNull(nameof(otherwise))]
    public static R Ask<D, R>(this D? hook, Func<D, R> ask, R otherwise, object? by = null) where D : Delegate =>
        hook.Ask(ask, static (hook, ask) => ask(hook), otherwise, by);

    /// <summary>The same without garbage, for what happens in many frames: the function gets the hook and the values.</summary>
    [return: NotNullIfNotNull(nameof(otherwise))]
    public static R Ask<D, T, R>(this D? hook, T values, Func<D, T, R> ask, R otherwise, object? by = null) where D : Delegate {
        if (hook == null || HasEnded(hook)) return otherwise;
        try { return ask(hook, values) ?? otherwise; } catch (Exception e) when (IsOwn(e)) { Report(e, by); return otherwise; }
    }

    /// <summary>Does a step of our own whose error must not keep the next ones from happening.</summary>
    public static void Safely(Action step) => step.Tell();

    // ---- Answers that come within the call that asks

    [ThreadStatic] static bool isAnswering;             // one for all: parts that ask each other go in circles, too

    /// <summary>
    /// Answers within the call that asks, as refusals do. Whoever asks again in there is answered in the next turn, or one that tries again at once
    /// would never return.
    /// </summary>
    public static void Answer(this Action? callback) {
        if (callback == null) return;
        if (isAnswering) {
            Later(callback);
            return;
        }
        isAnswering = true;
        try { callback.Tell(); } finally { isAnswering = false; }
    }

    /// <inheritdoc cref="Answer(Action?)"/>
    public static void Answer<T>(this Action<T>? callback, T value) { if (callback != null) Answer(() => callback.Tell(value)); }

    /// <inheritdoc cref="Answer(Action?)"/>
    public static void Answer<T, U>(this Action<T, U>? callback, T first, U second) { if (callback != null) Answer(() => callback.Tell(first, second)); }

    /// <inheritdoc cref="Answer(Action?)"/>
    public static void Answer<T, U, V>(this Action<T, U, V>? callback, T first, U second, V third) {
        if (callback != null) Answer(() => callback.Tell(first, second, third));
    }

    // ---- What differs between the engine and the framework

    /// <summary>Nobody is left to hear of it: a function of scripts that have ended, or one of our own that passes on to such.</summary>
    public static partial bool HasEnded(Delegate? callback);

    /// <summary>Whether an error ends with the listener. Some are a message to the caller.</summary>
    private static partial bool IsOwn(Exception e);

    private static partial void Report(Exception e, object? by);

    /// <summary>Answers in the next turn.</summary>
    private static partial void Later(Action answer);
}
