using System.Globalization;

namespace Kit;

/// <summary>What a server says while it runs. When the disk that takes it is full, lines are lost and not the players.</summary>
sealed class ServerLog(TextWriter output) {
    int _lost;

    public void WriteLine(string line) {
        lock (output) {
            try {
                if (_lost > 0) output.WriteLine(string.Create(CultureInfo.InvariantCulture, $"({_lost} lines are missing here, since nothing could be written)"));
                output.WriteLine(line);
                _lost = 0;
            } catch (IOException) {
                _lost++;
            }
        }
    }
}
