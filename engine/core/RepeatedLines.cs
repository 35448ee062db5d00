using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Tells errors that come again and again by their number, so that they bury nothing. For one thread at a time.</summary>
public sealed class RepeatedLines {
    const int Most = 64;
    const long Pause = 2000;                            // milliseconds; whoever meets an error anew after that sees all of it

    readonly Dictionary<(string Text, string Stack, LogKind Kind), (int Times, long Last)> known = [];

    /// <summary>What to write of a line: all of it, its beginning and how often it came, or nothing.</summary>
    public (string Text, string Stack)? Fold(string text, string stack, LogKind kind) {
        if (kind == LogKind.Info) return (text, stack);
        long now = Environment.TickCount64;
        ref var line = ref CollectionsMarshal.GetValueRefOrAddDefault(known, (text, stack, kind), out _);
        int times = now - line.Last < Pause ? line.Times + 1 : 1;
        line = (times, now);
        if (known.Count > Most) known.Remove(known.MinBy(static one => one.Value.Last).Key);
        if (times == 1) return (text, stack);
        return times is 10 or 100 or 1000 or 10_000 or 100_000 or 1_000_000 ? ($"{text.Split('\n', 2)[0]} ({times} times)", "") : null;
    }
}
