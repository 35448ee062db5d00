using Engine;

namespace Client.Tools;

/// <summary>The last lines of the log, whoever wrote them, for the console.</summary>
sealed class RecentLog {
    const int Most = 4000, Longest = 240;

    readonly List<(DateTime Time, LogKind Kind, string Text)> lines = new(Most);

    /// <summary>How often old lines had to go, so that places in a list no longer fit.</summary>
    public int Drops { get; private set; }

    /// <summary>Keeps every line from now on.</summary>
    public void Begin() => Log.Written += Keep;

    public void End() {
        Log.Written -= Keep;
        lines.Clear();
    }

    /// <summary>The lines of some kinds (a bit for each) that have a text in them, the oldest first.</summary>
    public List<string> Search(int mask, string text) {
        var found = new List<string>();
        foreach (var (at, kind, line) in lines) {
            if ((mask >> (int)kind & 1) == 0) continue;
            string time = $"{at:HH:mm:ss}  ";
            if (!(time + line).Contains(text, StringComparison.OrdinalIgnoreCase)) continue;         // nobody searches for the marks of colour
            found.Add(kind switch {
                LogKind.Info => time + line,
                LogKind.Warning => $"{time}<color=#FFB45A>{line}</color>",
                _ => $"{time}<color=#E2604A>{line}</color>"
            });
        }
        return found;
    }

    void Keep(string text, string stack, LogKind kind) {
        if (lines.Count >= Most) {
            lines.RemoveRange(0, Most / 2);
            Drops++;
        }
        int end = text.AsSpan().IndexOfAny('\r', '\n');
        string line = end >= 0 ? text[..end] + " …" : text;
        if (line.Length > Longest) line = line[..Longest] + "…";
        if (kind is not (LogKind.Info or LogKind.Warning)) line = $"{kind}: {line}";
        lines.Add((DateTime.Now, kind, line));
    }
}
