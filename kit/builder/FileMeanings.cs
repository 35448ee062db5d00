using System.Collections.Concurrent;
using System.Globalization;
using System.Security.Cryptography;
using System.Text.Json;

namespace Builder;

/// <summary>
/// What the files of the content say, whatever blanks, line ends and comments stand between it. So a file that others are made of may be saved,
/// put back or written more neatly, and nothing but itself is made anew.
/// </summary>
sealed class FileMeanings {
    // A line for each file: its path, its meaning and its state. That of JSON has three parts: what it says, its very text, and what it says but for names.
    const string ListName = "meanings.list";

    readonly string root, list;
    readonly ConcurrentDictionary<string, (string Meaning, Stamp State)> known = new(StringComparer.Ordinal);

    public FileMeanings(string root, string cacheFolder) {
        (this.root, list) = (root, Path.Combine(cacheFolder, ListName));
        if (!File.Exists(list)) return;
        foreach (string line in File.ReadLines(list))
            if (line.Split('\t') is [var path, var meaning, var state] && meaning.Split(':').Length != 2) known[path] = (meaning, StateOf(path, state));
    }

    /// <summary>What a file said in this state, as far as that counted; nothing when it has another one now.</summary>
    public string Of(Stamp state) {
        if (!known.TryGetValue(state.Path, out var now) || now.State != state with { IsNameless = false }) return "";
        return state.IsNameless ? now.Meaning.Split(':')[^1] : now.Meaning;
    }

    /// <summary>Whether a file still says what it said in this state; or is the same to the last blank.</summary>
    public bool IsSame(Stamp before, string meaning, bool isExact) {
        var now = Stamp.Of(root, before.Path);
        if (now == before) return true;
        if (meaning.Length == 0 || Of(now) is not { Length: > 0 } text) return false;
        string[] then = meaning.Split(':'), parts = text.Split(':');
        return then.Length == 1 ? parts[^1] == meaning : isExact ? parts[1] == then[1] : parts[0] == then[0];
    }

    /// <summary>Reads those that have changed since the last time.</summary>
    public void Follow(IEnumerable<string> files) {
        var all = files.ToHashSet(StringComparer.Ordinal);
        foreach (string gone in known.Keys.Where(path => !all.Contains(path)).ToList()) known.TryRemove(gone, out _);
        int changed = 0;
        Parallel.ForEach(all, path => {
            var state = Stamp.Of(root, path);
            if (state.Length < 0 || known.TryGetValue(path, out var before) && before.State == state) return;
            known[path] = (MeaningOf(path), state);
            Interlocked.Increment(ref changed);
        });
        if (changed == 0) return;
        Directory.CreateDirectory(Path.GetDirectoryName(list)!);
        File.WriteAllLines(list, known.Select(static file => $"{file.Key}\t{file.Value.Meaning}\t{file.Value.State.Length}:{file.Value.State.Written}"));
    }

    static Stamp StateOf(string path, string text) =>
        text.Split(':') is [var length, var written]
            ? new(path, long.Parse(length, CultureInfo.InvariantCulture), long.Parse(written, CultureInfo.InvariantCulture))
            : default;

    string MeaningOf(string path) {
        byte[] bytes = File.ReadAllBytes(Path.Combine(root, path));
        string exact = Convert.ToHexString(SHA256.HashData(bytes), 0, 16);
        if (!path.EndsWith(".json", StringComparison.Ordinal)) return exact;
        using var said = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        using var nameless = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        try {
            var options = new JsonReaderOptions { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };
            var reader = new Utf8JsonReader(bytes.AsSpan().StartsWith("\uFEFF"u8) ? bytes.AsSpan(3) : bytes, options);
            bool isName = false;
            while (reader.Read()) {
                byte[] kind = [(byte)reader.TokenType, .. BitConverter.GetBytes(reader.ValueSpan.Length)];
                said.AppendData(kind);
                said.AppendData(reader.ValueSpan);
                if (!isName || reader.TokenType != JsonTokenType.String || reader.ValueTextEquals(PlacedScene.Stage)) {
                    nameless.AppendData(kind);
                    nameless.AppendData(reader.ValueSpan);
                }
                isName = reader.TokenType == JsonTokenType.PropertyName && reader.ValueTextEquals("name");
            }
        } catch (JsonException) {                       // whoever reads it tells what is wrong
            said.AppendData(bytes);
            nameless.AppendData(bytes);
        }
        return $"{Convert.ToHexString(said.GetHashAndReset(), 0, 16)}:{exact}:{Convert.ToHexString(nameless.GetHashAndReset(), 0, 16)}";
    }
}
