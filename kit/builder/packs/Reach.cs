using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;
using System.Reflection.PortableExecutable;
using System.Text;
using System.Text.RegularExpressions;
using Engine;
using Engine.Assets;

namespace Builder;

/// <summary>
/// What a game can reach from its first script on: modules that are required, what they and the program ask for by name, and all that these files name in turn.
/// A name that is put together while the game runs counts by what is known of it: with "boats/" .. name goes all that lies there, and with
/// "boat" .. n .. ".png" what is called so. Rather too much than too little.
/// </summary>
sealed partial class Reach {
    const string Scripts = "scripts/", First = Scripts + "launch.lua", Part = ".part.json";

    /// <summary>Where one can walk; scripts know "town_dynamicmapdata.bytes" as "towndata.bytes".</summary>
    const string Ways = "_dynamicmapdata.bytes";

    /// <summary>Whoever plays in the town of the sample game needs all: it puts names together in many ways. Single parts of it bring what they name.</summary>
    const string Sample = "scripts/bay/", Town = "town.scene.json";

    /// <summary>Whatever the game is, the program opens these, or shows them to whoever starts it alone.</summary>
    static readonly string[] always = ["builtin/", "start.scene.json", "game/gamemain"];

    const string Unknown = "nobody knows before the game runs what this loads: a release has only those files that a text in a script names";

    /// <summary>Only the sample game and the showcases ask for what these name.</summary>
    static readonly string[] others = ["Bay", "Bay.Server", "Program", "Older"];

    // By path or module; by the bare name that the game asks for, and by that without its ending.
    readonly Dictionary<string, List<Imported>> named = new(StringComparer.OrdinalIgnoreCase), bare = new(StringComparer.OrdinalIgnoreCase);
    readonly Dictionary<string, List<Imported>> stems = new(StringComparer.OrdinalIgnoreCase);
    readonly List<string> names, bareNames;             // sorted
    readonly HashSet<Imported> taken = new(ReferenceEqualityComparer.Instance);
    readonly Queue<Imported> next = [];
    readonly Dictionary<Imported, List<Imported>> variants = new(ReferenceEqualityComparer.Instance);
    readonly HashSet<(AskedName, bool)> heard = [];
    readonly HashSet<string> texts = [];
    readonly List<AskedName> begun = [];
    readonly Dictionary<string, ScriptWords> scripts = [];          // of the game's own; by path
    bool isSample;

    /// <summary>The files that go along, in their order.</summary>
    public List<Imported> Files { get; }

    /// <summary>Calls that get the names of what they load from elsewhere, such as a server: nobody can know what that will be.</summary>
    public List<Fault> Notes { get; } = [];

    /// <summary>None: the sample game, which needs everything.</summary>
    public static Reach? From(List<Imported> imported, string game, string programFolder) {
        var reach = new Reach(imported, game, programFolder);
        return reach.isSample && reach.Files.Exists(static f => f.Path.StartsWith(Sample, StringComparison.Ordinal)) ? null : reach;
    }

