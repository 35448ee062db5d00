using System.Diagnostics.CodeAnalysis;
using System.Globalization;
using System.Text.Json.Nodes;

namespace Zk;

/// <summary>Texts of settings and of requests.</summary>
public static class StringUtils {
    /// <summary>A host without blanks around it, without its scheme, and without a slash at the end. A blank text stays as it is.</summary>
    [return: NotNullIfNotNull(nameof(input))]
    public static string? NormalizeHost(string? input) {
        if (string.IsNullOrWhiteSpace(input)) return input;
        string host = input.Trim();
        foreach (string scheme in (ReadOnlySpan<string>)["http://", "https://"])
            if (host.StartsWith(scheme, StringComparison.OrdinalIgnoreCase)) { host = host[scheme.Length..]; break; }
        return host.TrimEnd('/');
    }

    /// <summary>Takes the value of the key, unless it is missing or empty.</summary>
    public static void TryUpdateConfigValue(Dictionary<string, object?> configParam, string key, ref string? field) {
        if (Text(configParam.GetValueOrDefault(key)) is { Length: > 0 } text) field = text;
    }

    /// <summary>The same for a host, which must not be blank.</summary>
    public static void TryUpdateHostValue(Dictionary<string, object?> configParam, string key, ref string? field) {
        if (Text(configParam.GetValueOrDefault(key)) is { } text && !string.IsNullOrWhiteSpace(text)) field = NormalizeHost(text);
    }

    /// <summary>All values as texts: "true" and "false", numbers with a decimal point, and nothing as the empty text.</summary>
    public static Dictionary<string, string> ConvertDictionary(Dictionary<string, object?> param) =>
        param.ToDictionary(static p => p.Key, static p => p.Value is bool flag ? flag ? "true" : "false" : Text(p.Value) ?? "");

    /// <summary>The same letters; the empty text for none.</summary>
    public static string UnicodeToUtf8(string? unicode) => unicode ?? "";

    /// <summary>Always the empty text: whoever shapes answers of the servers relies on it.</summary>
    public static string TryGetString(JsonObject? obj, string key) => "";

    static string? Text(object? value) => value == null ? null : Convert.ToString(value, CultureInfo.InvariantCulture);
}
