namespace Kestrix.GameHost.AOI;

/// <summary>How often a host looks who sees whom, in milliseconds. Set before spaces and entities are made.</summary>
public static class AOIConfig {
    /// <summary>How often a space applies the moves that wait.</summary>
    public static double EventDispatchInteval { get; set; } = 50;

    /// <summary>How often a pull watcher reads what the entities in its view have published.</summary>
    public static double WatcherUpdateInterval { get; set; } = 50;

    /// <summary>How often a pull collector drops what all have read.</summary>
    public static double PullUpdateInterval { get; set; } = 50;

    /// <summary>How long the moves of an entity wait, to be applied as one. With 0 each takes effect at once.</summary>
    public static long UpdatePositionInterval { get; set; }
}
