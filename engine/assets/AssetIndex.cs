namespace Engine.Assets;

/// <summary>Finds the assets and scenes of all open bundles, for references and scene loads.</summary>
static class AssetIndex {
    // In the order their bundles were opened. Several may have the same: variants, of which one counts.
    static readonly Dictionary<string, List<AssetEntry>> byPath = [], scenes = new(StringComparer.OrdinalIgnoreCase);
    static readonly HashSet<string> missing = [];
    static Bundle? reader;                              // whose references are being followed

    public static void Add(AssetEntry entry) {
        missing.Clear();                                // what was missing may be there now
        var (all, name) = Place(entry);
        if (all.TryGetValue(name, out var same)) same.Add(entry); else all.Add(name, [entry]);
    }

    public static void Remove(AssetEntry entry) {
        var (all, name) = Place(entry);
        if (all.TryGetValue(name, out var same) && same.Remove(entry) && same.Count == 0) all.Remove(name);
    }

    static (Dictionary<string, List<AssetEntry>> All, string Name) Place(AssetEntry entry) =>
        entry.IsScene ? (scenes, entry.RequestName) : (byPath, entry.Path);

    public static AssetEntry? Scene(string name, Bundle? from) {
        if (scenes.TryGetValue(name, out var same))
            return same.Find(entry => entry.Bundle == from) ?? same.Find(static entry => !entry.Bundle.IsAside) ?? same[0];
        Log.Warning($"There is no scene \"{name}\"{Spelling.Hint(name, scenes.Keys)}");
        return null;
    }

    /// <summary>References that are followed from now on stand in a file of this bundle, until what is given back is disposed.</summary>
    public static Reading From(Bundle bundle) {
        var before = reader;
        reader = bundle;
        return new(before);
    }

    public readonly ref struct Reading(Bundle? before) {
        public void Dispose() => reader = before;
    }

    /// <summary>What a reference in a content file means: the path of an asset in an open bundle, or the name of a built-in one.</summary>
    public static Asset? Find(ContentNode reference, Type type) {
        var text = reference.Text;
        if (text.Length == 0) return null;
        if (Entry(text, type) is { } entry) return entry.Take();
        if (Asset.BuiltIn(text, type) is { } builtIn) return builtIn;
        if (missing.Add(text)) Log.Warning(reference.Fault($"no open bundle has a {type.Name} \"{text}\"").Message);
        return null;
    }

    public static void AddEntries(List<(string Text, Type Type)> references, List<AssetEntry> into, HashSet<AssetEntry> seen) {
        foreach (var (text, type) in references)
            if (Entry(text, type) is { } entry && seen.Add(entry)) into.Add(entry);
    }

    static AssetEntry? Entry(string path, Type type) {
        AssetEntry? found = null;
        if (byPath.TryGetValue(path, out var all))
            foreach (var entry in all) if (entry.Fits(type) && (found == null || RankOf(entry.Bundle) > RankOf(found.Bundle))) found = entry;
        return found;
    }

    // What was set aside leads to what was opened for it. For all others the first one counts that isn't: a shader that lies in two bundles is made once.
    static int RankOf(Bundle bundle) => reader is { IsAside: true } && (reader == bundle || reader.Needs.Contains(bundle)) ? 2 : bundle.IsAside ? 0 : 1;
}
