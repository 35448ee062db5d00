using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;
using System.Reflection.PortableExecutable;
using System.Text.RegularExpressions;
using Engine.Assets;

namespace Builder;

/// <summary>
/// What a game can reach from its first script on: modules that are required, what they and the program ask for by name, and all that these files name in turn.
/// A name that is put together while the game runs counts by its beginning: with "boats/" goes all that lies there. Rather too much than too little.
/// </summary>
sealed partial class Reach {
    const string First = "scripts/launch.lua";

    /// <summary>The sample game puts names together in many ways, and keeps all.</summary>
    const string OfSample = "scripts/bay/";

    /// <summary>Whatever the game is, the program opens these, or shows them to whoever starts it alone.</summary>
    static readonly string[] always = ["builtin/", "start.scene.json", "game/gamemain"];

    /// <summary>Only the sample game and the showcases ask for what these name.</summary>
    static readonly string[] others = ["Bay", "Bay.Server", "Program", "Older"];

    readonly Dictionary<string, List<Imported>> named = new(StringComparer.OrdinalIgnoreCase);
    readonly List<string> paths;                        // that begin with a folder, sorted
    readonly HashSet<Imported> taken = new(ReferenceEqualityComparer.Instance);
    readonly Queue<Imported> next = [];

    /// <summary>All texts that were come across, such as the names of sounds.</summary>
    public HashSet<string> Texts { get; } = [];

    /// <summary>The files that go along, in their order.</summary>
    public List<Imported> Files { get; }

    /// <summary>None: the sample game, which needs everything.</summary>
    public static Reach? From(List<Imported> imported, string root, string programFolder) {
        var reach = new Reach(imported, root, programFolder);
        return reach.Files.Exists(static f => f.Path.StartsWith(OfSample, StringComparison.Ordinal)) ? null : reach;
    }

    Reach(List<Imported> imported, string root, string programFolder) {
        foreach (var file in imported) {
            Name(file.Path, file);
            Name(AssetData.NameOf(file.Path), file);
            if (file.Path.StartsWith("scripts/", StringComparison.Ordinal)) Name(file.Path["scripts/".Length..].Split('.')[0].Replace('/', '.'), file);
            foreach (var asset in file.Assets) {
                Name(asset.Path, file);
                Name(asset.RequestName, file);
                Name(AssetData.NameOf(asset.Path.Split('#')[0]), file);
            }
        }
        paths = [.. named.Keys.Where(static n => n.Contains('/')).Order(StringComparer.OrdinalIgnoreCase)];
        foreach (var file in imported) if (file.Path == First || Array.Exists(always, a => file.Path.StartsWith(a, StringComparison.Ordinal))) Take(file);
        foreach (string assembly in Directory.GetFiles(programFolder, "*.dll")) if (!others.Contains(Path.GetFileNameWithoutExtension(assembly))) foreach (string text in TextsOf(assembly)) Hear(text);
        while (next.TryDequeue(out var file)) {
            foreach (var reference in file.References) foreach (var other in named.GetValueOrDefault(reference.Text) ?? []) Take(other);
            var texts = Path.GetExtension(file.Path) switch { ".lua" or ".json" => Quoted(), ".txt" or ".csv" => Word(), _ => null };
            if (texts != null) foreach (Match text in texts.Matches(File.ReadAllText(Path.Combine(root, file.Path)))) Hear(text.Value);
        }
        Files = imported.FindAll(taken.Contains);
    }

    void Name(string name, Imported file) {
        if (!named.TryGetValue(name, out var list)) named.Add(name, list = []);
        if (!list.Contains(file)) list.Add(file);
    }

    void Take(Imported file) { if (taken.Add(file)) next.Enqueue(file); }

    void Hear(string text) {
        if (text.Length < 3 || !Texts.Add(text)) return;
        foreach (var file in named.GetValueOrDefault(text) ?? named.GetValueOrDefault(text.Split('.')[0]) ?? []) Take(file);
        if (!text.Contains('/')) return;
        int at = paths.BinarySearch(text, StringComparer.OrdinalIgnoreCase);
        for (at = at < 0 ? ~at : at; at < paths.Count && paths[at].StartsWith(text, StringComparison.OrdinalIgnoreCase); at++) foreach (var file in named[paths[at]]) Take(file);
    }

    /// <summary>The texts that stand in the code of an assembly of ours.</summary>
    static IEnumerable<string> TextsOf(string assembly) {
        using var file = new PEReader(File.OpenRead(assembly));
        if (!file.HasMetadata) yield break;
        var code = file.GetMetadataReader();
        if (!code.AssemblyReferences.Any(r => code.GetString(code.GetAssemblyReference(r).Name) == "Engine")) yield break;
        for (var text = MetadataTokens.UserStringHandle(1); !text.IsNil; text = code.GetNextHandle(text)) yield return code.GetUserString(text);
    }

    [GeneratedRegex(@"(?<="")(?:\\.|[^""\\\n])+(?="")|(?<=')(?:\\.|[^'\\\n])+(?=')")]
    private static partial Regex Quoted();

    [GeneratedRegex(@"[\w/.@-]{3,}")]
    private static partial Regex Word();
}
