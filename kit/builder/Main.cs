/*
 * Runs the builder from its arguments: a plain build of a content folder, or one of the named
 * commands. The arguments are first sorted into a command, options and names, and from these come
 * the folders that the rest works with. The command "editors" ends before the engine is started.
 * Otherwise the engine runs headless, and content sources go through ContentBuild, while built
 * games and single files go to Commands.Run. Faults go to the error stream; the exit code is 0
 * when all is well, 1 when something is wrong and 2 when the arguments can't be used.
 */
using Builder;
using Client.Base;
using Client.Content;
using Client.Scripts;
using Engine;

const string help = """
    builder CONTENT TARGET                 builds a content folder
    builder pack FOLDER TARGET             packs a folder alone, as the game reads it: to TARGET/VFS
    builder list VFS                       all that a built game has, or what is in one of its packs
    builder print VFS NAME                 a file of a built game, by the name that the game asks for
            [--language korean] [--quality hd] [--patch FOLDER]
    builder dump FILE                      a data file or an older manifest, field by field; "print" does the same for one in a built game
    builder motions FILE.vsf               how its scenery moves in the course of a loop
    builder check FOLDER                   names what is broken in a content folder, or in a built game
    builder editors PROJECT                writes to PROJECT/artifacts/editors what editors know scripts and content by

    The folder "game" of a content folder goes where the game loads from while it runs. It asks for what lies there by
    bare names: "lamp.prefab" for lamp.object.json, "pier.engine" for pier.scene.json, "lamp.png" for lamp.png. Variants
    for a language or quality are named lamp@korean.png, lamp@hd.png; a folder "@120-island" is a package of its own.

      --types PROGRAM.dll    the program whose component classes the files name; to check or pack, the game without it
      --key PUBLIC.pem       the key that patches of this game are signed for; without it, one that is made on this machine
      --cache FOLDER         keeps what was imported, "TARGET.cache" without it
      --only-reached         leaves out what the first script, launch.lua, can't reach; the sample game keeps everything
      --editors PROJECT      does what "editors" does beside the build, when the program has changed
    """;

string[] commands = ["pack", "list", "print", "dump", "motions", "check", "editors"];
// Empty stands for a plain build. A first argument that equals a command word is taken as the
// command, even if a folder has that name.
string command = args.Length > 0 && commands.Contains(args[0]) ? args[0] : "";
var options = new Dictionary<string, string>();
var names = new List<string>();
bool onlyReached = args.Contains("--only-reached");
// An option takes the argument after it, and the later one counts if it is given twice. An option
// at the very end has no value, so it lands among the names, where its dash brings up the help.
for (int i = command.Length > 0 ? 1 : 0; i < args.Length; i++)
    if (args[i] is "--types" or "--cache" or "--key" or "--language" or "--editors" or "--quality" or "--patch" && i + 1 < args.Length)
        options[args[i]] = args[++i];
    else if (args[i] != "--only-reached") names.Add(args[i]);
int expected = command is "list" or "dump" or "motions" or "check" or "editors" ? 1 : 2;
if (names.Count != expected || names.Exists(static f => f.StartsWith('-')) || !Path.Exists(names[0])) {
    bool isMissing = names.Count > 0 && !names[0].StartsWith('-') && !Path.Exists(names[0]);
    // With a command or two names it is clear what was meant, so only the missing path is
    // reported. A single word that is no path, as in "builder lst", is taken for a mistyped
    // command.
    Console.Error.WriteLine(!isMissing ? help : command.Length > 0 || names.Count == 2 ? $"There is no {names[0]}" : $"\"{names[0]}\" is no command\n\n{help}");
    return 2;
}

