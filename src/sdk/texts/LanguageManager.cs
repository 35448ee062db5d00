namespace Zk;

/// <summary>The texts of the platform's services in the player's language, and texts that a build brings along.</summary>
public sealed class LanguageManager {
    static ZkLang? instance;

    readonly Dictionary<string, Dictionary<string, string>> localizedText = [];
    string currentLangCode = LangCode.English;

    /// <summary>Reads the texts that came with the build, if there are any.</summary>
    public LanguageManager() {
        if (SdkResources.Read<Dictionary<string, Dictionary<string, string>>>("ZkSDK/localization") is { } texts) localizedText = texts;
    }

    /// <summary>The table of the current language. It follows <see cref="Env.LangCode"/>.</summary>
    public static ZkLang Instance {
        get {
            string code = Env.LangCode;
            var table = instance;
            return table?.GetCurLang() == code ? table : instance = TableOf(code);
        }
    }

    /// <summary>A text that came with the build. It is always the Chinese one.</summary>
    public string GetLocalizedString(string key, string defaultValue) =>
        localizedText.GetValueOrDefault(LangCode.Chinese)?.GetValueOrDefault(key) ?? defaultValue;

    /// <summary>Remembers a choice. <see cref="Instance"/> goes by another one.</summary>
    public void SetLanguage(string? lang) {
        if (string.IsNullOrEmpty(lang)) return;
        Preference.Save("lang", lang);
        currentLangCode = lang;
    }

    public string GetLanguage() => currentLangCode;

    static ZkLang TableOf(string code) => code switch {
        "zh-cn" => new Chinese(),
        "zh-tw" => new TraditionalChinese(),
        "ko" => new Korean(),
        "ja" => new Japanese(),
        "th" => new Thailand(),
        "in" => new Indonesian(),
        "pt" => new Portuguese(),
        "ru" => new Russian(),
        "es" => new Spanish(),
        "vi" => new Vietnamese(),
        "de" => new German(),
        "fr" => new French(),
        _ => new English()
    };
}
