using Client.Base;

namespace Zk;

/// <summary>The languages that the platform's services speak.</summary>
public static class LangCode {
    public static readonly string Chinese = "zh-cn", TraditianlChinese = "zh-tw", English = "en", Korean = "ko", Japanese = "ja",
        Thailand = "th", Indonesian = "in", Portuguese = "pt",
        Russian = "ru", Spanish = "es", Vietnamese = "vi", German = "de", French = "fr";

    /// <summary>The code for "ChineseSimplified" or "german". A game's own language without one goes by its name; all others are English.</summary>
    public static string Of(string language) => language.ToLowerInvariant() switch {
        "english" => English,
        "chinesesimplified" => Chinese,
        "chinesetraditional" => TraditianlChinese,
        "korean" => Korean,
        "japanese" => Japanese,
        "thai" => Thailand,
        "indonesian" => Indonesian,
        "portuguese" => Portuguese,
        "russian" => Russian,
        "spanish" => Spanish,
        "vietnamese" => Vietnamese,
        "german" => German,
        "french" => French,
        var own => StartWords.Has(own) ? own : English
    };
}
