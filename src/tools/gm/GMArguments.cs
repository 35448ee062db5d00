using System.Globalization;

namespace Client.Tools;

/// <summary>What scripts hand to a command in a table, one by one. What doesn't fit throws, and the script is told.</summary>
static class GMArguments {
    /// <summary>The argument at a place, counted from 0.</summary>
    public static object? At(object?[]? arguments, int place) => arguments != null && place < arguments.Length ? arguments[place]
        : throw new ArgumentException($"Argument {place + 1} is missing: there are {arguments?.Length ?? 0}");

    public static string TextAt(object?[]? arguments, int place) =>
        At(arguments, place) is { } value ? Convert.ToString(value, CultureInfo.InvariantCulture) ?? "" : "";

    public static bool ToBool(object? value) => value switch {
        null => false,
        bool truth => truth,
        string text => bool.Parse(text),
        IConvertible number => number.ToDouble(CultureInfo.InvariantCulture) != 0,
        _ => throw new FormatException($"{value} is neither true nor false")
    };

    /// <summary>Rounded to the nearest, halves to the even one.</summary>
    public static int ToInt(object? value) => value switch {
        null => 0,
        string text => ParseInt(text),
        IConvertible number => Convert.ToInt32(number, CultureInfo.InvariantCulture),
        _ => throw new FormatException($"{value} is no number")
    };

    public static int ParseInt(string text) => int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int number)
        ? number : throw new FormatException($"\"{text}\" is no whole number");

    /// <summary>What somebody has typed as a value for a script: a truth, a number, or a text, which may stand between single quotes.</summary>
    public static object? FromText(object? typed) {
        if (typed is not string text) return typed;
        if (text is "true" or "false") return text == "true";
        if (double.TryParse(text, NumberStyles.Any, CultureInfo.InvariantCulture, out double number)) return number;
        return text.Length >= 2 && text[0] == '\'' && text[^1] == '\'' ? text[1..^1] : text;
    }
}
