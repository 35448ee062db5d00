namespace Engine.Graphics;

/// <summary>Hot reload during work: shaders follow the files that they were made of.</summary>
internal static class ShaderReload {
    const float Round = 0.5f;                           // seconds in which all files are looked at, some in each frame

    sealed class Source(string path) {
        public readonly string Path = path, File = $"{Folder}/{path}";
        public DateTime Saved;
    }

    static readonly List<WeakReference<ProgramSet>> watched = [];
    static readonly List<Source> sources = [];
    static readonly HashSet<string> known = [];         // paths, also of what doesn't lie there
    static int followed, next;                          // how many of those watched have their files among the sources

    /// <summary>Where the files lie; none: nobody looks.</summary>
    public static string? Folder {
        get;
        set {
            field = value;
            sources.Clear();
            known.Clear();
            followed = 0;
            Check();
        }
    }

    public static void Watch(ProgramSet programs) {
        lock (watched) {
            if (watched.Count % 64 == 63 && watched.RemoveAll(static w => !w.TryGetTarget(out _)) > 0) followed = 0;
            watched.Add(new(programs));
        }
    }

    public static void Forget() {
        Folder = null;
        lock (watched) watched.Clear();
    }

    /// <summary>Once a frame, before anything is drawn.</summary>
    public static void Check() {
        if (Folder == null) return;
        lock (watched) for (; followed < watched.Count; followed++) if (watched[followed].TryGetTarget(out var programs)) Follow(programs.File.Files);
        for (int i = (int)MathF.Ceiling(sources.Count * Math.Min(1, Time.RealDelta / Round)); i > 0; i--) {
            var source = sources[next = (next + 1) % sources.Count];
            var saved = File.GetLastWriteTimeUtc(source.File);
            if (saved == source.Saved || saved.Year <= 1601) continue;      // that of a missing file
            source.Saved = saved;
            Reload(source.Path);
        }
    }

    static void Follow(List<string> paths) {
        foreach (string path in paths) {
            if (!known.Add(path)) continue;
            var source = new Source(path);
            source.Saved = File.GetLastWriteTimeUtc(source.File);
            if (source.Saved.Year > 1601) sources.Add(source);
        }
    }

    static void Reload(string path) {
        ProgramSet[] all;
        lock (watched) all = [.. watched.Select(static w => w.TryGetTarget(out var p) ? p : null).OfType<ProgramSet>().Where(p => p.File.Files.Contains(path))];
        foreach (var same in all.GroupBy(static p => p.File.Path)) {
            if (!File.Exists($"{Folder}/{same.Key}")) continue;
            try {
                var file = ShaderParser.Parse(same.Key, File.ReadAllText($"{Folder}/{same.Key}"), Include);
                foreach (var programs in same) programs.Replace(file);
                Follow(file.Files);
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
