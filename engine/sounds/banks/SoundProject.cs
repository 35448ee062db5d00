using System.Collections.Concurrent;
using Engine.Assets;

namespace Engine.Sounds;

/// <summary>Something that a sound project has. The path is that of a bank or media file; for a choice it is the name of its group.</summary>
public sealed record SoundEntry(string Name, uint Id, uint Bank, string Language, string Path);

/// <summary>A folder of banks as text with their sounds. The content builder and tests make bank files of it.</summary>
public sealed class SoundProject {
    /// <summary>A part of a sound path that stands for each language folder.</summary>
    const string LanguagePart = "{language}", Usual = "English";

    readonly string folder;
    readonly List<(string Name, string Language, byte[] Source, BankText Text)> found = [];
    readonly ConcurrentDictionary<string, byte[]> sounds = [];
    readonly List<ContentException> faults = [];
    List<string> languages = [];                        // folders that have something spoken

    SoundProject(string folder) => this.folder = Path.TrimEndingDirectorySeparator(Path.GetFullPath(folder));

    /// <summary>The banks, one for each language if they are spoken.</summary>
    public List<SoundEntry> Banks { get; } = [];
    /// <summary>What can be posted.</summary>
    public List<SoundEntry> Events { get; } = [];
    /// <summary>What can be set to numbers.</summary>
    public List<SoundEntry> Parameters { get; } = [];
    /// <summary>What can be chosen from, each followed by its choices.</summary>
    public List<SoundEntry> Groups { get; } = [];
    /// <summary>What sounds run through.</summary>
    public List<SoundEntry> Buses { get; } = [];
    /// <summary>The streamed files.</summary>
    public List<SoundEntry> Media { get; } = [];

    /// <summary>What players will hear otherwise than it is meant.</summary>
    internal List<ContentException> Notes { get; } = [];

    /// <summary>Makes all bank files. Throws with file and line when something is wrong; then nothing is written.</summary>
    public static SoundProject Build(string sourceFolder, string targetFolder) {
        var project = Read(sourceFolder, out var faults);
        if (faults.Count > 0) throw faults[0];
        project.Write(targetFolder);
        return project;
    }

    /// <summary>Reads and checks everything.</summary>
    internal static SoundProject Read(string folder, out List<ContentException> faults) {
        var project = new SoundProject(folder);
        faults = project.faults;
        var files = Directory.EnumerateFiles(project.folder, "*.bank.json", SearchOption.AllDirectories)
            .Select(f => Path.GetRelativePath(project.folder, f).Replace('\\', '/'))
            .Order(StringComparer.Ordinal);
        var texts = new List<(string File, byte[] Source, BankText Text)>();
        foreach (string file in files)
            try {
                var source = File.ReadAllBytes(Path.Combine(project.folder, file));
                texts.Add((file, source, new(ContentNode.Read(file, source))));
            } catch (ContentException e) { faults.Add(e); }
        project.FindLanguages(texts.SelectMany(static t => t.Text.Files.Keys));
        foreach (var (file, source, text) in texts) try { project.ReadBank(file, source, text); } catch (ContentException e) { faults.Add(e); }
        if (faults.Count == 0) project.CheckNames();
        return project;
    }

    void ReadBank(string file, byte[] source, BankText text) {
        string name = AssetData.NameOf(file);
        uint id = Sound.IdOf(name);
        if (found.Exists(b => b.Name == name)) throw new ContentException(file, 1, $"there are two banks \"{name}\"");
        var spoken = text.Files.FirstOrDefault(static f => f.Key.Contains(LanguagePart));
        if (spoken.Key != null && languages.Count == 0) throw spoken.Value.Node.Fault($"no language folder has \"{spoken.Key}\"");
        if (spoken.Key != null && languages.Count > 1 && text.Files.Keys.Any(static f => !f.Contains(LanguagePart)))
            Notes.Add(spoken.Value.Node.Fault($"\"{spoken.Key}\" is spoken, so all of this bank comes anew with each language, and what plays of it ends then: "
                + "give it a bank of its own"));
        foreach (string language in spoken.Key != null ? languages : [""]) {
            Parallel.ForEach(text.Files, f => {         // those that are written as text take their time
                try { sounds[f.Key.Replace(LanguagePart, language)] = ReadSound(Spoken(f.Key, language, f.Value.Node), f.Value.Node); }
                catch (ContentException e) { lock (faults) faults.Add(e); }
            });
            foreach (string sound in text.Files.Where(static f => f.Value.IsStreamed).Select(static f => f.Key))
                Media.Add(new(sound, Sound.IdOf(sound), id, language, SoundBank.MediaFile(language, sound).Replace('\\', '/')));
            found.Add((name, language, source, text));
            Banks.Add(new(name, id, id, language, language.Length > 0 ? $"{language}/{name}.bnk" : $"{name}.bnk"));
        }
        string group = "";
        foreach (var (kind, word, _) in text.Names) {
            var into = kind switch { "event" => Events, "parameter" => Parameters, "bus" => Buses, _ => Groups };
            into.Add(new(word, Sound.IdOf(word), id, "", kind == "choice" ? group : ""));
            if (kind == "group") group = word;
        }
    }

