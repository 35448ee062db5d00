/*
 * Answers one question per call about built content. Run picks the branch: dumps, motions and the
 * list of a single file work on the named file alone, while the rest first need a folder in which
 * FindGame sees the mapper's file. Answers go to the stream of the caller, and failures and
 * remarks to the error stream, so that a redirected answer stays pure. Print works on static state
 * of the game's own loaders, which it sets up before it looks anything up by name. The result
 * tells the caller whether the question was answered.
 */
using System.Collections.Concurrent;
using System.Text;
using Client.Content;
using Engine.Assets;
using Engine.Scenes;
using Format;

namespace Builder;

/// <summary>What the builder can be asked besides building: to look into built content, and to check it.</summary>
static class Commands {
    /// <summary>Writes to the output what was asked for; false when it isn't there, after saying so.</summary>
    public static bool Run(string command, string[] names, Dictionary<string, string> options, Stream output) {
        // Left open, as the stream belongs to the caller. Print writes either through this
        // buffered writer or straight to the stream, not both in one call, so nothing gets out of
        // order.
        using var text = new StreamWriter(output, new UTF8Encoding(false), leaveOpen: true);
        try {
            // Stands before the plain dump, which would take the same file and go by its extension
            // alone.
            if (command == "dump" && names[0].EndsWith(OlderManifests.Ending, StringComparison.Ordinal))
                return OlderManifests.Read(names[0]) is { } manifest ? Tell(names[0], () => text.Write(manifest)) : Fail($"{names[0]} is damaged");
            if (command == "dump") return Dump(names[0], File.ReadAllBytes(names[0]), text);
            if (command == "motions") return Tell(names[0], () => Motions(File.ReadAllBytes(names[0]), text));
            // A file is listed as a single pack; a folder falls through to the search for a game
            // below.
            if (command == "list" && File.Exists(names[0])) return ListPack(names[0], text);
            if (FindGame(names[0]) is not { } game)
                return Fail($"{names[0]} holds no built game, which would have the file {AssetMetaMapper.FileName}. \"builder pack FOLDER TARGET\" makes one");
            // Only "print" needs a second name, which the caller must have made sure of: a missing
            // one throws an exception that isn't caught below. Whatever is neither "list" nor
            // "print" ends up as a check.
            return command switch {
                "list" => ListGame(game, text),
                "print" => Print(game, names[1], options, text, output),
                _ => Check(game, text)
            };
        } catch (Exception e) when (e is IOException or InvalidDataException or UnauthorizedAccessException) { return Fail(e.Message); }
    }

    /// <summary>
    /// Gives false so that callers can tell the trouble and return in one expression.
    /// </summary>
    static bool Fail(string text) {
        Console.Error.WriteLine(text);
        return false;
    }

    /// <summary>The folder of a built game: the given one, or "VFS" in there.</summary>
    public static string? FindGame(string folder) =>
        new[] { folder, Path.Combine(folder, "VFS") }.FirstOrDefault(static f => File.Exists(Path.Combine(f, AssetMetaMapper.FileName)));

    // ---- looking ----

    static bool ListPack(string pack, TextWriter to) {
        var names = new GameNames(pack);
        var table = new Tq5VFSData();
        table.Load(pack, pack);
        var sizes = new ConcurrentDictionary<ulong, ulong>();
        table.CalculateBundleSizes(sizes);
        // Keys come out of the dictionary in no useful order, so they are sorted by where they lie
        // in the pack; one without an offset counts as 0 and comes first.
        foreach (ulong key in sizes.Keys.OrderBy(k => table.GetBundleOffset(k, out ulong at) ? at : 0)) {
            table.GetBundleOffset(key, out ulong offset);
            to.WriteLine($"{offset,12:N0} {sizes[key],12:N0}  {names.Of(key)}");
        }
        // A pack without entries counts as a failed question.
        return !sizes.IsEmpty;
    }

