using System.Globalization;
using System.Net;
using Client.Content;
using Engine;

namespace Client.Net;

/// <summary>
/// Where the game's world is. The build's settings say it with "town_server"; a program may say something else before the game begins. Without an
/// address it runs in this process.
/// </summary>
public static class WorldServer {
    const string UsualPort = "20000", Setting = "town_server";

    static PlayerSeat? seat;
    static string? name, said;

    /// <summary>As host:port, also where only the host was said.</summary>
    public static string? Address {
        get => said ?? WithPort(LauncherConfig.GetBuildConfig(Setting));
        set => said = WithPort(value);
    }

    /// <summary>Another one for a while, with a player of that name. The answer leads back.</summary>
    internal static Action Visit(string address, string player) {
        var before = (said, name);
        (Address, Player) = (address, player);
        return () => (said, name) = before;
    }

    static string? WithPort(string? address) =>
        string.IsNullOrEmpty(address) ? null : LauncherConfig.Split(address) is var (host, port) ? $"{host}:{port ?? UsualPort}" : address;

    /// <summary>
    /// Whether the game's own settings name that server: then no list of game servers shuts it out. The delivery network has no say in it.
    /// </summary>
    internal static bool IsOwn(string host, int port) {
        return IsAt(said ?? WithPort(LauncherConfig.GetOwnBuildConfig(Setting))) || IsAt(LauncherConfig.GetOwnBuildConfig("chat_server"));

        bool IsAt(string? server) => server != null && LauncherConfig.Split(server) is var (itsName, itsPort)
            && itsName.Trim('[', ']').Equals(host, StringComparison.OrdinalIgnoreCase) && itsPort == port.ToString(CultureInfo.InvariantCulture);
    }

    /// <summary>Whether an address is on this machine.</summary>
    public static bool IsHere(string address) {
        string host = LauncherConfig.Split(address).Host.Trim('[', ']');
        return host == "localhost" || IPAddress.TryParse(host, out var ip) && IPAddress.IsLoopback(ip);
    }

    /// <summary>
    /// Who plays here, for settings of her own: the name that somebody has given, or else the seat of this game. Others see the name that the server gives.
    /// </summary>
    [System.Diagnostics.CodeAnalysis.AllowNull] public static string Player {
        get => name ?? Seat.Of("player");
        set => name = value;
    }

    /// <summary>By which name she asks to come in; none, and she comes with a ticket, which says who she is.</summary>
    internal static string? GivenName => name;

    /// <summary>Each game that runs on this machine is a player of its own, and the same one the next time.</summary>
    internal static PlayerSeat Seat => seat ??= new(Folders.Persistent);
}
