using System.Collections.Concurrent;

namespace Engine;

/// <summary>How grave a line of the log is.</summary>
public enum LogKind {
    /// <summary>Something failed.</summary>
    Error,
    /// <summary>Something that must hold did not.</summary>
    Assert,
    /// <summary>Something may be wrong.</summary>
    Warning,
    /// <summary>Good to know.</summary>
    Info,
    /// <summary>Code threw.</summary>
    Exception
}

/// <summary>The log of the program. Any thread, also before the start and after the end; never throws.</summary>
public static class Log {
    static readonly ConcurrentQueue<(string Text, string Stack, LogKind Kind)> others = new();
    [ThreadStatic] static bool raising;

    /// <summary>Text, stack and kind of each line, on the main thread.</summary>
    public static event Action<string, string, LogKind>? Written;

    /// <summary>Good to know.</summary>
    public static void Info(string text, EngineObject? about = null) => Write(LogKind.Info, With(text, about));

    /// <summary>Something may be wrong.</summary>
    public static void Warning(string text, EngineObject? about = null) => Write(LogKind.Warning, With(text, about));

    /// <summary>Something failed.</summary>
    public static void Error(string text, EngineObject? about = null) => Write(LogKind.Error, With(text, about));

    /// <summary>Code threw; the program goes on.</summary>
    public static void Exception(Exception e, EngineObject? about = null) =>
        Write(LogKind.Exception, With($"{e.GetType().Name}: {e.Message}", about), e.ToString());

    /// <summary>Writes one line of any kind, with the place it came from if that is known.</summary>
    public static void Write(LogKind kind, string text, string stack = "") {
        try {
            Print(kind, text, stack);
            if (raising) return;                        // a handler's own lines are only printed
            if (MainThread.IsCurrent) Raise(text, stack, kind);
            else others.Enqueue((text, stack, kind));
        } catch (Exception e) when (e is IOException or ObjectDisposedException) {
            // The console is gone; there is nobody left to tell.
        }
    }

    /// <summary>Hands the lines of other threads to the handlers.</summary>
    internal static void Deliver() {
        while (others.TryDequeue(out var line)) Raise(line.Text, line.Stack, line.Kind);
    }

    static void Raise(string text, string stack, LogKind kind) {
        if (Written is not { } handlers) return;
        raising = true;
        try {
            foreach (var handler in Delegate.EnumerateInvocationList(handlers))
                try { handler(text, stack, kind); } catch (Exception e) { Print(LogKind.Exception, e.Message, e.ToString()); }
        } finally { raising = false; }
    }

    static void Print(LogKind kind, string text, string stack) {
        var to = kind == LogKind.Info ? Console.Out : Console.Error;
        to.WriteLine(kind == LogKind.Info ? text : $"{kind}: {text}{(stack.Length > 0 ? "\n" + stack : "")}");
    }

    static string With(string text, EngineObject? about) {
        if (about == null) return text;
        string name = about.Name;
        return name.Length == 0 ? text : $"{text} [{name}]";
    }
}