    static bool ListGame(string vfs, TextWriter to) {
        var names = new GameNames(vfs);
        // The second key keeps the variants of one asset beside each other in a steady order, the
        // lowest id first.
        foreach (var meta in PackIndex.Read(vfs).OrderBy(m => names.Of(m.AssetHash), StringComparer.Ordinal).ThenBy(static m => m.DynamicResId)) {
            string within = meta.CombineVfs ? " / " + names.Of(meta.FileNameHash) : "";
            to.WriteLine($"{names.Of(meta.AssetHash),-40} {PackageOf(meta.DynamicResId),-18} {meta.LoadType,-12} {meta.VFSFileName}{within}");
        }
        return true;
    }

    /// <summary>
    /// Ids up to Base leave the column empty; a higher one shows its name behind "@", or its bare
    /// number when no name is known for it.
    /// </summary>
    static string PackageOf(ushort id) => id <= GameAsset.Base ? "" : "@" + (RuntimeUtils.GetVariantNameById(id) ?? $"{id}");

    /// <summary>
    /// The extension of the name, not the bytes, tells DataFileText how to read the data.
    /// </summary>
    static bool Dump(string name, byte[] data, TextWriter to) => Tell(name, () => DataFileText.Write(Path.GetExtension(name), data, to));

    // Where the scenery of a subscene file is in the course of its loops, as the game computes it.
    static unsafe void Motions(byte[] data, TextWriter to) {
        using var file = DataFile.FromBytes(data);
        for (int i = 0; i < file.NumDataLayers; i++) {
            using var layer = file.GetDataLayer(i);
            var subscene = layer.GetRootObject<SubsceneData>();
            // Layers whose root isn't a subscene have no motions to show and are passed over.
            if (!subscene.IsValid) continue;
            foreach (var motion in subscene.SimpleMotions) {
                to.WriteLine($"Layer {i}, {motion.Key}: turns about {motion.RotationAxis} in {motion.RotationDuration} s, moves in {motion.MotionDuration} s");
                to.WriteLine("  loop  degrees        x        y        z");
                // Eleven rows, both ends included: step 0 is 0.0 of the loop, step 3 is 0.3 and
                // step 10 is 1.0.
                for (int step = 0; step <= 10; step++)
                    to.WriteLine(
                        $"{step / 10f,6:0.0} {At(motion.RotationCurve, step),8:0.00} " +
                        $"{At(motion.MotionCurveX, step),8:0.00} {At(motion.MotionCurveY, step),8:0.00} {At(motion.MotionCurveZ, step),8:0.00}");
            }
        }

        static float At(AnimationCurveData curve, int step) => AnimationCurveData.Evaluate(new(curve.Offset), curve.Offset.Buffer, step / 10f);
    }

    /// <summary>
    /// Turns what malformed data throws into one line with the name of the file. Rows written
    /// before the failure stay in the output, and errors of reading go on up to the handler in Run.
    /// </summary>
    static bool Tell(string name, Action write) {
        try {
            write();
            return true;
        } catch (Exception e) when (e is FormatException or ArgumentException or IndexOutOfRangeException) { return Fail($"{name}: {e.Message}"); }
    }

