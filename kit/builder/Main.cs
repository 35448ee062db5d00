using Builder;
using Engine;

const string help = """
    builder CONTENT TARGET [--types PROGRAM.dll] [--cache FOLDER]

      CONTENT    the folder with the source files
      TARGET     where the bundles go
      --types    the program whose component classes the files name
      --cache    keeps what was imported, "TARGET.cache" without it
    """;

string? types = null, cache = null;
var folders = new List<string>();
for (int i = 0; i < args.Length; i++)
    if (args[i] is "--types" && i + 1 < args.Length) types = args[++i];
    else if (args[i] is "--cache" && i + 1 < args.Length) cache = args[++i];
    else folders.Add(args[i]);
if (folders.Count != 2 || folders.Exists(static f => f.StartsWith('-')) || !Directory.Exists(folders[0])) {
    Console.Error.WriteLine(folders.Count == 2 && !folders[0].StartsWith('-') ? $"There is no folder {folders[0]}" : help);
    return 2;
}

string root = Path.GetFullPath(folders[0]), target = Path.GetFullPath(folders[1]);
cache = Path.GetFullPath(cache ?? target + ".cache");
string typesKey = ProgramTypes.Load(types);
// The engine runs without a window, for the assets that are built in.
App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Path.Combine(cache, ".engine"), ShippedFolder = cache });
var faults = new ContentBuild(root, target, cache, typesKey, Console.WriteLine).Run();
// In the form that the build shows as errors, and editors open at the line.
foreach (var fault in faults) Console.Error.WriteLine($"{Path.Combine(root, fault.File)}({fault.Line}): error CONTENT: {fault.Text}");
App.Stop();
return faults.Count == 0 ? 0 : 1;