    Reach(List<Imported> imported, string game, string programFolder) {
        foreach (var file in imported) {
            Add(named, file.Path, file);
            if (file.Path.StartsWith(Scripts, StringComparison.Ordinal)) Add(named, file.Path[Scripts.Length..].Split('.')[0].Replace('/', '.'), file);
            else foreach (var asset in file.Assets) {
                Add(named, asset.Path, file);
                Add(named, asset.RequestName, file);
                if (asset.Path.StartsWith(FilmImporter.Folder, StringComparison.Ordinal)) Add(bare, Path.GetFileName(FilmImporter.PathOf(asset)), file);
                else if (!asset.Path.Contains('/')) Add(bare, asset.RequestName, file);
                else if (IsInGame(asset.Path)) {
                    Add(bare, NameInGame(asset), file);
                    if (asset.Path.EndsWith(Ways, StringComparison.Ordinal)) Add(bare, Path.GetFileName(asset.Path[..^Ways.Length]) + "data.bytes", file);
                    Add(stems, AssetData.NameOf(asset.Path.Split('#')[0]), file);
                }
            }
        }
        // Those for languages and qualities have the name of the plain one.
        foreach (var same in bare.Values.Select(all => all.FindAll(f => IsInGame(f.Path))))
            if (same.Count > 1) foreach (var file in same) variants[file] = same;
        names = [.. named.Keys.Order(StringComparer.OrdinalIgnoreCase)];
        bareNames = [.. bare.Keys.Order(StringComparer.OrdinalIgnoreCase)];
        foreach (var file in imported) if (file.Path == First || Array.Exists(always, a => file.Path.StartsWith(a, StringComparison.Ordinal))) Take(file);
        foreach (string assembly in Directory.GetFiles(programFolder, "*.dll")) {
            if (others.Contains(Path.GetFileNameWithoutExtension(assembly))) continue;
            foreach (string text in TextsOf(assembly)) Hear(new(text), isWhole: true);
        }
        do {
            while (next.TryDequeue(out var file)) Follow(file);
            // A variable may get its names from a script that was come to later.
            Notes.Clear();
            foreach (var (path, script) in scripts)
                foreach (var call in script.Unnamed()) {
                    var given = script.NamesFor(call, scripts.Values).ToList();
                    foreach (var name in given) Hear(name);
                    if (given.Count == 0) Notes.Add(new(path, call.Line, Unknown));
                }
        } while (next.Count > 0);
        Files = imported.FindAll(taken.Contains);

        // Who dresses people gets all parts: a hat asks for other hair.
        void TakeParts() { foreach (var file in imported) if (file.Path.EndsWith(Part, StringComparison.Ordinal)) Take(file); }

        bool IsInGame(string path) => path.StartsWith(game, StringComparison.Ordinal);

        void Follow(Imported file) {
            if (file.Path.EndsWith(Part, StringComparison.Ordinal)) TakeParts();
            foreach (var reference in file.References) foreach (var other in named.GetValueOrDefault(reference.Text) ?? []) Take(other);
            foreach (var asset in file.Assets) {
                if (asset.Path.EndsWith(".lua", StringComparison.Ordinal)) {
                    var script = new ScriptWords(Encoding.UTF8.GetString(asset.Data()));
                    if (!asset.Path.StartsWith(Sample, StringComparison.Ordinal)) scripts[asset.Path] = script;
                    foreach (var name in script.Names()) Hear(name);
                    continue;
                }
                bool isWhole = file.Path.StartsWith("builtin/", StringComparison.Ordinal) || !asset.Path.EndsWith(".json", StringComparison.Ordinal);
                foreach (string text in TextsOf(asset)) Hear(new(text), isWhole);
            }
        }
    }

    // A wrong one is told when it is packed.
    static string NameInGame(ImportedAsset asset) {
        try { return GameAsset.Of(asset, "", null).Name; } catch (ContentException) { return ""; }
    }

    static void Add(Dictionary<string, List<Imported>> to, string name, Imported file) {
        if (name.Length == 0) return;
        if (!to.TryGetValue(name, out var list)) to.Add(name, list = []);
        if (!list.Contains(file)) list.Add(file);
    }

    void Take(Imported file) {
        if (!taken.Add(file)) return;
        next.Enqueue(file);
        foreach (var variant in variants.GetValueOrDefault(file) ?? []) Take(variant);
    }

    /// <summary>Whether an event of the sounds is heard, by its name.</summary>
    public bool Hears(string sound) =>
        texts.Contains(sound) || begun.Exists(b => sound.StartsWith(b.Text, StringComparison.Ordinal) && sound.EndsWith(b.Ending, StringComparison.Ordinal));

