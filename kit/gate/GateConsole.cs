/*
 * Run opens the town, the gate and the web services in this order, and then waits until the gate
 * has ended. Meanwhile a background thread reads what is typed and hands it to the town's console,
 * or to the gate when there is no town. Typed commands, signals and the end of an attached input
 * all end the server by disposing the gate. Only after that is the town disposed, which saves
 * everybody. What hinders the opening mostly becomes a NotationException with a hint for the
 * operator.
 */
using System.Net;
using System.Net.Sockets;
using Bay;
using Client.Content;
using Kestrix.Logging;
using Kit;

namespace Gate;

/// <summary>
/// The server in a terminal. It opens the parts, each with those before it: the game of the town, the gate through which players get there, and the web
/// services beside it. Then it does what is typed, until somebody ends it.
/// </summary>
sealed class GateConsole(GateOptions options) {
    readonly Traffic traffic = new(Console.Out) { Quiet = options.IsQuiet || options.IsBrief, IsBrief = options.IsBrief, HasDate = options.IsTown };

    /// <summary>
    /// One of the two alone isn't enough: a town with its own gate key but the common login secret
    /// counts as having none.
    /// </summary>
    static bool HasOwnKeys => GateKey.IsOwn && LoginTickets.HasOwnSecret;

    public int Run() {
        // Set before the town is opened, so that warnings from the opening come into the traffic
        // too.
        Log.SetLogger(new NoteLog(traffic, LogLevel.Warning));
        if (options.HasPracticeGame) PracticeGame.PrepareRecords();
        using HostedGame? town = options.IsTown ? OpenTown() : null;
        // With a town each given number goes to Mend, 0 too. Without one, 0 is passed over and 1
        // or more throws.
        if (options.Hotfix is { } hotfix && (town != null || hotfix > 0))
            TownConsole.Mend(town ?? throw new NotationException("Only a town tells its players of hotfixes"), hotfix, isNoted: false);
        // Before the gate opens its port, so that a town that is refused here has never listened.
        CheckKeys();
        GateServer gate = OpenGate(town);
        bool isWarned = false;
        using var signals = new EndSignals(gate.Dispose, Quit);         // before anybody can know that it is open
        using GateWeb? web = OpenWeb(gate);
        Greet(gate.Port);
        // Both take one trimmed line that isn't empty. What they throw is caught in ReadCommands.
        Action<string> run = town == null ? Practise : new TownConsole(gate, town, traffic, Quit).Do;
        // Reading blocks for as long as nobody types. In the background it neither holds up the
        // wait below nor keeps the process alive once Run has returned.
        new Thread(() => {
            ReadCommands(run);
            // The input has ended. Only an attached gate ends with it; another one runs on without
            // a keyboard.
            if (options.IsAttached) gate.Dispose();
        }) { IsBackground = true }.Start();
        gate.Ended.Task.Wait();
        // When Quit or a signal has ended the gate, this is a repeated call, so Dispose must bear
        // that.
        gate.Dispose();                                 // what was said is on the disk then
        // The gate goes first, so that players have no way in while the town saves. The town is
        // disposed here, ahead of its using, so that the note comes when that is done; the using
        // then disposes it again.
        if (town != null) {
            town.Dispose();
            traffic.Note("the town has ended, and everybody is saved");
        }
        return 0;

        // Ends at once without a town, or with one that can keep everything. While the town is
        // losing something, the first call only warns and sets isWarned, and the second one ends
        // it.
        void Quit() {
            if (town is not { IsLosing: true } || isWarned) gate.Dispose();
            else {
                isWarned = true;
                traffic.Answer(
                    "The town stays open, since there is no room for what players have done. Make some, or end it once more: then it looks for another place.");
            }
        }

        void Practise(string line) {
            if (line == "quit") Quit();
            else if (line == "help") traffic.Answer(Command.Help);
            else gate.Do(line);
        }
    }

