using Engine;
using Engine.Assets;

namespace Vexmoor.InputSystem;

/// <summary>How hints call the keys of the keyboard.</summary>
public sealed partial class KeyDisplayMappingAsset : Asset {
    const string Keyboard = "<Keyboard>/";

    Dictionary<string, string>? _runtimeMappingCache;

    /// <summary>Of two for the same key the later one counts.</summary>
    [Stored] public List<KeyMappingEntry> keyMappings = [];

    /// <summary>The name of a key; none when it has none here.</summary>
    public string? GetEnglishDisplayName(string? keyPath) {
        if (string.IsNullOrEmpty(keyPath)) return null;
        InitializeCache();
        return _runtimeMappingCache!.GetValueOrDefault(keyPath);
    }

    /// <summary>Whether a text stands for a key of the keyboard, in the form that the table uses.</summary>
    public static bool IsKeyboardPath(string? path) => path != null && path.StartsWith(Keyboard, StringComparison.Ordinal);

    /// <summary>Gives a key another name.</summary>
    public void AddCustomMapping(string path, string name) {
        if (string.IsNullOrEmpty(path) || string.IsNullOrEmpty(name)) return;
        if (keyMappings.Find(entry => entry.keyPath == path) is { } known) known.englishDisplayName = name;
        else keyMappings.Add(new() { keyPath = path, englishDisplayName = name });
        InvalidateCache();
    }

    /// <summary>Takes out the last entry of a key.</summary>
    public void RemoveCustomMapping(string path) {
        int last = string.IsNullOrEmpty(path) ? -1 : keyMappings.FindLastIndex(entry => entry.keyPath == path);
        if (last < 0) return;
        keyMappings.RemoveAt(last);
        InvalidateCache();
    }

    /// <summary>All entries, in a new list.</summary>
    public List<KeyMappingEntry> GetAllMappings() => [.. keyMappings];

    /// <summary>No key has a name here any more.</summary>
    public void ClearAllMappings() {
        keyMappings.Clear();
        InvalidateCache();
    }

    /// <summary>Gets the names ready, if they aren't.</summary>
    public void InitializeCache() {
        if (_runtimeMappingCache != null) return;
        _runtimeMappingCache = [];
        foreach (var entry in keyMappings)
            if (entry.keyPath.Length > 0 && entry.englishDisplayName.Length > 0) _runtimeMappingCache[entry.keyPath] = entry.englishDisplayName;
    }

    /// <summary>The entries are others now.</summary>
    public void InvalidateCache() => _runtimeMappingCache = null;

    /// <summary>A key and its name.</summary>
    [Stored]
    public sealed partial class KeyMappingEntry {
        /// <summary>As "&lt;Keyboard&gt;/w".</summary>
        public string keyPath = "";
        /// <summary>What players read.</summary>
        public string englishDisplayName = "";
    }
}
