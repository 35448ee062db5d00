using System.Collections.Concurrent;
using System.Text;
using System.Text.RegularExpressions;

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
    const int MostWaiting = 1 << 24;                    // letters; nobody reads the console, or very slowly

    static readonly ConcurrentQueue<(string Text, string Stack, LogKind Kind)> unprinted = new();
    static readonly Lock console = new(), handing = new();
    static List<(string Text, string Stack, LogKind Kind)> others = [], delivered = [];     // of other threads: under the lock, and those that handlers get now
    static int printing, waiting, dropped;
    static readonly RepeatedLines repeated = new();
    static Thread? printer;
    [ThreadStatic] static bool raising;

    static Log() {
        AppDomain.CurrentDomain.ProcessExit += static (_, _) => PrintRest();
        AppDomain.CurrentDomain.UnhandledException += static (_, _) => PrintRest();
    }

    /// <summary>Text, stack and kind of each line, on the main thread.</summary>
    public static event Action<string, string, LogKind>? Written;

    /// <summary>Whether the console shows what is only good to know. Handlers get it in any case.</summary>
    public static bool PrintsInfo { get; set; } = true;

    /// <summary>Where the script is that runs at this moment, if one does; main thread. Warnings and errors that it causes say so.</summary>
    public static Func<string?>? Place { get; set; }

    /// <summary>Good to know.</summary>
    public static void Info(string text, EngineObject? about = null) => Write(LogKind.Info, With(text, about));

    /// <summary>Good to know for whoever sits at the console, which always shows it.</summary>
    public static void Tell(string text) {
        Print(LogKind.Info, text, "");
        Hand(LogKind.Info, text, "");
    }

    /// <summary>A warning for whoever reads the log one day: the console doesn't show it.</summary>
    public static void Note(string text) => Hand(LogKind.Warning, text, "");

    /// <summary>Something may be wrong.</summary>
    public static void Warning(string text, EngineObject? about = null) => Write(LogKind.Warning, With(text, about));

    /// <summary>Something failed.</summary>
    public static void Error(string text, EngineObject? about = null) => Write(LogKind.Error, With(text, about));

    /// <summary>Code threw; the program goes on.</summary>
    public static void Exception(Exception e, EngineObject? about = null) {
        string stack = e.ToString(), head = $"{e.GetType()}: {e.Message}";
        string rest = stack.StartsWith(head, StringComparison.Ordinal) ? stack[head.Length..].TrimStart('\r', '\n') : stack;
        Write(LogKind.Exception, With($"{e.GetType().Name}: {e.Message}", about), rest);
    }

    /// <summary>Writes one line of any kind, with the place it came from if that is known.</summary>
    public static void Write(LogKind kind, string text, string stack = "") {
        if (kind != LogKind.Info && string.IsNullOrEmpty(stack)) stack = PlaceNow;
        if (kind != LogKind.Info || PrintsInfo) Print(kind, text, stack);
        Hand(kind, text, stack);
    }

    static void Hand(LogKind kind, string text, string stack) {
        if (raising) return;                            // a handler's own lines are only printed
        if (MainThread.IsCurrent) Raise(text, stack, kind);
        else lock (handing) others.Add((text, stack, kind));
    }

    /// <summary>The line of a script that has caused what happens now; empty when no script runs.</summary>
    internal static string PlaceNow {
        get {
            if (Place == null || !MainThread.IsCurrent) return "";
            try { return Place() ?? ""; } catch (Exception e) { return e.Message; }
        }
    }

    /// <summary>
    /// Prints what still waits, unless the console takes longer than a second; on the main thread it also hands the lines of other threads to the handlers.
    /// </summary>
    public static void Flush() {
        if (MainThread.IsCurrent) Deliver();
        PrintRest();
    }

    /// <summary>Hands the lines of other threads to the handlers.</summary>
    internal static void Deliver() {
        if (raising || others.Count == 0) return;       // who hands them out may let a frame pass
        lock (handing) (others, delivered) = (delivered, others);
        foreach (var line in delivered) Raise(line.Text, line.Stack, line.Kind);
        delivered.Clear();
    }

    static void Raise(string text, string stack, LogKind kind) {
        if (Written is not { } handlers) return;
        raising = true;
        try {
            foreach (var handler in Delegate.EnumerateInvocationList(handlers))
                try { handler(text, stack, kind); } catch (Exception e) { Print(LogKind.Exception, e.Message, e.ToString()); }
        } finally { raising = false; }
    }

    // A console can be slow, and whoever logs must not wait for it.
    static void Print(LogKind kind, string text, string stack) {
        (text, stack) = (text ?? "", stack ?? "");      // scripts may give none
        if (Volatile.Read(ref waiting) > MostWaiting) { Interlocked.Increment(ref dropped); return; }
        Interlocked.Add(ref waiting, text.Length + stack.Length);
        unprinted.Enqueue((text, stack, kind));
        if (Interlocked.Exchange(ref printing, 1) == 0) ThreadPool.UnsafeQueueUserWorkItem(static _ => PrintAll(), null);
    }

    // A pipe that nobody reads holds up whoever writes into it, for ever.
    static void PrintRest() {
        if (printer is { IsAlive: true }) return;       // it has waited for a second before
        printer = new(PrintAll) { IsBackground = true, Name = "Log" };
        printer.Start();
        printer.Join(1000);
    }

    static void PrintAll() {
        lock (console) {
            Volatile.Write(ref printing, 0);            // before the first look: what comes later starts another round
            var lines = new StringBuilder();
            bool toError = false;
            while (unprinted.TryDequeue(out var line)) {
                Interlocked.Add(ref waiting, -line.Text.Length - line.Stack.Length);
                bool isError = line.Kind != LogKind.Info;
                if (repeated.Fold(line.Text, line.Stack, line.Kind) is not var (text, stack)) continue;
                if (isError != toError || lines.Length > 1 << 16) PrintBatch(lines, toError);
                toError = isError;
                if (isError) lines.Append(line.Kind).Append(": ");
                lines.AppendLine(Plain(text));
                if (isError && stack.Length > 0) lines.AppendLine(stack);
            }
            PrintBatch(lines, toError);
            int missing = Interlocked.Exchange(ref dropped, 0);
            if (missing > 0)
                PrintBatch(
                    lines.AppendLine($"Warning: {missing} lines of the log are missing here: they came faster than they could be written"), toError: true);
        }
    }

    // Marks of colour are for windows that can show them.
    static string Plain(string text) => text.Contains("</color>", StringComparison.Ordinal) ? Regex.Replace(text, "</?color[^>]*>", "") : text;

    static void PrintBatch(StringBuilder lines, bool toError) {
        if (lines.Length == 0) return;
        try {
            ConsoleOutput.Write(lines, toError);
        } catch (Exception e) when (e is IOException or ObjectDisposedException) {
            // The console is gone; there is nobody left to tell.
        }
        lines.Clear();
    }

    static string With(string text, EngineObject? about) {
        if (about == null) return text;
        string name = about.Name;
        return name.Length == 0 ? text : $"{text} [{name}]";
    }
}
