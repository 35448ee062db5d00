using System.Diagnostics;

namespace Kit;

/// <summary>So many lines a second of one kind, and none of them long. What is too much is counted, and said once.</summary>
sealed class LineLimit(int most) {
    public const int Longest = 300;

    readonly Lock access = new();
    long since;
    int lines;

    public static string Shorten(string text) => text.Length <= Longest ? text : text[..Longest] + "...";

    public void Note(Action<string> note, string text) {
        int leftOut = 0;
        lock (access) {
            if (Stopwatch.GetElapsedTime(since).TotalSeconds >= 1) {
                leftOut = lines - most;
                (since, lines) = (Stopwatch.GetTimestamp(), 0);
            }
            if (++lines > most) return;
        }
        if (leftOut > 0) note($"({leftOut} more lines of this kind came within a second, and are left out)");
        note(Shorten(text));
    }
}