    /// <summary>
    /// Only a town is refused. An unreleased one that is not for others may open with the common
    /// keys; a released one may not, whoever it is for.
    /// </summary>
    void CheckKeys() {
        if (options.IsTown && !HasOwnKeys && (options.IsForOthers || ProgramSettings.IsReleased)) throw new NotationException(
            $"The town opens for others only with keys of its own: everybody knows those that it has now, and could come in as anybody. Give it " +
            $"\"gate_private_key\" and \"login_secret\" in {ProgramSettings.FileName}, or " +
            (ProgramSettings.IsReleased ? "leave both out there: then it has those of the release." : "write \"listen\": \"local\" there."));
    }

    // Weather and doors are the operator's, who has them beside the settings, or those beside the people, or those that came with the server.
    HostedGame OpenTown() {
        string people = options.People!, storage = options.Storage ?? "";
        // The first place that has the file wins, and the others aren't looked at. A file that is
        // nowhere gives an empty text, but one that is there and can't be read throws.
        string Beside(string name) {
            string[] places = [ProgramSettings.Folder, Path.GetDirectoryName(people) ?? "", AppContext.BaseDirectory];
            return places.Select(place => Path.Combine(place, name)).FirstOrDefault(File.Exists) is { } file ? Read(file) : "";
        }
        try {
            var game = Town.Of(Read(people), weather: Beside("weather.txt"), doors: Beside("doors.txt"));
            return new HostedGame(game, storage, new NoteLog(traffic, LogLevel.Warning), traffic.Note, options.MostPlayers) {
                Emptied = () => traffic.Note("nobody is left in the town")
            };
        } catch (UnauthorizedAccessException e) {       // root has started it once, or has put a copy back
            throw new NotationException($"The town can't open: {e.Message} {ProgramSettings.HowToGive(Path.GetDirectoryName(Path.GetFullPath(storage))!)}");
        } catch (OutOfMemoryException) {
            throw new NotationException($"The town can't open: this machine, or what it lets the town have, has too little memory for {storage}. " +
                "The file is whole: leave it where it is, and give the town more memory.");
        } catch (Exception e) when (e is IOException or FormatException) {
            // The message alone tells which file is at fault: only one that ends with the path of
            // the storage gets the hint. A mistake in the people's file must not make the operator
            // take away what players have done. Whoever rewords the message for a damaged storage
            // has to keep the path at its end.
            bool isDamaged = e is FormatException && storage != "" && e.Message.EndsWith(storage, StringComparison.Ordinal);
            string hint = isDamaged ? ". This file is damaged: put a copy of it back, or take it away, and the town begins anew" : "";
            throw new NotationException($"The town can't open: {e.Message}{hint}");
        }
    }

    GateServer OpenGate(HostedGame? town) {
        string[]? people = options.IsTown ? [.. Folk.NamesIn(Read(options.People!))] : null;
        var accounts = new AccountBook(town) {
            TrustsNames = !options.IsForOthers, Bans = new(options.Beside(".banned")),
            Reserved = [TownConsole.Everyone, .. ChatServer.Names, ChatServer.Operator, .. people ?? []]
        };
        IGateGame? practice = options.HasPracticeGame
            ? new PracticeGame { World = options.Markers == "none" ? null : new MarkerWorld(options.Markers, 8) } : null;
        // It is 0 without a town, so that the number for Doorstep below comes down to
        // MostStrangers.
        int most = town == null ? 0 : options.MostPlayers;
        GateServer gate;
        try {
            Script? script = options.ScriptFile == null ? null : ReadScript(options.ScriptFile);
            gate = new GateServer(options.Port, options.Network, traffic, options.Address, options.Beside(".chat"), people) {
                Accounts = accounts, LetsPlayersPush = town == null, MostPlayers = most, Doorstep = new(PlayerLines.OfGame * most + GateServer.MostStrangers),
                Game = town ?? practice, Script = script
            };
        } catch (SocketException e) {
            // The hint names the place where the port can be changed: the setting when there is
            // one, else the option. SocketException is no IOException, so it needs this catch of
            // its own.
            throw new NotationException($"Port {options.Port} cannot be used: {e.Message}. " +
                (ServerSettings.Get("town_port") == null ? "Try --port." : $"\"town_port\" in {ProgramSettings.FileName} can be another one."));
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            throw new NotationException(e.Message);
        }
        // Both were there before the gate.
        accounts.Forgets = gate.Forget;
        // Without a town neither this nor the next assignment is carried out.
        town?.Guests.WhoIsGuest = accounts.WhoIsGuest;
        // Posted instead of called, so that Dismiss runs on the gate's loop, whatever thread frees
        // the player.
        town?.Freed = player => gate.Loop.Post(() => gate.Lines.Dismiss(player));
        return gate;
    }