    // As the game would read it, by the same road.
    static bool Print(string vfs, string name, Dictionary<string, string> options, TextWriter text, Stream output) {
        // Folders, loaded tables and chosen variants are static and outlive a call, so all are set
        // anew before the name is looked up. Without "--patch", the folder "patch" in the cache is
        // taken.
        RuntimeConst.SetFolders(Path.GetFullPath(vfs), Path.GetFullPath(options.GetValueOrDefault("--patch") ?? Path.Combine(Engine.Folders.Cache, "patch")));
        PatchedCache.Instance.LoadPatched(true);        // another game may have been asked before
        AssetMetaMapper.Instance.Load(true);
        // Ids 2 to 9 are tried as languages and 11 to 13 as qualities; the choice lands in the
        // mapper's static field, which is why this comes before the look-up.
        if (!Choose(options.GetValueOrDefault("--language"), 2, 9, ref AssetMetaMapper.LanguageId)) return false;
        if (!Choose(options.GetValueOrDefault("--quality"), 11, 13, ref AssetMetaMapper.QualityId)) return false;
        string path = AssetMetaMapper.Instance.GetFileFullPath(name, out var meta, true);
        if (meta == null) {
            // For "ui/logo.png" this tries "logo.png" as well, and suggests it if the game knows
            // that name. A name without a folder has nothing to shorten.
            string bare = Path.GetFileName(name);
            bool isKnown = bare != name && AssetMetaMapper.Instance.GetAssetMeta(bare, false) != null;
            string hint = isKnown ? $"it asks for \"{bare}\", without a folder" : $"\"builder list {vfs}\" shows what it has";
            return Fail($"The game has no \"{name}\": {hint}");
        }
        Console.Error.WriteLine($"{name} comes from {path}");
        // An asset in a bundle has to be picked out of it first. Other files are read whole:
        // mapped data is shown as text, the rest goes out as it is.
        if (meta is BundleFileMeta bundle) return PrintAsset(bundle, path, output);
        if (LoadBytesUtils.LoadByteFromByHash(meta.AssetHash) is not { } file) return false;
        if (meta.LoadType == ZkAsset.LoadType.MMapFile) return Dump(name, file, text);
        Show(file, output);
        return true;
    }

    /// <summary>
    /// Sets the id to 0 before all else, so an option left out succeeds with 0 and no choice of an
    /// earlier call lingers. Letter case doesn't matter; an unknown name fails with a list of the
    /// known ones.
    /// </summary>
    static bool Choose(string? wanted, ushort first, ushort last, ref ushort chosen) {
        chosen = 0;
        if (wanted == null) return true;
        for (ushort id = first; id <= last; id++)
            if (wanted.Equals(RuntimeUtils.GetVariantNameById(id), StringComparison.OrdinalIgnoreCase)) {
                chosen = id;
                return true;
            }
        var known = Enumerable.Range(first, last - first + 1).Select(static id => RuntimeUtils.GetVariantNameById((ushort)id));
        return Fail($"There is no \"{wanted}\": known are {string.Join(", ", known)}");
    }

    static bool PrintAsset(BundleFileMeta meta, string path, Stream output) {
        // Stays 0 for a bundle that is a file of its own, and for a patched one, even if it was
        // packed with others; only otherwise is its place in the pack looked up.
        ulong offset = 0;
        if (meta.CombineVfs && !LauncherUtils.IsFilePatched(meta.FileName))
            VFSLoader.FastGetVfsData(path, "", "").GetBundleOffset(meta.FileNameHash, out offset);
        using var bundle = new BundleFile(path, (long)offset);
        // Items are asked for by their hash in small hexadecimal digits without leading zeros:
        // 0x0AB gives "ab". A scene is taken whatever its name.
        string wanted = meta.AssetHash.ToString("x");
        foreach (var item in bundle.Items)
            if (item.RequestName == wanted || item.Kind == nameof(Scene)) {
                Console.Error.WriteLine($"It is a {item.Kind}, made of {item.Path}");
                Show(bundle.Read(item).Span, output);
                return true;
            }
        return Fail($"Its bundle doesn't have it: \"builder check {Path.GetDirectoryName(path)}\" tells more");
    }

    // A picture would only upset the screen.
    static void Show(ReadOnlySpan<byte> data, Stream output) {
        // One zero byte is enough to count as no text. Redirected output gets the bytes in any
        // case.
        if (!Console.IsOutputRedirected && data.Contains((byte)0))
            Console.Error.WriteLine($"It has {data.Length:N0} bytes, which are no text: \"> FILE\" behind the command keeps them");
        else output.Write(data);
    }

    // ---- checking ----

    static bool Check(string vfs, TextWriter to) {
        // The faults are the answer here, so they go to the output, and the result is true only
        // when there are none.
        var faults = GameCheck.Run(vfs);
        foreach (string fault in faults) to.WriteLine(fault);
        to.WriteLine(faults.Count switch { 0 => "Nothing is wrong", 1 => "1 fault", _ => $"{faults.Count} faults" });
        return faults.Count == 0;
    }
}
