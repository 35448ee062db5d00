using System.Globalization;

namespace Kit;

/// <summary>
/// What a server says while it runs: one line for one thing, whatever strangers have written into it. When the disk that takes it is full, lines are lost and
/// not the players.
/// </summary>
sealed class ServerLog(TextWriter output) {
    int lost;

    /// <summary>What a line begins with that an operator reads days later.</summary>
    public static string Date => DateTime.Now.ToString("yyyy-MM-dd HH:mm:ss", CultureInfo.InvariantCulture);

    public void WriteLine(string line) {
        if (line.Any(char.IsControl)) line = string.Concat(line.Select(static letter => char.IsControl(letter) ? '?' : letter));
        lock (output) {
            try {
                if (lost > 0) output.WriteLine(string.Create(CultureInfo.InvariantCulture, $"({lost} lines are missing here, since nothing could be written)"));
                output.WriteLine(line);
                lost = 0;
            } catch (IOException) {
                lost++;
            }
        }
    }
}
