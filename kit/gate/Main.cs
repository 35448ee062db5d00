/*
 * Chooses by the first word of the command line what the program does, and hands back an exit
 * code. Session, connect, crowd and compare get the words after their name; the printing modes
 * write one text and are done; whatever matches no name, also an empty command line, becomes
 * options for GateConsole with the first word still among them. The modes run inside one try, so a
 * failure in reading the options and one in the middle of a run end in the same catch.
 */
using Client.Content;
using Gate;
using Kit;

// Each arm of the switch is an int, and that int is the exit code of the process. A new mode
// therefore needs a method that returns one, or Print around its text.
try {
    // Without words FirstOrDefault gives null, which fits no name and falls to the last arm; so
    // args[1..] is reached only when there is a first word. "--port 20001" and a misspelt "sesion"
    // fall there too. ElementAtOrDefault(1) is null when the second word is missing: "key" then
    // prints PublicPem, "new-key" takes 2048 as for any word but "patches", and "signature" throws
    // a FormatException, which the catch below turns into its message and exit code 2. The names
    // must match in case.
    return args.FirstOrDefault() switch {
        "session" => SessionConsole.Run(new Arguments(args[1..])),
        "connect" => ClientConsole.Run(new Arguments(args[1..])),
        "crowd" => CrowdConsole.Run(new Arguments(args[1..])),
        "compare" => CrowdConsole.Compare(new Arguments(args[1..])),
        "key" => Print(args.ElementAtOrDefault(1) is { } file ? GateKey.PublicHalfOf(file) : GateKey.PublicPem),
        "new-key" => Print(GateKey.Make(args.ElementAtOrDefault(1) == "patches" ? 3072 : 2048)),
        "commands" => Print(TownConsole.Help),
        "signature" => Print(Convert.ToBase64String(LoginTickets.Issue(args.ElementAtOrDefault(1) ?? throw new FormatException("Whose signature?")))),
        "help" or "--help" or "-h" => PrintHelp(),
        _ => new GateConsole(GateOptions.Read(new Arguments(args))).Run(),
    };
} catch (Exception e) when (ProgramSettings.IsReleased                  // where it was is for makers
    || e is FormatException or IOException or UnauthorizedAccessException) {
    // In a released program this is reached for any exception. Otherwise only the three listed
    // kinds and those derived from them come here, such as a FileNotFoundException, which is an
    // IOException; the rest stay unhandled, so that the runtime shows their stack. Only the
    // message is written, so it has to make sense without type or place.
    ErrorOutput.WriteLine(e.Message);
    // Differs from the 0 of Print and PrintHelp, so that a calling script can tell the failure.
    return 2;
}

// The text is worked out before the call, so when a key can't be read or made, nothing has been
// printed yet and the catch has the last word.
static int Print(string text) {
    // Standard output, so that a key or a signature can be redirected into a file.
    Console.WriteLine(text);
    return 0;
}

