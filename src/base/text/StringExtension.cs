using System.Diagnostics.CodeAnalysis;
using System.Globalization;
using System.Text.RegularExpressions;

namespace Vexmoor;

public static class StringExtension {
    public static bool IsNullOrEmpty([NotNullWhen(false)] this string? text) => string.IsNullOrEmpty(text);

    /// <summary>A text of nothing but white space; false for none.</summary>
    public static bool IsEmpty([NotNullWhen(true)] this string? text) => text != null && text.AsSpan().Trim().IsEmpty;

    public static bool EqualsIgnoreCase(this string? a, string? b) => string.Equals(a, b, StringComparison.CurrentCultureIgnoreCase);

    /// <summary>The name without the ending that copies of an object get.</summary>
    [return: NotNullIfNotNull(nameof(text))]
    public static string? TrimClone(this string? text) {
        const string suffix = "(Clone)";
        return text != null && text.EndsWith(suffix, StringComparison.Ordinal) ? text[..^suffix.Length] : text;
    }

    // ---- Regular expressions

    public static MatchCollection? RegMatches(this string? text, string pattern, RegexOptions options = RegexOptions.None) =>
        string.IsNullOrEmpty(text) ? null : Regex.Matches(text, pattern, options);

    public static Match? RegMatch(this string? text, string pattern, RegexOptions options = RegexOptions.None) =>
        string.IsNullOrEmpty(text) ? null : Regex.Match(text, pattern, options);

    public static string? RegReplace(this string? text, string pattern, string replacement, RegexOptions options = RegexOptions.None) =>
        RegReplace(text, new Regex(pattern, options), replacement);

    /// <summary>Replaces the text of the first match wherever it stands.</summary>
    public static string? RegReplace(this string? text, Regex? expression, string replacement) {
        if (string.IsNullOrEmpty(text) || expression == null) return text;
        string found = expression.Match(text).Value;
        return found.Length == 0 ? text : text.Replace(found, replacement);
    }

    public static string? RegReplace(this string? text, string pattern, Func<string, string>? replaceFunc, RegexOptions options = RegexOptions.None) =>
        string.IsNullOrEmpty(text) || replaceFunc == null ? text : RegReplace(text, new Regex(pattern, options), replaceFunc);

    /// <summary>Puts another text in the place of the first match, made from what it says.</summary>
    public static string? RegReplace(this string? text, Regex? expression, Func<string, string>? replaceFunc) {
        if (string.IsNullOrEmpty(text) || expression == null || replaceFunc == null) return text;
        string found = expression.Match(text).Value;
        return found.Length == 0 ? text : text.Replace(found, replaceFunc(found));
    }

    /// <summary>Replaces one capture group in every match; a match is dropped whole when there is no such group.</summary>
    public static string? RegReplaceGroup(this string? text, Regex? expression, string replacement, int groupIndex) {
        if (string.IsNullOrEmpty(text) || expression == null) return text;
        return expression.Replace(text, match => {
            if (groupIndex < 1 || groupIndex >= match.Groups.Count) return "";
            var group = match.Groups[groupIndex];
            if (!group.Success) return match.Value;
            int start = group.Index - match.Index;
            return match.Value[..start] + replacement + match.Value[(start + group.Length)..];
        });
    }

    public static bool HasChinese(this string? text) => text.AsSpan().ContainsAnyInRange('一', '龥');

    // ---- Formats and numbers

    /// <summary>Fills in the arguments; a bad format is logged and stays as it is.</summary>
    public static string? Fill(this string? format, params object?[] args) {
        if (string.IsNullOrEmpty(format)) return format;
        try {
            return string.Format(format, args);
        } catch (FormatException e) {
            GS_Debug.LogError(e.Message);
            return format;
        }
    }

    /// <summary>The whole number that the text holds, or 0.</summary>
    public static int ToInt(this string? text) =>
        int.TryParse(text.AsSpan().Trim(), NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int number) ? number : 0;

    /// <summary>Writes a date and time in another format and culture; an empty text when it cannot be read.</summary>
    public static string ToTimeString(this string? timeStr, string format, string culture) =>
        !string.IsNullOrEmpty(timeStr) && DateTime.TryParse(timeStr, out var time)
            ? time.ToString(format, CultureInfo.CreateSpecificCulture(culture))
            : "";

    // ---- Parts of a text

    public static string[]? SplitWithoutEmpty(this string? text, params char[] separators) =>
        string.IsNullOrEmpty(text) ? null : text.Split(separators, StringSplitOptions.RemoveEmptyEntries);

    /// <summary>What stands before the first marker.</summary>
    public static string? Before(this string? text, string? marker) {
        if (string.IsNullOrEmpty(text) || string.IsNullOrEmpty(marker)) return text;
        int at = text.IndexOf(marker, StringComparison.CurrentCulture);
        return at < 0 ? text : text[..at];
    }

    /// <summary>What stands behind the last marker.</summary>
    public static string? After(this string? text, string? marker) {
        if (string.IsNullOrEmpty(text) || string.IsNullOrEmpty(marker)) return text;
        int at = text.LastIndexOf(marker, StringComparison.CurrentCulture);
        return at < 0 ? text : text[(at + marker.Length)..];
    }

    /// <summary>The extension with its dot, in small letters.</summary>
    public static string GetExt(this string? name) => string.IsNullOrEmpty(name) ? "" : Path.GetExtension(name).ToLowerInvariant();

    public static string? Slash(this string? text) => text?.Replace('\\', '/');

    public static bool EndsWith(this string? text, IReadOnlyList<string>? suffixes, StringComparison comparison) {
        if (string.IsNullOrEmpty(text) || suffixes == null) return false;
        foreach (var suffix in suffixes)
            if (text.EndsWith(suffix, comparison)) return true;
        return false;
    }

    /// <summary>Replaces the first listed suffix that the text ends with.</summary>
    public static string? Replace(this string? text, IReadOnlyList<string>? suffixes, string replacement, StringComparison comparison) {
        if (string.IsNullOrEmpty(text) || suffixes == null) return text;
        foreach (var suffix in suffixes)
            if (text.EndsWith(suffix, comparison)) return text[..^suffix.Length] + replacement;
        return text;
    }
}
