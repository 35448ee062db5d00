/*
 * Turns a command line into an exit code. Commands that make something go to Making.Run and return
 * from there, while "serve" or the path of a built game goes on to a server that runs until a
 * signal or the end of its input stops it. Settings are read before a port, folder or key is
 * looked up, since each may come from there. Failures travel as exceptions to the one catch at the
 * bottom, which prints the message and gives 2.
 */
using System.Globalization;
using System.Net;
using System.Security.Cryptography;
using Client.Content;
using Delivery;
using Kit;

const string serving = """
    delivery serve FOLDER [--port 8123] [--listen any] [--fault KIND] [--speed N] [--attached]

      --listen   for whom: "local" is this machine alone, as without it, "any" is everybody. Others come over https, and their games
                 know the server by its key, or by the one that patches are signed with (--key)
      --fault    every answer goes wrong: NotFound, ShortBody, WholeFile, Silence, SilentBody, Trickle, WrongBytes, WrongRange or Endless
      --speed    bytes a second for each answer, to see how a game fares with a slow line
      --attached ends with its input, for programs that start it

    delivery VFS [--folder FOLDER]             offers every file of a built game, for games that miss some; VFS.delivery without a folder

    A game of this machine fetches from here when the file "settings.json" beside it says
    { "content_server": "http://127.0.0.1:8123" }
    With "FirstDownloadDynamicRes": "1" in there, packages from 100 on come while one plays, and not before.
    """;

Engine.Log.PrintsInfo = false;                          // what it has done it says itself
var words = new Arguments(args);
try {
    // A call without arguments gets the help and 2, --help gets it with 0. Broken settings can't
    // prevent either, as they are read only afterwards.
    if (args.Length == 0 || words.Flag("--help")) {
        Console.WriteLine(ProgramSettings.IsReleased ? Making.Help : $"{Making.Help}\n\n{Making.MoreHelp}\n\n{serving}");
        return args.Length == 0 ? 2 : 0;
    }
    ProgramSettings.Read(ProgramSettings.Folder);       // without those that it is to have it would offer something else, to others
    // The command must be the first argument: with an option before it, "patch" would be taken
    // below for the folder of a game.
    if (args[0] is "open" or "take" or "new-key" or "patch" or "servers" or "hotfix" or "code" or "older" or "lighten") return Making.Run(words.Word()!, words);
    int port = Number("port", words.Option("--port") ?? LauncherConfig.GetBuildConfig("delivery_port", "8123"), ushort.MaxValue);
    var fault = words.Option("--fault") is not { } kind ? DeliveryFault.None
        : Enum.TryParse(kind, ignoreCase: true, out DeliveryFault known) ? known
        : throw new FormatException($"There is no fault {kind}");
    int speed = Number("speed", words.Option("--speed") ?? "0");
    IPAddress listeners = WebServer.Listeners(words.Option("--listen") ?? LauncherConfig.GetBuildConfig("listen", "local"));
    using var certificate = Making.Certificate(words, listeners);           // games look for the patches of their town over https, also on this machine
    bool isAttached = words.Flag("--attached");
    string region = words.Option("--region") ?? "na";
    string[]? reachedBy = Making.ServersIn(words);
    string? folder = words.Option("--folder"), named = words.Word();
    if (named == "serve") folder = words.Word() ?? Making.UsualFolder;
    words.End();
    if (named != "serve") {
        if (!Directory.Exists(named)) throw new FormatException($"There is no folder {named}");
        // Without the trimming, "game/VFS/" would give "game/VFS/.delivery", inside the game, and
        // not "game/VFS.delivery" beside it.
        var content = new DeliveryFolder(folder ??= Path.TrimEndingDirectorySeparator(named) + ".delivery");
        content.AddGame(named);
        content.Write();
    }
    // Feeds from earlier runs get the addresses of this start before a request can be answered.
    // Without addresses they point to their own place.
    new DeliveryTree(folder!, region) { Servers = reachedBy ?? [] }.Move();
    using var server = Open();
    var log = new ServerLog(Console.Out);
    var requests = new LineLimit(20);                   // anybody can ask for anything, as often as he likes
    server.Served += line => requests.Note(log.WriteLine, $"{ServerLog.Date}  {line}");
    if (fault != DeliveryFault.None) server.Misbehave(fault);
    if (!Directory.Exists(folder)) log.WriteLine($"There is no folder {folder} yet: games find nothing here until \"delivery patch\" has made it");
    log.WriteLine($"{ServerLog.Date}  port {new Uri(server.Address).Port} serves {folder} {WebServer.ReachOf(listeners)}; Ctrl+C ends it");
    var end = new ManualResetEventSlim();
    using var signals = new EndSignals(end.Set);
    // The loop only waits for the input to end. As a background thread it can't keep the process
    // alive when a signal came first.
    if (isAttached) new Thread(() => { foreach (string _ in Prompt.Lines()) { } end.Set(); }) { IsBackground = true }.Start();
    end.Wait();
    return 0;

    DeliveryServer Open() {
        try {
            return new(folder!, port, listeners, certificate) { Speed = speed };
        } catch (IOException e) {
            // It stays an IOException, so that the catch below prints it outside a release, too.
            throw new IOException($"{e.Message}. \"delivery_port\" in {ProgramSettings.FileName} can be another one", e);
        }
    }
} catch (Exception e) when (ProgramSettings.IsReleased                  // where it was is for makers
    || e is FormatException or IOException or InvalidDataException or UnauthorizedAccessException or CryptographicException) {
    // A release shows just the message of any exception; otherwise kinds other than the five
    // listed pass through with their stack trace.
    Engine.ErrorOutput.WriteLine(e.Message);
    return 2;
}

// NumberStyles.None refuses signs, blanks and separators, so "-1" fails like 65536 does for a
// port; 0 passes.
static int Number(string what, string text, int most = int.MaxValue) =>
    int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out int number) && number <= most ? number
        : throw new FormatException($"'{text}' is no {what}: write a number up to {most}");
