using System.Globalization;

namespace Builder;

/// <summary>The names behind the keys of a built game, as the build has noted them beside it.</summary>
sealed class GameNames {
    readonly Dictionary<ulong, string> names = [];

    /// <summary>For a folder "VFS", or a file in it. Without the list, keys show as digits.</summary>
    public GameNames(string path) {
        string? folder = Path.GetDirectoryName(Path.TrimEndingDirectorySeparator(Path.GetFullPath(path)));
        for (int i = 0; folder != null && i < 2; i++, folder = Path.GetDirectoryName(folder)) {
            string list = Path.Combine(folder, "game.list");
            if (!File.Exists(list)) continue;
            foreach (string line in File.ReadLines(list).Skip(1))
                names[ulong.Parse(line.AsSpan(0, 16), NumberStyles.HexNumber, CultureInfo.InvariantCulture)] = line[17..];
            return;
        }
    }

    public string Of(ulong key) => names.GetValueOrDefault(key) ?? key.ToString("x16", CultureInfo.InvariantCulture);
}
