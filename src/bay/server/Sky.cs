namespace Bay;

/// <summary>The hour of a town, and its weather. Both go on by themselves, the same for all who are there.</summary>
public sealed class Sky {
    /// <summary>Seconds of an hour.</summary>
    public const float Hour = 300;

    // What may follow; the same one twice is twice as likely.
    static readonly Dictionary<string, string[]> s_next = new() {
        ["clear"] = ["clear", "clear", "mist", "rain"],
        ["mist"] = ["clear", "clear", "rain"],
        ["rain"] = ["clear", "mist", "storm"],
        ["storm"] = ["rain", "clear"],
        ["snow"] = ["clear", "snow"],
    };

    float untilNext = 3 * Hour;

    public float Time { get; set; } = 18;
    public string Weather { get; private set; } = "clear";

    /// <summary>True when another weather begins.</summary>
    public bool Live(float seconds) {
        Time = (Time + seconds / Hour) % 24;
        untilNext -= seconds;
        if (untilNext > 0) return false;
        untilNext = (2 + Random.Shared.NextSingle() * 3) * Hour;
        string before = Weather;
        string[] next = s_next[before];
        Weather = next[Random.Shared.Next(next.Length)];
        return Weather != before;
    }
}
