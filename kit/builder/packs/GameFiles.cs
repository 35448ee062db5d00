using Client.Content;

namespace Builder;

/// <summary>
/// A file of a built game, by the name that it has in a patch folder; packed ones are files of their own there. It can be found in its pack, or alone.
/// </summary>
sealed record GameFile(string Name, ushort Package, string Place, Func<byte[]> Read);

/// <summary>All that a built game can have replaced.</summary>
static class GameFiles {
    static readonly string[] lists = [AssetMetaMapper.FileName, LauncherAssetInfo.FileName, Tq5Manifest.FileName, DynamicResManager.PackagesName];

    /// <summary>What is there, in the order of the packs. Files that are to come later may be missing.</summary>
    public static IEnumerable<GameFile> In(string vfs) {
        foreach (string list in lists)
            if (File.Exists(Path.Combine(vfs, list)))
                yield return new(list, 0, list, () => File.ReadAllBytes(Path.Combine(vfs, list)));
        var seen = new HashSet<string>(StringComparer.Ordinal);
        var packed = PackIndex.Read(vfs, out var paths);
        foreach (var pack in packed.GroupBy(static meta => meta.VFSFileName).OrderBy(static pack => pack.Key, StringComparer.Ordinal)) {
            string path = Path.Combine(vfs, pack.Key);
            if (!File.Exists(path)) continue;
            var table = new Tq5VFSData();               // read anew: another build may have had a pack of this name
            if (pack.First().CombineVfs) table.Load(path, pack.Key);
            foreach (var meta in pack)
                if (!meta.CombineVfs) {
                    if (seen.Add(meta.FileName)) yield return new(meta.FileName, meta.DynamicResId, pack.Key, () => File.ReadAllBytes(path));
                } else if (!table.GetBundleOffset(meta.FileNameHash, out ulong offset) || !table.GetBundleSize(meta.FileNameHash, out ulong size))
                    throw new InvalidDataException($"{path} has no {meta.FileName}");
                else if (seen.Add(meta.FileName))
                    yield return new(meta.FileName, meta.DynamicResId, pack.Key, () =>
                        VFSLoader.ReadBytes(path, offset, size) ?? throw new IOException($"{path} can't be read"));
        }
        foreach (string path in paths)
            if (File.Exists(Path.Combine(vfs, path)))
                yield return new(path, GameAsset.Base, path, () => File.ReadAllBytes(Path.Combine(vfs, path)));
    }

    /// <summary>Writes down what the game comes with, so that a launcher can tell what a patch changes. What isn't new has its record from before.</summary>
    public static void WriteRecords(string vfs, Func<string, bool> isNew) {
        string path = Path.Combine(vfs, PatchMetaContainer.BuiltInFileName);
        PatchMetaContainer records = new("builder"), before = new("before");
        if (File.Exists(path)) before.Load(path, false, "before");
        foreach (var file in In(vfs)) {
            var known = isNew(file.Place) ? null : before.DeserializePatchMeta(FileNameCache.TryGetIndex(file.Name));
            records.AddData(known ?? RecordOf(file, file.Read()));
        }
        before.Clear();
        records.SaveToPath(path);
    }

    public static PatchMeta RecordOf(GameFile file, byte[] data) {
        ChecksumUtils.CalculateChecksum(data, 0, data.Length, out ulong checksum1, out ulong checksum2);
        return new() { FileName = file.Name, FileSize = (uint)data.Length, Checksum1 = checksum1, Checksum2 = checksum2, DynamicId = file.Package };
    }
}
