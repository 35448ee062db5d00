using System.Globalization;
using System.Numerics;
using Kestrix.Logging;

namespace Bay;

/// <summary>
/// One of the town's people, as a line of text: who it is, where it looks when it has nothing to do, how fast it walks, and its places, up
/// and down: "sailor 90 1.1 -21 1.2 2.2 > 4.5 1.2 1.7". With a | between them they are errands: it goes to one after another as it likes, and finds
/// its ways. What follows a # is for readers; indented lines below it are for those who show the town, but for the mount that it may have among its clothes.
/// </summary>
public sealed record Folk(string Who, float Face, float Speed, IReadOnlyList<Vector3> Way, bool HasErrands = false) {
    const string Sight = "sight ";
    const float UsualSight = 40;

    /// <summary>Which of those of a kind it is, in the order of their lines, from 1.</summary>
    public int Which { get; init; } = 1;

    /// <summary>It needs more room before it than whoever walks.</summary>
    public bool Rides { get; init; }

    /// <summary>A line that can't be read is told in the log, and nobody comes for it.</summary>
    public static List<Folk> ReadAll(string text) {
        List<Folk> all = [];
        int number = 0;
        bool isRead = false;
        foreach (string line in text.Split('\n')) {
            number++;
            string told = line.Split('#')[0].Trim();
            if (line.StartsWith(' ') || line.StartsWith('\t')) {
                if (isRead && told.StartsWith("wears ", StringComparison.Ordinal) && told.Contains(" mount ")) all[^1] = all[^1] with { Rides = true };
                continue;
            }
            if (told == "" || told.StartsWith(Sight, StringComparison.Ordinal)) continue;
            isRead = false;
            try {
                Folk one = Read(told);
                all.Add(one with { Which = 1 + all.Count(other => other.Who == one.Who) });
                isRead = true;
            } catch (FormatException e) {
                Log.Error($"one of the town's people is missing, in line {number}: {e.Message}");
            }
        }
        return all;
    }

    /// <summary>From how many metres all there see each other, as a line such as "sight 140" says.</summary>
    public static float SightIn(string text) {
        string? line = text.Split('\n').LastOrDefault(static line => line.StartsWith(Sight, StringComparison.Ordinal))?.Split('#')[0].Trim();
        if (line == null) return UsualSight;
        if (float.TryParse(line[Sight.Length..], CultureInfo.InvariantCulture, out float metres) && metres > 0 && float.IsFinite(metres)) return metres;
        Log.Error($"\"{line}\" doesn't say from how many metres people are seen: it is {UsualSight}");
        return UsualSight;
    }

    /// <summary>What games call these people, and what players do: each of several has a name of its own, in both languages.</summary>
    public static IEnumerable<string> NamesIn(string text) => text.Split('\n').SelectMany(static line => line switch {
        [var first, ..] when char.IsLetter(first) => [line.Split(' ')[0]],
        _ when line.Trim().StartsWith("name ", StringComparison.Ordinal) =>
            line.Trim()["name ".Length..].Split('|').SelectMany(static called => called.Split(',', '，')[0].Split('/')).Select(static name => name.Trim()),
        _ => Array.Empty<string>()
    });

    static Folk Read(string line) {
        string[] places = line.Split('>', '|'), first = places[0].Split(' ', 4, StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);
        if (first.Length < 4) throw new FormatException($"\"{line}\" names no place: who, where it looks, how fast it walks, x y z");
        places[0] = first[3];
        return new Folk(first[0], Number(first[1], line), Number(first[2], line), [.. places.Select(place => Place(place, line))], line.Contains('|'));
    }

    static Vector3 Place(string text, string line) => text.Split(' ', StringSplitOptions.RemoveEmptyEntries) is [string x, string y, string z]
        ? new Vector3(Number(x, line), Number(y, line), Number(z, line))
        : throw new FormatException($"\"{text.Trim()}\" in \"{line}\" is no place of the form x y z");

    static float Number(string text, string line) =>
        float.TryParse(text, CultureInfo.InvariantCulture, out float number) && float.IsFinite(number)
            ? number
            : throw new FormatException($"\"{text}\" in \"{line}\" is no number");
}
