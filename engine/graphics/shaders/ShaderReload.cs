namespace Engine.Graphics;

/// <summary>Hot reload during work: shaders follow the files that they were made of.</summary>
internal static class ShaderReload {
    static readonly List<WeakReference<ProgramSet>> watched = [];
    static readonly Dictionary<string, DateTime> times = [];

    /// <summary>Where the files lie; none: nobody looks.</summary>
    public static string? Folder { get; set { field = value; times.Clear(); Check(); } }

    public static void Watch(ProgramSet programs) {
        lock (watched) {
            if (watched.Count % 64 == 63) watched.RemoveAll(static w => !w.TryGetTarget(out _));
            watched.Add(new(programs));
        }
    }

    public static void Forget() {
        Folder = null;
        lock (watched) watched.Clear();
    }

    /// <summary>Once a frame, before anything is drawn.</summary>
    public static void Check() { if (Folder != null) Follow(); }

    static void Follow() {
        ProgramSet[] all;
        lock (watched) all = [.. watched.Select(static w => w.TryGetTarget(out var p) ? p : null).OfType<ProgramSet>()];
        var changed = new HashSet<string>();
        foreach (var programs in all)
            foreach (var path in programs.File.Files) {
                var time = File.GetLastWriteTimeUtc($"{Folder}/{path}");        // of a missing file: a year long ago
                if (times.TryGetValue(path, out var before) && before != time && time.Year > 1601) changed.Add(path);
                if (!changed.Contains(path)) times[path] = time;
            }
        if (changed.Count == 0) return;
        foreach (var path in changed) times[path] = File.GetLastWriteTimeUtc($"{Folder}/{path}");
        foreach (var same in all.Where(p => p.File.Files.Any(changed.Contains)).GroupBy(static p => p.File.Path)) {
            if (!File.Exists($"{Folder}/{same.Key}")) continue;
            try {
                var file = ShaderParser.Parse(same.Key, File.ReadAllText($"{Folder}/{same.Key}"), Include);
                foreach (var programs in same) programs.Replace(file);
                Drawables.FollowShaders();
                Log.Info($"{same.Key} is in use");
            } catch (ShaderException e) { Log.Error(e.Message); } catch (IOException e) { Log.Warning($"{same.Key} can't be read: {e.Message}"); }
        }
    }

    /// <summary>Included files lie beside the one that names them, or are named from the folder of all content.</summary>
    static (string, string)? Include(string name, string from) {
        foreach (var path in (ReadOnlySpan<string>)[Path.Combine(Path.GetDirectoryName(from) ?? "", name).Replace('\\', '/'), name])
            if (File.Exists($"{Folder}/{path}")) return (path, File.ReadAllText($"{Folder}/{path}"));
        return BuiltInGraphics.Include(name, from);
    }
}