    void Hear(AskedName name, bool isWhole = false) {
        string text = name.Text;
        texts.Add(text);
        if (text.Length + name.Ending.Length < (name.For is Asked.Script or Asked.Scene ? 1 : 3) || text.Length == 0 || !heard.Add((name, isWhole))) return;
        if (isWhole && !text.Contains('.') && !text.Contains('/')) return;
        var files = named.GetValueOrDefault(text) ?? bare.GetValueOrDefault(text) ?? stems.GetValueOrDefault(text.Split('.')[0]);
        foreach (var file in files ?? []) Take(file, name);
        if (isWhole || name is { For: Asked.Script or Asked.Scene, GoesOn: false }) return;
        // A name that goes on while the game runs.
        if (name is { GoesOn: true, For: Asked.File }) begun.Add(name);
        if (text.AsSpan().IndexOfAny('/', '.') >= 2 || name.For is Asked.Script or Asked.Scene) TakeAll(names, named);
        else if (name.GoesOn || text.Length > 3 && text[^1] is '_' or '-') TakeAll(bareNames, bare);

        void TakeAll(List<string> all, Dictionary<string, List<Imported>> byName) {
            int at = all.BinarySearch(text, StringComparer.OrdinalIgnoreCase);
            for (at = at < 0 ? ~at : at; at < all.Count && all[at].StartsWith(text, StringComparison.OrdinalIgnoreCase); at++)
                if (all[at].EndsWith(name.Ending, StringComparison.OrdinalIgnoreCase)) foreach (var file in byName[all[at]]) Take(file, name);
        }
    }

    void Take(Imported file, AskedName name) {
        bool isScene = file.Path.EndsWith(".scene.json", StringComparison.Ordinal), isScript = file.Path.EndsWith(".lua", StringComparison.Ordinal);
        // What stands in the rows of a table are names as those in a script, also where a scene is loaded by them.
        if (name is { For: Asked.Rows } or { For: Asked.Scene, GoesOn: false } && file.Path.EndsWith(".txt", StringComparison.Ordinal))
            foreach (var asset in file.Assets) foreach (string word in TextsOf(asset)) Hear(new(word, name.For == Asked.Rows ? Asked.File : Asked.Anything));
        bool isWord = !(name.Text + name.Ending).AsSpan().ContainsAny('/', '.');
        if (name.For switch { Asked.Script => !isScript, Asked.Scene => !isScene, Asked.File or Asked.Rows => isScene && isWord, _ => false }) return;
        // Nobody means the town of the sample game who doesn't load it by its whole name.
        if (file.Path == Town && isWord && name is not { For: Asked.Scene, GoesOn: false }) return;
        isSample |= file.Path == Town && name.For == Asked.Scene;
        Take(file);
    }

    // As it lies in the game, where what it was built from doesn't matter any more. Data begin otherwise.
    static IEnumerable<string> TextsOf(ImportedAsset asset) {
        string path = asset.Path;
        if (path.EndsWith(".txt", StringComparison.Ordinal) || path.EndsWith(".csv", StringComparison.Ordinal))
            return Word().Matches(Encoding.UTF8.GetString(asset.Data())).Select(static word => word.Value);
        if (!path.EndsWith(".json", StringComparison.Ordinal)) return [];
        byte[] data = asset.Data();
        if (data.AsSpan().TrimStart("\uFEFF \t\r\n"u8) is not [(byte)'{' or (byte)'[' or (byte)'/', ..]) return [];
        // What only a comment says is nothing that the game uses.
        return OfJson().Matches(Encoding.UTF8.GetString(data)).Select(static found => found.Groups["text"].Value)
            .Where(static text => text.Length > 0);
    }

    /// <summary>The texts that stand in the code of an assembly of ours.</summary>
    static IEnumerable<string> TextsOf(string assembly) {
        using var file = new PEReader(File.OpenRead(assembly));
        if (!file.HasMetadata) yield break;
        var code = file.GetMetadataReader();
        if (!code.AssemblyReferences.Any(r => code.GetString(code.GetAssemblyReference(r).Name) == "Engine")) yield break;
        for (var text = MetadataTokens.UserStringHandle(1); !text.IsNil; text = code.GetNextHandle(text)) yield return code.GetUserString(text);
    }

    [GeneratedRegex(@"//[^\n]*|/\*.*?\*/|""(?<text>(?:\\.|[^""\\\n])*)""", RegexOptions.Singleline)]
    private static partial Regex OfJson();

    [GeneratedRegex(@"[\w/.@-]{3,}")]
    private static partial Regex Word();
}
