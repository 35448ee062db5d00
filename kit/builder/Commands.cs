using System.Text;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Format;

namespace Builder;

/// <summary>What the builder can be asked besides building: to look into built content, and to check it.</summary>
static class Commands {
    /// <summary>Writes to the output what was asked for; false when the thing isn't there, which the log has told.</summary>
    public static bool Run(string command, string[] names, Dictionary<string, string> options, Stream output) {
        using var text = new StreamWriter(output, new UTF8Encoding(false), leaveOpen: true);
        switch (command) {
            case "list": return File.Exists(names[0]) ? ListPack(names[0], text) : ListGame(names[0], text);
            case "dump": return Dump(names[0], File.ReadAllBytes(names[0]), text);
            case "print": return Print(names[0], names[1], options, text, output);
            default:
                var faults = GameCheck.Run(names[0]);
                foreach (string fault in faults) text.WriteLine(fault);
                text.WriteLine(faults.Count == 0 ? "All of it is there" : $"{faults.Count} faults");
                return faults.Count == 0;
        }
    }

    static bool ListPack(string pack, TextWriter to) {
        var names = new GameNames(pack);
        var table = new Tq5VFSData();
        table.Load(pack, pack);
        var sizes = new System.Collections.Concurrent.ConcurrentDictionary<ulong, ulong>();
        table.CalculateBundleSizes(sizes);
        foreach (ulong key in sizes.Keys.OrderBy(k => table.GetBundleOffset(k, out ulong at) ? at : 0)) {
            table.GetBundleOffset(key, out ulong offset);
            to.WriteLine($"{offset,12:N0} {sizes[key],12:N0}  {names.Of(key)}");
        }
        return !sizes.IsEmpty;
    }

    static bool ListGame(string vfs, TextWriter to) {
        var names = new GameNames(vfs);
        foreach (var meta in PackIndex.Read(vfs).OrderBy(m => names.Of(m.AssetHash), StringComparer.Ordinal).ThenBy(static m => m.DynamicResId))
            to.WriteLine($"{names.Of(meta.AssetHash),-48} {meta.LoadType,-14} package {meta.DynamicResId,-4} {meta.VFSFileName}{(meta.CombineVfs ? " / " + names.Of(meta.FileNameHash) : "")}");
        return true;
    }

    static bool Dump(string name, byte[] data, TextWriter to) {
        try {
            DataFileText.Write(Path.GetExtension(name), data, to);
            return true;
        } catch (Exception e) when (e is FormatException or ArgumentException or IndexOutOfRangeException) {
            Log.Error($"{name}: {e.Message}");
            return false;
        }
    }

    // As the game would read it, by the same road.
    static bool Print(string vfs, string name, Dictionary<string, string> options, TextWriter text, Stream output) {
        RuntimeConst.SetFolders(Path.GetFullPath(vfs), Path.GetFullPath(options.GetValueOrDefault("--patch") ?? Path.Combine(Folders.Cache, "patch")));
        PatchedCache.Instance.Init();
        if (options.TryGetValue("--language", out string? language)) AssetMetaMapper.Instance.SetCurrentLanguage(language);
        if (options.TryGetValue("--quality", out string? quality))
            for (ushort id = 11; id <= 13; id++) if (RuntimeUtils.GetVariantNameById(id) == quality) AssetMetaMapper.QualityId = id;
        string path = AssetMetaMapper.Instance.GetFileFullPath(name, out var meta, true);
        if (meta == null) {
            Log.Error($"The game has no \"{name}\"");
            return false;
        }
        Log.Info($"{name} comes from {path}");
        if (meta is BundleFileMeta bundle) return PrintAsset(bundle, path, output);
        if (LoadBytesUtils.LoadByteFromByHash(meta.AssetHash) is not { } file) return false;
        if (meta.LoadType == ZkAsset.LoadType.MMapFile) return Dump(name, file, text);
        output.Write(file);
        return true;
    }

    static bool PrintAsset(BundleFileMeta meta, string path, Stream output) {
        ulong offset = 0;
        if (meta.CombineVfs && !LauncherUtils.IsFilePatched(meta.FileName)) VFSLoader.FastGetVfsData(path, "", "").GetBundleOffset(meta.FileNameHash, out offset);
        using var bundle = new BundleFile(path, (long)offset);
        string wanted = meta.AssetHash.ToString("x");
        foreach (var item in bundle.Items)
            if (item.RequestName == wanted || item.Kind == nameof(Scene)) {
                Log.Info($"It is a {item.Kind}, made of {item.Path}");
                output.Write(bundle.Read(item).Span);
                return true;
            }
        return false;
    }
}