    // A language is a folder that has at least one of the spoken files. Once it is chosen, all banks are asked for in it.
    void FindLanguages(IEnumerable<string> files) {
        var spoken = files.Where(static f => f.Contains(LanguagePart)).ToList();
        languages = [.. Directory.EnumerateDirectories(folder)
            .Select(static d => Path.GetFileName(d))
            .Where(l => spoken.Exists(f => File.Exists(Path.Combine(folder, f.Replace(LanguagePart, l)))))
            .Order(StringComparer.Ordinal)];
    }

    string Spoken(string file, string language, ContentNode node) {
        string path = file.Replace(LanguagePart, language), usual = file.Replace(LanguagePart, Usual);
        if (path == usual || File.Exists(Path.Combine(folder, path)) || !File.Exists(Path.Combine(folder, usual))) return path;
        lock (Notes) Notes.Add(node.Fault($"there is no \"{path}\": players with that language hear the English one"));
        return usual;
    }

    byte[] ReadSound(string path, ContentNode node) {
        if (sounds.TryGetValue(path, out var known)) return known;
        string full = Path.GetFullPath(Path.Combine(folder, path));
        if (!full.StartsWith(folder + Path.DirectorySeparatorChar, StringComparison.Ordinal) || !File.Exists(full))
            throw node.Fault($"there is no sound \"{path}\"");
        var bytes = File.ReadAllBytes(full);
        if (path.EndsWith(".json", StringComparison.Ordinal)) return SoundRecipe.Make(ContentNode.Read(path, bytes));
        try { _ = Samples.Decode(bytes); } catch (InvalidDataException e) { throw node.Fault($"\"{path}\" is broken: {e.Message}"); }
        return bytes;
    }

    // Two names with one id would be one thing; a name that no bank has would be silent.
    void CheckNames() {
        var byId = new Dictionary<uint, string>();
        var known = new HashSet<(string, uint)> { ("bus", Sound.Master) };
        var texts = found.Select(static b => b.Text).Distinct().ToList();
        foreach (var (kind, name, node) in texts.SelectMany(static t => t.Names)) {
            uint id = Sound.IdOf(name);
            known.Add((kind, id));
            if (!byId.TryAdd(id, name) && !byId[id].Equals(name, StringComparison.OrdinalIgnoreCase))
                faults.Add(node.Fault($"\"{name}\" and \"{byId[id]}\" have the same id: rename one"));
        }
        foreach (var (kind, name, node) in texts.SelectMany(static t => t.Uses))
            if (!known.Contains((kind, Sound.IdOf(name)))) faults.Add(node.Fault($"no bank has the {kind} \"{name}\""));
    }

    /// <summary>Writes the bank files, and the streamed ones beside them.</summary>
    internal void Write(string target) {
        foreach (var (name, language, source, text) in found) {
            string place = Path.Combine(target, language);
            var writer = new BundleWriter(name);
            writer.Add($"{name}/bank", "bank", typeof(TextAsset), source, compress: true);
            foreach (var (sound, (_, isStreamed)) in text.Files) {
                var data = sounds[sound.Replace(LanguagePart, language)];
                if (isStreamed) Save(SoundBank.MediaFile(place, sound), to => to.Write(data));
                else writer.Add($"{name}/{sound}", $"{name}/{sound}", typeof(SoundClip), data);
            }
            Save(Path.Combine(place, name + ".bnk"), writer.Save);
        }
    }

    // A running program keeps the old one.
    static void Save(string file, Action<Stream> write) {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        using (var to = File.Create(file + ".new")) write(to);
        WholeFile.Replace(file + ".new", file);
    }
}
