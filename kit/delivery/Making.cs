/*
 * Carries out the commands that fill the folder a server offers, and two that need no such folder:
 * one prints a key, one takes a package out of built content. Run settles the folder and hands its
 * files to their owner; Make reads the shared options, sets up a DeliveryTree and the keys, picks
 * the command and then signs a new list of the folder. Each command takes its plain words in a
 * fixed order and calls words.End() when it has them. What can't be done is thrown, mostly as a
 * FormatException, for the caller to print; a finished command gives 0.
 */
using System.Globalization;
using System.Net;
using System.Security.Cryptography.X509Certificates;
using Builder;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Kit;

namespace Delivery;

/// <summary>The commands that make something for players' games to fetch.</summary>
static class Making {
    /// <summary>For operators.</summary>
    public const string Help = """
        delivery serve                             offers what the others made; its port stands in settings.json
        delivery take FOLDER                       offers what was made elsewhere from now on, where the key is that signs: FOLDER is a copy of "patches"
                                                   there
        delivery patch NEW                         brings all players to the content of NEW, the folder of a game: those of each game that was given
                                                   out or patched from here. With an older NEW it takes them back
        delivery patch SHIPPED NEW                 the same, also for players with SHIPPED, which this folder doesn't know yet; "delivery open SHIPPED"
                                                   only notes it
        delivery hotfix NUMBER SCRIPT.lua          a script that games run when their server names its number: "hotfix NUMBER" at the town's prompt
        delivery servers NUMBER HOST:PORT … [--observe]
                                                   the game servers to which scripts may connect, by their IP addresses; with --observe games only
                                                   note others. They take a list with a higher number than the one that they have

          --number   of the patch; by the clock without it
          --folder   what a server offers, "delivery_folder" in settings.json without it
          --server   where games find the files, if not where they ask for patches; several addresses with blanks between them
          --key      the private key (PEM) that it is signed with, whose other half the games have; "patch_private_key" in settings.json without it
        """;

    /// <summary>For whoever has the checkout.</summary>
    public const string MoreHelp = """
        Without settings it signs with the key of this machine's own builds, and the folder is "delivery".

        delivery code NUMBER SHIPPED NAME.dll …    assemblies that games load at their start in place of their own: those that SHIPPED
                                                   has a mark of, "TidecoreSnapshot/NAME.mv.bytes"
        delivery new-key                           prints a key for a server's connections, "delivery_private_key" in its settings.json: games know it
                                                   since it is signed like a patch
        delivery older SOURCE VERSION              what games with the older resource manager fetch: SOURCE has a folder for each slot with its
                                                   bundles, and beside NAME.bundle, if it needs others, their names in NAME.needs
        delivery lighten CONTENT NUMBER            takes a package, from 100 on, out of built content: games fetch it when they need it,
                                                   with a patch from there to the whole content

          --region   "na" or "asia"
          --zone     the setting "ZoneCode" of the game, when it has another than usual
          --channel  the setting "Channel", for code; games ask for it at the address of their setting "client_config"
        """;

    /// <summary>
    /// Both settings name key files. Certificate tries the first before the second, while Keys,
    /// which signs, looks only at the first.
    /// </summary>
    const string KeySetting = "patch_private_key", ServerKeySetting = "delivery_private_key";

    /// <summary>What a server offers, unless somebody names another folder.</summary>
    public static string UsualFolder => Beside("delivery_folder") ?? "delivery";

    // "settings.json" beside the servers names files from there.
    static string? Beside(string setting) => LauncherConfig.GetOwnBuildConfig(setting) is { Length: > 0 } path ? ProgramSettings.Locate(path) : null;

    /// <summary>
    /// By what games know the server; none when only this machine hears it, whose own builds need none. One that still has the key that signs shows that.
    /// </summary>
    public static X509Certificate2? Certificate(Arguments words, IPAddress listeners) =>
        words.Option("--key") is { } named ? new PatchKeys(named).MakeCertificate()
        : Beside(KeySetting) is { } signing ? new PatchKeys(signing).MakeCertificate()         // older games know the server by nothing else
        : Beside(ServerKeySetting) is { } own ? PatchKeys.ReadServerKey(own)
        : IPAddress.IsLoopback(listeners) ? null : new PatchKeys().MakeCertificate();

    /// <summary>Those that sign here.</summary>
    static PatchKeys Keys(Arguments words) {
        // --key goes before the setting. With neither, null goes on to PatchKeys outside a release
        // only: a release stops here, because a signature by some other key would be of no use to
        // its games.
        string? file = words.Option("--key") ?? Beside(KeySetting);
        if (file == null && ProgramSettings.IsReleased)
            throw new FormatException("The key that signs isn't here, but with whoever made this release: README.txt says how what is made there comes here");
        return new(file);
    }

