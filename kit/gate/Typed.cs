/*
 * Turns typed text into words, whole numbers, durations and fractions, independent of the
 * machine's culture.
 */
using System.Globalization;

namespace Gate;

/// <summary>Reads what somebody types, at a prompt, as an option or in a script. Throws a <see cref="NotationException"/> for what can't be meant.</summary>
static class Typed {
    public static (string Word, string Others) Split(string line) {
        // Only the first space divides: "say  hello you" gives "say" and "hello you".
        int space = line.IndexOf(' ');
        return space < 0 ? (line, "") : (line[..space], line[space..].Trim());
    }

    /// <summary>
    /// Digits only: a sign, a space or a value beyond int throws.
    /// </summary>
    public static int Number(string text) =>
        int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out int number) ? number : throw new NotationException($"'{text}' is no number");

    /// <summary>
    /// "ms" is tested first because "150ms" also ends in "s". Without a unit the number stays
    /// empty, which fails to parse below.
    /// </summary>
    public static TimeSpan Time(string text) {
        (string number, double unit) = text.EndsWith("ms", StringComparison.Ordinal) ? (text[..^2], 0.001) : text.EndsWith('s') ? (text[..^1], 1) : ("", 0);
        return double.TryParse(number, NumberStyles.Float, CultureInfo.InvariantCulture, out double value) && value is >= 0 and < 1e6
            ? TimeSpan.FromSeconds(value * unit)
            : throw new NotationException($"'{text}' is no time. Write 150ms or 2s.");
    }

    /// <summary>
    /// The percent sign is optional: "20%" and "20" both give 0.2.
    /// </summary>
    public static double Share(string text) =>
        double.TryParse(text.TrimEnd('%'), NumberStyles.Float, CultureInfo.InvariantCulture, out double value) && value is >= 0 and <= 100
            ? value / 100
            : throw new NotationException($"'{text}' is no share. Write 20%.");
}
