/*
 * Turns a locale into an English language name: its leading code is looked up in a flat table of
 * codes and names, except for Chinese, where script or region decides.
 */
namespace Engine;

// What languages are called.
static partial class Machine {
    // Codes and names by turns.
    static readonly string[] languages = (
        "af Afrikaans ar Arabic eu Basque be Belarusian bg Bulgarian ca Catalan cs Czech da Danish nl Dutch en English et Estonian fo Faroese fi Finnish " +
        "fr French de German el Greek he Hebrew hu Hungarian is Icelandic id Indonesian in Indonesian it Italian ja Japanese ko Korean lv Latvian lt Lithuanian " +
        "no Norwegian nb Norwegian nn Norwegian pl Polish pt Portuguese ro Romanian ru Russian sr SerboCroatian hr SerboCroatian bs SerboCroatian " +
        "sk Slovak sl Slovenian es Spanish sv Swedish th Thai tr Turkish uk Ukrainian vi Vietnamese").Split(' ');

    /// <summary>The English name of the language of a locale such as "de_DE.UTF-8" or "zh-Hant-TW".</summary>
    public static string LanguageOf(string locale) {
        string[] parts = locale.Split('-', '_', '.', '@');
        string code = parts[0].ToLowerInvariant();
        if (code == "zh") return parts.Any(static p => p.ToUpperInvariant() is "TW" or "HK" or "MO" or "HANT") ? "ChineseTraditional" : "ChineseSimplified";
        // Codes are lower case and names start with a capital, so a hit is never a name and always
        // has its name right after it: "de_DE.UTF-8" gives "de", then "German".
        int at = Array.IndexOf(languages, code);
        // Locale() returns "" when no variable is set, and "C.UTF-8" is cut to "c": both count as
        // English.
        return at >= 0 ? languages[at + 1] : code is "" or "c" or "posix" ? "English" : "Unknown";
    }
}