// Checking and looking leave nothing behind.
bool isSource = command is "" or "pack" || command == "check" && Commands.FindGame(names[0]) == null;
// Null for the commands whose results are to stay. The others get a temporary folder as their
// target, which also holds the cache unless --cache names another.
string? scratch = command is "" or "pack" or "editors" ? null : Directory.CreateTempSubdirectory("builder").FullName;
names[0] = Path.GetFullPath(names[0]);
string root = names[0], target = scratch ?? Path.GetFullPath(names[^1]);
string cache = Path.GetFullPath(options.GetValueOrDefault("--cache") ?? target + (scratch == null ? ".cache" : "/cache"));
// A plain build gets no program unless --types names one, and the steps below that need one are
// then left out.
string? program = options.GetValueOrDefault("--types") ?? (command is "pack" or "check" or "editors" ? ProgramTypes.FindGame() : null);
// Held until the program ends, so the engine's folder inside the cache is covered, too.
using var turn = command is "" or "pack" ? FolderLock.WaitFor(cache) : null;          // a game and a test may be started at the same time
string typesKey = ProgramTypes.Load(program);
if (command == "editors") {
    new EditorFiles(root, program!, typesKey).Write();
    return 0;
}
// Both are fetched before the console is silenced, for results still have to reach the caller
// through them.
var (output, tell) = (Console.OpenStandardOutput(), Console.Out);
Console.SetOut(TextWriter.Null);                        // what the engine notes on its way is of no interest here
// The engine runs without a window, for the assets that are built in.
App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Path.Combine(cache, ".engine"), ShippedFolder = cache });
SceneLayers.Register();
bool isWell;
if (isSource) {
    string? reachedBy = onlyReached ? Path.GetDirectoryName(Path.GetFullPath(program!)) : null;
    var build = new ContentBuild(
        root, target, cache, typesKey, command == "check" ? static _ => { } : tell.WriteLine, command == "pack" ? "" : "game/", reachedBy);
    // Names are compared only in a plain build that has both a program and --editors; otherwise
    // the list of gone names stays empty and can't fail the build.
    string? namesList = command == "" && program != null && options.TryGetValue("--editors", out string? sources)
        ? Path.GetFullPath(Path.Combine(sources, GivenNames.List)) : null;
    var gone = namesList == null ? [] : GivenNames.FindGone(namesList, program!, Path.Combine(cache, "names.stamp"));
    foreach (var (line, text) in gone) Console.Error.WriteLine($"{namesList}({line}): error NAMES: {text}");
    var faults = command == "check" ? build.Check() : build.Run();
    // In the form that the build shows as errors, and editors open at the line.
    foreach (var fault in faults) Console.Error.WriteLine($"{Path.Combine(root, fault.File)}({fault.Line}): error CONTENT: {fault.Text}");
    foreach (var note in build.Notes) Console.Error.WriteLine($"{Path.Combine(root, note.File)}({note.Line}): warning CONTENT: {note.Text}");
    // Notes are mere warnings to a build or a pack, but a check that has any ends with 1.
    isWell = faults.Count == 0 && gone.Count == 0 && (command != "check" || !build.Notes.Any());
    if (isWell && command == "") {
        // The key and the code marks are written before ContentTree.Write goes over the same
        // target. A build with faults gets none of them.
        PatchKeys.ForBuild(options.GetValueOrDefault("--key")).WritePublicHalf(target);
        CodeMarks.Write(root, target, program == null ? null : Path.GetDirectoryName(Path.GetFullPath(program)));
        Parallel.Invoke(
            () => ContentTree.Write(target, Path.Combine(cache, "tree.list")),
            () => ScriptNames.Write(Path.Combine(target, ContentTree.ScriptNamesFile), Path.Combine(root, "scripts"), ScriptNames.Offered));
        if (program != null && options.TryGetValue("--editors", out string? project))
            new EditorFiles(Path.GetFullPath(project), Path.GetFullPath(program), typesKey).Renew(Console.Error.WriteLine);
    }
    if (isWell && command == "check") tell.WriteLine("Nothing is wrong");
    if (isWell && command == "pack") tell.WriteLine($"The game finds {PackIndex.Read(target + "/VFS").Count} assets in {target}/VFS");
} else isWell = Commands.Run(command, [.. names], options, output);
App.Stop();
Log.Flush();
// Without --cache the engine's persistent folder lies in here, so the engine is stopped and the
// log flushed first.
if (scratch != null) Directory.Delete(scratch, true);
return isWell ? 0 : 1;