    /// <summary>Gives the exit code.</summary>
    public static int Run(string command, Arguments words) {
        // These two leave before a folder is looked up, or else they would create an empty one
        // that they have no use for.
        if (command == "lighten") return TakeOut(words);
        if (command == "new-key") {
            Console.Write(Keys(words).MakeServerKey());
            words.End();
            return 0;
        }
        // Made absolute because GetDirectoryName below gives an empty text for a bare name such as
        // "delivery", and the parent is needed there.
        string folder = Path.GetFullPath(words.Option("--folder") ?? UsualFolder);
        if (!Directory.Exists(folder)) {
            Ignored.Make(folder);
            ProgramSettings.GiveToOwner(Path.GetDirectoryName(folder)!, folder);
        }
        int code = Make(command, folder, words);
        // Needed again although a new folder was handed over above: what the command has written
        // since then wasn't there yet.
        ProgramSettings.GiveToOwner(folder, folder);
        return code;
    }

    /// <summary>
    /// Runs one command on the folder. "take" leaves before the keys are read, since it only checks
    /// signatures with the public keys of known games: so it works on a server that has no private
    /// key. The other commands all sign, at least the list at the end.
    /// </summary>
    static int Make(string command, string folder, Arguments words) {
        string zone = words.Option("--zone") ?? LauncherConfig.ZoneName;
        var tree = new DeliveryTree(folder, words.Option("--region") ?? "na", zone);
        // Otherwise the tree keeps its empty list, and feeds that it writes name a place relative
        // to themselves.
        if (ServersIn(words) is { } servers) tree.Servers = servers;
        if (command == "take") return Take(tree, words);
        var keys = Keys(words);
        string? wanted = words.Option("--number"), channel = words.Option("--channel");         // options first: their values look like words
        // The last arm stands for "hotfix", the one name left of those that the caller lets in. A
        // new command needs an arm here as well as its name there, or it would be run as a hotfix.
        // Only "code" gets an address of this machine when no server is named.
        int code = command switch {
            "open" => Open(tree, words),
            "patch" => MakePatch(tree, keys, wanted, words),
            "servers" => MakeServers(tree, keys, words),
            "older" => MakeOlder(Path.Combine(folder, zone, Vexmoor.AppConst.os_system), keys, words),
            "code" => MakeCode(
                new(folder, keys, tree.Servers is { Count: > 0 } told ? told : ["http://127.0.0.1:8123"], zone, channel ?? LauncherConfig.ChannelName),
                keys, words),
            _ => MakeHotfix(tree, keys, words)
        };
        // This has to follow the command: the list holds a digest of each file, and with digests
        // from before, Take would refuse a copy because the changed files don't match.
        tree.List(keys);
        return code;
    }

    /// <summary>How games reach the servers, if anybody has said so.</summary>
    public static string[]? ServersIn(Arguments words) =>
        (words.Option("--server") ?? LauncherConfig.GetOwnBuildConfig("content_server")) is { Length: > 0 } servers
            ? servers.Split(' ', StringSplitOptions.RemoveEmptyEntries)
            : null;

    /// <summary>
    /// Publishes nothing. It leaves a note of the content in the tree, from which a later "patch"
    /// makes one for its players, too. Noting the same content twice changes nothing, since the
    /// note is named by the content's Tree.
    /// </summary>
    static int Open(DeliveryTree tree, Arguments words) {
        string shipped = FolderIn(words);
        words.End();
        tree.Know(ShippedContent.Of(shipped));
        return 0;
    }

    /// <summary>
    /// Nothing is printed about new files until tree.Take has put all of them in place; when the
    /// copy isn't whole it throws, and this message is never reached.
    /// </summary>
    static int Take(DeliveryTree tree, Arguments words) {
        string from = words.Word() ?? throw new FormatException("A copy of a folder \"patches\" is missing");
        words.End();
        Console.WriteLine(tree.Take(from) is > 0 and var count
            ? $"Files that are new here: {count}. Games have what concerns them after their next start" : "Nothing in there is new");
        return 0;
    }

