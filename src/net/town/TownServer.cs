namespace Client.Net;

/// <summary>Where the town is. Set before the game begins; without an address it runs in this process.</summary>
public static class TownServer {
    /// <summary>As host:port.</summary>
    public static string? Address { get; set; }

    /// <summary>Who plays there.</summary>
    public static string Player { get; set; } = "player";
}
