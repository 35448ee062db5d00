using System.Security.Cryptography;
using System.Text;
using Engine.Assets;
using Engine.Sounds;

namespace Builder;

/// <summary>Recorded sounds, and those that are written as text. What lies in the folder "sounds" goes into banks instead.</summary>
sealed class SoundImporter : IImporter {
    public int Version => 1;

    public bool Takes(string path) =>
        path.EndsWith(".sound.json", StringComparison.Ordinal) || Path.GetExtension(path).ToLowerInvariant() is ".ogg" or ".wav" || path.StartsWith(SoundBuild.Folder, StringComparison.Ordinal);

    public void Import(Source file) {
        if (file.Path.StartsWith(SoundBuild.Folder, StringComparison.Ordinal)) return;
        var sound = file.Path.EndsWith(".json", StringComparison.Ordinal) ? SoundRecipe.Make(file.Node) : file.Bytes;
        _ = Samples.Decode(sound);                      // a broken one is told here, not in the game
        file.Add(typeof(SoundClip), sound);
    }
}

/// <summary>Makes bank files of the folder "sounds", when something in it has changed.</summary>
sealed class SoundBuild(string root, string target) {
    public const string Folder = "sounds/";
    const string ListName = "sounds.list";

    readonly string from = Path.Combine(root, "sounds"), to = Path.Combine(target, "sounds");
    string key = "";
    SoundProject? project;

    /// <summary>What keeps them from being written.</summary>
    public List<Fault> Check() {
        if (!Directory.Exists(from)) return [];
        key = KeyOf();
        if (File.Exists(Path.Combine(to, ListName)) && File.ReadAllText(Path.Combine(to, ListName)) == key) return [];
        project = SoundProject.Read(from, out var faults);
        return faults.ConvertAll(static f => new Fault(Folder + f.File, f.Line, f.Text));
    }

    /// <summary>After a check that found nothing; gives the count of banks.</summary>
    public int Write() {
        if (!Directory.Exists(from) && File.Exists(Path.Combine(to, ListName))) Directory.Delete(to, true);
        if (project == null) return 0;
        string made = to + ".new";
        if (Directory.Exists(made)) Directory.Delete(made, true);
        Directory.CreateDirectory(made);
        project.Write(made);
        File.WriteAllText(Path.Combine(made, ListName), key);
        if (Directory.Exists(to)) Directory.Delete(to, true);
        Directory.Move(made, to);
        return project.Banks.Count;
    }

    string KeyOf() {
        var all = new StringBuilder("1\n");             // rises when banks are written otherwise
        foreach (string file in Directory.EnumerateFiles(from, "*", SearchOption.AllDirectories).Order(StringComparer.Ordinal)) all.Append(Stamp.Of(from, Path.GetRelativePath(from, file))).Append('\n');
        return Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(all.ToString())));
    }
}
