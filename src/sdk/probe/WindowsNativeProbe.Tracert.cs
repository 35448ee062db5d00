/*
 * Turns one line of trace output into a TraceHop, and times back into text. ProcessTracertLine
 * takes the leading number, reads the times from the rest, then blanks them out and looks for the
 * address in what remains.
 */
using System.Globalization;
using System.Text.RegularExpressions;

namespace ZkNetProbe;

// Reads the lines of the tool that follows the way to a host.
public sealed partial class WindowsNativeProbe {
    const int Lost = -1;

    [GeneratedRegex(@"^\s*(\d+)\s+")] private static partial Regex Number { get; }
    /// <summary>
    /// A star matches without filling group 1, so parsing it fails and yields Lost; "&lt;1 ms"
    /// yields 1.
    /// </summary>
    [GeneratedRegex(@"<?(\d+)\s*(?:ms|毫秒)|\*", RegexOptions.IgnoreCase)] private static partial Regex Time { get; }
    [GeneratedRegex(@"(?<=\[)\d{1,3}(\.\d{1,3}){3}(?=\])")] private static partial Regex Bracketed { get; }
    [GeneratedRegex(@"\b\d{1,3}(\.\d{1,3}){3}\b")] private static partial Regex Plain { get; }

    /// <summary>A step of the way; none when the line is another one.</summary>
    public static TraceHop? ProcessTracertLine(string line, ref int currentHop) {
        // currentHop changes only when a step is found.
        if (Number.Match(line) is not { Success: true } number
            || !int.TryParse(number.Groups[1].ValueSpan, NumberStyles.None, CultureInfo.InvariantCulture, out int hop)) return null;
        currentHop = hop;
        string rest = line[number.Length..];
        List<long> times = [.. Time.Matches(rest).Select(static time =>
            long.TryParse(time.Groups[1].ValueSpan, NumberStyles.None, CultureInfo.InvariantCulture, out long value) ? value : Lost)];
        long[] answered = [.. times.Where(static time => time > 0)];
        // A line without any times is not counted as lost.
        bool isLost = times.Count > 0 && times.TrueForAll(static time => time == Lost);
        string place = Time.Replace(rest, " ").Trim();
        var address = Bracketed.Match(place) is { Success: true } found ? found : Plain.Match(place);
        // Times of 1, 4 and a star give a mean of 2, as 2.5 is cut. A bracketed address wins over
        // a plain one, and a place with neither is kept as text.
        return new() {
            hop_number = hop, round_trip_times = times, is_timeout = isLost, round_trip_time = answered.Length == 0 ? Lost : (long)answered.Average(),
            address = isLost || place is "" or "." ? "*" : address.Success ? address.Value : place
        };
    }

    public static string FormatTimeValue(long timeValue) => timeValue == Lost ? "*" : string.Create(CultureInfo.InvariantCulture, $"{timeValue}ms");
    public static string FormatTimeValues(IEnumerable<long> timeValues) => string.Join(", ", timeValues.Select(FormatTimeValue));
}
