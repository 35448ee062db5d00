namespace Engine.Assets;

/// <summary>An open asset bundle: a file, and the assets that belong to it.</summary>
public sealed class Bundle : EngineObject {
    static readonly List<Bundle> all = [], builtIn = [];

    readonly string? path;                              // none: it lies inside the program
    readonly long offset;
    readonly AssetEntry[] entries;
    readonly Dictionary<string, List<AssetEntry>> byName = [];
    int scenes;                                         // loaded out of it, or about to be
    bool? unloadLater;

    Bundle(BundleFile file, string? path, long offset) {
        (File, this.path, this.offset, Name) = (file, path, offset, file.Name);
        entries = Array.ConvertAll(file.Items, item => new AssetEntry(this, item));
        foreach (var entry in entries) {
            AssetIndex.Add(entry);
            if (byName.TryGetValue(entry.RequestName, out var same)) same.Add(entry); else byName.Add(entry.RequestName, [entry]);
        }
    }

    /// <summary>All open bundles, in the order they were opened.</summary>
    public static IReadOnlyList<Bundle> All => all;

    /// <summary>It holds a scene, to be loaded with Scene.Load.</summary>
    public bool HasScene => File.HasScene;

    /// <summary>
    /// Another one counts in its place, such as the same in another language: its file is opened anew for whoever asks, and references and names of
    /// scenes lead there. Who has something of this one keeps it.
    /// </summary>
    public bool IsAside { get; set; }

    /// <summary>Where its references lead first, when several open bundles have what they name.</summary>
    public Bundle[] Needs { get; set; } = [];

    internal BundleFile File { get; }

    // ---- opening ----

    /// <summary>Opens a bundle that begins at a position in a file; none when there is none. An open one is given again.</summary>
    public static Bundle? Open(string path, long offset = 0) {
        MainThread.Check();
        string full = Full(path);
        if (Find(full, offset) is { } open) return open;
        try { return Adopt(new(full, offset), full, offset); } catch (Exception e) when (IsBadInput(e)) { Refuse(path, e); return null; }
    }

    /// <summary>Opens a bundle without holding up the frame.</summary>
    public static Opening OpenAsync(string path, long offset = 0) {
        MainThread.Check();
        return new Opening(path, offset);
    }

    // What is no path at all is refused when it is opened.
    static string Full(string path) => string.IsNullOrEmpty(path) || path.Contains('\0') ? path : Path.GetFullPath(path);

    static Bundle? Find(string path, long offset) {
        bool IsIt(Bundle b) => b.offset == offset && b.path == path && !b.IsAside;
        if ((all.Find(IsIt) ?? builtIn.Find(IsIt)) is not { } open) return null;
        (open.unloadLater, open.IsLeaving) = (null, false);
        return open;
    }

    static Bundle Adopt(BundleFile file, string path, long offset) {
        var bundle = new Bundle(file, path, offset);
        all.Add(bundle);
        return bundle;
    }

    static string Refuse(string path, Exception e) {
        bool isMissing = e is FileNotFoundException or DirectoryNotFoundException;
        string text = isMissing ? $"There is no bundle {path}" : $"{path} is no bundle, or a broken one: {e.Message}";
        if (isMissing) Log.Warning(text); else Log.Error(text);
        return text;
    }

    static bool IsBadInput(Exception e) =>
        e is IOException or InvalidDataException or UnauthorizedAccessException or ArgumentException or NotSupportedException;

    /// <summary>A bundle on its way.</summary>
    public sealed class Opening : Operation<Bundle> {
        readonly string path;
        readonly long offset;
        readonly Task<BundleFile>? reading;

        /// <summary>
        /// What <see cref="Bundle.IsAside"/> will say. One that is aside is shared with nobody: another one may count again before it is open.
        /// </summary>
        public bool IsAside {
            get;
            set {
                field = value;
                if (Result != null) Result.IsAside = value;
            }
        }

        internal Opening(string path, long offset) {
            (this.path, this.offset) = (Full(path), offset);
            if (Find(this.path, offset) == null) reading = Task.Run(() => new BundleFile(this.path, offset));
            Begin();
        }

        internal override bool IsFileWork => true;

        /// <inheritdoc/>
        protected override bool Advance(bool wait) {
            if (!wait && reading is { IsCompleted: false }) return false;
            try {
                var file = reading == null ? null : FileWork.Take(reading);
                Result = IsAside ? null : Find(path, offset);           // somebody else may have been faster
                if (Result != null) file?.Dispose();
                else (Result = Adopt(file ?? new(path, offset), path, offset)).IsAside = IsAside;
            } catch (Exception e) when (IsBadInput(e)) { Error = Refuse(path, e); }
            return true;
        }
    }

    // ---- taking assets out ----

    /// <summary>The asset that is asked for by this name; none when there is none of this class.</summary>
    public T? Load<T>(string name) where T : Asset => (T?)Load(name, typeof(T));

    /// <summary>The asset that is asked for by this name; none when there is none of this class.</summary>
    public Asset? Load(string name, Type kind) {
        MainThread.Check();
        return Entry(name, kind)?.Take();
    }

    /// <summary>Out of the first open bundle that has it.</summary>
    internal static Asset? LoadFromAny(string name, Type kind) {
        foreach (var bundle in all) if (bundle.Load(name, kind) is { } asset) return asset;
        return null;
    }

    /// <summary>Loads an asset by name without holding up the frame.</summary>
    public Operation<Asset> LoadAsync(string name, Type kind) {
        MainThread.Check();
        return new LoadOne(Entry(name, kind), $"Bundle \"{Name}\" has no {kind.Name} \"{name}\"");
    }