// In both texts a single brace opens a value to be filled in, while quotation marks and the dollar
// sign of $rid stand for themselves. The indentation of the closing quotes is cut from each line,
// so no line of text may begin further left than they do.
static int PrintHelp() {
    // The setting decides, not the words given: the same program explains itself as a town or as a
    // practice gate.
    if (ServerSettings.Get("town") != null) {
        // The commands come from TownConsole.Help, which "commands" prints too, so the two can't
        // drift apart. The words and options above them are plain text and must be kept in step
        // with the switch by hand.
        Console.WriteLine($"""
            The town where players meet. Start it without any words; what it needs stands in {ProgramSettings.FileName},
            and README.txt explains it.

              town                     opens it, until somebody types quit, or it gets Ctrl+C or SIGTERM; everybody is saved
              town --calls             the same, and says everything that its players' games ask
              town new-key [patches]   prints a new private key, for "gate_private_key" or "patch_private_key"
              town key                 prints the public half of the town's key, which games need as "gate_key"

            While it runs it takes these commands:
            {TownConsole.Help}
            """);
        return 0;
    }
    // Only the commands of the client and of the gate are filled in, from ClientConsole and
    // Command. Modes, options and defaults such as port 20000 are written out, so whoever changes
    // one elsewhere has to change it here as well.
    Console.WriteLine($"""
        Beside a "settings.json" that names a town, this is the server of that town: start it without any words.

        Otherwise it is a practice gate. It plays the server's side of the gate protocol, so that a client can be
        built and tried without a server. Use two terminals:

          gate                         listens on port 20000 over TCP and KCP, lets everybody in,
                                       and sends each message back
          gate connect                 a small client that gets in and waits for commands

        Or see a whole session of a game's client, explained step by step:
          gate session [FILE]          login, account, avatar, messages, a dead gate, KCP, kick-out;
                                       see first.session for the steps (--kcp, --log)

        Gate
          --port NUMBER                another port
          --listen ADDRESS             for whom: local is this machine alone, as without it, any is everybody
          --script FILE                answers as the file says; see below and hello.gate
          --loss SHARE                 datagrams that never arrive, each way: --loss 20%
          --reorder SHARE              datagrams that are overtaken by later ones
          --delay TIME                 one way: --delay 150ms
          --bad SHARE                  frames that follow a broken one
          --quiet                      no line for each call, as with --town
          --calls                      one for each, also with --town
          --game                       a game behind the gate: accounts, avatars, and entities around them,
                                       as ./play showcase/boats shows them
          --markers CLASS              what the client calls these entities; none, and there are none
          --town FILE                  the town of ./play as a server for many: FILE says who lives there, as
                                       content/people/town.txt does. Players come with ./play --join 127.0.0.1:20000,
                                       and talk with each other there
          --web PORT                   where the web services are; the next port unless told otherwise. They sign in
                                       any account whose password isn't "wrong", and have notices for the title. Who is
                                       called young-something must first tell how old she is
          --notices FOLDER             notices.json and pictures in place of the gate's own, kit/gate/notices; changes
                                       are seen at once
          --most NUMBER                so many players at once, 300 unless told otherwise; later ones wait
          --store FILE                 where the town keeps what its guests have done, and in FILE.chat what they
                                       have said; without it, nowhere
          --attached                   ends with its input, for programs that start it
        Loss and order concern KCP only: TCP mends them before anybody sees them.

        Client
          gate connect [HOST[:PORT]]   127.0.0.1:20000 unless told otherwise
          --kcp                        over KCP instead of TCP
          --plain                      without compression and encryption
          --log                        what the framework logs, too
        It takes commands from the keyboard or a pipe:
        {ClientConsole.Help}

          gate key                     prints the public key that clients need, as "gate_key" in their settings
          gate new-key [patches]       prints a new private key, for "gate_private_key" or for patches

        What "settings.json" beside the gate says holds without an option: "town", "store", "notices", "listen",
        "town_port", "gate_private_key" (a file with it) and "login_secret", which signs what shows servers who
        somebody is. Without these two the gate has those of practice gates, which everybody knows.

          gate commands                prints what operators can type while a town runs
          gate signature NAME          prints what a player has after the login, for services that ask who she is

          gate crowd --town HOST:PORT  a hundred players who come, walk, break off and come back, some rogues, and a gang
                                       that fills memory, chat, log and connections. --players, --rogues, --seconds and --seed say how
                                       many, how long, and which, --together how many of them stand in one place, --stay that
                                       none breaks off and whoever is thrown out is a fault, --kcp how they come. It says
                                       how soon the town answers; more than 0.3 s is a fault with --hurry, on a machine
                                       that has time. kit/baddays has them tell what a town has lost that was killed

        Commands of the gate, at its prompt (for all clients) or in a script:
        {Command.Help}

        A script has blocks. The first one that fits a call answers it in place of the gate:

          on connectServer
              send connectResponse type=Connected
              send createChannelEntity type="ClientAccount" entityId="5f1e7a0123456789abcdef01" channelId=7 channelMode=2

          on entityMessage methodName="Login"      # only calls of this method
              wait 200ms
              send entityMessage methodName="OnLogin" parameters=pack(true, "welcome")

          every 5s                                 # from the moment the client got in; also: after 5s
              send entityMessage parameters=typed(2, 0xAABB)

        Values are written as the traffic shows them. Bytes are "text", 0x0A0B, pack(...) for
        MessagePack values one after the other, or typed(NUMBER, BYTES) for a game message.
        $rid is the field rid of the call that is being answered.
        """);
    return 0;
}
