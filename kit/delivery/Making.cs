using System.Globalization;
using Builder;
using Client.Content;
using Client.Game;
using Kit;

namespace Delivery;

/// <summary>The commands that make something for players' games to fetch.</summary>
static class Making {
    public const string Help = """
        delivery open SHIPPED                      tells games with this content that there is no patch yet; a release does so by itself
        delivery patch SHIPPED NEW [--number 2]    a patch that brings players from one built content folder to another; with SHIPPED
                                                   once more, or an older NEW, it takes them back
        delivery servers NUMBER HOST:PORT … [--observe]
                                                   the game servers to which scripts may connect, by their IP addresses; with --observe games only
                                                   note others. They take a list with a higher number than the one that they have
        delivery hotfix NUMBER SCRIPT.lua          a script that games run when their server names its number: "hotfix NUMBER" at the town's prompt
        delivery code NUMBER SHIPPED NAME.dll …    assemblies that games load at their start in place of their own: those that SHIPPED
                                                   has a mark of, "TidecoreSnapshot/NAME.mv.bytes"
        delivery older SOURCE VERSION              what games with the older resource manager fetch: SOURCE has a folder for each slot with its
                                                   bundles, and beside NAME.bundle, if it needs others, their names in NAME.needs
        delivery lighten CONTENT NUMBER            takes a package, from 100 on, out of built content: games fetch it when they need it,
                                                   with a patch from there to the whole content

          SHIPPED    the folder "content" of the game that players have: the patch is everything that is different in NEW
          --number   of the patch; one more than the last without it
          --folder   what a server offers, "delivery" without it
          --server   how games reach it, "http://127.0.0.1:8123" without it or "content_server" in settings.json; several with blanks between them
          --key      the private key (PEM) that it is signed with, whose other half SHIPPED has; that of this machine's own builds without it
          --region   "na" or "asia"
          --zone     the setting "ZoneCode" of the game, when it has another than usual
          --channel  the setting "Channel", for code; games ask for it at the address of their setting "client_config"
        """;

    /// <summary>What a server offers, unless somebody names another folder.</summary>
    public static string UsualFolder => Beside("delivery_folder") ?? "delivery";

    // "settings.json" beside the servers names files from there.
    static string? Beside(string setting) => LauncherConfig.GetOwnBuildConfig(setting) is { Length: > 0 } path ? Path.Combine(AppContext.BaseDirectory, path) : null;

    /// <summary>Those that sign here.</summary>
    public static PatchKeys Keys(Arguments words) => new(words.Option("--key") ?? Beside("patch_private_key"));

    /// <summary>Gives the exit code.</summary>
    public static int Run(string command, Arguments words) {
        if (command == "lighten") return TakeOut(words);
        string folder = words.Option("--folder") ?? UsualFolder;
        string zone = words.Option("--zone") ?? LauncherConfig.ZoneName;
        var tree = new DeliveryTree(folder, words.Option("--region") ?? "na", zone);
        if (ServersIn(words) is { } servers) tree.Servers = servers;
        if (command == "open") return Open(tree, words);
        var keys = Keys(words);
        string? wanted = words.Option("--number"), channel = words.Option("--channel");         // options first: their values look like words
        return command switch {
            "patch" => MakePatch(tree, keys, wanted, words),
            "servers" => MakeServers(tree, keys, words),
            "older" => MakeOlder(Path.Combine(folder, zone, Vexmoor.AppConst.os_system), keys, words),
            "code" => MakeCode(new(folder, keys, tree.Servers, zone, channel ?? LauncherConfig.ChannelName), keys, words),
            _ => MakeHotfix(tree, keys, words)
        };
    }

    /// <summary>How games reach the servers, if anybody has said so.</summary>
    public static string[]? ServersIn(Arguments words) =>
        (words.Option("--server") ?? LauncherConfig.GetOwnBuildConfig("content_server")) is { Length: > 0 } servers ? servers.Split(' ', StringSplitOptions.RemoveEmptyEntries) : null;

    // What has been published stays.
    static int Open(DeliveryTree tree, Arguments words) {
        string shipped = FolderIn(words);
        words.End();
        var (engine, game) = PatchBuild.VersionOf(shipped);
        string content = PatchBuild.TreeDigestOf(shipped);
        if (!tree.HasFeed(content)) tree.WriteFeed($"{engine}.{game}.0", content, hasPatch: false);
        return 0;
    }

    static int MakePatch(DeliveryTree tree, PatchKeys keys, string? wanted, Arguments words) {
        string shipped = FolderIn(words), next = FolderIn(words);
        words.End();
        uint least = tree.NextPatch(PatchBuild.VersionOf(shipped).Game), patch = least;
        if (wanted != null && (!uint.TryParse(wanted, NumberStyles.None, CultureInfo.InvariantCulture, out patch) || patch < least)) throw new FormatException($"The next patch can have the number {least} or a higher one: players don't take others");
        var build = new PatchBuild(tree, keys, shipped, next);
        string? version = build.Write(patch);
        foreach (string left in build.Left) Console.Error.WriteLine($"warning: a patch can't bring {left}");
        Console.WriteLine(version == null ? "Nothing is different" : build.Count == 0 ? $"Patch {version} takes players back to {shipped}" : $"Patch {version}: {build.Count} files, {build.Bytes / 1024.0 / 1024:0.0} MB");
        return 0;
    }

