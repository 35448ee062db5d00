using System.Text;
using Engine;
using Engine.Assets;
using Vexmoor;

namespace Client.Base;

/// <summary>
/// What players read before the game begins, in each language that the game has: content/builtin/start.txt. The program holds it, too, for content that is
/// damaged. Main thread.
/// </summary>
public static class StartWords {
    const string English = "english", Table = "start.txt";

    static readonly PerRun<Dictionary<string, Dictionary<string, string>>> all = new(static () => Read(Asset.BuiltIn<TextAsset>("start")?.Text ?? Held()));

    /// <summary>Whether a language has any.</summary>
    public static bool Has(string language) => all.Value.ContainsKey(language);

    /// <summary>None when the language lacks it.</summary>
    public static string? Find(string language, string key) => all.Value.GetValueOrDefault(language)?.GetValueOrDefault(key);

    /// <summary>In the player's language, or in English; none for what is no key.</summary>
    public static string? Find(string key) => Find(AppConst.DefaultLanguage, key) ?? FindEnglish(key);
    public static string? FindEnglish(string key) => Find(English, key);

    /// <summary>The file of a language that the build makes of them, for screens that are patched like all else.</summary>
    public static string FileOf(string language) => "GameUpdateContent" + language switch {
        "chinesesimplified" => "", "chinesetraditional" => "_zh_tw", English => "_en", "indonesian" => "_id", "korean" => "_ko", "thai" => "_th",
        "vietnamese" => "_vi", _ => "-" + language
    } + ".json";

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

    static string Held() {
        using var from = new StreamReader(typeof(StartWords).Assembly.GetManifestResourceStream(Table)!);
        return from.ReadToEnd();
    }
}
