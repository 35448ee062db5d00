/*
 * Reads a built "VFS" folder back and returns what is wrong as lines of text, none if nothing was
 * found. Run opens the stored files through the index and compares bundles with their records,
 * then looks whether needed bundles exist. CheckReferences uses the bundles opened by then to see
 * whether the assets in them can reach what they refer to. Faults are collected rather than
 * thrown, so one run can show many.
 */
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Format;
using ZkAsset;

namespace Builder;

/// <summary>
/// Looks whether a built game is whole: every resource of the index is in its file, every bundle that another needs is
/// there, and whatever an asset refers to comes with it.
/// </summary>
static class GameCheck {
    public static List<string> Run(string vfs) {
        var names = new GameNames(vfs);
        var faults = new List<string>();
        // Many records share a file, so it is opened once and kept here. Null stands for one that
        // is missing, broken or no bundle.
        var bundles = new Dictionary<string, BundleFile?>();
        var records = PackIndex.Read(vfs);
        foreach (var meta in records) {
            string name = names.Of(meta.AssetHash);
            if (!bundles.TryGetValue(meta.VFSFileName + meta.FileName, out var bundle)) {
                byte[]? data = PackIndex.FileOf(vfs, meta);
                if (data == null) faults.Add($"{name}: {meta.VFSFileName} is missing, or has no {names.Of(meta.FileNameHash)} in it");
                else if (meta.IsBundle) {
                    try { bundle = new BundleFile(data); }
                    catch (InvalidDataException e) { faults.Add($"{name}: its bundle {names.Of(meta.FileNameHash)} is broken: {e.Message}"); }
                } else if (meta.LoadType == LoadType.MMapFile) CheckData(name, data, faults);
                // Null is stored as well, so that a bad file is reported once, under the first
                // resource that names it.
                bundles.Add(meta.VFSFileName + meta.FileName, bundle);
            }
            // A record of the type AssetBundle stands for the bundle itself, so there is no item
            // to look for.
            if (bundle == null || meta.LoadType == LoadType.AssetBundle) continue;
            string wanted = meta.AssetHash.ToString("x");
            // Items go by the hexadecimal key, but scenes by their bare names, so for them the
            // kind and the load type are compared instead.
            if (!Array.Exists(bundle.Items, i => i.RequestName == wanted || i.Kind == nameof(Scene) && meta.LoadType == LoadType.Engine))
                faults.Add($"{name}: its bundle {names.Of(meta.FileNameHash)} doesn't have it");
        }
        // Holds the files of all records, so a bundle that is listed but broken is not reported
        // here a second time.
        var known = records.Select(static r => r.FileNameHash).ToHashSet();
        var manifest = Tq5Manifest.LoadByFullPath(Path.Combine(vfs, Tq5Manifest.FileName));
        foreach (ulong bundle in known)
            foreach (ulong need in manifest.CollectDirectDependencies(bundle) ?? [])
                if (!known.Contains(need)) faults.Add($"{names.Of(bundle)} needs {names.Of(need)}, which isn't there");
        // The lookups can't fail, as the loop above has added an entry for the file of each
        // record.
        var opened = records.Where(r => bundles[r.VFSFileName + r.FileName] != null)
            .DistinctBy(static r => r.VFSFileName + r.FileName)
            .Select(r => (Key: r.FileNameHash, File: bundles[r.VFSFileName + r.FileName]!)).ToList();
        CheckReferences(opened, manifest, faults);
        return faults;
    }

    static void CheckReferences(List<(ulong Key, BundleFile File)> bundles, Tq5Manifest manifest, List<string> faults) {
        // A lookup, not a dictionary: a plain bundle and its variant can have the same key, and a
        // key without a bundle gives no paths.
        var paths = bundles.SelectMany(static b => b.File.Items.Select(i => (b.Key, i.Path))).ToLookup(static i => i.Key, static i => i.Path);
        foreach (var (key, file) in bundles) {
            // What the runtime loads beforehand is at hand for any bundle, without being named as
            // a need.
            var atHand = new HashSet<string>(RuntimeConst.PreLoadBundle.SelectMany(k => paths[k]));
            var seen = new HashSet<ulong>();
            var open = new Stack<ulong>([key]);
            while (open.TryPop(out ulong next)) {
                // Follows needs of needs as well. Bundles already seen are passed over, so a
                // circle comes to an end.
                if (!seen.Add(next)) continue;
                atHand.UnionWith(paths[next]);
                foreach (ulong need in manifest.CollectDirectDependencies(next) ?? []) open.Push(need);
            }
            // The try is within the loop, so a broken item is reported and the others are still
            // looked at.
            foreach (var item in file.Items)
                try {
                    foreach (var (text, type) in ReferencesOf(item, file))
                        if (!atHand.Contains(text) && Asset.BuiltIn(text, type) == null)
                            faults.Add($"{item.Path} refers to \"{text}\", which doesn't come with it");
                } catch (Exception e) when (e is InvalidDataException or ContentException) { faults.Add($"{item.Path} is broken: {e.Message}"); }
        }
    }

    /// <summary>
    /// For a kind that is neither a scene nor a known asset class, the list stays empty and nothing
    /// is checked.
    /// </summary>
    static List<(string Text, Type Type)> ReferencesOf(BundleItem item, BundleFile file) {
        var found = new List<(string, Type)>();
        if (item.Kind == nameof(Scene)) ObjectPlan.OfScene(ContentNode.Read(item.Path, file.Read(item)), new Gatherer(found));
        else if (StoredType.FindClass(item.Kind, typeof(Asset)) is { } kind) found = AssetData.Read(item.Path, kind, file.Read(item)).References;
        return found;
    }

    // Stored light, for one, has a form of its own.
    static void CheckData(string name, byte[] data, List<string> faults) {
        if (!DataFileText.Extensions.Contains(Path.GetExtension(name))) return;
        // Turned into text only to see whether it can be read; the text itself is thrown away.
        try { DataFileText.Write(Path.GetExtension(name), data, TextWriter.Null); }
        catch (Exception e) when (e is FormatException or ArgumentException or IndexOutOfRangeException) { faults.Add($"{name}: {e.Message}"); }
    }
}
