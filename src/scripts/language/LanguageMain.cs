using Client.Content;
using Client.Scripts;
using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;
using ZkAsset;

namespace Client.Scripts;

/// <summary>The language of the game: which one it is, and the texts by their keys, which the scripts have.</summary>
public static class LanguageMain {
    const string SaveCacheKey = "CacheLanKey", FontName = "sweifistsanscjksc-bold.asset";

    // By the number that systems give a language.
    static readonly (string Name, string Code)[] Language = [
        ("Afrikaans", "af"), ("Arabic", "ar"), ("Basque", "eu"), ("Belarusian", "be"), ("Bulgarian", "bg"), ("Catalan", "ca"), ("Chinese", "zh_CN"),
        ("Czech", "cs"), ("Danish", "da"), ("Dutch", "nl"), ("English", "en"), ("Estonian", "et"), ("Faroese", "fo"), ("Finnish", "fi"), ("French", "fr"),
        ("German", "de"), ("Greek", "el"), ("Hebrew", "iw"), ("Hungarian", "hu"), ("Icelandic", "is"), ("Indonesian", "id"), ("Italian", "it"),
        ("Japanese", "ja"), ("Korean", "ko"), ("Latvian", "lv"), ("Lithuanian", "lt"), ("Norwegian", "no"), ("Polish", "pl"), ("Portuguese", "pt"),
        ("Romanian", "ro"), ("Russian", "ru"), ("SerboCroatian", "sr"), ("Slovak", "sk"), ("Slovenian", "sl"), ("Spanish", "es"), ("Swedish", "sv"),
        ("Thai", "th"), ("Turkish", "tr"), ("Ukrainian", "uk"), ("Vietnamese", "vi"),
        ("ChineseSimplified", "zh_CN"), ("ChineseTraditional", "zh_TW"), ("Unknown", "auto")
    ];

    static readonly Dictionary<string, bool> LanLocalCache = [];
    static readonly Dictionary<long, string> languageKeyValue = [];
    static string _currentLanguage = "";
    static LuaFunction? _languageLuaFunction;

    /// <summary>Runs whenever the language was set.</summary>
    public static Action? OnGameMainSetLanguage;

    /// <summary>Set by the platform's services, which hear of every change after the game did.</summary>
    public static Action? Changed;

    /// <summary>Set by the interface: gives an object the component that translates its label, unless it has one.</summary>
    public static Action<SceneObject>? AddTranslator;

    /// <summary>Set by the interface: whatever shows something of the language does so again, since it may have come before the texts or the events.</summary>
    public static Action? ShowAgain;

    public static void Init(Action? initAct) {
        OnGameMainSetLanguage = initAct;
        ShowAgain.Tell();
    }

    public static void UnInit() => OnGameMainSetLanguage = null;

    // ---- which language ----

    public static string GetCurrentLanguage() => _currentLanguage.Length > 0 ? _currentLanguage : _currentLanguage = AppConst.DefaultLanguage;
    public static string GetDefaultLanguage() => AppConst.DefaultLanguage;

    /// <summary>Changes the language and keeps the choice. One that the game doesn't have becomes English.</summary>
    public static void SetLanguage(string? language) {
        if (AppConst.TryGetSupportedLanguage(language, out string? supported)) _currentLanguage = supported;
        else {
            _currentLanguage = "english";
            Log.Warning($"The game doesn't speak \"{language}\", and goes on in English: content/builtin/start.txt has all of its languages");
        }
        AppConst.DefaultLanguage = _currentLanguage;
        Settings.SetText(AppConst.CONFIG_CURRENTLANGUAGE, _currentLanguage);
        OnGameMainSetLanguage.Tell();
        Changed.Tell();
    }

    /// <summary>"english" gives "en". A text that names no language gives the first code.</summary>
    public static string GetLanguageSimplifyCode(string lang) =>
        Language[Math.Max(0, Array.FindIndex(Language, row => row.Name.Equals(lang, StringComparison.OrdinalIgnoreCase)))].Code;

    public static string GetCurrentLanguageSimplifyCode() => GetLanguageSimplifyCode(GetCurrentLanguage());

    // ---- texts ----

    /// <summary>Takes the function that translates from the scripts, which call this once they have it.</summary>
    public static void Decode() {
        languageKeyValue.Clear();
        _languageLuaFunction = LA_LuaManager.Instance.GetGlobalPath<LuaFunction>("Language.CodeTrans");
        ShowAgain.Tell();
    }

    /// <summary>A scene has ended. If the function came with it, the scripts still have one by that name.</summary>
    internal static void TakeAgain() { if (_languageLuaFunction is { HasEnded: true }) Decode(); }

    /// <summary>The text of a key. One that has none says so, and is asked for again next time.</summary>
    public static string Get(long key) {
        if (languageKeyValue.TryGetValue(key, out string? text)) return text;
        text = _languageLuaFunction?.Ask<long, string>(key);
        return text == null ? $"Not Find Key>>>>>>>>{key}" : languageKeyValue[key] = text;
    }

    /// <summary>Likewise, but none as long as the scripts have brought no texts.</summary>
    public static string? Find(long key) => _languageLuaFunction == null ? null : Get(key);

    /// <summary>Their state ends.</summary>
    internal static void ForgetScripts() {
        _languageLuaFunction = null;
        languageKeyValue.Clear();
    }

    /// <summary>Gives a label a component that translates it.</summary>
    public static void SetCheckLanguageTrans(SceneObject? go) {
        if (go.Alive()) AddTranslator.Tell(go);
    }

    // ---- content of a language ----

    /// <summary>All languages come with the game.</summary>
    public static void ReqDownLoadLanguage(string lang, Action<int>? callbackCount) => callbackCount.Tell(0);

    public static bool CheckContainLanguage(string lang) {
        if (LanLocalCache.TryGetValue(lang, out bool known)) return known;
        return Settings.GetInt(SaveCacheKey + lang) == 1 && (LanLocalCache[lang] = true);
    }

    public static void PreSetLanguageCache(string lang) => SetLanguageCacheExist(lang);

    public static void SetLanguageCacheExist(string lang) {
        Settings.SetInt(SaveCacheKey + lang, 1);
        LanLocalCache[lang] = true;
    }

    /// <summary>Gives none when there is no such font.</summary>
    public static void GetFontAsset(Action<Font?>? loadCallBack, string name) =>
        NewResourceManager.Instance.AsyncLoadAsset(name, LoadType.SdfFontAsset, handle => loadCallBack.Tell(handle.GetAsset<Font>()));

    /// <summary>Gives a label the font of the game.</summary>
    public static void SetFontAsset(Label? label) => GetFontAsset(font => { if (font != null && label.Alive()) label.Font = font; }, FontName);
}
