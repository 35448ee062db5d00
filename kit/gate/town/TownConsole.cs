using Bay;
using Client.Content;

namespace Gate;

/// <summary>What an operator can type while the town runs. Bad weather and faults are for practice gates.</summary>
sealed class TownConsole(GateServer gate, HostedGame town, Traffic traffic, Action quit) {
    /// <summary>In place of a name.</summary>
    public const string Everyone = "all";

    const string AnyName = "NAME", HotfixSetting = "hotfix";

    /// <summary>All of them. The help and the operators' page are made of this, and names are completed as it says.</summary>
    static readonly Entry[] commands = [
        new("who", "", """
            the names of all who are in the town, in brackets those of accounts that guests have, and in quotes
            what players call themselves in a game of your own
            """, static (desk, _) => desk.Count()),
        new("say", "TEXT", """
            everybody who is there reads it in the chat, such as "The town ends in five minutes, and is back at eight"
            """, static (desk, text) => desk.Say(text)),
        new("home", "sends a player home; she can come back", static (desk, name, player) => desk.SendHome(name, player)),
        new("home", Everyone, "sends all home, and lets nobody in until they have gone", static (desk, _) => desk.SendAllHome()),
        new("ban", """
            sends a player home, and lets her in no more. A guest can come back as another one: her address is
            in the log, for your firewall
            """, static (desk, name, player) => desk.Ban(name, player)),
        new("unban", "lets her in again", static (desk, name, player) => desk.Unban(name, player)),
        new("password", """
            gives an account another password, for whoever has lost hers, and tells you which. Without a terminal
            that stands in the file password.txt. Whoever has played by the old one is sent away
            """, static (desk, name, player) => desk.RenewPassword(name, player)),
        new("hotfix", "NUMBER", """
            everybody's game runs this script, also after a restart, until you say "hotfix 0". It is made and
            brought here like a patch, by: maker/delivery hotfix NUMBER SCRIPT.lua
            """, static (desk, number) => desk.Mend(number)),
        new("help", "", "tells all this", static (_, _) => Help),
        new("quit", "", "ends the town; everybody is saved", static (desk, _) => desk.Quit())
    ];

    /// <param name="Follows">What is typed behind it. Capitals stand for something, all else is typed as it is here.</param>
    /// <param name="Do">Has what was typed there, and gives the answer.</param>
    sealed record Entry(string Name, string Follows, string Help, Func<TownConsole, string, string> Do) {
        /// <summary>One about somebody, who is told by her name and by that of her player.</summary>
        public Entry(string name, string help, Func<TownConsole, string, string, string> about) : this(name, AnyName, help, (desk, typed) => {
            (string its, string player) = desk.Find(typed);
            return about(desk, its, player);
        }) { }

        public bool Takes(string typed) => Follows is not "" && char.IsUpper(Follows[0]) ? typed != "" : typed == Follows;
    }

    public static string Help => string.Join('\n', commands.Select(static one => {
        string start = $"  {one.Name + " " + one.Follows,-15}  ";
        return start + one.Help.ReplaceLineEndings("\n" + new string(' ', start.Length));
    }));

    /// <summary>Throws a <see cref="NotationException"/> that says why it can't be done.</summary>
    public void Do(string line) {
        (string name, string rest) = Typed.Split(line);
        // "home all" fits twice, and says itself which it is.
        Entry command = commands.Where(one => one.Name == name && one.Takes(rest)).MaxBy(one => one.Follows == rest)
            ?? throw new NotationException($"'{line}' is not understood. There are:\n{Help}");
        if (command.Do(this, rest) is { Length: > 0 } answer) traffic.Answer(answer);
    }

    /// <summary>
    /// Whose name that is, however it was typed, and who is played by it: an account may be that of a player with another name. It stays as it is when nobody
    /// has one like it.
    /// </summary>
    (string Name, string Player) Find(string typed) {
        HashSet<string> names = [.. gate.Accounts.Names, .. gate.Accounts.Bans.Names, .. town.Known().Result, .. town.Players().Result];
        string[] faces = Faces.Of(typed), found = names.Contains(typed) ? [typed] : [.. names.Where(name => Faces.Of(name).Intersect(faces).Any())];
        if (found.Length > 1) throw new NotationException($"Which one is meant: {string.Join(", ", found)}?");
        string name = found.FirstOrDefault(typed);
        return (name, gate.Accounts.PlayerOf(name));
    }