    // The gate is of use without them, too; but a town that others shall reach isn't, since they sign in there.
    GateWeb? OpenWeb(GateServer gate) {
        // Decides what a failure means: a practice gate or a local town notes it and goes on with
        // null, which the using in Run accepts. A town for others doesn't open.
        bool isNeeded = options.IsTown && options.IsForOthers;
        try {
            var web = new GateWeb(options.Address, options.WebPort, options.Notices, traffic.Note, traffic.Detail, gate.Accounts, options.PagesPort) {
                GatePort = gate.Port, Lists = ServerSettings.GetPath("delivery_folder") ?? "delivery"
            };
            traffic.Note($"the web services (sign-in, notices) are on port {web.Port}");
            traffic.Note($"what happens in games can be read on this machine at {web.EventsPage}");
            return web;
        } catch (IOException e) when (!isNeeded) {
            traffic.Note($"there are no web services: {e.Message}. Try --web.");
            return null;
        } catch (IOException e) {
            throw new NotationException($"{e.Message}. Players sign in there, on the port after that of the town.");
        }
    }

    /// <summary>What whoever has opened it should know.</summary>
    void Greet(int port) {
        string reach = WebServer.ReachOf(options.Address);
        traffic.Note($"{(options.IsTown ? "the town" : "the practice gate")} listens on port {port}, {reach}; type help or quit");
        if (options.IsTown && ProgramSettings.IsReleased) traffic.Note($"settings.json and all that it names are in {ProgramSettings.Folder}");
        if (options.IsTown && options.Storage == null) traffic.Note("WARNING: nothing of what players do is kept. \"store\" or --store names a file for it");
        BadNetwork network = options.Network;
        // One of the four above zero is enough for the note; with all at zero there is nothing to
        // tell.
        if (network.Loss + network.Reorder + network.Bad + network.Delay.TotalSeconds > 0) traffic.Note($"the network: {network}");
        // CheckKeys has already refused a town in this state, so what gets this warning is a
        // practice gate.
        if (options.IsForOthers && !HasOwnKeys)
            traffic.Note("WARNING: others can reach this server, and everybody knows its key: they can come in as anybody. " +
                $"\"gate_private_key\" and \"login_secret\" in {ProgramSettings.FileName} are for keys of its own");
    }

    static Script ReadScript(string file) {
        string text = Read(file);
        try {
            return Script.Parse(text);
        } catch (NotationException e) {
            // Parse sees only the text, so the name of the file is put before its message here.
            throw new NotationException($"{file}, {e.Message}");
        }
    }

    /// <summary>
    /// Turns a file that is missing or locked into a NotationException, as the other failures of
    /// opening are told.
    /// </summary>
    public static string Read(string file) {
        try {
            return File.ReadAllText(file);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            throw new NotationException(e.Message);
        }
    }

    /// <summary>Without a keyboard, as in the background, the gate just runs on.</summary>
    void ReadCommands(Action<string> run) {
        foreach (string typed in Prompt.Lines()) {
            string line = typed.Trim();
            // With the output going to a file, what is typed wouldn't be seen there, so that
            // answers would stand without their commands.
            if (Console.IsOutputRedirected && line != "") traffic.Note($"somebody types: {line}");
            try {
                if (line != "") run(line);
            } catch (Exception e) {                     // whatever is typed, the town goes on
                // Caught for each line, so that the loop goes on to the next one. The innermost
                // exception has the actual reason when others are wrapped around it.
                traffic.Answer(e.GetBaseException().Message);
            }
        }
    }
}
