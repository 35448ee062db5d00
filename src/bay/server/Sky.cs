namespace Bay;

/// <summary>
/// The time of day in a town, and its weather. Both go on by themselves, the same for all who are there. What may follow stands in a text like
/// content/people/weather.txt: a kind in each line, and indented below it "after" and the kinds that it may follow. Without one it stays clear.
/// </summary>
public sealed class Sky {
    /// <summary>Seconds of an hour, which make the length of a day.</summary>
    public const float Hour = 300;

    readonly List<string> kinds = [];
    readonly List<(string Before, string Kind)> turns = [];

    float untilNext = 3 * Hour;

    public Sky(string kindsOfWeather = "") {
        foreach (string line in kindsOfWeather.Split('\n')) {
            string[] words = line.Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries);
            if (words.Length == 0 || words[0][0] == '#') continue;
            if (!char.IsWhiteSpace(line[0])) kinds.Add(words[0]);
            else if (words[0] == "after" && kinds.Count > 0) turns.AddRange(words[1..].Select(before => (before, kinds[^1])));
        }
        if (kinds.Count > 0) Weather = kinds[0];
    }

    public float Time { get; set; } = 18;
    public string Weather { get; private set; } = "clear";

    /// <summary>True when another weather begins.</summary>
    public bool Live(float seconds) {
        Time = (Time + seconds / Hour) % 24;
        untilNext -= seconds;
        if (untilNext > 0) return false;
        untilNext = (2 + Random.Shared.NextSingle() * 3) * Hour;
        string before = Weather;
        var next = turns.FindAll(t => t.Before == before);
        if (next.Count > 0) Weather = next[Random.Shared.Next(next.Count)].Kind;
        else if (kinds.Count > 0) Weather = kinds[0];
        return Weather != before;
    }
}
