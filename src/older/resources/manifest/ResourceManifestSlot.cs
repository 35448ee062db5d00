/*
 * Answers lookups from two tables: names to paths, and pictures to the atlas that holds them,
 * which the constructor turns round from lists by atlas. A path lookup asks the atlas table first,
 * so a picture leads to the file of its atlas. The path table is the caller's own object, not a
 * copy, so later changes to it show here.
 */
using System.Globalization;
using System.Text;
using Engine;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>A slot of names and paths, as makers have it who load single files and no bundles.</summary>
public sealed class ResourceManifestSlot : IManifestSlot {
    readonly string slotKey;
    readonly Dictionary<string, string> name2path, atlas = [];
    readonly HashSet<string> atlasNameSet = [];         // those that are no picture themselves

    public ResourceManifestSlot(string slotKey, Dictionary<string, string> name2path, Dictionary<string, string[]>? atlases) {
        (this.slotKey, this.name2path) = (slotKey, name2path);
        foreach (var (name, pictures) in atlases ?? []) {
            // The first atlas to list a picture keeps it. Keys are in lower case and compared
            // exactly, so Icon.PNG is found only as icon.png.
            foreach (string picture in pictures) atlas.TryAdd(picture.ToLowerInvariant(), name);
            if (!name.EndsWith(".png", StringComparison.Ordinal)) atlasNameSet.Add(name);
            else if (!atlas.TryAdd(name, name)) {
                // A .png atlas stands for itself, even when a list has already claimed it as a
                // picture.
                atlas[name] = name;
                Log.Error($"ResourceManifestSlot {name} {name} already exists");
            }
        }
    }

    public string GetSlotName() => slotKey;
    public bool Contains(string name) => atlas.ContainsKey(name) || name2path.ContainsKey(name);
    public bool ContainsAB(string abName) => false;
    public string? TryGetAtlas(string name) => atlas.GetValueOrDefault(name);
    /// <summary>
    /// Throws when the atlas, or a name without one, has no path.
    /// </summary>
    public string GetPath(string name) => name2path[atlas.GetValueOrDefault(name, name)];
    public void GetNames(string pattern, List<string> into) => into.AddRange(name2path.Keys.Where(name => name.EndsWith(pattern, StringComparison.Ordinal)));

    /// <summary>
    /// For a SpriteAtlas path, only the atlas's own name gives the atlas asset; a picture in it
    /// goes by its extension.
    /// </summary>
    public LoadType GetLoadTypeByName(string name, LoadType pathType) =>
        pathType == LoadType.SpriteAtlas && atlasNameSet.Contains(name) ? LoadType.SpriteAtlasAsset : FileLoadTypes.GetAssetLoadType(Path.GetExtension(name));

    public LoadType GetLoadTypeByPath(string path) =>
        atlasNameSet.Contains(Path.GetFileName(path)) ? LoadType.SpriteAtlas
        : path.EndsWith(".png", StringComparison.OrdinalIgnoreCase)
            && path.Contains("/bundle/ui/rawimage/", StringComparison.OrdinalIgnoreCase) ? LoadType.Texture
        : FileLoadTypes.GetAssetLoadType(Path.GetExtension(path));

    // The files are the maker's own.

    public void CheckLocal() { }
    public uint GetTotalSize() => 0;
    public long GetSizeByPath(string path) => 0;
    public bool IsLoadedByPath(string path) => true;

    public void ToString(StringBuilder sb) {
        sb.Append(slotKey).Append('\n').Append(CultureInfo.InvariantCulture, $"{name2path.Count}\n");
        foreach (var (name, path) in name2path) sb.Append(name).Append('=').Append(path).Append('\n');
        var atlases = atlas.GroupBy(static pair => pair.Value).ToList();
        sb.Append(CultureInfo.InvariantCulture, $"{atlases.Count}\n");
        // An atlas's entry for itself is left out: a.png holding b.png and c.png gives
        // a.png:b.png*c.png.
        foreach (var group in atlases)
            sb.Append(group.Key).Append(':').AppendJoin('*', group.Select(static pair => pair.Key).Where(name => name != group.Key)).Append('\n');
    }
}
