using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Tells errors that come again and again by their number, so that they bury nothing. For one thread at a time.
/// Whoever gives an action hears of each that has stopped how often it came, and when last.
/// </summary>
public sealed class RepeatedLines(Action<string, LogKind>? tellEnd = null) {
    const int Most = 4096;                              // each of many things may fail in every frame
    const long Pause = 2000;                            // milliseconds; whoever meets an error anew after that sees all of it

    readonly Dictionary<(string Text, string Stack, LogKind Kind), Row> known = [];
    readonly List<(string Text, string Stack, LogKind Kind)> ended = [];
    long nextLook;

    record struct Row(int Times, int Told, long Last);

    /// <summary>What to write of a line: all of it, its beginning and how often it came, or nothing.</summary>
    public (string Text, string Stack)? Fold(string text, string stack, LogKind kind) {
        if (kind == LogKind.Info) return (text, stack);
        long now = Environment.TickCount64;
        LookForEnds(now);
        nextLook = Math.Min(nextLook, now + Pause);
        ref var row = ref CollectionsMarshal.GetValueRefOrAddDefault(known, (text, stack, kind), out _);
        (row.Times, row.Last) = (row.Times + 1, now);
        bool isTold = row.Times is 1 or 10 or 100 or 1000 or 10_000 or 100_000 or 1_000_000;
        int times = row.Times;
        if (isTold) row.Told = times;
        if (known.Count > Most) LookForEnds(now, all: true);
        return !isTold ? null : times == 1 ? (text, stack) : ($"{FirstLine(text)} ({times} times)", "");
    }

    /// <summary>To be called now and then, and at the end of all lines.</summary>
    public void LookForEnds(bool all = false) => LookForEnds(Environment.TickCount64, all);

    void LookForEnds(long now, bool all = false) {
        if (now < nextLook && !all || known.Count == 0) return;
        nextLook = long.MaxValue;
        foreach (var (line, row) in known) {
            if (all || now - row.Last >= Pause) ended.Add(line);
            else nextLook = Math.Min(nextLook, row.Last + Pause);
        }
        foreach (var line in ended) End(line);
        ended.Clear();
    }

    void End((string Text, string Stack, LogKind Kind) line) {
        known.Remove(line, out var row);
        if (row.Times == row.Told || tellEnd == null) return;
        var last = DateTime.Now.AddMilliseconds(row.Last - Environment.TickCount64);
        tellEnd($"{FirstLine(line.Text)} ({row.Times} times, the last at {last.ToString("HH:mm:ss.fff", CultureInfo.InvariantCulture)})", line.Kind);
    }

    static string FirstLine(string text) => text.Split('\n', 2)[0];
}
