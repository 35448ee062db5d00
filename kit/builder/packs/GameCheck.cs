using Engine.Assets;
using Engine.Scenes;
using Format;
using ZkAsset;

namespace Builder;

/// <summary>Looks whether a built game is whole: every resource of the index is in its file, and every bundle that another needs is there.</summary>
static class GameCheck {
    public static List<string> Run(string vfs) {
        var names = new GameNames(vfs);
        var faults = new List<string>();
        var bundles = new Dictionary<string, BundleFile?>();
        var records = PackIndex.Read(vfs);
        foreach (var meta in records) {
            string name = names.Of(meta.AssetHash);
            if (!bundles.TryGetValue(meta.VFSFileName + meta.FileName, out var bundle)) {
                byte[]? data = PackIndex.FileOf(vfs, meta);
                if (data == null) faults.Add($"{name}: {meta.VFSFileName} is missing, or has no {names.Of(meta.FileNameHash)} in it");
                else if (meta.IsBundle) try { bundle = new BundleFile(data); } catch (InvalidDataException e) { faults.Add($"{name}: its bundle {names.Of(meta.FileNameHash)} is broken: {e.Message}"); }
                else if (meta.LoadType == LoadType.MMapFile) CheckData(name, data, faults);
                bundles.Add(meta.VFSFileName + meta.FileName, bundle);
            }
            if (bundle == null || meta.LoadType == LoadType.AssetBundle) continue;
            string wanted = meta.AssetHash.ToString("x");
            if (!Array.Exists(bundle.Items, i => i.RequestName == wanted || i.Kind == nameof(Scene) && meta.LoadType == LoadType.Engine)) faults.Add($"{name}: its bundle {names.Of(meta.FileNameHash)} doesn't have it");
        }
        var known = records.Select(static r => r.FileNameHash).ToHashSet();
        var manifest = Tq5Manifest.LoadByFullPath(Path.Combine(vfs, Tq5Manifest.FileName));
        foreach (ulong bundle in known)
            foreach (ulong need in manifest.CollectDirectDependencies(bundle) ?? [])
                if (!known.Contains(need)) faults.Add($"{names.Of(bundle)} needs {names.Of(need)}, which isn't there");
        return faults;
    }

    static void CheckData(string name, byte[] data, List<string> faults) {
        try { DataFileText.Write(Path.GetExtension(name), data, TextWriter.Null); } catch (Exception e) when (e is FormatException or ArgumentException or IndexOutOfRangeException) { faults.Add($"{name}: {e.Message}"); }
    }
}
