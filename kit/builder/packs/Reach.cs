using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;
using System.Reflection.PortableExecutable;
using System.Text;
using System.Text.RegularExpressions;
using Engine.Assets;

namespace Builder;

/// <summary>
/// What a game can reach from its first script on: modules that are required, what they and the program ask for by name, and all that these files name in turn.
/// A name that is put together while the game runs counts by its beginning: with "boats/" goes all that lies there, and with "boat_" what is called so. Rather
/// too much than too little.
/// </summary>
sealed partial class Reach {
    const string Scripts = "scripts/", First = Scripts + "launch.lua", Part = ".part.json";

    /// <summary>Whoever plays in the town of the sample game needs all: it puts names together in many ways. Single parts of it bring what they name.</summary>
    const string Sample = "scripts/bay/", Town = "town.scene.json";

    /// <summary>Whatever the game is, the program opens these, or shows them to whoever starts it alone.</summary>
    static readonly string[] always = ["builtin/", "start.scene.json", "game/gamemain"];

    /// <summary>Only the sample game and the showcases ask for what these name.</summary>
    static readonly string[] others = ["Bay", "Bay.Server", "Program", "Older"];

    // By path, and what the game asks for without one.
    readonly Dictionary<string, List<Imported>> named = new(StringComparer.OrdinalIgnoreCase), bare = new(StringComparer.OrdinalIgnoreCase);
    readonly List<string> paths, bareNames;             // sorted
    readonly HashSet<Imported> taken = new(ReferenceEqualityComparer.Instance);
    readonly Queue<Imported> next = [];
    readonly HashSet<(string, bool)> heard = [];

    /// <summary>All texts that were come across, such as the names of sounds.</summary>
    public HashSet<string> Texts { get; } = [];

    /// <summary>The files that go along, in their order.</summary>
    public List<Imported> Files { get; }

    /// <summary>None: the sample game, which needs everything.</summary>
    public static Reach? From(List<Imported> imported, string game, string programFolder) {
        var reach = new Reach(imported, game, programFolder);
        return reach.Files.Exists(static f => f.Path == Town)
            && reach.Files.Exists(static f => f.Path.StartsWith(Sample, StringComparison.Ordinal)) ? null : reach;
    }

    Reach(List<Imported> imported, string game, string programFolder) {
        foreach (var file in imported) {
            Add(named, file.Path, file);
            if (file.Path.StartsWith(Scripts, StringComparison.Ordinal)) Add(named, file.Path[Scripts.Length..].Split('.')[0].Replace('/', '.'), file);
            else foreach (var asset in file.Assets) {
                Add(named, asset.Path, file);
                Add(named, asset.RequestName, file);
                if (asset.Path.StartsWith(game, StringComparison.Ordinal)) Add(bare, AssetData.NameOf(asset.Path.Split('#')[0]), file);
            }
        }
        paths = [.. named.Keys.Where(static n => n.Contains('/')).Order(StringComparer.OrdinalIgnoreCase)];
        bareNames = [.. bare.Keys.Order(StringComparer.OrdinalIgnoreCase)];
        foreach (var file in imported) if (file.Path == First || Array.Exists(always, a => file.Path.StartsWith(a, StringComparison.Ordinal))) Take(file);
        foreach (string assembly in Directory.GetFiles(programFolder, "*.dll")) {
            if (others.Contains(Path.GetFileNameWithoutExtension(assembly))) continue;
            foreach (string text in TextsOf(assembly)) Hear(text, isWhole: true);
        }
        while (next.TryDequeue(out var file)) {
            if (file.Path.EndsWith(Part, StringComparison.Ordinal)) TakeParts();
            foreach (var reference in file.References) foreach (var other in named.GetValueOrDefault(reference.Text) ?? []) Take(other);
            foreach (var asset in file.Assets) {
                bool isWhole = file.Path.StartsWith("builtin/", StringComparison.Ordinal)
                    || !asset.Path.EndsWith(".lua", StringComparison.Ordinal) && !asset.Path.EndsWith(".json", StringComparison.Ordinal);
                foreach (string text in TextsOf(asset)) Hear(text, isWhole);
            }
        }
        Files = imported.FindAll(taken.Contains);

        // Who dresses people gets all parts: a hat asks for other hair.
        void TakeParts() { foreach (var file in imported) if (file.Path.EndsWith(Part, StringComparison.Ordinal)) Take(file); }
    }

    static void Add(Dictionary<string, List<Imported>> to, string name, Imported file) {
        if (!to.TryGetValue(name, out var list)) to.Add(name, list = []);
        if (!list.Contains(file)) list.Add(file);
    }

    void Take(Imported file) { if (taken.Add(file)) next.Enqueue(file); }

    void Hear(string text, bool isWhole = false) {
        Texts.Add(text);
        if (text.Length < 3 || !heard.Add((text, isWhole)) || isWhole && !text.Contains('.') && !text.Contains('/')) return;
        foreach (var file in named.GetValueOrDefault(text) ?? bare.GetValueOrDefault(text.Split('.')[0]) ?? []) Take(file);
        // A name that goes on while the game runs.
        if (isWhole) return;
        if (text.IndexOf('/') >= 2) TakeBeginning(text, paths, named);
        else if (text.Length > 3 && text[^1] is '_' or '-') TakeBeginning(text, bareNames, bare);
    }

    void TakeBeginning(string text, List<string> names, Dictionary<string, List<Imported>> files) {
        int at = names.BinarySearch(text, StringComparer.OrdinalIgnoreCase);
        for (at = at < 0 ? ~at : at; at < names.Count && names[at].StartsWith(text, StringComparison.OrdinalIgnoreCase); at++)
            foreach (var file in files[names[at]]) Take(file);
    }

    // As it lies in the game, where what it was built from doesn't matter any more. Data begin otherwise.
    static IEnumerable<string> TextsOf(ImportedAsset asset) {
        string path = asset.Path;
        if (path.EndsWith(".txt", StringComparison.Ordinal) || path.EndsWith(".csv", StringComparison.Ordinal))
            return Word().Matches(Encoding.UTF8.GetString(asset.Data())).Select(static word => word.Value);
        bool isScript = path.EndsWith(".lua", StringComparison.Ordinal);
        if (!isScript && !path.EndsWith(".json", StringComparison.Ordinal)) return [];
        byte[] data = asset.Data();
        if (!isScript && data.AsSpan().TrimStart("\uFEFF \t\r\n"u8) is not [(byte)'{' or (byte)'[' or (byte)'/', ..]) return [];
        // What only a comment says is nothing that the game uses.
        return (isScript ? OfScript() : OfJson()).Matches(Encoding.UTF8.GetString(data)).Select(static found => found.Groups["text"].Value)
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

    [GeneratedRegex(@"--\[(?<level>=*)\[.*?\]\k<level>\]|--[^\n]*|""(?<text>(?:\\.|[^""\\\n])*)""|'(?<text>(?:\\.|[^'\\\n])*)'|\[(?<level>=*)\[(?<text>.*?)\]\k<level>\]",
        RegexOptions.Singleline)]
    private static partial Regex OfScript();

    [GeneratedRegex(@"//[^\n]*|/\*.*?\*/|""(?<text>(?:\\.|[^""\\\n])*)""", RegexOptions.Singleline)]
    private static partial Regex OfJson();

    [GeneratedRegex(@"[\w/.@-]{3,}")]
    private static partial Regex Word();
}
