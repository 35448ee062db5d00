using System.Text;
using Engine;

namespace Client.Base;

// The table itself, which the town's server reads, too.
public static partial class StartWords {
    internal const string English = "english";

    /// <summary>The words of each language by their keys.</summary>
    public static Dictionary<string, Dictionary<string, string>> Read(string text, List<TextTable.Fault>? faults = null) {
        var found = new Dictionary<string, Dictionary<string, string>> { [English] = [] };
        var table = new TextTable(text, static _ => null);
        faults?.AddRange(table.Faults);
        foreach (var language in table.Rows) {
            string name = ((string)language.Values["language"]).ToLowerInvariant();
            var (words, english) = (found[name] = [], found[English]);
            foreach (var row in language.Below) {
                string key = (string)row.Values["key"], said = ((string)row.Values["text"]).Replace("\\n", "\n");
                if (name != English && !english.ContainsKey(key)) faults?.Add(new(row.Line, $"English has no \"{key}\"{Spelling.Hint(key, english.Keys)}"));
                else if (PlacesIn(said) is var places && (places < 0 || name != English && places > PlacesIn(english[key])))
                    faults?.Add(new(row.Line, $"\"{said}\" can't be filled in: see \"{key}\" in English"));
                else words[key] = said;
            }
        }
        return found;
    }

    // How many values it must be given; -1 for a brace too many.
    static int PlacesIn(string text) {
        try { return CompositeFormat.Parse(text).MinimumArgumentCount; } catch (FormatException) { return -1; }
    }

    /// <summary>The table that the program has in itself.</summary>
    internal static string Held() {
        using var from = new StreamReader(typeof(StartWords).Assembly.GetManifestResourceStream("start.txt")!);
        return from.ReadToEnd();
    }
}