    string Count() {
        Dictionary<string, string> called = town.Called().Result;
        string[] players = [.. town.Players().Result.Select(player => WithAccounts(player) + (called.ContainsKey(player) ? $" \"{called[player]}\"" : ""))];
        return players.Length == 0 ? "Nobody is in the town." : $"{players.Length} in the town: {string.Join(", ", players)}";
    }

    string WithAccounts(string player) {
        (string Name, int)[] accounts = gate.Accounts.Bound(player);
        return accounts.Length == 0 ? player : $"{player} ({string.Join(", ", accounts.Select(static one => one.Name))})";
    }

    string Say(string text) {
        gate.Loop.Post(() => gate.Services.Announce(text));
        return "All who are there read it.";
    }

    string SendHome(string name, string player) =>
        town.SendHome(player).Result ? $"{name} goes home." : $"Nobody called {name} is in the town. Type who.";

    string SendAllHome() {
        town.SendAllHome();
        return "All go home, and nobody comes in until they have gone.";
    }

    string Ban(string name, string player) {
        if (!gate.Accounts.Has(name) && !town.Knows(name).Result) throw new NotationException($"Nobody called {name} has been here. Type who.");
        string answer = SetBan(name, player, true);
        Expel(player);
        return answer;
    }

    // Where the name itself is on the list, it was banned before it became an account of another player.
    string Unban(string name, string player) => SetBan(name, gate.Accounts.Bans.Has(player) ? player : name, false);

    /// <summary>It counts at once, also when it can't be noted.</summary>
    string SetBan(string name, string player, bool isBanned) {
        string outcome = isBanned ? $"{name} is banned" : $"{name} can come in again";
        try {
            return gate.Accounts.Bans.Set(player, isBanned) || isBanned ? $"{outcome}." : $"{name} is not banned.";
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            return $"{outcome} until the town ends. It can't be noted for later, so say it again then: {e.Message}";
        }
    }

    string RenewPassword(string name, string player) {
        string password = gate.Accounts.Renew(name).GetAwaiter().GetResult() ?? throw new NotationException($"{name} has no account.");
        Expel(player);                                                   // whoever is in by the old one
        return $"The password of {name} is now {(Console.IsOutputRedirected ? "in " + Hide(password) : password)}";
    }

    void Expel(string player) {
        _ = town.Expel(player);
        gate.HangUp(player);
    }

    /// <summary>A log is read by others, too.</summary>
    static string Hide(string password) {
        const string name = "password.txt";
        File.WriteAllText(Path.Combine(ProgramSettings.Folder, name), password + "\n");
        return name;
    }

    string Mend(string typed) {
        int number = Typed.Number(typed);
        if (number > 0 && !IsThere(number)) throw new NotationException(
            $"There is no hotfix {number} here: \"delivery hotfix {number} SCRIPT.lua\" makes it, and \"delivery take\" brings it");
        Mend(town, number, isNoted: true);
        string later = ServerSettings.Get(HotfixSetting) is not { } set || set == typed ? ", also after a restart"
            : $". After a restart it is {set} again, as \"{HotfixSetting}\" in {ProgramSettings.FileName} says";
        return number == 0 ? $"No game gets a hotfix any more{later}." : $"All games ask the server of patches for hotfix {number}{later}.";
    }

    public static void Mend(HostedGame town, int hotfix, bool isNoted) =>
        town.Do(server => server.GetEntity<Town>(nameof(Town))!.Mend(hotfix, isNoted));

    /// <summary>Where games look for it. Nobody knows what another machine has.</summary>
    static bool IsThere(int hotfix) =>
        ServerSettings.Get("content_server") != null || ServerSettings.GetPath("delivery_folder") is not { } folder || !Directory.Exists(folder)
            || Directory.GetDirectories(folder, $"{hotfix}", SearchOption.AllDirectories).Any(static one => File.Exists(Path.Combine(one, "hotfix.lua")));

    string Quit() {
        quit();
        return "";
    }
}