    /// <summary>
    /// Makes a patch from every known content to the last folder named. With one folder that is
    /// both the content to note and the goal; with two, the first is what players have and the
    /// second the goal, so folders[^1] fits both forms. The version of the first decides in which
    /// game's patches the number is looked up.
    /// </summary>
    static int MakePatch(DeliveryTree tree, PatchKeys keys, string? wanted, Arguments words) {
        var folders = new List<string> { FolderIn(words) };
        if (words.Word() is { } second) folders.Add(ContentIn(second));
        words.End();
        var contents = folders.ConvertAll(ShippedContent.Of);
        uint least = tree.NextPatch(contents[0].Version), patch = tree.PatchOfNow(contents[0].Version);
        // TryParse puts the wanted number into patch itself, so the number by the clock stays only
        // without --number. If P3 and P7 are there, least is 8: 7 is refused, 8 and 12 are taken.
        if (wanted != null && (!uint.TryParse(wanted, NumberStyles.None, CultureInfo.InvariantCulture, out patch) || patch < least))
            throw new FormatException($"The next patch can have the number {least} or a higher one: players don't take others");
        // The number is settled before this, while the folders that are deleted here still count
        // for NextPatch.
        tree.DropReplaced();
        // The new one is given out, too, and the next patch is also for those who have installed it.
        foreach (var content in contents) {
            // Stands before Know, so that a content which fails this check leaves no note in the
            // tree.
            keys.MustFit(content.Key, content.Name);
            tree.Know(content);
        }
        // Known is read from the folder again and so has the contents just noted besides the
        // earlier ones, the oldest first. ToList makes all patches before the first warning is
        // printed; without it, warnings would come between the lines of Publish. Distinct names a
        // file once that several contents can't get.
        foreach (string left in tree.Known.SelectMany(Publish).Distinct().ToList())
            Console.Error.WriteLine($"warning: a patch can't bring {left}{ContentBundles.Loss(left)}");
        return 0;

        // Shares the variable patch with the method around it, and uses up a number only when a
        // patch was made. With three contents from 12 on, where the second gets none, the numbers
        // are 12, none and 13.
        List<string> Publish(ShippedContent shipped) {
            var build = new PatchBuild(tree, keys, shipped, folders[^1]);
            string? version = build.Write(patch);
            if (version != null) patch++;
            // No version means that no patch was written. A version without files is a real patch:
            // it undoes what an earlier one changed.
            string what = version == null ? "nothing is different"
                : build.Count == 0 ? $"patch {version} takes them back to it"
                : $"patch {version} with {build.Count} files, {build.Bytes / 1024.0 / 1024:0.0} MB";
            Console.WriteLine($"Players with {shipped.Name}: {what}");
            // Only a warning: the patch is written by now, and the exit code stays 0.
            if (build.Missing.Count > 0)
                Console.Error.WriteLine(
                    $"warning: {shipped.Name} has no {string.Join(", no ", build.Missing)}, which scripts of the patch use: " +
                    "they fail there. Its players need the new game");
            return build.Left;
        }
    }

    static int MakeServers(DeliveryTree tree, PatchKeys keys, Arguments words) {
        // The number is the first plain word and all that follow are places. The flag is read
        // before the loop, which takes whatever words are left.
        uint number = NumberIn(words, "Lists of servers");
        bool isStrict = !words.Flag("--observe");
        var places = new List<string>();
        while (words.Word() is { } place) places.Add(place);
        words.End();
        // Written from tree.Root, the folder of the region, so the list doesn't depend on --zone.
        string file = ServerList.Write(tree.Root, keys, number, places, isStrict);
        Console.WriteLine($"List {number}: {places.Count} servers, {(isStrict ? "and games go to no others" : "others are noted in the log")}\n{file}");
        return 0;
    }