    static int MakeServers(DeliveryTree tree, PatchKeys keys, Arguments words) {
        uint number = NumberIn(words, "Lists of servers");
        bool isStrict = !words.Flag("--observe");
        var places = new List<string>();
        while (words.Word() is { } place) places.Add(place);
        words.End();
        Console.WriteLine($"List {number}: {places.Count} servers, {(isStrict ? "and games go to no others" : "others are noted in the log")}\n{ServerList.Write(tree.Root, keys, number, places, isStrict)}");
        return 0;
    }

    static int MakeOlder(string platform, PatchKeys keys, Arguments words) {
        string source = words.Word() is { } named && Directory.Exists(named) ? named : throw new FormatException("A folder with a folder of bundles for each slot is missing"), version = words.Word() ?? throw new FormatException("Which version? 1.0.0.2 for example");
        words.End();
        var release = new OlderRelease(platform, keys);
        foreach (string file in Directory.GetFiles(source, "*.bundle", SearchOption.AllDirectories).Order(StringComparer.Ordinal)) {
            string needs = Path.ChangeExtension(file, ".needs");
            release.Add(Path.GetFileName(Path.GetDirectoryName(file)!), Path.GetFileNameWithoutExtension(file), File.ReadAllBytes(file), File.Exists(needs) ? File.ReadAllText(needs).Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries) : []);
        }
        Console.WriteLine($"Version {version}: {release.Write(version).GetSlots().Count} slots in {platform}");
        return 0;
    }

    static int MakeCode(CodeBuild build, PatchKeys keys, Arguments words) {
        uint number = NumberIn(words, "Updates of code");
        string shipped = FolderIn(words);
        int count = 0;
        for (; words.Word() is { } assembly; count++) {
            string name = Path.GetFileNameWithoutExtension(assembly), mark = Path.Combine(shipped, "TidecoreSnapshot", name + ".mv.bytes");
            if (!File.Exists(assembly) || !File.Exists(mark)) throw new FormatException($"{assembly} can't replace anything: {(File.Exists(assembly) ? mark : assembly)} is missing");
            build.Add(name, File.ReadAllBytes(assembly), File.ReadAllBytes(mark));
        }
        words.End();
        if (count == 0) throw new FormatException("Which assemblies shall be replaced?");
        keys.MustFit(shipped);
        build.Write(PatchBuild.VersionOf(shipped).Engine, number);
        Console.WriteLine($"Code {number}: {count} assemblies");
        return 0;
    }

    static uint NumberIn(Arguments words, string what) =>
        uint.TryParse(words.Word(), NumberStyles.None, CultureInfo.InvariantCulture, out uint number) && number is > 0 and <= int.MaxValue ? number : throw new FormatException(what + " are numbered from 1 on");

    static int TakeOut(Arguments words) {
        string content = FolderIn(words), vfs = Path.Combine(content, "VFS");
        if (!ushort.TryParse(words.Word(), NumberStyles.None, CultureInfo.InvariantCulture, out ushort package) || DynamicResDefine.IsInRange(package, 0, 99)) throw new FormatException("Packages that can come later are numbered from 100 on");
        words.End();
        string[] files = [.. GameFiles.In(vfs).Where(file => file.Package == package).Select(static file => file.Place).Distinct()];
        if (files.Length == 0) throw new FormatException($"{content} has no package {package}");
        foreach (string file in files) File.Delete(Path.Combine(vfs, file));
        string list = Path.Combine(vfs, DynamicResManager.BuiltInName), number = package.ToString(CultureInfo.InvariantCulture);
        File.WriteAllLines(list, File.ReadAllLines(list).Where(line => line != number));
        ContentTree.Write(content);
        Console.WriteLine($"Package {package} comes later: {files.Length} files");
        return 0;
    }

    static string FolderIn(Arguments words) {
        string folder = words.Word() ?? throw new FormatException("A built content folder is missing; --help says more");
        return Directory.Exists(Path.Combine(folder, "VFS")) ? Path.GetFullPath(folder) : throw new FormatException($"{folder} is no built content: it has no folder \"VFS\"");
    }

    static int MakeHotfix(DeliveryTree tree, PatchKeys keys, Arguments words) {
        int number = (int)NumberIn(words, "Hotfixes");
        string script = words.Word() is { } path && File.Exists(path) ? path : throw new FormatException("There is no such script");
        words.End();
        string file = tree.HotfixFile(number);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllBytes(file, keys.SignHotfix(number, File.ReadAllBytes(script)));
        Console.WriteLine($"Hotfix {number}: {file}");
        return 0;
    }
}
