using System.Diagnostics;

namespace Kit;

/// <summary>
/// So many lines a second of one kind, for a minute; a tenth of that when it goes on, or the disk would be full in some days. None of them is long. What is too
/// much is counted, and said once.
/// </summary>
sealed class LineLimit(int most) {
    public const int Longest = 300;

    const int Minute = 60, Lasting = 10;

    readonly Lock access = new();
    double left = most * Minute;
    long since;
    int lines, leftOut;

    public static string Shorten(string text) => text.Length <= Longest ? text : text[..Longest] + "...";

    public void Note(Action<string> note, string text) {
        int before = 0;
        lock (access) {
            double seconds = Stopwatch.GetElapsedTime(since).TotalSeconds;
            if (seconds >= 1) {
                left = Math.Min(most * Minute, left + seconds * most / Lasting);
                (since, lines) = (Stopwatch.GetTimestamp(), 0);
            }
            if (lines == most || left < 1) {
                leftOut++;
                return;
            }
            lines++;
            left--;
            (before, leftOut) = (leftOut, 0);
        }
        if (before > 0) note($"({before} more lines of this kind came, and are left out)");
        note(Shorten(text));
    }
}
