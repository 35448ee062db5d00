using Engine;
namespace Builder;

/// <summary>
/// The files of a folder, of which only those are written whose content has changed. Nothing of it can be seen before all are there; what a
/// stopped build has left is written anew.
/// </summary>
sealed class StoredFiles {
    readonly string folder, list, made;
    readonly Dictionary<string, string> before = [], now = new(StringComparer.Ordinal);
    readonly HashSet<string> written = [];

    /// <summary>The list notes what each file was made of.</summary>
    public StoredFiles(string folder, string list) {
        (this.folder, this.list, made) = (folder, list, folder + ".new");
        if (Directory.Exists(made)) Directory.Delete(made, true);
        Directory.CreateDirectory(made);
        if (!File.Exists(list)) return;
        foreach (string line in File.ReadLines(list)) if (line.Split('\t') is [var path, var key]) before[path] = key;
    }

    /// <summary>A file by its path in the folder. The key changes with its content; none: it is always written.</summary>
    public void Put(string path, string? key, Action<string> write) {
        now[path] = key ?? "";
        if (key != null && before.GetValueOrDefault(path) == key && File.Exists(Path.Combine(folder, path))) return;
        written.Add(path);
        string file = Path.Combine(made, path);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        write(file);
    }

    /// <summary>One that the last step writes.</summary>
    public void Keep(string path) => now[path] = "";

    /// <summary>
    /// Puts what was written in its place, and takes out what nobody has put there. The last step gets the folder, and is told which paths are new.
    /// </summary>
    public void Take(Action<string, Func<string, bool>> finish) {
        File.Delete(list);
        Directory.CreateDirectory(folder);
        foreach (string file in Directory.GetFiles(folder, "*", SearchOption.AllDirectories))
            if (!now.ContainsKey(Path.GetRelativePath(folder, file).Replace('\\', '/'))) File.Delete(file);
        foreach (string path in written) {
            string from = Path.Combine(made, path), file = Path.Combine(folder, path);
            if (now[path].Length == 0 && File.Exists(file) && File.ReadAllBytes(file).AsSpan().SequenceEqual(File.ReadAllBytes(from))) continue;
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            WholeFile.Replace(from, file);
        }
        Directory.Delete(made, true);
        finish(folder, written.Contains);
        File.WriteAllLines(list, now.Select(static f => $"{f.Key}\t{f.Value}"));
    }
}
