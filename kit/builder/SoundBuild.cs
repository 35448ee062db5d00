using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using Engine;
using Engine.Assets;
using Engine.Sounds;

namespace Builder;

/// <summary>Makes bank files of the folder "sounds", when something in it has changed, and keeps them for the game's files.</summary>
sealed class SoundBuild(string root, string cacheFolder, string game) {
    public const string Folder = "sounds/";
    const string Everybody = "SFX";

    /// <summary>Folders that devices look into, by what they can do. Better ones take these, too, where there are no finer sounds for them.</summary>
    static readonly string[] platforms = ["Android"];

    readonly string from = Path.Combine(root, "sounds"), banks = Path.Combine(cacheFolder, "banks");
    readonly string definitions = Path.Combine(cacheFolder, "wwisedefine.json"), list = Path.Combine(cacheFolder, "sounds.list");
    SoundProject? project;

    /// <summary>Only banks with such an event go along; none: all of them.</summary>
    public Func<string, bool>? Hears { get; set; }

    /// <summary>Changes with the sounds; empty when there are none.</summary>
    public string Key { get; private set; } = "";

    /// <summary>What players will hear otherwise than it is meant; told when the sounds have changed.</summary>
    public IEnumerable<Fault> Notes => Told(project?.Notes ?? []);

    /// <summary>What keeps them from being written.</summary>
    public List<Fault> Check() {
        if (!Directory.Exists(from)) return [];
        Key = KeyOf();
        if (Directory.Exists(banks) && File.Exists(list) && File.ReadAllText(list) == Key) return [];
        File.Delete(list);                              // until they are written
        project = SoundProject.Read(from, out var faults);
        Directory.CreateDirectory(cacheFolder);
        if (faults.Count == 0) File.WriteAllBytes(definitions, Definitions(project));
        return [.. Told(faults)];
    }

    static IEnumerable<Fault> Told(List<ContentException> all) => all.Select(static f => new Fault(Folder + f.File, f.Line, f.Text));

    /// <summary>After a check that found nothing: what the sounds are called, as a file of the game.</summary>
    public Imported? Names() {
        if (Key.Length == 0) return null;
        byte[] data = File.ReadAllBytes(definitions);
        string path = game + Path.GetFileName(definitions);
        string hash = Convert.ToHexString(SHA256.HashData(data), 0, 16);
        return new(path, definitions, [], [], [new(definitions, 0, data.Length, path, AssetData.RequestNameOf(path), nameof(TextAsset), true, hash)]);
    }

    /// <summary>After a check that found nothing; gives the count of banks.</summary>
    public int Write() {
        if (project == null) return 0;
        if (Directory.Exists(banks)) Directory.Delete(banks, true);
        Directory.CreateDirectory(banks);
        project.Write(banks);
        File.WriteAllText(list, Key);
        return project.Banks.Count;
    }

    /// <summary>Puts them among the files of the game, and gives their paths there.</summary>
    public List<string> CopyTo(StoredFiles vfs) {
        if (Key.Length == 0) return [];
        var files = Directory.EnumerateFiles(banks, "*", SearchOption.AllDirectories)
            .Select(f => Path.GetRelativePath(banks, f).Replace('\\', '/')).Where(NeededFiles()).Order(StringComparer.Ordinal).ToList();
        var paths = platforms.SelectMany(platform => files.Select(file => $"Audio/GeneratedSoundBanks/{platform}/{file}")).ToList();
        var digestOf = files.ToDictionary(static f => f, f => Convert.ToHexStringLower(MD5.HashData(File.ReadAllBytes(Path.Combine(banks, f)))));
        foreach (string path in paths) vfs.Put(path, digestOf[path.Split('/', 4)[3]], to => File.Copy(Path.Combine(banks, path.Split('/', 4)[3]), to));
        const string mapping = "Audio/WwiseBankMapping.json";
        var digests = files.GroupBy(LanguageOf).ToDictionary(static l => l.Key, l => l.ToDictionary(static f => Path.GetFileName(f), f => digestOf[f]));
        vfs.Put(mapping, null, to => File.WriteAllBytes(to, JsonSerializer.SerializeToUtf8Bytes(platforms.ToDictionary(static p => p, _ => digests))));
        return [.. paths, mapping];
    }

    // A bank, with the sounds that it plays.
    Func<string, bool> NeededFiles() {
        if (Hears == null) return static _ => true;
        using var all = JsonDocument.Parse(File.ReadAllBytes(definitions));
        static string NameOf(JsonElement one) => one.GetProperty("Name").GetString()!;
        var heard = all.RootElement.GetProperty("Events").EnumerateArray()
            .Where(e => Hears(NameOf(e))).Select(static e => e.GetProperty("Bank").GetUInt32()).ToHashSet();
        var needed = all.RootElement.GetProperty("Banks").EnumerateArray()
            .Where(b => heard.Contains(b.GetProperty("Id").GetUInt32()) || Hears(NameOf(b))).ToList();
        var files = needed.SelectMany(static b => b.GetProperty("Media").EnumerateArray()
            .Select(static m => m.GetProperty("Path").GetString()!.Replace('\\', '/')).Append(NameOf(b))).ToHashSet();
        return file => files.Contains(file) || files.Contains(Path.GetFileName(file));
    }

    static string LanguageOf(string file) => file.Split('/') is [var folder and not "Media", _, ..] ? folder : Everybody;

    static byte[] Definitions(SoundProject project) {
        var media = project.Media.DistinctBy(static m => m.Path).ToLookup(static m => m.Bank, static m =>
            new { m.Id, Language = m.Language.Length > 0 ? m.Language : Everybody, ShortName = m.Name, m.Path });
        return JsonSerializer.SerializeToUtf8Bytes(new {
            Banks = project.Banks.DistinctBy(static b => b.Id).Select(b => new { b.Id, Name = b.Name + ".bnk", Guid = "", Bank = b.Id, Media = media[b.Id] }),
            Events = All(project.Events), GameParameters = All(project.Parameters), AuxBuses = All(project.Buses),
            Wems = media.SelectMany(static m => m).DistinctBy(static m => m.Id)
        });

        static IEnumerable<object> All(List<SoundEntry> entries) =>
            entries.DistinctBy(static e => e.Id).Select(static e => new { e.Id, e.Name, Guid = "", e.Bank });
    }

    string KeyOf() {
        var all = new StringBuilder("2\n");             // rises when banks are written otherwise
        foreach (string file in Directory.EnumerateFiles(from, "*", SearchOption.AllDirectories).Order(StringComparer.Ordinal))
            all.Append(Stamp.Of(from, Path.GetRelativePath(from, file))).Append('\n');
        return Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(all.ToString())));
    }
}