    static int MakeOlder(string platform, PatchKeys keys, Arguments words) {
        string source = words.Word() is { } named && Directory.Exists(named) ? named
            : throw new FormatException("A folder with a folder of bundles for each slot is missing");
        string version = words.Word() ?? throw new FormatException("Which version? 1.0.0.2 for example");
        words.End();
        var release = new OlderRelease(platform, keys);
        // Sorted by ordinal value, so that bundles are added in the same order whatever the file
        // system or the culture gives.
        foreach (string file in Directory.GetFiles(source, "*.bundle", SearchOption.AllDirectories).Order(StringComparer.Ordinal)) {
            string needs = Path.ChangeExtension(file, ".needs");
            // A null separator splits at any white space, so names may stand on one line or on
            // several. No ".needs" file means no others.
            string[] others = File.Exists(needs) ? File.ReadAllText(needs).Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries) : [];
            // The slot is the folder right above the bundle: SOURCE/ui/main.bundle is "main" in
            // slot "ui", however deep "ui" lies.
            release.Add(Path.GetFileName(Path.GetDirectoryName(file)!), Path.GetFileNameWithoutExtension(file), File.ReadAllBytes(file), others);
        }
        // The release is written inside this message: without the line, nothing would be.
        Console.WriteLine($"Version {version}: {release.Write(version).GetSlots().Count} slots in {platform}");
        return 0;
    }

    static int MakeCode(CodeBuild build, PatchKeys keys, Arguments words) {
        uint number = NumberIn(words, "Updates of code");
        string shipped = FolderIn(words);
        int count = 0;
        for (; words.Word() is { } assembly; count++) {
            // For "out/Foo.dll" the mark is "TidecoreSnapshot/Foo.mv.bytes" in SHIPPED. An
            // assembly without one is refused, and the message names whichever of the two files is
            // missing, the assembly first.
            string name = Path.GetFileNameWithoutExtension(assembly), mark = Path.Combine(shipped, "TidecoreSnapshot", name + ".mv.bytes");
            if (!File.Exists(assembly) || !File.Exists(mark))
                throw new FormatException($"{assembly} can't replace anything: {(File.Exists(assembly) ? mark : assembly)} is missing");
            build.Add(name, File.ReadAllBytes(assembly), File.ReadAllBytes(mark));
        }
        words.End();
        // Only the loop shows how many there are. The check comes before Write, so no number is
        // spent on an update without assemblies.
        if (count == 0) throw new FormatException("Which assemblies shall be replaced?");
        keys.MustFit(shipped);
        build.Write(ShippedContent.VersionOf(shipped), number);
        Console.WriteLine($"Code {number}: {count} assemblies");
        return 0;
    }

    /// <summary>
    /// Takes the next word; a missing one fails like a wrong one. The upper limit is that of int
    /// although the result is a uint, because MakeHotfix casts it: 2147483648 would become negative
    /// there.
    /// </summary>
    static uint NumberIn(Arguments words, string what) =>
        uint.TryParse(words.Word(), NumberStyles.None, CultureInfo.InvariantCulture, out uint number) && number is > 0 and <= int.MaxValue
            ? number
            : throw new FormatException(what + " are numbered from 1 on");

    /// <summary>
    /// Changes the built content in place. The number and the package are checked before the first
    /// file is deleted, so a wrong call leaves everything as it was.
    /// </summary>
    static int TakeOut(Arguments words) {
        string content = FolderIn(words), vfs = Path.Combine(content, "VFS");
        if (!ushort.TryParse(words.Word(), NumberStyles.None, CultureInfo.InvariantCulture, out ushort package) || DynamicResDefine.IsInRange(package, 0, 99))
            throw new FormatException("Packages that can come later are numbered from 100 on");
        words.End();
        // Entries with the same Place count once, in the deletion and in the number printed. The
        // array is complete before anything is deleted.
        string[] files = [.. GameFiles.In(vfs).Where(file => file.Package == package).Select(static file => file.Place).Distinct()];
        if (files.Length == 0) throw new FormatException($"{content} has no package {package}");
        foreach (string file in files) File.Delete(Path.Combine(vfs, file));
        string list = Path.Combine(vfs, DynamicResManager.BuiltInName), number = package.ToString(CultureInfo.InvariantCulture);
        // ReadAllLines has read and closed the file before it is written again; the lazy ReadLines
        // would still hold it open. The number comes from the parsed value, so "0100" as input
        // also removes the line "100".
        File.WriteAllLines(list, File.ReadAllLines(list).Where(line => line != number));
        ContentTree.Write(content);
        Console.WriteLine($"Package {package} comes later: {files.Length} files");
        return 0;
    }

    static string FolderIn(Arguments words) =>
        ContentIn(words.Word() ?? throw new FormatException("A game, or its folder \"content\", is missing; --help says more"));

    /// <summary>
    /// Takes a built content or the game around it, trying the folder itself first: "game" with
    /// "game/content/VFS" gives the full path of "game/content", and so does "game/content".
    /// </summary>
    static string ContentIn(string folder) =>
        Array.Find([folder, Path.Combine(folder, "content")], static content => Directory.Exists(Path.Combine(content, "VFS"))) is { } found
            ? Path.GetFullPath(found)
            : throw new FormatException($"{folder} is no game, and no built content either: it has no folder \"VFS\"");

    static int MakeHotfix(DeliveryTree tree, PatchKeys keys, Arguments words) {
        int number = (int)NumberIn(words, "Hotfixes");
        string script = words.Word() is { } path && File.Exists(path) ? path : throw new FormatException("There is no such script");
        words.End();
        byte[] text = File.ReadAllBytes(script);
        // Checked before anything is signed or written, so a script with a fault leaves no file
        // behind. The message gives script and line.
        if (ScriptSyntax.Check(text) is { } fault) throw new FormatException($"{script}({fault.Line}): {fault.Text}");
        string file = tree.HotfixFile(number);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        // The number goes into the signing as well as into the path. A hotfix that already has
        // this number is overwritten.
        File.WriteAllBytes(file, keys.SignHotfix(number, text));
        Console.WriteLine($"Hotfix {number}: {file}");
        return 0;
    }
}
