namespace Zk;

/// <summary>The languages that the platform's services speak.</summary>
public static class LangCode {
    public static readonly string Chinese = "zh-cn", TraditianlChinese = "zh-tw", English = "en", Korean = "ko", Japanese = "ja",
        Thailand = "th", Indonesian = "in", Portuguese = "pt",
        Russian = "ru", Spanish = "es", Vietnamese = "vi", German = "de", French = "fr";

    /// <summary>The code for a language that the engine names "ChineseSimplified" or "German"; English where there is none.</summary>
    public static string Of(string language) => language switch {
        "ChineseSimplified" => Chinese,
        "ChineseTraditional" => TraditianlChinese,
        "Korean" => Korean,
        "Japanese" => Japanese,
        "Thai" => Thailand,
        "Indonesian" => Indonesian,
        "Portuguese" => Portuguese,
        "Russian" => Russian,
        "Spanish" => Spanish,
        "Vietnamese" => Vietnamese,
        "German" => German,
        "French" => French,
        _ => English
    };
}
