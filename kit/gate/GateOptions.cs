using System.Net;
using Kit;

namespace Gate;

/// <summary>How a gate is to be opened: as its command says, else as the server's settings do.</summary>
sealed record GateOptions {
    const int MostPossible = 100_000;                   // players

    public required int Port { get; init; }

    /// <summary>For whom it listens.</summary>
    public required IPAddress Address { get; init; }

    public required string? ScriptFile { get; init; }
    public required BadNetwork Network { get; init; }
    public required bool IsQuiet { get; init; }
    public required bool TellsCalls { get; init; }
    public required string Markers { get; init; }
    public required bool HasPracticeGame { get; init; }

    /// <summary>The file with the people of its town; none for a gate without one.</summary>
    public required string? People { get; init; }

    /// <summary>Where a town keeps what players do; nowhere without one.</summary>
    public required string? Storage { get; init; }

    public required int WebPort { get; init; }
    public required int PagesPort { get; init; }
    public required int MostPlayers { get; init; }
    public required string? Notices { get; init; }
    public required int? Hotfix { get; init; }

    /// <summary>Whether it ends with whoever has started it.</summary>
    public required bool IsAttached { get; init; }

    public bool IsForOthers => !IPAddress.IsLoopback(Address);

    /// <summary>Or else it is a practice gate.</summary>
    public bool IsTown => People != null;

    /// <summary>Whether its log is for the operator of a town, who doesn't want to know what each game asks.</summary>
    public bool IsBrief => IsTown && !TellsCalls;

    /// <summary>A file beside that storage.</summary>
    public string? Beside(string ending) => Storage == null ? null : WholeFile.PlaceOf(Storage + ending);

    public static GateOptions Read(Arguments arguments) {
        string? Setting(string option, string name) => arguments.Option(option) ?? ServerSettings.Get(name);
        int port = Ports.Port(Setting("--port", "town_port") ?? "20000", "for \"town_port\"");
        string? file = arguments.Option("--script");
        bool game = arguments.Flag("--game");
        string? people = arguments.Option("--town") ?? (game || file != null ? null : ServerSettings.GetPath("town"));
        int After(int ports) => port == 0 ? 0 : port + ports;
        var options = new GateOptions {
            Port = port, Address = WebServer.Listeners(Setting("--listen", "listen") ?? "local"), ScriptFile = file,
            Network = new BadNetwork {
                Loss = Typed.Share(arguments.Option("--loss") ?? "0"),
                Reorder = Typed.Share(arguments.Option("--reorder") ?? "0"),
                Bad = Typed.Share(arguments.Option("--bad") ?? "0"),
                Delay = Typed.Time(arguments.Option("--delay") ?? "0s")
            },
            IsQuiet = arguments.Flag("--quiet"), TellsCalls = arguments.Flag("--calls"), Markers = arguments.Option("--markers") ?? "LanternBoat",
            HasPracticeGame = game, People = people, Storage = arguments.Option("--store") ?? ServerSettings.GetPath("store"),
            PagesPort = Ports.Port(Setting("--pages", "pages_port") ?? $"{(people == null ? 0 : After(3))}",
                "for \"pages_port\", the third after that of the town"),
            WebPort = Ports.Port(arguments.Option("--web") ?? $"{After(1)}", "for accounts, the one after that of the town"),
            MostPlayers = int.TryParse(Setting("--most", "most_players") ?? "300", out int most) && most is >= 1 and <= MostPossible ? most
                : throw new NotationException($"--most, or \"most_players\" in the settings, is a number of players up to {MostPossible}"),
            Notices = arguments.Option("--notices") ?? ServerSettings.GetPath("notices"),
            Hotfix = Setting("--hotfix", "hotfix") is { } hotfix ? Typed.Number(hotfix) : null, IsAttached = arguments.Flag("--attached")
        };
        arguments.End();
        return options;
    }
}