    /// <summary>All assets of a class, or all those under one name, in the bundle's order.</summary>
    public Asset[] LoadAll(Type kind, string? name = null) {
        MainThread.Check();
        return [.. Entries(kind, name).Select(static e => e.Take()).OfType<Asset>()];
    }

    /// <summary>Loads all assets of a class, or all those under one name, without holding up the frame.</summary>
    public Operation<Asset[]> LoadAllAsync(Type kind, string? name = null) {
        MainThread.Check();
        return new LoadMany(Entries(kind, name));
    }

    AssetEntry? Entry(string name, Type kind) => byName.TryGetValue(name, out var same) && !IsClosed ? same.Find(e => e.Fits(kind)) : null;

    AssetEntry[] Entries(Type kind, string? name) =>
        IsClosed ? [] : [.. (name == null ? entries : (IEnumerable<AssetEntry>?)byName.GetValueOrDefault(name) ?? []).Where(e => e.Fits(kind))];

    internal void AddLoaded<T>(List<T> into) where T : Asset { foreach (var entry in entries) if (entry.Asset is T asset) into.Add(asset); }

    sealed class LoadOne : Operation<Asset> {
        readonly AssetEntry? entry;
        readonly LoadQueue queue;
        readonly string missing;
        int refusals;

        public LoadOne(AssetEntry? entry, string missing) {
            (this.entry, this.missing) = (entry, missing);
            queue = new(entry == null ? [] : [entry]);
            Begin();
        }

        public override float Progress => IsDone ? 1 : queue.Progress;
        internal override bool IsFileWork => true;

        protected override bool Advance(bool wait) {
            if (!IsFinishing && !LoadTime.MayBegin(ref refusals) || !queue.Advance(wait)) return false;
            Result = entry?.Asset;
            if (Result == null) Error = entry == null ? missing : $"\"{entry.Path}\" {(entry.Bundle.Alive() ? "is broken" : "was unloaded meanwhile")}";
            return true;
        }
    }

    sealed class LoadMany : Operation<Asset[]> {
        readonly AssetEntry[] entries;
        readonly LoadQueue queue;

        public LoadMany(AssetEntry[] entries) {
            this.entries = entries;
            queue = new(entries);
            Begin();
        }

        public override float Progress => IsDone ? 1 : queue.Progress;
        internal override bool IsFileWork => true;

        protected override bool Advance(bool wait) {
            if (!queue.Advance(wait)) return false;
            Result = [.. entries.Select(static e => e.Asset).OfType<Asset>()];
            return true;
        }
    }

    // ---- the end ----

    /// <summary>Closes the bundle, and destroys the assets taken out of it or leaves them to their users. While a scene of it is there, it stays.</summary>
    public void Unload(bool destroyAssets) {
        MainThread.Check();
        if (IsClosed) return;
        if (scenes > 0) unloadLater = destroyAssets; else Close(destroyAssets);
    }

    /// <summary>A scene is being loaded out of it.</summary>
    internal void HoldForScene() => scenes++;

    /// <summary>That scene is gone.</summary>
    internal void ReleaseScene() { if (--scenes == 0 && unloadLater is { } destroy) Close(destroy); }

    internal override void End() => Unload(true);
    internal override bool EndsLate => true;            // it waits for its scene

    bool IsClosed { get; set; }

    void Close(bool destroyAssets) {
        if (IsClosed) return;
        IsClosed = IsGone = true;
        all.Remove(this);
        builtIn.Remove(this);
        foreach (var entry in entries) AssetIndex.Remove(entry);
        foreach (var entry in entries) entry.Close(destroyAssets);
        File.Dispose();
    }

    /// <summary>From now on only others hold the assets of open bundles.</summary>
    internal static void LetGo() { foreach (var bundle in all) foreach (var entry in bundle.entries) entry.LetGo(); }

    /// <summary>All that were let go of and are still there belong to their bundles again.</summary>
    internal static void TakeBack() { foreach (var bundle in all) foreach (var entry in bundle.entries) entry.TakeBack(); }

    // ---- what is shipped with the program ----

    /// <summary>Opens the files inside the program, and "builtin.bundle" among the shipped ones.</summary>
    internal static void StartBuiltIn() {
        builtIn.Add(new(BuiltInFiles.Bundle, null, 0));
        OpenBuiltIn();
    }

    /// <summary>Adds the built-in assets that came with the content. Done at the start; needed again when they were missing there.</summary>
    public static void OpenBuiltIn() {
        string shipped = Path.Combine(Folders.Shipped, "builtin.bundle");
        if (!System.IO.File.Exists(shipped) || Find(shipped, 0) != null) return;
        try { builtIn.Add(new(new BundleFile(shipped, 0), shipped, 0)); } catch (Exception e) when (IsBadInput(e)) { Refuse(shipped, e); }
    }

    internal static IEnumerable<string> NamesOf(Type kind) => all.Concat(builtIn).SelectMany(b => b.Entries(kind, null)).Select(static e => e.RequestName);

    internal static Asset? LoadBuiltIn(string name, Type kind) {
        foreach (var bundle in builtIn) if (bundle.Load(name, kind) is { } asset) return asset;
        return null;
    }

    internal static Operation<Asset>? LoadBuiltInAsync(string name, Type kind) {
        foreach (var bundle in builtIn) if (bundle.Entry(name, kind) != null) return bundle.LoadAsync(name, kind);
        return null;
    }

    /// <summary>The program ends.</summary>
    internal static void CloseAll() {
        while (all.Count > 0) all[^1].Close(true);
        while (builtIn.Count > 0) builtIn[^1].Close(true);
    }
}
