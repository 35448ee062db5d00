using Engine;
using Engine.Assets;
using Vexmoor;

namespace Client.Base;

/// <summary>
/// What players read before the game begins, in each language that the game has: content/builtin/start.txt. The program holds it, too, for content that is
/// damaged. Main thread.
/// </summary>
public static partial class StartWords {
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
}
